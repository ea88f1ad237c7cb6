#include "tamberlink2/kwl/KwlMultichannel.h"

#include <algorithm>
#include <array>

#include "nfcommonlib/data/numbers/LittleEndian.h"

namespace tamberlink2 {
namespace {

constexpr int kMaxChannels = 32, kMaxSamples = 16384;
constexpr int kFifoSampleBytes = sizeof(int32_t);
constexpr size_t kBlockHeaderBytes = 3, kSubBlockHeaderBytes = 4, kAdpcmHeaderBytes = 3;
enum Coding : int8_t { kLinear, kAdpcm };

// IMA ADPCM.
constexpr std::array<int, 8> kIndexChanges{-1, -1, -1, -1, 2, 4, 6, 8};
constexpr std::array<int, 89> kSteps{
    7,    8,     9,     10,    11,    12,    13,    14,    16,    17,    19,    21,    23,    25,   28,
    31,   34,    37,    41,    45,    50,    55,    60,    66,    73,    80,    88,    97,    107,  118,
    130,  143,   157,   173,   190,   209,   230,   253,   279,   307,   337,   371,   408,   449,  494,
    544,  598,   658,   724,   796,   876,   963,   1060,  1166,  1282,  1411,  1552,  1707,  1878, 2066,
    2272, 2499,  2749,  3024,  3327,  3660,  4026,  4428,  4871,  5358,  5894,  6484,  7132,  7845, 8630,
    9493, 10442, 11487, 12635, 13899, 15289, 16818, 18500, 20350, 22385, 24623, 27086, 29794, 32767};

int ToIndex(int index) {
    return std::clamp(index, 0, static_cast<int>(kSteps.size()) - 1);
}
int ToSample(int value) {
    return std::clamp(value, INT16_MIN, INT16_MAX);
}

// The sender has taken the bass down before coding; the low-pass adds it again.
void DecodeAdpcm(std::span<const uint8_t> data, int32_t& lowPass, std::span<int32_t> samples) {
    int index = ToIndex(data[0]);
    int predictor = ReadLittleEndian<int16_t>(data, 1);
    for (size_t i = 0; i < samples.size(); ++i) {
        const int code = data[kAdpcmHeaderBytes + i / 2] >> (i % 2 ? 0 : 4), magnitude = code & 7;
        const int difference = kSteps[index] * magnitude >> 2;
        index = ToIndex(index + kIndexChanges[magnitude]);
        predictor = ToSample(code & 8 ? predictor - difference : predictor + difference);
        lowPass += (predictor * 256 - lowPass) * 16 >> 8;
        samples[i] = ToSample((3 * predictor + (lowPass >> 5)) * 45 >> 5);
    }
}

}  // namespace

void CKwlMultichannel::SetSize(int channels, int bufferSamples) {
    channels_.resize(std::clamp(channels, 0, kMaxChannels));
    if (bufferSamples != bufferSamples_) fifo_.Destroy();
    bufferSamples_ = bufferSamples;
}

void CKwlMultichannel::Prepare() {
    if (fifo_.GetFifo() || channels_.empty()) return;
    fifo_.CreateUnnamed(static_cast<int>(channels_.size()), kFifoSampleBytes * bufferSamples_);
}

CKwlMultichannel::Result CKwlMultichannel::OnBlock(std::span<const uint8_t> payload) {
    if (payload.size() < kBlockHeaderBytes || channels_.empty()) return Result::Malformed;
    const int count = ReadLittleEndian<int16_t>(payload, 0), subBlocks = ReadLittleEndian<int8_t>(payload, 2);
    if (count < 1 || count > kMaxSamples || subBlocks < 1) return Result::Malformed;
    Prepare();
    if (kFifoSampleBytes * count > fifo_.GetFreeSpace()) return Result::NoRoom;

    std::array<const int32_t*, kMaxChannels> rows{};
    for (size_t c = 0; c < channels_.size(); ++c) {
        channels_[c].samples.assign(count, 0);
        rows[c] = channels_[c].samples.data();
    }
    std::span<const uint8_t> rest = payload.subspan(kBlockHeaderBytes);
    for (int i = 0; i < subBlocks; ++i) {
        if (rest.size() < kSubBlockHeaderBytes) return Result::Malformed;
        const size_t size = ReadLittleEndian<uint16_t>(rest, 0);
        if (size < kSubBlockHeaderBytes || size > rest.size() || !DecodeSubBlock(rest.first(size), count)) {
            return Result::Malformed;
        }
        rest = rest.subspan(size);
    }
    fifo_.PutSamples(rows.data(), kFifoSampleBytes * count, false);
    return Result::Stored;
}

// False when it is too short. Other channels and codings are passed over.
bool CKwlMultichannel::DecodeSubBlock(std::span<const uint8_t> subBlock, size_t count) {
    if (subBlock[2] >= channels_.size()) return true;
    Channel& channel = channels_[subBlock[2]];
    const std::span<const uint8_t> data = subBlock.subspan(kSubBlockHeaderBytes);
    if (subBlock[3] == kLinear) {
        if (data.size() < 2 * count) return false;
        for (size_t i = 0; i < count; ++i) channel.samples[i] = ReadLittleEndian<int16_t>(data, 2 * i);
    } else if (subBlock[3] == kAdpcm) {
        if (data.size() < kAdpcmHeaderBytes + (count + 1) / 2) return false;
        DecodeAdpcm(data, channel.lowPass, channel.samples);
    }
    return true;
}

}  // namespace tamberlink2
