#pragma once

#include <memory>
#include <string_view>

#include "nfaudioout/files/readers/SoundFileReader.h"

class CMpegStream;
struct mad_pcm;

class CMpegReader : public CSoundFileReader {
public:
    CMpegReader();
    ~CMpegReader() override;
    [[nodiscard]] bool Open(std::string_view path);
    int Read(int32_t* samples, int frames) override;
    bool Rewind() override;

private:
    const std::unique_ptr<CMpegStream> stream_;
    const mad_pcm* frame_ = nullptr;
    int taken_ = 0;
};
