#pragma once

#include <atomic>
#include <cstdint>
#include <mutex>

#include "nfcommonlib/audio/resamplers/FifoResampler.h"
#include "nfcommonlib/threads/SimpleMutex.h"

namespace nfgui {

// Carries a stream from the engine's clock to that of this computer's sound device. Neither side waits: while the path
// is being set up, a block that is put is lost, and one that is got is silent.
class CMonitorPath {
public:
    struct Format {
        int inputRate = 0, outputRate = 0;  // Hz
        int channels = 0;
        int bufferFrames = 0, bufferCount = 0;  // of the device; the path holds as much again
        bool followsClock = true;               // else equal rates pass bit for bit, with a gap now and then
        bool isComposite = false;

        bool operator==(const Format&) const = default;
    };

    // --- Any thread but audio threads ---
    void Configure(const Format& format);  // starts empty
    void Reset();                          // nothing passes any more
    CStringAbbr GetStatusText();
    double GetDelayMs();

    // --- The stream's thread. Channels that it lacks are silent. ---
    void Put(const int32_t* const* rows, int channels, int frames, bool is24Bit);

    // --- The device's thread. A composite comes as 16-bit values, all else as 24-bit ones. ---
    void Get(int32_t* const* rows, int channels, int frames);

private:
    Format format_;
    CFifoResampler resampler_;
    std::mutex setUpLock_;
    CSimpleCritSec inputLock_{"CVoDivAudio_AI::mutexSrcIn"}, outputLock_{"CVoDivAudio_AI::mutexSrcOut"};
};

}  // namespace nfgui
