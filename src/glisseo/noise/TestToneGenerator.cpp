#include "glisseo/noise/TestToneGenerator.h"

#include <cmath>
#include <numbers>

namespace {

double Sine(double cycles) {
    return std::sin(2 * std::numbers::pi * cycles);
}

double LogBetween(double from, double to, double progress) {
    return from * std::pow(to / from, progress);
}

}  // namespace

void CTestToneGenerator::SetMode(int mode) {
    if (mode == mode_) return;
    mode_ = mode;
    position_ = 0;
    phase_ = 0;
}

void CTestToneGenerator::Process(int32_t* samples, int count) {
    if (!IsActive()) return;
    for (int i = 0; i < count; ++i) {
        samples[i] = static_cast<int32_t>(std::lround(NextSample()));
        phase_ += GetFrequencyHz() / sampleRate;
        phase_ -= std::floor(phase_);
        ++position_;
    }
}

double CTestToneGenerator::NextSample() {
    switch (mode_) {
        case kSquare:
            return GetProgress(1.0 / 50) < 0.5 ? level : -level;
        case kSine30Hz:
        case kSine30HzInverting:
            return level * Get30Hz(mode_ == kSine30HzInverting);
        case kCombo:
        case kComboInverting:
            return (level * Sine(phase_) + secondLevel * Get30Hz(mode_ == kComboInverting)) / 2;
        default:
            return level * Sine(phase_);
    }
}

// Of the oscillator that phase_ follows. At 0 Hz it rests at its zero crossing.
double CTestToneGenerator::GetFrequencyHz() const {
    switch (mode_) {
        case kSine400Hz:
        case kCombo:
        case kComboInverting:
            return 400;
        case kQuickSweep:
            return std::lerp(sweepFromHz, sweepToHz, GetProgress(1));
        case kSweep:
            return std::lerp(sweepFromHz, sweepToHz, GetProgress(10));
        case kLogSweep:
            return LogBetween(sweepFromHz, sweepToHz, GetProgress(10));
        case kSubsonicSweep5Hz:
            return LogBetween(0.5, 5, GetProgress(subsonicSweepSeconds_));
        case kSubsonicSweep30Hz:
            return LogBetween(0.5, 30, GetProgress(subsonicSweepSeconds_));
        case kBesselNull1:
            return 31187.3;
        case kBesselNull2:
            return 13586.8;
        case kBesselNull3:
            return 8666.8;
        case kSine:
            return frequencyHz;
        case kBesselSweep:
            return frequencyHz * (1 + 0.02 * Sine(GetProgress(5)));
        default:
            return 0;
    }
}

double CTestToneGenerator::GetProgress(double periodSeconds) const {
    const int64_t period = std::llround(periodSeconds * sampleRate);
    return period > 0 ? static_cast<double>(position_ % period) / static_cast<double>(period) : 0;
}

// A second holds whole cycles, so the inversion falls on a zero crossing.
double CTestToneGenerator::Get30Hz(bool inverts) const {
    const double value = Sine(30 * GetProgress(1));
    return inverts && GetProgress(2) >= 0.5 ? -value : value;
}
