#pragma once

#include <string_view>
#include <vector>

#include "nfaudioout/files/SoundFileReader.h"
#include "platform/files/File.h"

class CWavReader : public CSoundFileReader {
public:
    [[nodiscard]] bool Open(std::string_view path);
    int Read(int32_t* samples, int frames) override;
    bool Rewind() override;

private:
    [[nodiscard]] bool ReadFormat(uint32_t bytes);

    platform::CFile file_;
    std::vector<uint8_t> buffer_;
    bool isFloat_ = false;
    int sampleBytes_ = 0;
    uint64_t dataStart_ = 0, dataEnd_ = 0;
    uint64_t position_ = 0;
};
