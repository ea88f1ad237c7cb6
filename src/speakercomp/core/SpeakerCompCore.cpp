#include "speakercomp/core/SpeakerCompCore.h"

#include <algorithm>
#include <numbers>

#include "glisseo/math/SampleConversion.h"
#include "speakercomp/core/ChannelTest.h"

namespace speakercomp {
namespace {

constexpr int32_t kNarrowFullScale = 32768, kWideFullScale = 8388608;
constexpr int kToneAmplitude = 2000, kNoiseAmplitude = 30000;  // in the narrow scale
constexpr int kNoiseRows = 10;
constexpr int kSubwooferBusGain = 1295, kFrontBusGain = 2867;  // -10 and -3 dB; 4096 is unity

SpeakerCoreInit Limited(SpeakerCoreInit init) {
    init.channelCount = std::clamp(init.channelCount, 1, kMaxChannels);
    init.maxBlockFrames = std::max(init.maxBlockFrames, 1);
    return init;
}

void MixInto(std::span<int32_t> target, const int32_t* bus, int64_t gain) {
    for (size_t i = 0; i < target.size(); ++i) target[i] = ClampToInt32(target[i] + (bus[i] * gain >> 12));
}

template <class T>
void KeepLarger(const PerChannel<T>& values, PerChannel<T>& into, size_t count) {
    for (size_t i = 0; i < count; ++i) into[i] = std::max(into[i], values[i]);
}

PerChannel<uint8_t> HighBytes(const PerChannel<uint16_t>& words) {
    PerChannel<uint8_t> bytes;
    for (size_t i = 0; i < words.size(); ++i) bytes[i] = static_cast<uint8_t>(words[i] >> 8);
    return bytes;
}

}  // namespace

CSpeakerCompCore::CSpeakerCompCore(const SpeakerCoreInit& init)
    : init_(Limited(init)),
      fullScale_(init.wideSamples ? kWideFullScale : kNarrowFullScale),
      work_(init_.channelCount, init_.maxBlockFrames),
      rows_(kRowCount, init_.maxBlockFrames) {
    SetSize(init_.meterRingLength);
    for (int i = 0; i < init_.channelCount; ++i) {
        channels_.emplace_back(init_.maxBlockFrames, fullScale_, init_.hasProtectionLimiter);
    }
    noise_.Init(kNoiseRows);
    tone_.level = kToneAmplitude * (fullScale_ / kNarrowFullScale);
    sources_.fullScale = fullScale_;
    SetFormat({.channelCount = init_.channelCount, .meterBlockValue = init_.meterBlockValue});
}

// --- Settings ---

template <class Change>
void CSpeakerCompCore::Replan(Change change) {
    const std::lock_guard guard(sourcesLock_);
    change();
    const SpeakerPlan plan(sources_);
    isAudible_ = plan.isAudible;
    plans_.Publish(plan);
}

void CSpeakerCompCore::SetFormat(SpeakerCompFormat format) {
    format.channelCount = std::clamp(format.channelCount, 1, init_.channelCount);
    format.inputCount = format.inputCount > 0 ? std::min(format.inputCount, kMaxInputs) : format.channelCount;
    Replan([&] {
        if (format.sampleRate <= 0) format.sampleRate = sources_.format.sampleRate;
        sources_.format = format;
    });
}

void CSpeakerCompCore::ApplySettings(const SpeakerCompSettings& settings) {
    Replan([&] { sources_.settings = settings; });
}

void CSpeakerCompCore::ApplyLive(const SpeakerCompLive& live) {
    Replan([&] {
        sources_.live = live;
        hasTestSignal_ = live.HasTestSignal();
    });
}

void CSpeakerCompCore::SetVolumeOverride(bool on, int value) {
    Replan([&] { sources_.volumeOverride = on ? std::optional(value) : std::nullopt; });
}

void CSpeakerCompCore::SetHook(ISpeakerCompCoreCallback* callback, void* user) {
    hook_ = callback;
    hookUser_ = user;
}

// --- Audio ---

void CSpeakerCompCore::Process(const int32_t* const* inputs, int32_t* const* outputs, int frames) {
    if (plans_.Refresh()) {
        for (size_t i = 0; i < channels_.size(); ++i) channels_[i].Configure(Plan(), i);
        tone_.targetStep = 2 * std::numbers::pi * Plan().live.toneHz / Plan().format.sampleRate;
    }
    for (int done = 0; done < frames; done += init_.maxBlockFrames) {
        ProcessPiece(inputs, outputs, done, std::min(init_.maxBlockFrames, frames - done));
    }
}

void CSpeakerCompCore::ProcessPiece(const int32_t* const* inputs, int32_t* const* outputs, int offset, int frames) {
    const SpeakerPlan& plan = Plan();
    const int count = plan.format.channelCount;
    if (MayRest(frames)) {
        for (int c = 0; c < count; ++c) std::fill_n(outputs[c] + offset, frames, 0);
        PushMeters(true);
        return;
    }

    Route(inputs, offset, frames);
    RouteChannelTest(plan.channelTest, work_.Get(), frames);
    for (int c = 0; c < count; ++c) {
        if (plan.channels[c].isSilenced) std::fill_n(work_[c], frames, 0);
    }
    if (plan.hasTestSignal) PlayTestSignal(frames);
    if (plan.sideFilter) Widen(frames);
    CallHook(SpeakerCompHook::kAfterRouting, frames);

    for (int c = 0; c < count; ++c) channels_[c].ApplyGain(Work(c, frames));
    CallHook(SpeakerCompHook::kAfterGains, frames);
    ping_.AddTo(work_.Get(), count, frames, plan.format.sampleRate, fullScale_);

    LimitBands(frames);
    for (int c = 0; c < count; ++c) {
        channels_[c].Correct(Work(c, frames));
        channels_[c].LimitBass(Work(c, frames), rows_[kScratch]);
        channels_[c].Deliver(Work(c, frames), outputs[c] + offset);
    }
    PushMeters(false);
}

// By then the volume has faded, and delays and filters hold nothing that could be heard when it comes back.
bool CSpeakerCompCore::MayRest(int frames) {
    if (!init_.silenceAtZeroVolume) return false;
    const bool isNeeded = Plan().isAudible || Plan().hasTestSignal || ping_.IsActive();
    framesUntilRest_ = isNeeded ? Plan().format.sampleRate : std::max(framesUntilRest_ - frames, 0);
    return framesUntilRest_ == 0;
}

void CSpeakerCompCore::Route(const int32_t* const* inputs, int offset, int frames) {
    for (int c = 0; c < Plan().format.channelCount; ++c) {
        std::fill_n(work_[c], frames, 0);
        for (int input = 0; input < Plan().format.inputCount; ++input) {
            if (Plan().channels[c].inputs >> input & 1) AddSamples(work_[c], inputs[input] + offset, work_[c], frames);
        }
        channels_[c].MeasureInput(Work(c, frames));
    }
}

void CSpeakerCompCore::PlayTestSignal(int frames) {
    int32_t* const signal = rows_[kScratch];
    if (Plan().live.signalType == kTone) {
        tone_.Generate(&signal, false, 1, frames);
    } else {
        const int32_t scale = fullScale_ / kNarrowFullScale;
        for (int i = 0; i < frames; ++i) signal[i] = static_cast<int32_t>(noise_.Next() * kNoiseAmplitude) * scale;
    }
    for (int c = 0; c < Plan().format.channelCount; ++c) {
        if (Plan().channels[c].playsTestSignal) {
            std::copy_n(signal, frames, work_[c]);
        } else {
            std::fill_n(work_[c], frames, 0);
        }
    }
}

void CSpeakerCompCore::Widen(int frames) {
    int32_t *const left = work_[kLeftFront], *const right = work_[kRightFront], *const side = rows_[kScratch];
    for (int i = 0; i < frames; ++i) side[i] = ClampToInt32(int64_t{left[i]} - right[i]);
    sideFilter_.Process({&Plan().sideFilter, 1}, {side, static_cast<size_t>(frames)});
    for (int i = 0; i < frames; ++i) {
        const int64_t mid = int64_t{left[i]} + right[i];
        left[i] = ClampToInt32((mid + side[i]) >> 1);
        right[i] = ClampToInt32((mid - side[i]) >> 1);
    }
}

// Redirected bass joins its new loudspeakers behind their own band limits, which it has no need to pass again.
void CSpeakerCompCore::LimitBands(int frames) {
    int32_t *subwooferBus = nullptr, *frontBus = nullptr;
    const auto open = [&](int32_t*& bus, Row row) {
        if (!bus) std::fill_n(bus = rows_[row], frames, 0);
        return bus;
    };
    for (int c = 0; c < Plan().format.channelCount; ++c) {
        const BassRedirection bass = Plan().channels[c].bass;
        int32_t* const bus = bass == kBassToSubwoofer ? open(subwooferBus, kSubwooferBus)
                             : bass == kBassToFront   ? open(frontBus, kFrontBus)
                                                      : nullptr;
        channels_[c].LimitBand(Work(c, frames), bus);
    }
    if (subwooferBus) MixInto(Work(kSubwoofer, frames), subwooferBus, kSubwooferBusGain);
    if (!frontBus) return;
    for (const int c : {kLeftFront, kRightFront}) MixInto(Work(c, frames), frontBus, kFrontBusGain);
}

void CSpeakerCompCore::CallHook(SpeakerCompHook::Event event, int frames) {
    if (!hook_) return;
    const SpeakerCompFormat& format = Plan().format;
    SpeakerCompHook hook{this, event, hookUser_, format.channelCount, format.sampleRate, frames, work_.Get()};
    hook_->OnSpeakerCompHook(hook);
}

// --- Meters ---

void CSpeakerCompCore::PushMeters(bool isSilent) {
    const SpeakerPlan& plan = Plan();
    speakercompMeterData record{.blocks = plan.format.meterBlockValue,
                                .channelCount = static_cast<uint8_t>(plan.format.channelCount),
                                .bypass = plan.live.bypass,
                                .showLimiters = plan.live.showLimiters,
                                .limitsBass = plan.limitsBass};
    if (isSilent) {
        record.outputCentiDb.fill(static_cast<int16_t>(CCommonCoreFunctions::LevelToCentiDb(0, 1)));
    } else {
        for (size_t c = 0; c < record.channelCount; ++c) channels_[c].TakeMeters(record, c);
    }
    Push(record);
}

void CSpeakerCompCore::Merge(const speakercompMeterData& record, speakercompMeterData& into) {
    using Data = speakercompMeterData;
    const size_t count = std::min<size_t>(record.channelCount, kMaxChannels);
    for (const auto row :
         {&Data::inputLevel, &Data::bassPeakReduction, &Data::bassReduction, &Data::protectionPeakReduction,
          &Data::protectionReduction, &Data::levelAfterBassLimiter, &Data::outputLevel}) {
        KeepLarger(record.*row, into.*row, count);
    }
    KeepLarger(record.outputCentiDb, into.outputCentiDb, count);
}

void CSpeakerCompCore::Finish(speakercompMeterData& record) {
    record.summary = {HighBytes(record.inputLevel), HighBytes(record.protectionPeakReduction),
                      HighBytes(record.protectionReduction), HighBytes(record.outputLevel)};
}

}  // namespace speakercomp
