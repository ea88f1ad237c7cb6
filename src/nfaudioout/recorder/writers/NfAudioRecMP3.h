#pragma once

#include <array>
#include <memory>
#include <vector>

#include "glisseo/detectors/RmsDetector.h"
#include "nfaudioout/recorder/writers/NfAudioRecCommon.h"
#include "platform/files/File.h"

struct lame_global_struct;

// Records a set as it is heard, so a composite is decoded. Files hold whole frames only, and each can be played alone;
// put one after the other, those of one recording are one stream without a gap.
class CNfAudioRecMP3 final : public CNfAudioRecCommon {
public:
    CNfAudioRecMP3();
    ~CNfAudioRecMP3() override { Stop(); }

private:
    Fault Prepare() override;
    Fault OpenFile(const std::string& fileName) override;
    bool IsAudible(const int32_t* const* block, int frames) override;
    Fault Write(const int32_t* const* channels, int frames) override;
    Fault CloseFile(bool isLast) override;

    Fault Store(int encodedBytes);
    size_t CountWholeFrameBytes() const;

    std::unique_ptr<lame_global_struct, int (*)(lame_global_struct*)> encoder_;
    CRmsDetector detector_;
    std::array<std::vector<float>, 2> floats_;
    std::vector<uint8_t> encoded_;  // by the last call of the encoder
    std::vector<uint8_t> unwritten_;
    platform::CFile file_;
};
