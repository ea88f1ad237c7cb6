#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "nfcommonlib/audio/MeterDelayManager.h"
#include "nfcommonlib/data/buffers/MultiFifo.h"
#include "nfcommonlib/threads/SimpleThread.h"

class CGlisseoCore;

struct SpeechDetectorMeterData {
    int32_t blocks;
    bool speech;
};

struct SpeechDetectorConfig {
    bool threaded = false;
    std::vector<CGlisseoCore*> cores;  // the first of them overrides what follows
    int meterRingLength = 500;
    int sampleRate = 48000;
    int channels = 2;  // 6 is 5.1
    bool samples24 = false;
};

// Idle: the engine has no speech detector. Listens to the programme, tells cores when it is speech, and keeps a meter
// record of each verdict. How speech is recognised is left to a derived class, which must call Stop in its destructor.
class CSpeechDetector : public CMeterDelayManager<SpeechDetectorMeterData>, private CSimpleThreadHandler {
public:
    void Configure(const SpeechDetectorConfig& config);  // not while it is fed
    void Stop();

    // The audio thread. A threaded detector that falls behind misses audio.
    void Feed(const int32_t* const* channels, int count);

protected:
    const SpeechDetectorConfig& GetConfig() const { return config_; }
    void SetSpeech(bool speech);

private:
    virtual void ConfigureDetectors() = 0;
    virtual void Process(const int32_t* const* channels, int count) = 0;

    void Listen(const int32_t* const* channels, int count);
    void ThreadProc(CSimpleThread& thread) override;

    SpeechDetectorConfig config_;
    bool speech_ = false;
    CMultiFifo fifo_;
    std::unique_ptr<CSimpleThread> thread_;
};
