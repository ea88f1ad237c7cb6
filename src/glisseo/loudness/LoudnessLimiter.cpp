#include "glisseo/loudness/LoudnessLimiter.h"

#include <algorithm>

void CLoudnessLimiter::Init(int sampleRate, bool samples24, int channels) {
    channels_ = channels;
    Itu1770Settings settings;
    settings.sampleRate = sampleRate;
    settings.samples24 = samples24;
    settings.channels = channels;
    if (channels == 6) {  // 5.1: the bass channel doesn't count, surrounds count 1.5 dB more
        constexpr int kSurround = 4871;
        settings.loudnessWeights[3] = 0;
        settings.loudnessWeights[4] = settings.loudnessWeights[5] = kSurround;
    }
    stage_ = std::make_unique<Stage>();
    stage_->meter.Init(settings);
    totalReduction = 0;
}

void CLoudnessLimiter::Uninit() {
    stage_.reset();
}

void CLoudnessLimiter::Process(int32_t* const* channels, int samples) {
    if (!stage_) return;
    stage_->meter.Process(channels, channels_, samples);
    const float loudness = stage_->meter.GetValue(std::clamp<int>(integrationSetting, 0, 4));
    const float gain = std::min(threshold - loudness, 0.0f);
    stage_->volume.SetGainDb(gain);
    stage_->volume.Process(channels, channels_, samples);
    totalReduction = gain;
}
