#include "nfaudioout/files/readers/WavReader.h"

#include "nfaudioout/files/PlanarSamples.h"

bool CWavReader::Open(std::string_view path, SoundFile::Type type) {
    if (file_.emplace(path, type).Open() != SoundResult::Ok || GetFormat().bitsPerSample < 16) return false;
    channels_ = GetFormat().channels;
    sampleRate_ = static_cast<int>(GetFormat().sampleRate);
    return true;
}

int CWavReader::Read(int32_t* samples, int frames) {
    SoundFormat format = GetFormat();
    bytes_.resize(static_cast<size_t>(frames) * format.blockAlign);
    size_t got = 0;
    (void)file_->Read(bytes_, got);  // a fault ends the file
    const auto framesRead = static_cast<int>(got / format.blockAlign);
    format.channels = 1;  // so they stay interleaved
    ConvertToPlanar(bytes_.data(), &samples, format, 1, framesRead * channels_, 32);
    return framesRead;
}

bool CWavReader::Rewind() {
    file_->Rewind();
    return true;
}
