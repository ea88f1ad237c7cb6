#pragma once

#include <cstdint>
#include <string>

#include "nfaudioout/files/SoundFormat.h"
#include "platform/files/File.h"

// What stands before the samples in WAV and AIFF files.

struct SoundLayout {
    SoundFormat format;
    uint64_t dataStart = 0;
    uint64_t dataSize = 0;  // whole frames, and no more than the file holds
};

// A format that these accept is safe to calculate with: channels, bits and the size of a frame agree.
SoundResult ParseWavHeader(platform::CFile& file, SoundLayout& layout);  // RF64 too
SoundResult ParseAiffHeader(platform::CFile& file, SoundLayout& layout);

std::string MakeWavHeader(const SoundFormat& format, uint64_t dataSize);
std::string MakeAiffHeader(const SoundFormat& format, uint64_t dataSize);

// A WAV header with room for 64-bit sizes. From 4 GB on it uses them, as an RF64 header.
inline constexpr int kLongWavHeaderBytes = 80;
std::string MakeLongWavHeader(const SoundFormat& format, uint64_t dataSize);
