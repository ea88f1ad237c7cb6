#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "nfaudioout/files/SoundFile.h"
#include "nfcommonlib/audio/samples/FileDumpInterface.h"

// Writes a WAV file. Its header is brought up to date four times a second, so that a crash leaves it playable.
class CWaveDump final : public CFileDumpInterface {
public:
    enum class Format { Pcm24 = 0, Pcm16 = 1, Pcm8 = 2, Float32 = 3 };
    static constexpr int64_t kHighestLimitBytes = 0xFFFFFFFC;

    ~CWaveDump() override { CloseDump(); }

    void SetFormat(Format format) { format_ = format; }  // before the file is opened
    int64_t GetTotal() override { return fileFrames_; }
    int64_t GetFileBytes() const { return fileBytes_; }  // of samples, as the limit is

    bool HasRoom() override { return limitBytes_ == 0 || fileBytes_ + largestWriteBytes_ < limitBytes_; }
    int Open(const std::string& fileName, int channels, int sampleRate) override;
    int Write(const void* data, int bytes) override;
    void Close() override { file_.reset(); }
    int GetWriteBlockBytes() override { return 8192; }
    void SetLimit(int64_t bytes) override;
    SampleType GetFileSampleType() override;
    bool ClipOnConvert() override { return format_ != Format::Float32; }

private:
    std::optional<SoundFile> file_;
    Format format_ = Format::Pcm16;
    std::vector<uint8_t> packed_;
    int64_t limitBytes_ = 0, largestWriteBytes_ = 0;
    int64_t fileBytes_ = 0, fileFrames_ = 0, framesInHeader_ = 0;
};
