#pragma once

#include <array>
#include <cstdint>

#include "newframeworklib/audio/decoding/DeEmphasis.h"
#include "newframeworklib/audio/decoding/PilotLoop.h"

// A stereo decoder: turns a composite into left and right at a quarter of its rate, flat to 15 kHz. 100 % modulation,
// which is 0.96875 of full scale, comes out as full scale. Without a pilot both channels carry the sum.
//
// One thread calls it, which may be an audio thread: nothing here allocates.
class CMpxDecoder {
public:
    static constexpr int kDecimation = 4;
    static constexpr int kLowestRate = 128000;  // below it, the subcarrier's upper sideband does not fit

    explicit CMpxDecoder(int compositeRate = 192000, bool is24Bit = true) { Reset(compositeRate, is24Bit); }

    void Reset(int compositeRate, bool is24Bit = true);  // forgets the signal and the de-emphasis
    void SetDeEmphasis(int microseconds);                // 0: none; may be called with every block

    // Answers the frames written: a quarter of the samples. What is left of a block that is no multiple of four counts
    // towards the next one, so the outputs need room for (samples + 3) / 4.
    int Process(const int32_t* composite, int samples, int32_t* left, int32_t* right);

    bool IsStereo() const { return pilot_.IsLocked(); }
    int GetCompositeRate() const { return compositeRate_; }

private:
    static constexpr int kTaps = 192;
    static constexpr int kPieceSamples = 512;

    // One side at the composite's rate: what the low-pass still needs of the last piece, then the present one.
    struct Side {
        CDeEmphasis deEmphasis;
        std::array<float, kTaps + kPieceSamples> samples{};
    };

    int ProcessPiece(const int32_t* composite, int samples, int32_t* left, int32_t* right);
    void Decimate(Side& side, int samples, int32_t* output, int frames) const;

    int compositeRate_ = 0;
    CPilotLoop pilot_;
    std::array<float, kTaps> lowPass_{};
    Side left_, right_;
    int leftOver_ = 0;  // samples since the last frame
};
