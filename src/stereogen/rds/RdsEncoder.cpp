#include "stereogen/rds/RdsEncoder.h"

#include <utility>

#include "platform/threads/Clock.h"
#include "stereogen/rds/RdsInterface.h"

namespace {

constexpr int64_t kUnitsPerMs = 10'000;
constexpr int64_t kUnitsPerSecond = 1000 * kUnitsPerMs;
constexpr auto kUnitsPerGroup = static_cast<int64_t>(kRdsGroupSeconds * kUnitsPerSecond);

constexpr float kRtSeconds = 30.0f;
constexpr float kNameSeconds = 3.0f;

constexpr int kPtynInterval = 8;
constexpr int kEonInterval = 5;
constexpr int kOdaInterval = 3;
constexpr int kSlowLabelingInterval = 9;
constexpr int kFastLabelingInterval = 4;

}  // namespace

RdsWallTime RdsSystemTime() {
    return {platform::FileTimeNow(), platform::KnownLocalOffsetFileTime()};
}

RdsEncoder::RdsEncoder(RdsClock clock)
    : clock_(std::move(clock)),
      texts_{TextChannel(ps_, false, kNameSeconds, true), TextChannel(rt_, true, kRtSeconds, false),
             TextChannel(ptyn_, false, kNameSeconds, false)} {
    (void)platform::LocalOffsetFileTime();  // the audio thread may not look the time zone up
}

bool RdsEncoder::NextBit(bool& bit) {
    CountDownTa();
    if (block_ == 4) {
        if (!NextGroup(group_)) return false;
        block_ = 0;
        bit_ = 0;
    }
    bit = group_[block_] >> (kRdsBlockBits - 1 - bit_) & 1;
    if (++bit_ == kRdsBlockBits) {
        bit_ = 0;
        ++block_;
    }
    return true;
}

bool RdsEncoder::NextGroup(RdsGroup& group) {
    // A receiver sets its clock when it has the whole group, so times are those of the group's end. Half a group more
    // lets the one that ends nearest to the minute carry it.
    now_ = clock_();
    now_.utc += clockLeadMs * kUnitsPerMs + kUnitsPerGroup * 3 / 2;
    for (int attempt = 0; attempt < 2; ++attempt) {
        RdsGroupGenerator* generator = ChooseGroup();
        if (generator && Build(*generator, group)) {
            ++groupCount_;
            return true;
        }
    }
    return false;
}

void RdsEncoder::CountDownTa() {
    if (!taTimeoutEnabled || taBitsLeft_ <= 0) return;
    if (--taBitsLeft_ != 0) return;
    EndTa();
}

void RdsEncoder::EndTa() {
    if (service.ta) fastSwitching_.TriggerFastSwitching();
    service.ta = false;
    if (auto* callbacks = callbacks_.load()) callbacks->OnTaChanged(false);
}

void RdsEncoder::SetTa(bool ta, const TessalineCorvex::RdsCallbacks* sender) {
    if (ta != service.ta) fastSwitching_.TriggerFastSwitching();
    taBitsLeft_ = ta ? taTimeoutBits_.load() : 0;
    service.ta = ta;
    auto* callbacks = callbacks_.load();
    if (callbacks && callbacks != sender) callbacks->OnTaChanged(ta);
}

void RdsEncoder::SetTaTimeout(int seconds) {
    taTimeoutBits_ = BitsOf(seconds);
    if (service.ta) taBitsLeft_ = taTimeoutBits_.load();
}

RdsGroupGenerator* RdsEncoder::ChooseGroup() {
    const int64_t localSeconds = (now_.utc + now_.localOffset) / kUnitsPerSecond;
    const int64_t minute = localSeconds / 60;
    if (clockTimeEnabled && localSeconds % 60 == 0 && minute != lastClockMinute_) {
        lastClockMinute_ = minute;
        return &clockTime_;
    }
    const bool extended = service.extendedMode;
    if (extended && fastSwitching_.IsPending()) return &fastSwitching_;
    if (eon.WasBurst() && eon.EonDue()) return &eon;
    if (extended) {
        if (customSequence) {
            if (auto* generator = ChooseFromSequence()) return generator;
        }
        if (auto* generator = ChooseExtended()) return generator;
    }
    return ChooseDefault();
}

RdsGroupGenerator* RdsEncoder::ChooseFromSequence() {
    if (sequence_.Refresh()) {
        sequencePosition_ = 0;
        substitute_ = -1;
    }
    const RdsGroupSequence& sequence = sequence_.Front();
    for (int steps = 0; steps < sequence.count;) {
        const int main = sequence.codes[sequencePosition_];
        const int code = substitute_ < 0 ? main : sequence.substitutes[main][substitute_];
        RdsGroupGenerator* generator = GeneratorOfCode(code);
        if (!generator && substitute_ + 1 < sequence.substituteCounts[main]) {
            ++substitute_;
            continue;
        }
        substitute_ = -1;
        sequencePosition_ = (sequencePosition_ + 1) % sequence.count;
        ++steps;
        if (generator) return generator;
    }
    return nullptr;
}

// Null when the kind has nothing to send, or is not sent by a sequence.
RdsGroupGenerator* RdsEncoder::GeneratorOfCode(int code) {
    if (code % 2 != 0) return nullptr;
    switch (code / 2) {
        case 0:
            return &ps_;
        case 1:
            return slowLabeling.SlowLabelingDue() ? &slowLabeling : nullptr;
        case 2:
            return service.rtEnabled ? &rt_ : nullptr;
        case 4:
        case 15:
            return nullptr;
        case 10:
            return service.ptynEnabled ? &ptyn_ : nullptr;
        case 14:
            return eon.EonDue() ? &eon : nullptr;
        default:
            return oda.OdaDue(code) ? &oda : nullptr;
    }
}

RdsGroupGenerator* RdsEncoder::ChooseExtended() {
    const int interval = slowLabeling.IsRepeatingFast() ? kFastLabelingInterval : kSlowLabelingInterval;
    slowLabelingCounter_ = (slowLabelingCounter_ + 1) % interval;
    if (slowLabelingCounter_ == 0) {
        slowLabeling.UseFastRepeat();
        if (slowLabeling.SlowLabelingDue()) return &slowLabeling;
    }
    odaCounter_ = (odaCounter_ + 1) % kOdaInterval;
    if (odaCounter_ == 0) {
        if (oda.OdaDue(OdaGroupGenerator::kAnyCode)) return &oda;
        odaCounter_ = -1;  // so that a new message need not wait
    }
    return nullptr;
}

RdsGroupGenerator* RdsEncoder::ChooseDefault() {
    eonCounter_ = (eonCounter_ + 1) % kEonInterval;
    if (eonCounter_ == 0 && eon.EonDue()) return &eon;

    if (ptynCounter_ <= kPtynInterval) ++ptynCounter_;
    if (service.ptynEnabled && ptynCounter_ > kPtynInterval) {
        ptynCounter_ = 0;
        return &ptyn_;
    }

    // A new station name is sent more often until receivers have had time to take it.
    const int shown = ps_.GetTransmissionCount();
    const int psShare = shown < 3 ? 8 : shown < 6 ? 4 : 2;
    if (++psCounter_ < psShare) return &ps_;
    psCounter_ = 0;
    return service.rtEnabled ? static_cast<RdsGroupGenerator*>(&rt_) : &ps_;
}

bool RdsEncoder::Build(RdsGroupGenerator& generator, RdsGroup& group) {
    for (TextChannel& channel : texts_) {
        if (&channel.generator == &generator) return BuildText(channel, group);
    }
    if (&generator == &clockTime_) clockTime_.SetTime(now_);
    return generator.BuildGroup(group);
}

bool RdsEncoder::BuildText(TextChannel& channel, RdsGroup& group) {
    RdsTextGenerator& generator = channel.generator;
    // A plain RadioText gives way to the next one without waiting for its time.
    if (channel.isNew.exchange(false) && &generator == &rt_ && generator.GetSlot().GetCount() == 1 &&
        !channel.script.HasMoreItems()) {
        channel.restart = true;
    }
    if (generator.AtMessageBoundary() && channel.restart.exchange(false)) {
        channel.script.Restart();
        channel.isBlank = channel.hasText = false;
        return FetchItem(channel) && generator.BuildGroup(group);
    }
    if (generator.BuildGroup(group)) return true;
    if (generator.AdvanceText() && generator.BuildGroup(group)) return true;
    return FetchItem(channel) && generator.BuildGroup(group);
}

bool RdsEncoder::FetchItem(TextChannel& channel) {
    RdsTextGenerator& generator = channel.generator;
    RdsTextSlot& slot = generator.GetSlot();
    const bool isStationName = &generator == &ps_;
    const platform::SystemTime localTime = platform::FileTimeToSystemTime(now_.utc + now_.localOffset);
    const bool isLatin = service.translateTexts;
    for (int attempt = 0; attempt < 2; ++attempt) {
        RDS::Next next = channel.script.NextItem(localTime, isLatin);
        if (next == RDS::Next::UsedUp) {
            channel.isBlank = !std::exchange(channel.hasText, false);
            channel.script.Restart();
            next = channel.script.NextItem(localTime, isLatin);
        }
        if (next == RDS::Next::UsedUp) return false;
        const bool isEmpty = next == RDS::Next::Item && channel.script.GetItem().text.Length() == 0;
        if (isEmpty && attempt == 0) continue;
        if (next == RDS::Next::Busy || isEmpty) {
            // Its files are being read, or hold nothing: the last page stays for another transmission. When a whole
            // script has given no text, the display is cleared, or it would show the last song for ever; but a station
            // keeps its name.
            if (channel.isBlank && !isStationName) slot.Clear();
            slot.KeepLast();
            if (slot.GetCount() == 0) slot.AppendSegment(" ", 0);  // a group that fails would cost the stream a bit
            generator.StartItem(generator.GetTags());
            return true;
        }
        channel.isBlank = false;
        channel.hasText = true;
        RdsBuildSegments(slot, channel.script.GetItem(), channel.minimumSeconds, channel.autoPages);
        generator.StartItem(channel.script.GetRtPlusTags());
        return true;
    }
    return false;
}

void RdsEncoder::SetText(TextKind kind, std::string_view script, bool immediate) {
    TextChannel& channel = texts_[kind];
    channel.script.SetScript(script);
    channel.isNew = true;
    ++channel.number;
    if (immediate) channel.restart = true;
}

void RdsEncoder::GetCurrentText(TextKind kind, std::string& text, bool& changed) {
    texts_[kind].generator.GetCurrentText(text, changed);
}

bool RdsEncoder::GetCurrentClockText(std::string& text, bool& changed) {
    return clockTime_.GetCurrentText(text, changed);
}

void RdsEncoder::SetGroupSequence(const RdsGroupSequence& sequence) {
    sequence_.Back() = sequence;
    sequence_.Publish();
}
