#pragma once

#include <cstdint>

namespace aoip {

// The numbers are those of the routing protocol and the remote GUI.
enum StreamKind : int32_t { kStreamStandard, kStreamSurround, kStreamMpx, kStreamMpxPlus };

inline constexpr int kMediaClockRate = 48000;  // Hz; times and buffer sizes are counted in its samples
inline constexpr int kMediaSamplesPerMs = kMediaClockRate / 1000;
inline constexpr int kMaxStreamChannels = 8;
inline constexpr int kMaxPayloadBytes = 1440;

constexpr bool IsMpxStreamKind(int kind) {
    return kind == kStreamMpx || kind == kStreamMpxPlus;
}
constexpr int StreamKindChannels(int kind) {
    return IsMpxStreamKind(kind) ? 1 : kind == kStreamSurround ? kMaxStreamChannels : 2;
}
constexpr int StreamKindRateFactor(int kind) {
    return kind == kStreamMpx ? 4 : kind == kStreamMpxPlus ? 8 : 1;
}
constexpr int StreamKindSampleRate(int kind) {
    return kMediaClockRate * StreamKindRateFactor(kind);
}
constexpr int StreamKindSampleBits(int kind) {
    return IsMpxStreamKind(kind) ? 16 : 24;
}
// The multicast group of channel number 0.
constexpr uint32_t StreamKindBase(int kind) {
    return IsMpxStreamKind(kind) ? 0xEFC80000 : kind == kStreamSurround ? 0xEFC40000 : 0xEFC00000;
}

constexpr StreamKind StreamKindOfGroup(uint32_t group) {
    const uint32_t base = group & 0xFFFF0000;
    return base == StreamKindBase(kStreamMpx)        ? kStreamMpx
           : base == StreamKindBase(kStreamSurround) ? kStreamSurround
                                                     : kStreamStandard;
}

constexpr int StreamKindPayloadType(int kind, int emphasisUs) {
    switch (kind) {
        case kStreamStandard:
            return 96;
        case kStreamSurround:
            return 99;
        case kStreamMpx:
            return emphasisUs == 50 ? 111 : 112;
        case kStreamMpxPlus:
            return emphasisUs == 50 ? 113 : 114;
        default:
            return 0;
    }
}

// A composite stream tells its format by its payload type.
struct MpxPayload {
    int sampleRate;
    bool isLittleEndian;
    int emphasisUs;
};
constexpr bool IsMpxPayloadType(int type) {
    return type >= 107 && type <= 114;
}
constexpr MpxPayload DescribeMpxPayload(int type) {
    const bool isPlus = type == 109 || type == 110 || type == 113 || type == 114;
    return {StreamKindSampleRate(isPlus ? kStreamMpxPlus : kStreamMpx), type <= 110, type % 2 == 1 ? 50 : 75};
}

constexpr bool IsValidPacketShape(int samples, int channels, int bytesPerSample) {
    if (samples % 2 != 0 || (samples > 64 && samples % 4 != 0)) return false;
    if (samples > 128 && samples % 12 != 0 && samples % 16 != 0) return false;
    return int64_t{samples} * channels * bytesPerSample <= kMaxPayloadBytes;
}

}  // namespace aoip
