#include "tamberlink2/live/LiveRecvMgr.h"

#include <algorithm>
#include <array>

namespace tamberlink2 {
namespace {

constexpr int kStereo = 2, kSurround = 6;
constexpr double kResamplerBlockS = 0.0426667;
constexpr int kSupervisionMs = 250;

}  // namespace

bool CLiveRecvMgr::Start(const LiveInputSetup& setup) {
    setup_ = setup;
    gain_.SetDither(CDitheredVolumeControl::Dither::Random);
    gain_.SetHighPrecision(true);
    downmix_.SetSampleWidth(24);
    const double rate = setup.outputRate;
    resampler_.Init({.name = kLogName,
                     .channels = setup.outputChannels,
                     .blockSize = static_cast<int>(rate * kResamplerBlockS),
                     .inputRate = rate,
                     .outputRate = rate});
    if (!CLiveRecv::Start(setup.port)) return false;
    supervisionTimer_.SetName("LiveRecvMgr::supervisionTimer");
    supervisionTimer_.Start(this, kSupervisionMs);
    return true;
}

void CLiveRecvMgr::RequestStop() {
    CLiveRecv::RequestStop();
    supervisionTimer_.Suspend();
}

void CLiveRecvMgr::Stop() {
    supervisionTimer_.Stop();
    CLiveRecv::Stop();
}

// A stream with too few channels is dropped, unless it is stereo for a surround input.
void CLiveRecvMgr::OnBlock(const int32_t* const* channels, const LiveFormat& format) {
    if (inputRate_.exchange(format.rate) != format.rate) resampler_.SetRates(format.rate, setup_.outputRate);
    isDelivering_ = true;
    if (format.channels == kSurround && setup_.outputChannels == kStereo) {
        PutDownmix(channels, format.frames);
    } else if (format.channels == kStereo && setup_.outputChannels == kSurround) {
        const std::array<const int32_t*, kSurround> front{channels[0], channels[1]};
        resampler_.PutSamples(front.data(), format.frames);
    } else if (format.channels >= setup_.outputChannels) {
        resampler_.PutSamples(channels, format.frames);
    }
}

void CLiveRecvMgr::PutDownmix(const int32_t* const* channels, int frames) {
    CopyRows(channels, downmixed_.Get(), kStereo, frames);
    downmix_.LoRo({downmixed_[0], downmixed_[1], channels[2], channels[4], channels[5]}, frames);
    resampler_.PutSamples(downmixed_.Get(), frames);
}

bool CLiveRecvMgr::Read(int32_t* const* channels, int frames) {
    if (!isDelivering_) {
        for (int c = 0; c < setup_.outputChannels && setup_.silenceWhenIdle; ++c) std::fill_n(channels[c], frames, 0);
        return false;
    }
    if (setup_.is24Bit)
        resampler_.GetSamples(channels, frames);
    else
        resampler_.GetSamples16(channels, frames);
    gain_.Process(channels, setup_.outputChannels, frames);
    return resampler_.IsPrimed();
}

void CLiveRecvMgr::OnTimer(CUtilityTimer*) {
    if (IsReceiving()) return;
    isDelivering_ = false;
    inputRate_ = 0;
    resampler_.ResetCounters();
    ResetStatistics();
    Resynchronise();
}

}  // namespace tamberlink2
