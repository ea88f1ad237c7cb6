#include "nfaudioout/files/SoundHeaders.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <optional>
#include <string_view>

namespace {

constexpr std::endian kLittle = std::endian::little, kBig = std::endian::big;
constexpr uint32_t kSizeElsewhere = 0xFFFFFFFF;  // in the ds64 chunk
constexpr size_t kFormHeadBytes = 12, kChunkHeadBytes = 8;
constexpr size_t kFormatBytes = 16, kExtensibleFormatBytes = 26, kCommonBytes = 18, kLongSizesBytes = 28;
constexpr int kMaxChunks = 1000;  // a file of zeros is nothing but empty chunks
constexpr int kMaxChannels = 256;
constexpr uint32_t kMaxRate = 768000;
constexpr int kExtendedBias = 16383;

std::string ReadAt(platform::CFile& file, uint64_t position, size_t count) {
    std::string bytes(count, '\0');
    const int64_t got = file.Seek(position) ? file.Read({reinterpret_cast<uint8_t*>(bytes.data()), count}) : 0;
    bytes.resize(static_cast<size_t>(std::max<int64_t>(got, 0)));
    return bytes;
}

// Zero beyond the end.
uint64_t NumberAt(std::string_view bytes, size_t offset, size_t count, std::endian order) {
    uint64_t value = 0;
    for (size_t i = 0; i < count && offset + count <= bytes.size(); ++i) {
        value = value << 8 | static_cast<uint8_t>(bytes[offset + (order == kBig ? i : count - 1 - i)]);
    }
    return value;
}

std::string Bytes(uint64_t value, int count, std::endian order = kLittle) {
    std::string bytes;
    for (int i = 0; i < count; ++i) bytes += static_cast<char>(value >> (8 * (order == kBig ? count - 1 - i : i)));
    return bytes;
}

struct Chunk {
    uint64_t start = 0;  // of its body
    uint64_t size = 0;
};

std::optional<Chunk> FindChunk(platform::CFile& file, std::string_view id, std::endian order) {
    uint64_t position = kFormHeadBytes;
    for (int i = 0; i < kMaxChunks; ++i) {
        const std::string head = ReadAt(file, position, kChunkHeadBytes);
        if (head.size() < kChunkHeadBytes) break;
        const Chunk chunk{position + kChunkHeadBytes, NumberAt(head, 4, 4, order)};
        if (head.starts_with(id)) return chunk;
        position = chunk.start + chunk.size + (chunk.size & 1);
    }
    return std::nullopt;
}

bool IsSound(const SoundFormat& format) {
    const uint16_t tag = format.tag == SoundFormat::kExtensible ? format.extensibleTag : format.tag;
    const int bits = format.bitsPerSample;
    const bool isKnown = tag == SoundFormat::kFloat ? bits == 32 : tag == SoundFormat::kPcm && bits >= 8 && bits <= 32;
    return isKnown && format.channels >= 1 && format.channels <= kMaxChannels && format.sampleRate >= 1 &&
           format.sampleRate <= kMaxRate && format.blockAlign == format.channels * format.GetSampleBytes();
}

SoundResult PlaceSamples(const platform::CFile& file, Chunk samples, SoundLayout& layout) {
    const uint64_t fileSize = file.GetSize();
    const uint64_t size = std::min(samples.size, fileSize - std::min(samples.start, fileSize));
    layout.dataStart = samples.start;
    layout.dataSize = size - size % layout.format.blockAlign;
    return layout.dataSize > 0 ? SoundResult::Ok : SoundResult::NoSamples;
}

// AIFF has its rate as an 80-bit float: sign and exponent, then a mantissa with its leading one.
int RateOfExtended(std::string_view bytes) {
    const auto exponent = static_cast<int>(NumberAt(bytes, 0, 2, kBig));  // a negative rate comes out as too high
    const double rate = std::ldexp(static_cast<double>(NumberAt(bytes, 2, 8, kBig)), exponent - kExtendedBias - 63);
    return rate <= kMaxRate ? static_cast<int>(rate) : 0;
}

std::string ExtendedOfRate(uint64_t rate) {
    if (rate == 0) return std::string(10, '\0');
    const int shift = std::countl_zero(rate);
    return Bytes(static_cast<uint64_t>(kExtendedBias + 63 - shift), 2, kBig) + Bytes(rate << shift, 8, kBig);
}

std::string MakeFormatChunk(const SoundFormat& format) {
    return "fmt " + Bytes(kFormatBytes, 4) + Bytes(format.tag, 2) + Bytes(format.channels, 2) +
           Bytes(format.sampleRate, 4) + Bytes(format.bytesPerSecond, 4) + Bytes(format.blockAlign, 2) +
           Bytes(format.bitsPerSample, 2);
}

uint64_t CountFrames(const SoundFormat& format, uint64_t dataSize) {
    return dataSize / std::max<uint64_t>(format.blockAlign, 1);
}

}  // namespace

SoundResult ParseWavHeader(platform::CFile& file, SoundLayout& layout) {
    const std::string head = ReadAt(file, 0, kFormHeadBytes);
    const bool isRiff = head.starts_with("RIFF") || head.starts_with("RF64");
    if (head.size() < kFormHeadBytes || !isRiff || !head.ends_with("WAVE")) return SoundResult::NotWave;

    const auto formatChunk = FindChunk(file, "fmt ", kLittle);
    if (!formatChunk) return SoundResult::NoFormatChunk;
    const std::string bytes = ReadAt(file, formatChunk->start, std::min(formatChunk->size, kExtensibleFormatBytes));
    if (bytes.size() < kFormatBytes) return SoundResult::FormatChunkCut;
    const auto half = [&](size_t offset) { return static_cast<uint16_t>(NumberAt(bytes, offset, 2, kLittle)); };
    const auto word = [&](size_t offset) { return static_cast<uint32_t>(NumberAt(bytes, offset, 4, kLittle)); };
    layout.format = {half(0), half(2), word(4), word(8), half(12), half(14), half(24)};
    if (!IsSound(layout.format)) return SoundResult::UnknownFormat;

    auto samples = FindChunk(file, "data", kLittle);
    if (!samples) return SoundResult::NoDataChunk;
    if (samples->size == kSizeElsewhere) {
        const auto sizes = FindChunk(file, "ds64", kLittle);  // of the whole and of the samples
        if (sizes) samples->size = NumberAt(ReadAt(file, sizes->start, 16), 8, 8, kLittle);
    }
    return PlaceSamples(file, *samples, layout);
}

SoundResult ParseAiffHeader(platform::CFile& file, SoundLayout& layout) {
    const std::string head = ReadAt(file, 0, kFormHeadBytes);
    if (!head.starts_with("FORM")) return SoundResult::NotForm;
    if (head.size() < kFormHeadBytes || !head.ends_with("AIFF")) return SoundResult::NotAiff;

    const auto commonChunk = FindChunk(file, "COMM", kBig);
    const std::string common = commonChunk ? ReadAt(file, commonChunk->start, kCommonBytes) : "";
    if (common.size() < kCommonBytes || commonChunk->size != kCommonBytes) return SoundResult::NoCommonChunk;
    const auto channels = static_cast<int>(NumberAt(common, 0, 2, kBig));
    if (channels < 1 || channels > 2) return SoundResult::AiffChannels;
    layout.format = SoundFormat::Make(SoundFormat::kPcm, channels, RateOfExtended(common.substr(8)),
                                      static_cast<int>(NumberAt(common, 6, 2, kBig)));
    if (!IsSound(layout.format)) return SoundResult::UnknownFormat;

    const auto sound = FindChunk(file, "SSND", kBig);
    if (!sound) return SoundResult::NoSoundChunk;
    const uint64_t skipped = 8 + NumberAt(ReadAt(file, sound->start, 4), 0, 4, kBig);  // offset and block size
    return PlaceSamples(file, {sound->start + skipped, sound->size - std::min(skipped, sound->size)}, layout);
}

std::string MakeWavHeader(const SoundFormat& format, uint64_t dataSize) {
    return "RIFF" + Bytes(36 + dataSize, 4) + "WAVE" + MakeFormatChunk(format) + "data" + Bytes(dataSize, 4);
}

std::string MakeAiffHeader(const SoundFormat& format, uint64_t dataSize) {
    return "FORM" + Bytes(46 + dataSize, 4, kBig) + "AIFFCOMM" + Bytes(kCommonBytes, 4, kBig) +
           Bytes(format.channels, 2, kBig) + Bytes(CountFrames(format, dataSize), 4, kBig) +
           Bytes(format.bitsPerSample, 2, kBig) + ExtendedOfRate(format.sampleRate) + "SSND" +
           Bytes(8 + dataSize, 4, kBig) + Bytes(0, 8);
}

std::string MakeLongWavHeader(const SoundFormat& format, uint64_t dataSize) {
    const uint64_t riffSize = kLongWavHeaderBytes - kChunkHeadBytes + dataSize + (dataSize & 1);
    if (riffSize < kSizeElsewhere) {
        return "RIFF" + Bytes(riffSize, 4) + "WAVEJUNK" + Bytes(kLongSizesBytes, 4) +
               std::string(kLongSizesBytes, '\0') + MakeFormatChunk(format) + "data" + Bytes(dataSize, 4);
    }
    return "RF64" + Bytes(kSizeElsewhere, 4) + "WAVEds64" + Bytes(kLongSizesBytes, 4) + Bytes(riffSize, 8) +
           Bytes(dataSize, 8) + Bytes(CountFrames(format, dataSize), 8) + Bytes(0, 4) + MakeFormatChunk(format) +
           "data" + Bytes(kSizeElsewhere, 4);
}
