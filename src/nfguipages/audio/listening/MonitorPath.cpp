#include "nfguipages/audio/listening/MonitorPath.h"

#include <algorithm>
#include <array>

#include "nfcommonlib/text/StringAbbr.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace nfgui {
namespace {

constexpr int kMostPathChannels = 8;
constexpr int kLeastBlockFrames = 4096;

}  // namespace

void CMonitorPath::Configure(const Format& format) {
    CFifoResamplerSettings settings{.name = "VoDivAudio",
                                    .mpxQuality = format.isComposite,
                                    .adaptive = format.followsClock,
                                    .channels = format.channels,
                                    .targetLatency = format.bufferFrames * format.bufferCount,
                                    .fifoSize = 0,
                                    .blockSize = std::max(4 * format.bufferFrames, kLeastBlockFrames),
                                    .inputRate = static_cast<double>(format.inputRate),
                                    .outputRate = static_cast<double>(format.outputRate)};
    if (format.isComposite) settings.SetMpxPll();
    const std::lock_guard guard(setUpLock_);
    const CGrabSimpleCritSec inputGuard(&inputLock_, "Configure"), outputGuard(&outputLock_, "Configure");
    resampler_.Init(settings);
    format_ = format;
}

void CMonitorPath::Reset() {
    const std::lock_guard guard(setUpLock_);
    const CGrabSimpleCritSec inputGuard(&inputLock_, "Reset"), outputGuard(&outputLock_, "Reset");
    resampler_.FreeAll();
    format_ = {};
}

CStringAbbr CMonitorPath::GetStatusText() {
    const std::lock_guard guard(setUpLock_);
    CStringAbbr text;
    for (const char* format :
         {"SRC: %.04f U: %i O: %i Margin: %i, %i", "SRC: %.04f U: %i O: %i Mgn: %i, %i", "%.04f U%i O%i M%i,%i"}) {
        text.Add(FormatString(format, resampler_.GetRatio(), resampler_.GetUnderruns(), resampler_.GetOverruns(),
                              resampler_.GetMarginHigh(), resampler_.GetMarginLow()));
    }
    return text;
}

// The fill is measured after each read, which is half a buffer below its mean.
double CMonitorPath::GetDelayMs() {
    const std::lock_guard guard(setUpLock_);
    if (format_.outputRate == 0) return 0;
    const double target = resampler_.GetTargetLatency();
    const double frames =
        resampler_.IsPrimed() ? resampler_.GetFillRatio() * target + format_.bufferFrames / 2.0 : target;
    return frames * 1000 / format_.outputRate;
}

void CMonitorPath::Put(const int32_t* const* rows, int channels, int frames, bool is24Bit) {
    std::array<const int32_t*, kMostPathChannels> all{};
    std::copy_n(rows, std::min(channels, kMostPathChannels), all.begin());
    if (!inputLock_.TryLock("Put")) return;
    is24Bit ? resampler_.PutSamples(all.data(), frames) : resampler_.PutSamples16(all.data(), frames);
    inputLock_.Unlock();
}

void CMonitorPath::Get(int32_t* const* rows, int channels, int frames) {
    int filled = 0;
    if (outputLock_.TryLock("Get")) {
        filled = format_.channels == channels ? channels : 0;
        if (filled > 0)
            format_.isComposite ? resampler_.GetSamples16(rows, frames) : resampler_.GetSamples(rows, frames);
        outputLock_.Unlock();
    }
    for (int c = filled; c < channels; ++c) std::fill_n(rows[c], frames, 0);
}

}  // namespace nfgui
