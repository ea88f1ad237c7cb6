#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "nfcommonlib/audio/samples/SampleTypeConversion.h"

class CStringAbbr;

struct CFifoResamplerSettings {
    std::string name;
    bool mpxQuality = false;  // the filter quality may be overridden by "SrcQualityMPX" instead of "SrcQuality"
    bool adaptive = true;     // steer the ratio by the fill of the FIFO
    bool console = false;     // a debug console of its own shows how it steers
    int quality = 0;          // -2 (short filter) to 2
    int channels = 2;
    int targetLatency = 4096;  // fill to hold, samples per channel
    int overrunFactor = 3;     // the producer stops writing above this many target latencies
    int fifoSize = 32768;      // samples per channel; 0: from block size and target latency
    int blockSize = 1024;      // usual largest block of either side, samples per channel
    double inputRate = 44100.0;
    double outputRate = 48000.0;
    float pllThreshold = 0.2084f;  // thresholds: twice the deviation in samples for each kHz of output rate
    float pllCoarseThreshold = 10.0f;
    float pllStep = 1.0005f;  // factor of the ratio beyond the threshold
    float pllCoarseStep = 1.002f;
    float primeFactor = 1.0f;  // part of the target latency that output after a restart waits for

    void SetDefaultPll();
    void SetMpxPll();  // gentler steps, for composite signals
};

// Carries a stream from a producer on one clock to a consumer on another. The ratio of its filter is steered so that
// the FIFO between them stays at the target latency; output starts when that is reached.
//
// One thread puts, one gets. The rest may be called from any thread at any time, except Init and FreeAll, which need
// both sides quiet.
class CFifoResampler {
public:
    static constexpr int kNoOverride = -1000;

    CFifoResampler();
    ~CFifoResampler();
    CFifoResampler(const CFifoResampler&) = delete;
    CFifoResampler& operator=(const CFifoResampler&) = delete;

    // Filter quality for every resampler that is built from now on, from the keys "SrcQuality" and "SrcQualityMPX";
    // kNoOverride leaves it to the settings.
    static void SetQualityOverrides(int quality, int mpxQuality);

    void Init(const CFifoResamplerSettings& settings);
    void FreeAll();

    // 24-bit values in 32-bit words; the forms ending in 16 take 16-bit values. A null channel is silent.
    void PutSamples(const int32_t* const* channels, int frames);
    void PutSamples16(const int32_t* const* channels, int frames);
    void Put(const void* const* channels, int frames, SampleType kind);  // also Int16, Int32, Float32
    void GetSamples(int32_t* const* channels, int frames);
    void GetSamples16(int32_t* const* channels, int frames);
    void Get(void* const* channels, int frames, SampleType kind);

    // Starts the stream anew. The next put may build a new filter, which allocates.
    void SetRates(double inputRate, double outputRate);
    void SetTargetLatency(int samples);  // at most a third of the FIFO
    void SetAdaptive(bool adaptive);
    void RequestRestart();
    void ResetCounters();

    bool IsInitialised() const;
    bool IsPrimed() const;
    int GetUnderruns() const;
    int GetOverruns() const;
    double GetInputRate() const;
    double GetRatio() const;
    double GetFillRatio() const;  // average fill / target latency
    int GetTargetLatency() const;
    int GetMarginHigh() const;  // room left below twice the target latency at the highest fill of some two seconds
    int GetMarginLow() const;   // lowest fill left after a read in that time

    void GetStatusText(CStringAbbr& text) const;
    void GetRatioText(CStringAbbr& text) const;

private:
    struct Impl;
    std::unique_ptr<Impl> impl_;
};
