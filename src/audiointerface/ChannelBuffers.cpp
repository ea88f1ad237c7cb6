#include "audiointerface/ChannelBuffers.h"

#include <algorithm>
#include <cstring>
#include <random>

#include "nfaudioout/files/PlanarSamples.h"

namespace audiointerface {
namespace {

constexpr size_t kDitherLength = 131072;
constexpr int32_t kMost24 = (1 << 23) - 1;

// Triangular noise around 126, cut off at 64 and 190.
std::span<const uint8_t> GetDitherTable() {
    static const std::vector<uint8_t> table = [] {
        std::minstd_rand random;
        const auto draw = [&random] { return static_cast<int>(random() % 111); };
        std::vector<uint8_t> bytes(kDitherLength);
        for (uint8_t& byte : bytes) byte = static_cast<uint8_t>(std::clamp(16 + draw() + draw(), 64, 190));
        return bytes;
    }();
    return table;
}

int32_t Limit16(int32_t value) {
    return std::clamp<int32_t>(value, INT16_MIN, INT16_MAX);
}

int32_t Limit24(int32_t value) {
    return std::clamp(value, -kMost24 - 1, kMost24);
}

}  // namespace

CChannelBuffers::CChannelBuffers(int channels, int frames, DeviceSampleType type, bool samples24)
    : channels_(channels),
      frames_(frames),
      type_(type),
      samples24_(samples24),
      samples_(static_cast<size_t>(channels) * frames),
      dither_(GetDitherTable()) {
    for (int c = 0; c < channels; ++c) rows_.push_back(&samples_[static_cast<size_t>(c) * frames]);
}

void CChannelBuffers::ReadFrom(std::span<const uint8_t> data) {
    if (type_ == kInt16) Int16ToPlanar(data.data(), Get(), channels_, channels_, frames_, samples24_ ? 24 : 16);
    if (type_ == kPackedInt24) Int24ToPlanar(data.data(), Get(), channels_, channels_, frames_, 24);
    if (type_ == kInt24In32 || type_ == kInt32) Int32ToPlanar(data.data(), Get(), channels_, channels_, frames_, 24);
}

template <class Sample, class Convert>
void CChannelBuffers::Interleave(std::span<uint8_t> data, Convert convert) const {
    uint8_t* out = data.data();
    for (int frame = 0; frame < frames_; ++frame) {
        for (const int32_t* const row : rows_) {
            const auto sample = static_cast<Sample>(convert(row[frame], frame));
            std::memcpy(out, &sample, sizeof sample);
            out += sizeof sample;
        }
    }
}

// Values beyond full scale are limited: wrapped, they would be heard as loud cracks.
void CChannelBuffers::WriteTo(std::span<uint8_t> data) {
    if (type_ == kPackedInt24) {
        PlanarToInt24(Get(), data.data(), channels_, channels_, frames_, samples24_ ? 0 : 8);
    } else if (type_ == kInt24In32 || type_ == kInt32) {
        Interleave<int32_t>(data, [this](int32_t x, int) { return samples24_ ? Limit24(x) << 8 : Limit16(x) << 16; });
    } else if (type_ == kInt16 && !samples24_) {
        Interleave<int16_t>(data, [](int32_t x, int) { return Limit16(x); });
    } else if (type_ == kInt16) {
        Interleave<int16_t>(data, [this](int32_t x, int frame) {
            const int dither = 2 * dither_[(ditherPosition_ + 1 + frame) % kDitherLength] - 128;
            return Limit16((Limit24(x) + dither) >> 8);
        });
        ditherPosition_ = (ditherPosition_ + frames_) % kDitherLength;
    }
}

}  // namespace audiointerface
