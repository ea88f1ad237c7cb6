#pragma once

#include <cstdint>

// The signals by which a composite output and the transmitter behind it are lined up. For one thread; nothing here
// allocates. A change of frequency keeps the phase, a change of mode starts at a zero crossing.
class CTestToneGenerator {
public:
    // The numbers are stored in settings.
    enum Mode : int {
        kOff = 0,
        kSine400Hz = 1,
        kSquare = 3,      // 50 Hz
        kQuickSweep = 4,  // linear, over the sweep range in 1 s
        // At 75 kHz deviation these tones cancel an FM carrier: the first three zeros of the Bessel function J0.
        kBesselNull1 = 5,
        kBesselNull2 = 6,
        kBesselNull3 = 7,
        kSweep = 14,     // linear, in 10 s
        kLogSweep = 15,  // in 10 s
        kSine30Hz = 16,
        kSubsonicSweep5Hz = 23,  // logarithmic, from 0.5 Hz
        kSubsonicSweep30Hz = 24,
        kSine30HzInverting = 25,  // turned over every second
        kSilence = 28,
        kSine = 29,         // at frequencyHz
        kBesselSweep = 30,  // 2 % to either side of frequencyHz and back, in 5 s
        kCombo = 31,        // 400 Hz and 30 Hz, each at half its level
        kComboInverting = 32,
    };

    explicit CTestToneGenerator(int subsonicSweepMs = 60000) : subsonicSweepSeconds_(subsonicSweepMs / 1000.0) {}

    void SetMode(int mode);  // an unknown one gives silence
    bool IsActive() const { return mode_ != kOff; }

    // Replaces the samples while it is active.
    void Process(int32_t* samples, int count);

    int sampleRate = 192000;
    int32_t level = 32000;        // peak
    int32_t secondLevel = 32000;  // of the 30 Hz in the combinations
    double sweepFromHz = 25, sweepToHz = 16500;
    double frequencyHz = 1000;

private:
    double NextSample();
    double GetFrequencyHz() const;
    double GetProgress(double periodSeconds) const;  // from 0 to 1, again and again
    double Get30Hz(bool inverts) const;

    const double subsonicSweepSeconds_;
    int mode_ = kOff;
    int64_t position_ = 0;  // samples since the mode was set
    double phase_ = 0;      // in cycles
};
