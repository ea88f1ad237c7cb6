#include "corvex/appliance/FrontLeds.h"

#include <utility>

#include "corvex/StatusRows.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace {

constexpr int kLitLevel = 63;
constexpr uint32_t kRestMs = 2000;

bool IsRaised(const CNfParameter* alarm) {
    return alarm && alarm->GetValue() != 0;
}

}  // namespace

bool CFrontLeds::Activity::Follow(int64_t newCount, platform::TickMs now) {
    if (std::exchange(count, newCount) != newCount) time = now;
    return count > 0 && now - time < kRestMs;
}

void CFrontLeds::DeclareStatus(CNfBuilder& tree) {
    auto status = NfMakeParameter(ReadoutRow("status_frontlcd", "Front LCD: %s|LCD: %s", nfstring));
    tree.splitter.Add(status.get());
    status_ = tree.AddParameter(std::move(status));
}

void CFrontLeds::Start(CNfBuilder& tree) {
    tally_ = tree.FindParameterByName("alarm_tally");
    inputAlarm_ = tree.FindParameterByName("alarm_input_silence");
    compositeAlarm_ = tree.FindParameterByName("alarm_mpx_output");
    lcd_.Open();
    ClearLeds();  // an engine that was killed has left them on
    UpdateStatus();
}

void CFrontLeds::UpdateLeds(const Figures& figures, platform::TickMs now) {
    const std::scoped_lock lock(lock_);
    isBlinkOn_ = !isBlinkOn_;
    const bool hasBlocks = programme_.Follow(figures.frames, now);
    const bool hasComposite = composite_.Follow(figures.compositeSamples, now);
    const bool isOnMain = figures.isOnMainInput;
    const struct {
        bool green, red;
    } lamps[] = {
        {hasBlocks, !hasBlocks || (IsRaised(tally_) && isBlinkOn_)},
        {isOnMain || isBlinkOn_, isOnMain ? IsRaised(inputAlarm_) : isBlinkOn_},
        {hasComposite, IsRaised(compositeAlarm_)},
        {figures.isProcessorInUse, false},
    };
    for (size_t channel = 0; channel < lit_.size(); ++channel) {
        const bool isLit = channel % 2 == 0 ? lamps[channel / 2].green : lamps[channel / 2].red;
        if (std::exchange(lit_[channel], isLit) != isLit) lcd_.SetLed(static_cast<int>(channel), isLit ? kLitLevel : 0);
    }
}

void CFrontLeds::UpdateStatus() {
    std::unique_lock lock(lock_);
    const std::string firmware = TrimmedCopy(lcd_.GetFirmware());
    const std::string text = firmware.empty() ? "None" : firmware + ", " + TrimmedCopy(lcd_.GetSerialNumber());
    lock.unlock();
    if (status_) status_->SetValueText(nullptr, text);
}

void CFrontLeds::ClearLeds() {
    const std::scoped_lock lock(lock_);
    lcd_.ClearLeds();
    lit_ = {};
}
