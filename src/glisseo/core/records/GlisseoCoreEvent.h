#pragma once

#include <cstdint>

class CGlisseoCore;
struct GlisseoMode;
struct GlisseoSettings;

// A point that a core has reached, usually with the audio there. Fields that say nothing are 0.
struct GlisseoCoreEvent {
    enum Code {
        kTwoBandSum = 1000,         // a: before the last limiter
        kBlockStart = 1001,         //
        kDefaultSettings = 1002,    // settings, which the owner may change; at construction
        kDefaultMode = 1003,        // mode, likewise
        kApplySettings = 1004,      // settings; on the thread that applies them
        kAgcOutput = 1005,          // a: what enters the crossover
        kPostMultiband = 1006,      // a: low parts, b: high parts; with index 1 a: the dry signal in bypass
        kPostBassClipper = 1007,    // a: low parts, b: high parts
        kBand = 1008,               // a: the band of this index, silent or old at and above the band count
        kPeqPreview = 1009,         // preview
        kWidebandSideChain = 1010,  // a; the index is the compressor, 0 to 2
        kAgcSideChain = 1011,       // a: after its equaliser
        kWidebandPreview = 1012,    // a: one channel of noise through the side chain's equaliser; index as above
        kAgcPreview = 1013,         // a: the same for the input AGC
        kWidebandOutput = 1014,     // a, and b when `bands` is 2; index as above
        kInput = 1015,              // a
        kPreFinalLimiter = 1016,    // a: low parts (none in bypass), b: high parts or the dry signal
        kPostFinalLimiter = 1017,   // the same
        kCollectMeters = 1018,      //
        kLimiterSkipped = 1019,     // a: the dry signal, which passes the final limiter by
    };

    Code code;
    int32_t* const* a = nullptr;  // a buffer for each channel
    int32_t* const* b = nullptr;
    int samples = 0;
    int index = 0;
    int channels = 0;
    int bands = 0;
    int sampleRate = 0;
    const float* preview = nullptr;  // one channel of noise through the main equaliser
    GlisseoSettings* settings = nullptr;
    GlisseoMode* mode = nullptr;
    CGlisseoCore* core = nullptr;
};

class IGlisseoCoreCallback {
public:
    // On the thread that does the step: the audio thread or that of Stage 2, unless the code says otherwise.
    virtual void OnCoreEvent(const GlisseoCoreEvent& event, void* userData) = 0;

protected:
    ~IGlisseoCoreCallback() = default;
};
