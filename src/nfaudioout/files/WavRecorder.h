#pragma once

#include <array>
#include <cstdint>
#include <string_view>
#include <vector>

#include "platform/files/File.h"

// Writes a 24-bit WAV file that other programs can read while it grows. Beyond 4 GB it becomes an RF64 file.
class CWavRecorder {
public:
    static constexpr int kHeaderBytes = 80;
    static std::array<uint8_t, kHeaderBytes> MakeHeader(int channels, int sampleRate, uint64_t dataBytes);

    ~CWavRecorder() { Close(); }

    [[nodiscard]] bool Open(std::string_view path, int channels, int sampleRate);  // an older file is replaced
    bool IsOpen() const { return file_.IsOpen(); }

    // One row of full-scale 32-bit samples for each channel. False ends the recording: the disk is full.
    [[nodiscard]] bool Write(const int32_t* const* channels, int frames);
    void Close();

private:
    [[nodiscard]] bool UpdateHeader();

    platform::CFile file_;
    std::vector<uint8_t> buffer_;
    int channels_ = 0;
    int sampleRate_ = 0;
    uint64_t frames_ = 0;
    uint64_t framesInHeader_ = 0;
};
