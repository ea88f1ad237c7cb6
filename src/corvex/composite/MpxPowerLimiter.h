#pragma once

#include <array>
#include <atomic>
#include <complex>
#include <cstdint>

#include "nfcommonlib/audio/DitheredVolumeControl.h"

// Keeps the power of the multiplex signal, taken over any 60 s, at or below a limit (ITU-R BS.412), by a gain on the
// programme before the stereo generator. Powers are in dBr: 0 is a sine that deviates the carrier by 19 of 75 kHz.
//
// What is sent runs into a leaky bucket that drains a little slower than the limit allows. A minute of that drain plus
// a full bucket is the limit, so no minute can exceed it while the bucket does not overflow. Two gains see to that:
//
//   - the level follows the programme over some ten seconds, rests in pauses, and does nearly all the work;
//   - the brake closes smoothly as the bucket fills, when a programme gets much louder at once.
//
// The composite comes back late, so the newest half second enters the bucket as an estimate made from the programme
// and is replaced by the measurement then. All time is counted in samples: offline runs give the same result.
class CMpxPowerLimiter {
public:
    // Before audio runs. The composite lags the programme that it is made of by this many frames.
    void Init(int sampleRate, int generatorDelayFrames);

    struct Settings {
        bool isOn = false;
        double limitDbr = 0;
    };
    void Process(int32_t* const* programme, int frames, const Settings& settings);  // the processing thread
    // The same for programme of which no composite will be made: it doesn't count.
    void KeepLevel(int32_t* const* programme, int frames) { volume_.Process(programme, 2, frames); }

    // The generator's thread: all that it delivers, from its first sample on. Full modulation is 1 in the real parts.
    void AddComposite(const std::complex<float>* composite, int samples);

    double GetPowerDbr() const;  // of the last minute; any thread

private:
    static constexpr int kSlicesPerSecond = 10, kSlicesPerMinute = 60 * kSlicesPerSecond;
    static constexpr int kMostOpenSlices = 32;

    // A tenth of a second whose composite has not been accounted for yet.
    struct OpenSlice {
        double estimate = 0;  // of its mean square
        double brake = 1;
        bool isPause = true;
    };

    void ProcessPiece(int32_t* const* programme, int frames, const Settings& settings);
    double EstimatePower(const int32_t* const* programme, int frames);
    void CloseSlices(double limit);
    double ProjectFill(double limit) const;

    int sliceFrames_ = 4800;

    // Of the processing thread. Gains are factors of power, the fill is in seconds at the limit.
    std::array<OpenSlice, kMostOpenSlices> open_{};
    int64_t closedSlices_ = 0, currentSlice_ = 0;
    int currentFrames_ = 0;
    double fill_ = 0, level_ = 1, brake_ = 1;
    std::array<float, 2> lastSamples_{};
    CDitheredVolumeControl volume_;

    // Of the generator's thread.
    int samplesToSkip_ = 0, summedSamples_ = 0;
    double sumOfSquares_ = 0;

    // Written by the generator's thread, read by the others: mean squares of the last minute's slices.
    std::array<std::atomic<float>, kSlicesPerMinute> measured_{};
    std::atomic<int64_t> measuredSlices_{0};
};
