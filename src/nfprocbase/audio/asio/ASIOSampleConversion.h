#pragma once

#include <cstdint>

#include "platform/sound/SoundDriver.h"

// Samples between a sound driver's types and 32-bit channel buffers, whose full scale is 2^23 or 2^15. Gains are in
// 1/0x8000.

inline constexpr int kUnityChannelGain = 0x8000;
inline constexpr int32_t kUnityRampState = 0x40000000;

enum class ChannelScale { Bits16, Bits24 };

// At unity the sample's upper bits are taken as they are; otherwise they are dithered with noise that the seed begins.
void ConvertDriverInput(platform::SoundSampleType type, const void* source, int32_t* dest, int count,
                        ChannelScale scale, int gain, uint32_t ditherSeed);

// Limits to full scale. The gain, at most unity, is approached within some thousand samples; the state belongs to the
// channel.
void ConvertDriverOutput(platform::SoundSampleType type, const int32_t* source, void* dest, int count,
                         ChannelScale scale, int gain, int32_t& rampState);
