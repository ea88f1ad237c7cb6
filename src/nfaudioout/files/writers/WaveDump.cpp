#include "nfaudioout/files/writers/WaveDump.h"

#include <algorithm>

#include "nfaudioout/files/PlanarSamples.h"

namespace {

constexpr int kHeadersPerSecond = 4;

struct Encoding {
    uint16_t tag;
    int bits;
    SampleType type;
};

Encoding EncodingOf(CWaveDump::Format format) {
    constexpr Encoding kEncodings[] = {{SoundFormat::kPcm, 24, SampleType::Int24In32},
                                       {SoundFormat::kPcm, 16, SampleType::Int16},
                                       {SoundFormat::kPcm, 8, SampleType::UInt8},
                                       {SoundFormat::kFloat, 32, SampleType::Float32}};
    return kEncodings[static_cast<int>(format)];
}

}  // namespace

SampleType CWaveDump::GetFileSampleType() {
    return EncodingOf(format_).type;
}

int CWaveDump::Open(const std::string& fileName, int channels, int sampleRate) {
    const Encoding encoding = EncodingOf(format_);
    fileBytes_ = fileFrames_ = framesInHeader_ = 0;
    file_.emplace(fileName, SoundFile::Type::Wav).SetMaxDataSize(limitBytes_);
    if (file_->Create(0, SoundFormat::Make(encoding.tag, channels, sampleRate, encoding.bits)) == SoundResult::Ok)
        return 0;
    Close();
    return 1;
}

int CWaveDump::Write(const void* data, int bytes) {
    if (!file_) return -1;
    std::span samples(static_cast<const uint8_t*>(data), static_cast<size_t>(bytes));
    if (format_ == Format::Pcm24) {
        const auto* const words = static_cast<const int32_t*>(data);
        packed_.resize(samples.size() / 4 * 3);
        PlanarToInt24(&words, packed_.data(), 1, 1, bytes / 4, 0);
        samples = packed_;
    }
    const SoundResult result = file_->Write(samples);
    if (result == SoundResult::TooBig) {
        SetLimitReached();
        return 1;
    }
    if (result != SoundResult::Ok) return -1;

    const SoundFormat& format = *file_->GetFormat();
    largestWriteBytes_ = std::max(largestWriteBytes_, std::ssize(samples));
    fileBytes_ += std::ssize(samples);
    fileFrames_ = fileBytes_ / format.blockAlign;
    if (fileFrames_ - framesInHeader_ < format.sampleRate / kHeadersPerSecond) return 0;
    framesInHeader_ = fileFrames_;
    return file_->UpdateHeader() == SoundResult::Ok ? 0 : -1;
}

void CWaveDump::SetLimit(int64_t bytes) {
    limitBytes_ = std::min(bytes, kHighestLimitBytes);
    if (file_) file_->SetMaxDataSize(limitBytes_);
}
