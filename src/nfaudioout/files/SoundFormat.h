#pragma once

#include <cstdint>

// How the samples of a sound file are stored; the fields of a WAV file's "fmt " chunk.
struct SoundFormat {
    static constexpr uint16_t kPcm = 1, kFloat = 3, kExtensible = 0xFFFE;

    static SoundFormat Make(uint16_t tag, int channels, int sampleRate, int bitsPerSample) {
        const int frameBytes = channels * ((bitsPerSample + 7) / 8);
        return {.tag = tag,
                .channels = static_cast<uint16_t>(channels),
                .sampleRate = static_cast<uint32_t>(sampleRate),
                .bytesPerSecond = static_cast<uint32_t>(sampleRate) * static_cast<uint32_t>(frameBytes),
                .blockAlign = static_cast<uint16_t>(frameBytes),
                .bitsPerSample = static_cast<uint16_t>(bitsPerSample)};
    }
    bool IsFloat() const { return tag == kFloat || (tag == kExtensible && extensibleTag == kFloat); }
    int GetSampleBytes() const { return (bitsPerSample + 7) / 8; }

    uint16_t tag = kPcm;
    uint16_t channels = 0;
    uint32_t sampleRate = 0;
    uint32_t bytesPerSecond = 0;
    uint16_t blockAlign = 0;  // bytes of a frame
    uint16_t bitsPerSample = 0;
    uint16_t extensibleTag = 0;  // what an extensible file holds
};

enum class SoundResult : int {
    Ok = 0,
    CannotOpen = 50100,
    NotWave = 50101,
    UnknownFormat = 50102,  // also a format that contradicts itself
    NoFormatChunk = 50103,
    CannotCreate = 50104,
    WriteFailed = 50105,
    ReadFailed = 50106,
    FormatChunkCut = 50111,
    NoDataChunk = 50113,
    NoSamples = 50114,
    AiffChannels = 50116,
    NoMemory = 50118,
    NotOpen = 50119,
    NotForm = 50120,
    NotAiff = 50121,
    NoCommonChunk = 50122,
    NoSoundChunk = 50123,
    UnknownType = 50124,
    TooBig = 50126,
    End = 51000,  // of the samples; no error
};
