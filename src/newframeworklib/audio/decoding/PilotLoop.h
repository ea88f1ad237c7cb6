#pragma once

// Locks to the 19 kHz pilot of a composite and regenerates the 38 kHz subcarrier from it. It locks within about a third
// of a second, to a pilot that is up to 10 Hz off.
class CPilotLoop {
public:
    void Reset(int sampleRate, double fullScale);

    // Takes the next sample and answers the subcarrier at it: sin 2a for a pilot sin a, 0 without a pilot.
    float Follow(float sample) {
        const double subcarrier = isLocked_ ? 2 * sine_ * cosine_ : 0;
        inPhaseSum_ += sample * sine_;
        quadratureSum_ += sample * cosine_;
        const double nextSine = sine_ * stepCosine_ + cosine_ * stepSine_;
        cosine_ = cosine_ * stepCosine_ - sine_ * stepSine_;
        sine_ = nextSine;
        if (++summed_ == kSamplesPerCorrection) Correct();
        return static_cast<float>(subcarrier);
    }

    bool IsLocked() const { return isLocked_; }

private:
    static constexpr int kSamplesPerCorrection = 32;
    void Correct();
    void SetOffset(double radiansPerSecond);

    double sampleRate_ = 1, fullScale_ = 1;
    double sine_ = 0, cosine_ = 1;          // the oscillator
    double stepSine_ = 0, stepCosine_ = 1;  // its turn for each sample
    double inPhaseSum_ = 0, quadratureSum_ = 0;
    int summed_ = 0;
    double inPhase_ = 0, quadrature_ = 0;  // the pilot against the oscillator; 1 is full scale
    double level_ = 0;                     // of the part that stays in phase
    double drift_ = 0;                     // radians per second
    bool isLocked_ = false;
};
