#include "corvex/input/ChannelImbalanceAlarm.h"

#include <algorithm>

#include "corvex/StatusRows.h"

namespace {

constexpr float kFloorDb = -40;  // quieter channels count as equal
// Instruments that stand on one side each can be 9 dB apart for a whole record.
constexpr float kUnbalancedDb = 9, kBalancedDb = 4;
constexpr int kAlarmAfterS = 90, kMostS = kAlarmAfterS + 5, kForgivenS = 2 + kAlarmAfterS / 5;

// True when the channel has led for long enough.
bool Count(int& seconds, float leadDb) {
    if (leadDb > kUnbalancedDb) seconds = std::min(seconds + 1, kMostS);
    if (leadDb < kBalancedDb) seconds = std::max(seconds - kForgivenS, 0);
    return seconds >= kAlarmAfterS;
}

}  // namespace

std::unique_ptr<CNfParameter> CChannelImbalanceAlarm::CreateParameter() {
    static constexpr NfChoiceRow kStates[] = {
        {"Balanced|OK", kBalanced}, {"Right Louder|Right", kRightLouder}, {"Left Louder|Left", kLeftLouder}};
    auto parameter = MakeStateAlarm(AlarmRow("alarm_input_ch_imbalance", "Channel Imbalance|Ch Imbalance", kStates));
    alarm_ = parameter.get();
    return parameter;
}

void CChannelImbalanceAlarm::Update(float leftDb, float rightDb) {
    const float leftLeadDb = std::max(leftDb, kFloorDb) - std::max(rightDb, kFloorDb);
    const bool isLeftLouder = Count(leftLouderS_, leftLeadDb), isRightLouder = Count(rightLouderS_, -leftLeadDb);
    alarm_->SetRaw(isLeftLouder ? kLeftLouder : isRightLouder ? kRightLouder : kBalanced);
}
