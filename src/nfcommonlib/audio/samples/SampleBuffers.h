#pragma once

#include <cstdint>

// Plain work on 32-bit integer audio. Counts are samples for each channel; gains are in 1/4096.

void CopyInt32(int32_t* dest, const int32_t* source, int count);

void ScaleChannelsQ12(int32_t* const* channels, int channelCount, int count, int gain);
void AddInt32Buffer(int32_t* dest, const int32_t* source, int count);  // wraps

// True when any value had to be limited.
bool ClipToInt16(int32_t* const* channels, int channelCount, int count);
bool ClipToInt24(int32_t* const* channels, int channelCount, int count);

// --- Idle: no program switches these on ---

void ShiftRight8Int32(int32_t* dest, const int32_t* source, int count);  // full 32-bit scale to 24 bits in 32
void InterleaveQuad(const int32_t* const* channels, int32_t* dest, int count);
void DeinterleaveQuad(const int32_t* source, int32_t* const* channels, int count);
void AddScaledInt32Buffer(int32_t* dest, const int32_t* source, int gain, int count);
