#include "nfcommonlib/audio/samples/SampleBuffers.h"

#include <algorithm>
#include <cstring>

namespace {

constexpr int kUnityGain = 4096;
constexpr int kGainBits = 12;

int32_t Scale(int32_t value, int gain) {
    return static_cast<int32_t>((int64_t{gain} * value) >> kGainBits);
}

int32_t AddWrapping(int32_t a, int32_t b) {
    return static_cast<int32_t>(static_cast<uint32_t>(a) + static_cast<uint32_t>(b));
}

bool ClipTo(int32_t* const* channels, int channelCount, int count, int32_t low, int32_t high) {
    int32_t changed = 0;
    for (int c = 0; c < channelCount; ++c) {
        int32_t* samples = channels[c];
        for (int i = 0; i < count; ++i) {
            const int32_t limited = std::clamp(samples[i], low, high);
            changed |= limited ^ samples[i];
            samples[i] = limited;
        }
    }
    return changed != 0;
}

}  // namespace

void CopyInt32(int32_t* dest, const int32_t* source, int count) {
    if (count > 0) std::memmove(dest, source, count * sizeof(int32_t));
}

void ScaleChannelsQ12(int32_t* const* channels, int channelCount, int count, int gain) {
    if (gain == kUnityGain) return;
    for (int c = 0; c < channelCount; ++c) {
        for (int i = 0; i < count; ++i) channels[c][i] = Scale(channels[c][i], gain);
    }
}

void AddInt32Buffer(int32_t* dest, const int32_t* source, int count) {
    for (int i = 0; i < count; ++i) dest[i] = AddWrapping(dest[i], source[i]);
}

bool ClipToInt16(int32_t* const* channels, int channelCount, int count) {
    return ClipTo(channels, channelCount, count, -32768, 32767);
}

bool ClipToInt24(int32_t* const* channels, int channelCount, int count) {
    return ClipTo(channels, channelCount, count, -8388608, 8388607);
}

// --- Idle: no program switches these on ---

void ShiftRight8Int32(int32_t* dest, const int32_t* source, int count) {
    for (int i = 0; i < count; ++i) dest[i] = source[i] >> 8;
}

void InterleaveQuad(const int32_t* const* channels, int32_t* dest, int count) {
    const int32_t *a = channels[0], *b = channels[1], *c = channels[2], *d = channels[3];
    for (int i = 0; i < count; ++i, dest += 4) {
        dest[0] = a[i];
        dest[1] = b[i];
        dest[2] = c[i];
        dest[3] = d[i];
    }
}

void DeinterleaveQuad(const int32_t* source, int32_t* const* channels, int count) {
    int32_t *a = channels[0], *b = channels[1], *c = channels[2], *d = channels[3];
    for (int i = 0; i < count; ++i, source += 4) {
        a[i] = source[0];
        b[i] = source[1];
        c[i] = source[2];
        d[i] = source[3];
    }
}

void AddScaledInt32Buffer(int32_t* dest, const int32_t* source, int gain, int count) {
    if (gain == kUnityGain) return AddInt32Buffer(dest, source, count);
    for (int i = 0; i < count; ++i) dest[i] = AddWrapping(dest[i], Scale(source[i], gain));
}
