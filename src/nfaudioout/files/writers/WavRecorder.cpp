#include "nfaudioout/files/writers/WavRecorder.h"

#include "nfaudioout/files/PlanarSamples.h"

bool CWavRecorder::Open(std::string_view path, int channels, int sampleRate) {
    framesSinceHeader_ = 0;
    const SoundFormat format = SoundFormat::Make(SoundFormat::kPcm, channels, sampleRate, 24);
    if (file_.emplace(path, SoundFile::Type::Wav).CreateLong(format) != SoundResult::Ok) Close();
    return IsOpen();
}

bool CWavRecorder::Write(const int32_t* const* channels, int frames) {
    if (!file_) return false;
    const SoundFormat& format = *file_->GetFormat();
    bytes_.resize(static_cast<size_t>(frames) * format.blockAlign);
    PlanarToInt24(channels, bytes_.data(), format.channels, format.channels, frames, -8);
    SoundResult result = file_->Write(bytes_);
    framesSinceHeader_ += static_cast<uint32_t>(frames);
    if (result == SoundResult::Ok && framesSinceHeader_ >= format.sampleRate) {
        framesSinceHeader_ = 0;
        result = file_->UpdateHeader();
    }
    if (result != SoundResult::Ok) Close();
    return IsOpen();
}
