#pragma once

#include <cstdint>

// Sine test tone as 32-bit samples, the same in all channels. 440 Hz at 48 kHz until told otherwise.
class CToneGenerator {
public:
    virtual ~CToneGenerator() = default;

    void SetFrequency(double hz, double sampleRate);
    void SetAmplitude(double amplitude) { amplitude_ = amplitude; }        // 1.0 = full scale
    void SetFullScale24(bool fullScale24) { fullScale24_ = fullScale24; }  // 24 bits, else 16
    void Generate(int32_t* const* channelData, int channels, int frames);

private:
    bool fullScale24_ = false;
    double phaseStep_ = 6.283185307179586 * 440 / 48000;  // radians a frame
    double phase_ = 0;
    double amplitude_ = 1.0;
};
