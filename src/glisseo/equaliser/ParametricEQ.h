#pragma once

#include <cstdint>

#include "glisseo/equaliser/EqSection.h"

// One equaliser section for one channel, in single precision. Flat until it is designed.
class CParametricEQ {
public:
    virtual ~CParametricEQ() = default;

    // An unknown kind changes nothing. Bandwidths are octaves, at least 0.02. What the filter holds of the signal
    // stays.
    void Design(int kind, double gainDb, double frequency, double sampleRate, double bandwidth);

    void ProcessFloat(float* samples, int count);
    void ProcessInt(int32_t* samples, int count);  // truncates toward zero

    void Reset() { history_ = {}; }

    float outputGain = 1;

protected:
    void Design(int kind, double gainDb, double frequency, double sampleRate, double bandwidth,
                double minimumBandwidth);

private:
    template <class Sample>
    void Run(Sample* samples, int count);

    EqSection<float> section_;
    EqHistory<float> history_;
};

// The same section as filters outside the processing core use it: at least 0.05 octaves wide.
class CBiQuad : public CParametricEQ {
public:
    void Design(int kind, double gainDb, double frequency, double sampleRate, double bandwidth);
    void Process(float* samples, int count) { ProcessFloat(samples, count); }
    void Process(int32_t* samples, int count) { ProcessInt(samples, count); }
    double GetGainDb() const { return gainDb_; }

private:
    double gainDb_ = 0;
};
