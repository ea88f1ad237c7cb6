#pragma once

#include <memory>
#include <string_view>
#include <vector>

#include "nfaudioout/files/readers/SoundFileReader.h"

class CFlacReader : public CSoundFileReader {
public:
    CFlacReader();
    ~CFlacReader() override;
    [[nodiscard]] bool Open(std::string_view path);
    int Read(int32_t* samples, int frames) override;
    bool Rewind() override;

private:
    struct Decoder;

    std::unique_ptr<Decoder> decoder_;
    std::vector<int32_t> waiting_;  // decoded, interleaved
    size_t taken_ = 0;
};
