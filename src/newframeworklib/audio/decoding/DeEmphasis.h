#pragma once

// Takes the treble boost of a broadcast signal out again: first order, unity at 0 Hz. A bilinear filter would be
// 3.6 dB low at 15 kHz with a rate of 48 kHz, so this one has the pole of the analogue network and a zero that makes
// it meet the analogue curve near the top of the band.
class CDeEmphasis {
public:
    static constexpr int kNrsc = -1, kNone = 0;  // in place of a time constant

    // May be called with every block; keeps the state.
    void Set(int microseconds, int sampleRate);

    float Process(float sample) {
        // The offset is far below one step of the samples, and keeps the state from becoming denormal in silence.
        lastOutput_ = direct_ * sample + delayed_ * lastInput_ + pole_ * lastOutput_ + 1e-10f;
        lastInput_ = sample;
        return lastOutput_;
    }

private:
    int microseconds_ = kNone, sampleRate_ = 0;
    float direct_ = 1, delayed_ = 0, pole_ = 0;
    float lastInput_ = 0, lastOutput_ = 0;
};
