#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "glisseo/equaliser/BiQuadMC.h"
#include "glisseo/equaliser/EqKind.h"
#include "glisseo/fft/FftFilterGenerator.h"
#include "glisseo/fft/FftInstance.h"
#include "nfcommonlib/audio/samples/DelayCalculator.h"
#include "nfcommonlib/data/buffers/Fifo.h"
#include "nfcommonlib/threads/Handover.h"
#include "nfcommonlib/threads/SimpleMutex.h"
#include "nfcommonlib/threads/SimpleThread.h"

struct FftEqBand {
    enum Direction : int16_t { kZeroPhase, kForward, kBackward };

    float gainDb = 0;
    float frequency = 1000;
    float bandwidth = 1;  // octaves
    int32_t kind = kEqPeaking;
    int16_t direction = kZeroPhase;
    bool enabled = true;

    bool IsActive() const;
    bool operator==(const FftEqBand&) const = default;
};

// What equalisers of this family share: the wanted bands, which their owner writes, and the applied ones.
class CFftParametricEq_Base {
public:
    virtual ~CFftParametricEq_Base() = default;
    virtual void Update() = 0;  // applies changes of the bands and the sample rate

    std::vector<FftEqBand> bands;

protected:
    void SetBandCount(int count);  // third-octave steps from 25 Hz, all flat

    std::vector<FftEqBand> appliedBands_;
};

struct FftEqSettings {
    int sampleRate = 44100;  // 0: the design waits for SetSampleRate and Update
    int channels = 2;
    int order = 9;
    int bandCount = 32;
    int maximumBlock = 8192;  // of Process

    // --- Idle: no program sets these, so their defaults hold ---
    bool synchronous = true;  // false: a thread of its own does the filtering of Process
    bool iirDesign = false;   // the bands are designed as recursive filters too, which the owner may run
    int iirSampleRate = 44100;
    bool floatSamples = false;
};

class CFftParametricEq;

// Idle: no program has one. May change the filter while it is designed: the impulse response at four times the sample
// rate, the same as floats, after the low-pass, and the finished taps.
class CFftParametricEq_Callback {
public:
    virtual ~CFftParametricEq_Callback() = default;
    virtual void OnImpulseResponse(CFftParametricEq&, std::span<double>) {}
    virtual void OnFloatResponse(CFftParametricEq&, std::span<float>) {}
    virtual void OnLowPassedResponse(CFftParametricEq&, std::span<float>) {}
    virtual void OnTaps(CFftParametricEq&, std::span<float>) {}
};

// Parametric equaliser that runs as one FIR filter of 2^order + 1 taps, so its cost doesn't depend on the bands and
// most of them need no phase shift. The impulse response is computed at four times the sample rate, where the bands
// keep their shape up to the highest frequencies. The filter delays by half a block.
//
// Audio takes one of two ways, always on one thread: whole blocks channel by channel (ProcessChannelInt, ...Float), or
// calls of any length (Process). Everything else belongs to the owner, whose changes take effect at a block start.
class CFftParametricEq : public CSimpleThreadHandler, public CFftParametricEq_Base {
public:
    CFftParametricEq() = default;
    ~CFftParametricEq() override;

    void Init(const FftEqSettings& settings);
    void InitSimple(int sampleRate, int channels, int order, bool synchronous);
    void Uninit();
    bool IsInitialised() const { return initialised_; }

    void SetSampleRate(int sampleRate);
    void Update() override;
    void Reset();  // the stream begins anew

    // Exactly one block, else the samples stay as they are.
    void ProcessChannelFloat(float* samples, int channel, int count);

    // Buffers of 32-bit integers or floats, as the settings say.
    void Process(const void* const* in, void* const* out, int samples);
    void ProcessInPlace(void* const* buffers, int samples) { Process(buffers, buffers, samples); }

    int GetBlockLength() const { return block_; }

    // Of the present design: 2^order / 2 gains from 0 Hz upwards, and a 0. Any thread.
    void GetMagnitudeResponse(std::span<float> magnitudes) const;

    // --- Idle: no program switches these on ---
    void SetCallback(CFftParametricEq_Callback* callback) { callback_ = callback; }
    void SetSkipWhenFlat(bool skip) { skipWhenFlat_ = skip; }  // Process leaves the audio alone then
    int GetActiveBandCount() const { return activeBands_; }
    int GetDropCount() const { return drops_; }  // overruns and underruns of the FIFOs, in blocks
    // With iirDesign, one for each band. Update changes them, so it may not run while they filter.
    std::span<CBiQuadMC> GetIirBands() { return iirBands_; }
    bool IsAnyIirBandActive() const { return anyIirBandActive_; }
    void SetAntiAliasFilter(double ratio, int order);  // before Init; the ratio is of half the sample rate
    void Wake();
    void ProcessChannelInt(int32_t* samples, int channel, int count);

private:
    void ThreadProc(CSimpleThread& thread) override;
    void Design();
    void DesignIirBands();
    int ApplyBands(std::span<double> response) const;
    std::vector<float> DesignTaps();
    void StoreResponse(std::span<const float> taps);
    template <class Sample>
    void FilterBlock(Sample* samples, size_t channel, const float* kernel);
    template <class Sample>
    void ProcessChannel(Sample* samples, int channel, int count);
    void ClearHistory();
    void RunBlocks();
    bool Restart();
    bool IsOutputReady(int samples);

    struct Channel {
        explicit Channel(int order, int fifoBytes);
        CFFT_Instance instance;
        CFifo input, output;
    };

    FftEqSettings settings_;
    bool initialised_ = false;
    int block_ = 0;
    double antiAliasRatio_ = 0.9433f;
    int antiAliasOrder_ = 9;
    CFftParametricEq_Callback* callback_ = nullptr;

    CSimpleMutex designMutex_{"CFftParametricEq::mutex"};
    int designedRate_ = 0;
    CHandover<FftKernel> kernel_;
    std::vector<std::atomic<float>> response_;
    std::atomic<int> activeBands_{0};
    std::vector<CBiQuadMC> iirBands_;
    bool anyIirBandActive_ = false;

    std::vector<std::unique_ptr<Channel>> channels_;
    std::vector<int32_t> intBlock_;  // belongs to the thread that filters: the audio thread or the worker
    std::vector<float> floatBlock_;
    CDelayCalculator delay_;
    std::unique_ptr<CSimpleThread> thread_;
    std::atomic<bool> skipWhenFlat_{false};
    std::atomic<bool> resetRequested_{false};
    std::atomic<bool> workerMustForget_{false};  // set by the audio thread, cleared by the worker
    bool restarting_ = false;                    // the rest is the audio thread's
    bool workerWasAsked_ = false;
    bool primed_ = false;
    int preRoll_ = 0;  // samples of silence before the first output of the worker
    std::atomic<int> drops_{0};
};
