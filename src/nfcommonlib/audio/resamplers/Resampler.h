#pragma once

#include <atomic>
#include <cstdint>
#include <memory>

#include "nfcommonlib/audio/samples/SampleTypeConversion.h"

struct CResamplerSettings {
    double ratio = 0.0;  // output rate / input rate; 0: from the two rates
    int channels = 2;
    int inputRate = 0;   // Hz
    int outputRate = 0;  // Hz
    int fifoBlocks = 8;  // FIFO size in work lengths, when fifoSamples is 0
    int fifoSamples = 0;
    int blockSize = 512;      // usual input block in samples per channel
    bool enabled = true;      // off: samples pass unchanged
    bool fixedRatio = false;  // exact ratio of the two rates for ever; SetFactor has no effect
    int quality = 0;          // 0: short filter, 10: flat to 20 kHz
    float rollOff = 0.95f;    // fraction of the Nyquist frequency
};

// Converts a multichannel stream to another sample rate and queues it between a thread that feeds and one that takes.
// The ratio may be steered while it runs. It has gain 1 and never limits, so any integer scale passes; samples are
// 32-bit words of 16-bit scale unless a feed says otherwise.
//
// Feed and Get may run at the same time, each from one thread. All else may be called from any thread; Configure, Reset
// and SetFifoSize wait for both sides.
class CResampler {
public:
    static constexpr int kMaxChannels = 16;
    static constexpr int kHistorySamples = 128;

    CResampler();
    virtual ~CResampler();
    CResampler(const CResampler&) = delete;
    CResampler& operator=(const CResampler&) = delete;

    void Configure(const CResamplerSettings& settings);

    void Put(const int32_t* const* channels, int frames);
    // Kinds: Int16, Int16In32 and Int24In32 (its full scale comes out as 16-bit scale). Interleaved data stands in the
    // first array. A full FIFO drops its oldest samples.
    void Feed(const void* const* arrays, int frames, SampleType kind, bool interleaved);
    // Zeros, and nothing taken, while fewer frames wait.
    void Get(int32_t* const* channels, int frames);

    int GetBufferedSamples() const;
    int GetOverruns() const { return overruns_; }
    int GetUnderruns() const { return underruns_; }
    int GetDelay() const { return kHistorySamples; }  // input samples

    void SetFactor(double factor) { factor_ = factor; }  // from the next feed on
    void ZeroChannels(int32_t* const* channels, int frames) const;

    // --- Idle: no program switches these on ---
    int GetFreeSamples() const;
    void Discard(int frames);
    // Keeps what waits, and stays as it is while it is big enough and not far too big.
    void SetFifoSize(int samplesPerChannel);
    void Reset();
    void FreeBuffers();
    int GetWorkLength() const { return workLength_; }
    double GetFactor() const { return factor_; }

private:
    struct Impl;

    std::unique_ptr<Impl> impl_;
    std::atomic<double> factor_{1.0};
    std::atomic<int> workLength_{0};
    std::atomic<int> overruns_{0};
    std::atomic<int> underruns_{0};
};
