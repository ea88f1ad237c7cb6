#pragma once

#include <array>
#include <cstdint>
#include <vector>

inline constexpr double kLoudnessFloorDb = -144;  // of silence

// Loudness range of a programme: what lies between its quiet and its loud parts, in LU.
struct EbuLraResult {
    bool valid = false;
    float low = -144, median = -144, high = -144;  // 10th, 50th and 95th percentile, dB
    float range = 0;
};

// Mean loudness of all values from one threshold upwards.
class CEbuIntegrator {
public:
    explicit CEbuIntegrator(int thresholdCentiDb);
    int GetThresholdAmplitude() const { return thresholdAmplitude_; }
    void Add(float energy) {
        sum_ += energy;
        ++count_;
    }
    double GetLoudness() const;  // -144 when empty
    void Reset() { sum_ = count_ = 0; }

private:
    int thresholdAmplitude_;  // 24-bit
    double sum_ = 0;
    int64_t count_ = 0;
};

// Histograms of short-term loudness in tenths of a dB, one for each gate that may turn out to be the right one.
class CEbuLra {
public:
    CEbuLra();
    void Add(int centiDb);
    EbuLraResult GetRange(int ungatedCentiDb) const;
    void Clear();

private:
    static constexpr int kGates = 51, kBins = 900;
    struct Histogram {
        std::array<int, kBins> bins{};
        int count = 0;

        // First bin from the loud side where the running total leaves this share below it; -1 with too few values.
        int FindPercentile(float share) const;
    };
    std::vector<Histogram> gates_;  // gate i lies at -20 - i dB
};

// Integrated loudness and loudness range after EBU R128. The gate that each of them needs is known only at the end, so
// there are sums for all possible ones; memory and work stay the same for a minute or a year. Values are hundredths of
// a dB. One thread at a time.
class CEbuGating {
public:
    void Init(int stepsPerDb);  // grid of the gates

    void AddMomentary(int centiDb);  // of 400 ms, every 100 ms
    void AddShortTerm(int centiDb);  // of 3 s, every 250 ms
    double GetIntegrated() const;    // dB; -144 for the first five values
    EbuLraResult GetRange() const;
    void Reset();

private:
    int stepsPerDb_ = 1;
    std::vector<CEbuIntegrator> integrators_;  // from -10 dB down; the last one takes all values
    CEbuLra range_;
    int64_t accepted_ = 0;
};
