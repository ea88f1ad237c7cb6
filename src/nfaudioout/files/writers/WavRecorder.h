#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include "nfaudioout/files/SoundFile.h"

// Writes a 24-bit WAV file that other programs can read while it grows. Beyond 4 GB it becomes an RF64 file.
class CWavRecorder {
public:
    static constexpr int kHeaderBytes = kLongWavHeaderBytes;

    [[nodiscard]] bool Open(std::string_view path, int channels, int sampleRate);  // an older file is replaced
    bool IsOpen() const { return file_.has_value(); }

    // One row of full-scale 32-bit samples for each channel. False ends the recording: the disk is full.
    [[nodiscard]] bool Write(const int32_t* const* channels, int frames);
    void Close() { file_.reset(); }

private:
    std::optional<SoundFile> file_;
    std::vector<uint8_t> bytes_;
    uint32_t framesSinceHeader_ = 0;
};
