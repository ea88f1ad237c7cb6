#include "glisseo/core/GlisseoGsad.h"

#include <algorithm>
#include <array>

namespace {

constexpr int kSurround = 6;  // channels; the LFE is left out
constexpr int kFramesToBegin = 11, kFramesToEnd = 101;

}  // namespace

void CGlisseoGSAD::ConfigureDetectors() {
    constexpr int kRmsWindow = 2048;
    const SpeechDetectorConfig& config = GetConfig();
    voice_.Init({.sampleRate = config.sampleRate,
                 .channels = config.channels == kSurround ? kSurround - 1 : config.channels,
                 .levelReference = config.samples24 ? 0x1800000 : 0x18000,
                 .callback = this});
    stereo_.Init(config.samples24, config.sampleRate, kRmsWindow);
}

void CGlisseoGSAD::Process(const int32_t* const* channels, int count) {
    if (GetConfig().channels == kSurround)
        voice_.Process(std::array{channels[0], channels[1], channels[2], channels[4], channels[5]}.data(), count);
    else
        voice_.Process(channels, count);
    if (GetConfig().channels == 2) stereo_.Process(channels[0], channels[1], count);
}

void CGlisseoGSAD::OnVadResult(const GsadResult& result) {
    const bool heard = result.decision == GsadResult::kSpeech;
    if (stereo_.IsMono()) {
        speechFrames_ = heard ? std::min(speechFrames_ + 1, kFramesToBegin) : 0;
        otherFrames_ = heard ? 0 : std::min(otherFrames_ + 1, kFramesToEnd);
        if (speechFrames_ == kFramesToBegin) verdict_ = true;
        if (otherFrames_ == kFramesToEnd || result.veryQuiet) verdict_ = false;
    } else {
        verdict_ = heard && !stereo_.IsStereo() && !result.quiet;
    }
    SetSpeech(verdict_);
}
