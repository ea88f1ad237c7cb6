#include "nfprocbase/audio/asio/NfPbAudioASIOEngine.h"

#include <algorithm>

#include "nfcommonlib/data/numbers/NextRandom.h"

bool CNfPbAudioASIO_Engine::AllocBuffers(int maxFrames, int channels) {
    const int rowBytes = maxFrames * oversampling_ * static_cast<int>(sizeof(int32_t));
    if (channels > 0 && !buffers_.Alloc(rowBytes, channels)) return false;
    buffers_.Fill(0);
    channels_.clear();
    for (int i = 0; i < channels; ++i) channels_.push_back(buffers_.GetRowAs<int32_t>(i));
    rampStates_.assign(static_cast<size_t>(channels), kUnityRampState);
    return true;
}

void CNfPbAudioASIO_Engine::OnBlock(const platform::SoundTimeInfo&, int index) {
    callback_.OnBlockStart();
    const int frames = GetPreferredSize();
    ConvertInputs(index, frames);
    ConvertOutputs(index, frames);
    if (!IsDryRun()) ASIOOutputReady();
    callback_.ProcessBlock(channels_.data(), frames);
    callback_.OnBlockEnd();
}

void CNfPbAudioASIO_Engine::ConvertInputs(int half, int frames) {
    const auto& map = GetHostInfo()->GetChannels();
    for (size_t i = 0; i < channels_.size(); ++i) {
        if (map[i].bufferIndex < 0) {
            std::fill_n(channels_[i], frames, 0);
        } else if (map[i].isInput) {
            const platform::SoundBuffer& buffer = GetBuffers()[static_cast<size_t>(map[i].bufferIndex)];
            ditherSeed_ = NextRandom(ditherSeed_);
            ConvertDriverInput(buffer.type, buffer.halves[half], channels_[i], frames, scale_,
                               callback_.GetInputGain(static_cast<int>(i)), ditherSeed_);
        }
    }
}

void CNfPbAudioASIO_Engine::ConvertOutputs(int half, int frames) {
    const auto& map = GetHostInfo()->GetChannels();
    for (size_t i = 0; i < channels_.size(); ++i) {
        if (map[i].bufferIndex < 0 || map[i].isInput) continue;
        const platform::SoundBuffer& buffer = GetBuffers()[static_cast<size_t>(map[i].bufferIndex)];
        ConvertDriverOutput(buffer.type, channels_[i], buffer.halves[half], frames, scale_,
                            callback_.GetOutputGain(static_cast<int>(i)), rampStates_[i]);
    }
}

void CNfPbAudioASIO_Engine::OnSampleRateChanged(double rate) {
    CMultiASIO_V2::OnSampleRateChanged(rate);
    callback_.OnSampleRateChanged(rate);
}

void CNfPbAudioASIO_Engine::OnResetRequest() {
    CMultiASIO_V2::OnResetRequest();
    callback_.OnResetRequest();
}

void CNfPbAudioASIO_Engine::OnResyncRequest() {
    CMultiASIO_V2::OnResyncRequest();
    callback_.OnResyncRequest();
}
