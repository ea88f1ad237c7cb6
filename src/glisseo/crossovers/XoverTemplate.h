#pragma once

#include <cstdint>
#include <span>

class CXoverTemplate;

// What a crossover tells or asks its owner.
struct CXover_CallbackRecord {
    enum Kind {
        kInput,         // the samples are about to be split; the owner may equalise them in place
        kNotification,  // see NotifyCallback
        kLatency,       // the owner answers by how many samples it delays the input
    };
    const CXoverTemplate* crossover;
    Kind kind;
    float* samples;
    int count;
    int callbackType;
    int channel;
};

class CXover_Callback {
public:
    virtual ~CXover_Callback() = default;
    virtual int OnXover(const CXover_CallbackRecord& record) = 0;
};

// Splits one channel into 2 to 7 bands that add up again. Everything but Init and Uninit belongs to the audio thread.
class CXoverTemplate {
public:
    static constexpr int kFewestBands = 2, kMaxBands = 7;

    virtual ~CXoverTemplate() = default;

    // The type tells crossovers apart that share one callback.
    void SetCallback(CXover_Callback* callback, int type, int channel);

    virtual void Init(int maximumBlock);
    virtual void Uninit();
    virtual void SetBands(int count, int sampleRate) = 0;
    virtual int GetBandCount() const { return bandCount_; }
    // The programme makes a jump. A long history is cleared; that of recursive filters has faded in milliseconds, so
    // they only tell the owner.
    virtual void NotifyCallback(int value) = 0;
    // How loud programme is in a band, in 16-bit sample units; thresholds are scaled by it. 0 when there is no such
    // band.
    virtual int GetBandLevelFactor(int band) const;
    virtual void ProcessInt(const int32_t* input, int32_t* const* bands, int count) = 0;
    virtual void ProcessFloat(float* input, float* const* bands, int count) = 0;  // changes the input
    virtual void SetBandGain(int band, double gain) = 0;
    virtual int GetLatency() const = 0;  // samples

    // --- Idle: no crossover minds these ---
    virtual void SetEngineOption(int /*option*/) {}
    virtual void SetResponseTable(std::span<const float> /*magnitudes*/) {}
    virtual void SetOption(int value) { option_ = value; }

protected:
    int Call(CXover_CallbackRecord::Kind kind, float* samples = nullptr, int count = 0) const;

    bool initialised_ = false;
    CXover_Callback* callback_ = nullptr;
    int callbackType_ = 0;
    int channel_ = 0;
    int bandCount_ = 0;
    int sampleRate_ = 0;
    int maximumBlock_ = 0;
    int option_ = 0;
};
