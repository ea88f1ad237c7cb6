#pragma once

#include "stereogen/modules/base/StGenModule.h"
#include "stereogen/settings/ChainIdleSettings.h"

struct ChainBlockRecord;

// Test signals and response correction of the output stage: an oscillator, a calibration tone at one of 20 frequencies
// of the multiplex, and gain and phase of the composite at these frequencies.
//
// Blocks overlap. Signals come out windowed like all audio there, and go on in the next block where its new samples
// begin. Channel buffers are kOutsideRowFloats apart.
class TestSignalGenerator : public StGenModule {
public:
    static constexpr int kOutsideRowFloats = 25088;

    // TestSignalSettings::waveform. Other values are sines of osc_freq.
    enum Waveform {
        kSoftSquare = 1,  // up to 1/500 of the sample rate, then as the next
        kSquare = 2,      // band-limited; a sine from 1/40 of the sample rate up
        kFirstFixedTone = 3,
        kLastFixedTone = 8,
        kUnequalRamp = 9,  // between -ramp_low and ramp_high
        kEqualRamp = 10,
        kSweep = 11,      // 30 Hz to 60 kHz and back
        kWideSweep = 12,  // 10 Hz to 80 kHz and back
    };

    // TestSignalSettings::routing: what the channels behind the first one receive of the calibration tone. 4 and 5 mute
    // them and test single sidebands of the response.
    enum Routing { kMuteSecondOnly = -1, kOff = 0, kSame = 1, kFirstOnly = 2, kInverted = 3, kLower = 4, kUpper = 5 };

    explicit TestSignalGenerator(const TestSignalSettings& settings) : settings_(settings) {}
    void Reset() override;

    float oscillator_sample(float rate);  // -32768 to 32767

    // Writes count samples times weight; overlap is what the next block has in common with this one. Nothing happens
    // while the oscillator is off.
    void add_oscillator(const ChainBlockRecord& block, float* buffers, int channels, int count, int overlap,
                        float weight);

    // Ratio is the level. True when a tone was written.
    bool add_calibration_tone(const ChainBlockRecord& block, float* buffers, int channels, float ratio);

    // Out has room for 2^order + 2 floats.
    void correct_response(int order, float rate, const float* in, float* out);

    float ramp_high = 1, ramp_low = 1;  // of full scale
    float osc_scale = 1;
    bool osc_scaled = false;  // the oscillator stands at half of osc_scale
    float tone_attenuation = 0;

private:
    struct Oscillator {
        double phase = 0;  // cycles
        double sweep_hz = 400;
        double sweep_ratio = 1;  // a sample
    };

    double next_sweep_hz(double rate);
    double ramp(double phase) const;

    const TestSignalSettings& settings_;
    Oscillator oscillator_;
    double tone_phase_ = 0;  // radians
};
