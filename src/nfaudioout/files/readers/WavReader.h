#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "nfaudioout/files/SoundFile.h"
#include "nfaudioout/files/readers/SoundFileReader.h"

// A SoundFile of 16 bits or more as a stream of frames.
class CWavReader : public CSoundFileReader {
public:
    [[nodiscard]] bool Open(std::string_view path, SoundFile::Type type = SoundFile::Type::Wav);
    const SoundFormat& GetFormat() const { return *file_->GetFormat(); }
    int Read(int32_t* samples, int frames) override;
    bool Rewind() override;

private:
    std::optional<SoundFile> file_;
    std::vector<uint8_t> bytes_;
};
