#pragma once

#include <atomic>
#include <cstdint>
#include <string>
#include <vector>

#include "glisseo/mixing/Delay.h"
#include "newframeworklib/audio/NfAudioClient.h"
#include "nfaudioout/files/writers/WaveDump.h"
#include "nfcommonlib/audio/DitheredVolumeControl.h"
#include "nfcommonlib/data/buffers/MultiFifo.h"
#include "nfcommonlib/text/StringAbbr.h"

struct CNfAudioRecStartParams {
    CNfAudioSet* source = nullptr;
    // What PushAudio will bring; with a source these are taken from it.
    int sampleRate = 0, channels = 0;
    bool samples24 = false;

    CSimpleThread* thread = nullptr;  // is woken when Process has work; may be absent
    std::string path;                 // without extension
    float gainDb = 0;
    int voxDelayMs = 0;    // of silence, after which the recording pauses; 0: never. May change while it runs
    bool reduced = false;  // FLAC
    CWaveDump::Format waveFormat = CWaveDump::Format::Pcm24;
    int mp3Kbps = 320;
    int bufferMs = 20000;  // how long the disk may stall
};

// One recording, which may run through several files. The audio thread only fills a queue; the recorder's thread, to
// which every other operation belongs, takes blocks from there through the gain, the silence pause and a short delay
// to the file. The delay lets a pause end a moment before the sound that ends it.
//
// A writer for a format derives from it and calls Stop in its own destructor.
class CNfAudioRecCommon : private CNfAudioClient {
public:
    [[nodiscard]] bool Start(const CNfAudioRecStartParams& params);  // when it fails, the status tells why
    void Process();
    // No file is ever replaced: the new one gets " (2)" and so on. One that is left without audio is removed.
    void NewFile(const std::string& path);
    void Stop();  // writes all that is still on its way

    void PushAudio(const int32_t* const* channels, int channelCount, int frames);  // audio thread

    int64_t GetFramesWritten() const { return fileFrames_; }  // to the current file
    virtual bool IsFileFull() { return false; }               // it is time for NewFile
    bool IsStopped() const { return fault_ != Fault::None; }  // by itself, and for good
    CStringAbbr GetStatusText() const;
    CNfAudioRecStartParams& GetParams() { return params_; }

protected:
    enum class Fault { None, Overrun, RateChanged, Write, SizeLimit, Multichannel, CannotOpen, Encoder };

    struct Traits {
        const char* extension;
        int channelGroup;
        int blockFrames;
        int delayFrames;           // of the delay line here
        int shapeDelayFrames = 0;  // what Shape adds to it
        bool timeRunsOn = false;   // the status shows the time of all files together
    };
    explicit CNfAudioRecCommon(const Traits& traits) : traits_(traits) {}

    // The format's part. GetParams tells rate, channels and width.
    virtual Fault Prepare() = 0;
    virtual Fault OpenFile(const std::string& fileName) = 0;
    virtual bool IsAudible(const int32_t* const* block, int frames) = 0;
    virtual void Shape(int32_t* const* /*block*/, int /*frames*/) {}
    virtual Fault Write(const int32_t* const* channels, int frames) = 0;
    virtual Fault CloseFile(bool isLast) = 0;

private:
    void OnAudio(const int32_t* const* buffers, int channels, int frames) override;
    void OnSourceChanged() override { Fail(Fault::RateChanged); }

    void TakeSourceFormat();
    void BeginFile(const std::string& path);
    void EndFile(bool isLast);
    void ProcessBlock();
    bool IsPaused();
    void WriteBlock();
    void Fail(Fault fault);
    bool CanWrite() const;
    int GetQueuedFrames() const;

    const Traits traits_;
    CNfAudioRecStartParams params_;
    CMultiFifo fifo_;
    std::atomic<Fault> fault_{Fault::None};  // the first one
    bool fileFailed_ = false;
    std::string fileName_;  // empty while none is open

    std::vector<int32_t> samples_;
    std::vector<int32_t*> block_;
    CDitheredVolumeControl gain_;
    CDelay delay_;
    int64_t takenFrames_ = 0;    // from the queue
    int64_t delayedFrames_ = 0;  // that have left the delay; below 0 while its first silence does
    int64_t framesUntilPause_ = 0;
    bool isPaused_ = false;
    int64_t fileFrames_ = 0, allFrames_ = 0;
};
