#include "corvex/appliance/ManagementCard.h"

#include "corvex/StatusRows.h"
#include "newframeworklib/tree/NfBuilder.h"

namespace {

const serialcommdev::CQM468Nf::Setup kSetup{.monitorsPower = true, .pollsAesInputs = true};

}  // namespace

void CManagementCard::DeclareStatus(CNfBuilder& tree) {
    powerAlarm_ = nullptr;
    if (!card_.IsEnabled()) return;
    card_.BuildStatus(tree, kSetup);
    powerAlarm_ = tree.AddParameter(NfMakeParameter(AlarmRow("alarm_power_supply", "Power Supply Failure|PSU Fail")));

    tree.MarkNextColumn();
    NfRow row = ReadoutRow("qm468_aes{n}", "AES {n}: %s", nfstring);
    row.text = "Unknown";
    serialcommdev::CQM468Nf::AesStatus inputs;
    for (int i = 0; CNfParameter * &input : inputs) input = tree.AddParameter(NfMakeParameter(row, nullptr, i++));
    card_.SetAesStatus(inputs);
}

void CManagementCard::Start(int sampleRate, int clockMode, CLogMgrClient& log, const KeepWaiting& keepWaiting) {
    constexpr uint32_t kLimitMs = 10000, kLookMs = 50;
    if (!powerAlarm_) return;
    if (!card_.Init(kSetup, {.use44100 = sampleRate == 44100, .clockMode = static_cast<uint8_t>(clockMode)})) {
        log.Log(kLogError, "%s", card_.GetError().c_str());
    }
    const platform::TickMs start = platform::TickCount();
    const auto mayWait = [&] { return IsRunning() && platform::TickCount() - start < kLimitMs && keepWaiting(); };
    serialcommdev::CVentrixQM424& manager = card_.GetManager();
    while (!manager.IsFpgaReady()) {
        if (!mayWait()) return;
        platform::SleepMs(kLookMs);
    }
    manager.PropagateQM468();
    (void)manager.CheckFpgaRoundTrip(kLimitMs, mayWait);
}

void CManagementCard::Maintain() {
    card_.Maintain(platform::TickCount());
    powerAlarm_->SetValue(nullptr, card_.HasPowerFailed());
}

std::optional<uint8_t> CManagementCard::ExchangeContacts(uint8_t outputs) {
    card_.GetManager().SetOutputByte(outputs);
    return card_.GetManager().GetInputByte();
}
