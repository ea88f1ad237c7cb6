#pragma once

#include <cstdint>

#include "nfaudioout/files/SoundFormat.h"

// Between the interleaved, little-endian samples of files and devices and one buffer of 32-bit words for each channel.
// Of a frame only as many channels are converted as there are planes; planes beyond its channels are left alone.

// To a full scale of 16, 24 or 32 bits. Samples of 8 bits convert to nothing.
void ConvertToPlanar(const uint8_t* data, int32_t* const* planes, const SoundFormat& format, int planeCount, int frames,
                     int targetBits);

void Int16ToPlanar(const uint8_t* data, int32_t* const* planes, int channels, int planeCount, int frames,
                   int targetBits);
void Int24ToPlanar(const uint8_t* data, int32_t* const* planes, int channels, int planeCount, int frames,
                   int targetBits);
void Int32ToPlanar(const uint8_t* data, int32_t* const* planes, int channels, int planeCount, int frames,
                   int targetBits);
// Limited to full scale; what is no number is silence.
void Float32ToPlanar(const uint8_t* data, int32_t* const* planes, int channels, int planeCount, int frames,
                     int targetBits);

// Shifted left (right when negative) and limited. Channels without a plane are silent.
void PlanarToInt24(const int32_t* const* planes, uint8_t* out, int planeCount, int channelCount, int frames, int shift);

// A straight line from silence, or down to it.
void FadePlanar(int32_t* const* planes, int channelCount, int frames, bool fadeOut);
