#pragma once

#include <cstdint>
#include <string>

class CBenchMark;
class IGlisseoCoreCallback;

// What a core is built for. None of it changes afterwards.
struct GlisseoCoreInit {
    int channels = 8;
    int maxBlock = 2048;
    bool samples24 = false;          // full scale is 2^23 rather than 2^15
    bool finalLimiterOption = true;  // there is a two-band limiter
    bool multibandCompressors = true;
    IGlisseoCoreCallback* coreCallback = nullptr;

    // --- Idle: no program sets these, so their defaults hold ---
    int meterDelayA = 500;     // blocks that meter readers can look back
    int meterDelayB = 100;     // blocks by which input levels can be held back to line up with the output
    int32_t newAgcOption = 0;  // the input AGC's first gain (2^17 is 1); -1 is its maximum, 0 its own choice
    int latencyOffset = 0;     // samples by which the owner delays the programme inside its event callback

    bool meterLogOption = true;        // level meters reach 12 dB above full scale
    bool bypassPathOption = false;     // the last limiter works in bypass too
    bool extraLatencyOption = false;   // the latency is that of both bass clippers, whatever their settings
    bool threadedStage2 = false;       // costs a block of latency; needs blocks of one length
    uint8_t eightChannelSkipMask = 0;  // with eight channels: those that have no band limiters
    bool stereoEnhancerAvailable = true;
    bool crossoverOption = false;  // for the phase-linear crossover
    bool loudnessLimiter = false;
    bool voiceOver = false;  // the upper half of the channels is a voice that ducks the lower half and is mixed into it
    bool gainResetOption = true;  // a reset returns the gain riders to unity
    bool yieldBetweenStages = false;

    void* coreCallbackData = nullptr;
    std::string coreName;  // for the names of threads
    CBenchMark* benchmark = nullptr;
};

struct GlisseoCoreFormat {
    int channels = 2;
    int sampleRate = 44100;
    int blocksPerMeterRecord = 0;
    bool eightAsSix = false;  // of eight channels only the first six are a surround programme
};
