#pragma once

#include "nfaudioout/files/writers/FlacDump.h"
#include "nfaudioout/files/writers/WaveDump.h"
#include "nfaudioout/recorder/writers/LossyFLAC.h"
#include "nfaudioout/recorder/writers/NfAudioRecCommon.h"

// What the writers of FLAC and WAV files share: they record a set's own channels through a file dump.
class CNfAudioRecDump : public CNfAudioRecCommon {
protected:
    CNfAudioRecDump(const char* extension, bool timeRunsOn);

    virtual CFileDumpInterface& GetDump() = 0;
    Fault Prepare() override;
    void Shape(int32_t* const* block, int frames) override { reducer_.Delay(block, frames); }

    CLossyFLAC reducer_;

private:
    Fault OpenFile(const std::string& fileName) override;
    bool IsAudible(const int32_t* const* block, int frames) override;
    Fault Write(const int32_t* const* channels, int frames) override;
    Fault CloseFile(bool isLast) override;
};

// Always 16 bits.
class CNfAudioRecFlac final : public CNfAudioRecDump {
public:
    CNfAudioRecFlac() : CNfAudioRecDump(".flac", true) {}
    ~CNfAudioRecFlac() override { Stop(); }

private:
    CFileDumpInterface& GetDump() override { return dump_; }
    void Shape(int32_t* const* block, int frames) override;

    CFlacDump dump_;
};

class CNfAudioRecWave final : public CNfAudioRecDump {
public:
    static constexpr int64_t kMaxSampleBytes = 0xFFFFFF00;  // with the header, sizes must fit into 32 bits

    explicit CNfAudioRecWave(int64_t limitBytes = kMaxSampleBytes);
    ~CNfAudioRecWave() override { Stop(); }

    // Early enough for all that the queue may hold.
    bool IsFileFull() override { return dump_.GetFileBytes() > limitBytes_ - limitBytes_ / 32; }

private:
    CFileDumpInterface& GetDump() override { return dump_; }
    Fault Prepare() override;

    const int64_t limitBytes_;
    CWaveDump dump_;
};
