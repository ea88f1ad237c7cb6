#pragma once

#include <cstdint>
#include <memory>

#include "nfcommonlib/audio/samples/FileDumpInterface.h"

// Writes a FLAC file. Each frame goes to the system as soon as it is encoded, and one that the disk cannot take whole
// is taken back, so that the file can be played whenever and however the writing ends.
class CFlacDump final : public CFileDumpInterface {
public:
    CFlacDump();
    ~CFlacDump() override;

    // Of what has been encoded into the current file.
    int64_t GetTotal() override { return fileFrames_; }
    int64_t GetFileBytes() const { return fileBytes_; }

    bool HasRoom() override { return limitBytes_ == 0 || fileBytes_ < limitBytes_; }
    int Open(const std::string& fileName, int channels, int sampleRate) override;
    int Write(const void* data, int bytes) override;
    void Close() override;
    int GetWriteBlockBytes() override { return 8192; }
    void SetLimit(int64_t bytes) override { limitBytes_ = bytes; }
    SampleType GetFileSampleType() override { return samples24 ? SampleType::Int24In32 : SampleType::Int16In32; }

    bool samples24 = false;  // before the file is opened

private:
    struct Encoder;

    std::unique_ptr<Encoder> encoder_;
    int64_t limitBytes_ = 0;
    int64_t fileFrames_ = 0, fileBytes_ = 0;
};
