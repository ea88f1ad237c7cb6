#include "nfaudioout/files/WavRecorder.h"

#include <algorithm>

namespace {

constexpr int kSampleBytes = 3;
constexpr uint32_t kSizeElsewhere = 0xFFFFFFFF;
constexpr uint32_t kLongSizesBytes = 28;  // of the ds64 chunk, or of the room that is kept for it

template <size_t size>
class CHeaderWriter {
public:
    void PutId(std::string_view id) { next_ = std::copy(id.begin(), id.end(), next_); }
    void PutNumber(uint64_t value, int bytes) {
        for (int i = 0; i < bytes; ++i) *next_++ = static_cast<uint8_t>(value >> (8 * i));
    }
    const std::array<uint8_t, size>& GetBytes() const { return bytes_; }

private:
    std::array<uint8_t, size> bytes_{};
    typename std::array<uint8_t, size>::iterator next_ = bytes_.begin();
};

}  // namespace

std::array<uint8_t, CWavRecorder::kHeaderBytes> CWavRecorder::MakeHeader(int channels, int sampleRate,
                                                                         uint64_t dataBytes) {
    const uint64_t riffBytes = kHeaderBytes - 8 + dataBytes + (dataBytes & 1);
    const bool isLong = riffBytes >= kSizeElsewhere;
    const int frameBytes = channels * kSampleBytes;
    CHeaderWriter<kHeaderBytes> header;
    header.PutId(isLong ? "RF64" : "RIFF");
    header.PutNumber(isLong ? kSizeElsewhere : riffBytes, 4);
    header.PutId("WAVE");

    header.PutId(isLong ? "ds64" : "JUNK");
    header.PutNumber(kLongSizesBytes, 4);
    header.PutNumber(isLong ? riffBytes : 0, 8);
    header.PutNumber(isLong ? dataBytes : 0, 8);
    header.PutNumber(isLong ? dataBytes / static_cast<uint64_t>(frameBytes) : 0, 8);
    header.PutNumber(0, 4);  // no table of further chunks

    header.PutId("fmt ");
    header.PutNumber(16, 4);
    header.PutNumber(1, 2);  // integer PCM
    header.PutNumber(static_cast<uint64_t>(channels), 2);
    header.PutNumber(static_cast<uint64_t>(sampleRate), 4);
    header.PutNumber(static_cast<uint64_t>(sampleRate) * static_cast<uint64_t>(frameBytes), 4);
    header.PutNumber(static_cast<uint64_t>(frameBytes), 2);
    header.PutNumber(kSampleBytes * 8, 2);
    header.PutId("data");
    header.PutNumber(isLong ? kSizeElsewhere : dataBytes, 4);
    return header.GetBytes();
}

bool CWavRecorder::Open(std::string_view path, int channels, int sampleRate) {
    Close();
    channels_ = channels;
    sampleRate_ = sampleRate;
    frames_ = framesInHeader_ = 0;
    return file_.Open(path, platform::CFile::Mode::Write) && file_.Write(MakeHeader(channels, sampleRate, 0));
}

bool CWavRecorder::Write(const int32_t* const* channels, int frames) {
    buffer_.clear();
    for (int i = 0; i < frames; ++i) {
        for (int c = 0; c < channels_; ++c) {
            const auto sample = static_cast<uint32_t>(channels[c][i]);
            for (const int shift : {8, 16, 24}) buffer_.push_back(static_cast<uint8_t>(sample >> shift));
        }
    }
    if (!file_.Write(buffer_)) {
        Close();
        return false;
    }
    frames_ += static_cast<uint64_t>(frames);
    return frames_ - framesInHeader_ < static_cast<uint64_t>(sampleRate_) || UpdateHeader();
}

bool CWavRecorder::UpdateHeader() {
    const uint64_t dataBytes = frames_ * static_cast<uint64_t>(channels_ * kSampleBytes);
    framesInHeader_ = frames_;
    return file_.Seek(0) && file_.Write(MakeHeader(channels_, sampleRate_, dataBytes)) &&
           file_.Seek(kHeaderBytes + dataBytes);
}

void CWavRecorder::Close() {
    if (!file_.IsOpen()) return;
    const bool isOdd = frames_ % 2 == 1 && channels_ % 2 == 1;
    const uint8_t padding[] = {0};
    (void)(!isOdd || file_.Write(padding));
    (void)UpdateHeader();
    file_.Close();
}
