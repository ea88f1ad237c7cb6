#include "nfaudioout/files/WavReader.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <optional>

namespace {

constexpr uint16_t kFormatPcm = 1, kFormatFloat = 3, kFormatExtensible = 0xFFFE;
constexpr uint32_t kSizeElsewhere = 0xFFFFFFFF;  // in the ds64 chunk
constexpr uint32_t kMaxFormatBytes = 64;
constexpr int kMaxChannels = 256;
constexpr uint32_t kMaxRate = 768000;

uint64_t GetLittleEndian(const uint8_t* bytes, int count) {
    uint64_t value = 0;
    for (int i = count - 1; i >= 0; --i) value = value << 8 | bytes[i];
    return value;
}

struct Chunk {
    std::string id;
    uint32_t size = 0;
};

std::optional<Chunk> ReadChunkHeader(platform::CFile& file) {
    uint8_t header[8];
    if (file.Read(header) != sizeof header) return std::nullopt;
    return Chunk{std::string(header, header + 4), static_cast<uint32_t>(GetLittleEndian(header + 4, 4))};
}

int32_t FullScaleOfFloat(const uint8_t* bytes) {
    const auto value = std::bit_cast<float>(static_cast<uint32_t>(GetLittleEndian(bytes, 4)));
    if (std::isnan(value)) return 0;
    return static_cast<int32_t>(std::clamp(value * 2147483648.0, -2147483648.0, 2147483647.0));
}

}  // namespace

bool CWavReader::Open(std::string_view path) {
    if (!file_.Open(path, platform::CFile::Mode::Read)) return false;
    const auto riff = ReadChunkHeader(file_);
    uint8_t type[4];
    if (!riff || (riff->id != "RIFF" && riff->id != "RF64") || file_.Read(type) != sizeof type ||
        memcmp(type, "WAVE", 4) != 0) {
        return false;
    }
    uint64_t longDataBytes = 0;
    while (const auto chunk = ReadChunkHeader(file_)) {
        const uint64_t start = file_.GetPosition();
        if (chunk->id == "fmt " && !ReadFormat(chunk->size)) return false;
        if (chunk->id == "ds64") {
            uint8_t sizes[16];  // of the whole and of the data
            if (file_.Read(sizes) != sizeof sizes) return false;
            longDataBytes = GetLittleEndian(sizes + 8, 8);
        }
        if (chunk->id == "data") {
            if (channels_ == 0) return false;
            dataStart_ = start;
            const uint64_t bytes = chunk->size == kSizeElsewhere && longDataBytes > 0 ? longDataBytes : chunk->size;
            dataEnd_ = start + std::min(bytes, file_.GetSize() - start);
            return Rewind();
        }
        if (!file_.Seek(start + chunk->size + (chunk->size & 1))) return false;
    }
    return false;
}

bool CWavReader::ReadFormat(uint32_t bytes) {
    if (bytes < 16 || bytes > kMaxFormatBytes) return false;
    uint8_t format[kMaxFormatBytes];
    if (file_.Read({format, bytes}) != bytes) return false;
    auto tag = static_cast<uint16_t>(GetLittleEndian(format, 2));
    if (tag == kFormatExtensible && bytes >= 26) tag = static_cast<uint16_t>(GetLittleEndian(format + 24, 2));
    const auto channels = static_cast<int>(GetLittleEndian(format + 2, 2));
    const auto rate = static_cast<uint32_t>(GetLittleEndian(format + 4, 4));
    const auto frameBytes = static_cast<int>(GetLittleEndian(format + 12, 2));
    const auto bits = static_cast<int>(GetLittleEndian(format + 14, 2));

    isFloat_ = tag == kFormatFloat;
    sampleBytes_ = bits / 8;
    const bool isKnown = isFloat_ ? bits == 32 : tag == kFormatPcm && (bits == 16 || bits == 24 || bits == 32);
    if (!isKnown || channels < 1 || channels > kMaxChannels || frameBytes != channels * sampleBytes_ || rate == 0 ||
        rate > kMaxRate) {
        return false;
    }
    channels_ = channels;
    sampleRate_ = static_cast<int>(rate);
    return true;
}

int CWavReader::Read(int32_t* samples, int frames) {
    const auto frameBytes = static_cast<uint64_t>(channels_ * sampleBytes_);
    const uint64_t left = (dataEnd_ - position_) / frameBytes;
    buffer_.resize(std::min<uint64_t>(static_cast<uint64_t>(frames), left) * frameBytes);
    const int64_t got = buffer_.empty() ? 0 : file_.Read(buffer_);
    const uint64_t framesRead = static_cast<uint64_t>(std::max<int64_t>(got, 0)) / frameBytes;
    position_ += framesRead * frameBytes;
    const auto count = framesRead * static_cast<uint64_t>(channels_);
    const uint8_t* source = buffer_.data();
    for (uint64_t i = 0; i < count; ++i, source += sampleBytes_) {
        samples[i] = isFloat_ ? FullScaleOfFloat(source)
                              : static_cast<int32_t>(GetLittleEndian(source, sampleBytes_) << (32 - sampleBytes_ * 8));
    }
    return static_cast<int>(framesRead);
}

bool CWavReader::Rewind() {
    position_ = dataStart_;
    return file_.Seek(dataStart_);
}
