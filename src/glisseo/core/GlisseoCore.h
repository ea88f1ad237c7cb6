#pragma once

#include <atomic>
#include <cstdint>
#include <memory>

#include "glisseo/core/records/GlisseoCoreEvent.h"
#include "glisseo/core/records/GlisseoCoreInit.h"
#include "glisseo/core/records/GlisseoMeterData.h"
#include "glisseo/core/records/GlisseoSettings.h"
#include "nfcommonlib/threads/Handover.h"

class CCoreChain;
class CTwoBandLimiter;

// The programme processor: gain riding, multiband compression and limiting for up to eight channels. README.md shows
// the chain. Nothing is allocated, locked or waited for on the audio thread (but for a threaded Stage 2).
class CGlisseoCore {
public:
    explicit CGlisseoCore(const GlisseoCoreInit& init);  // with default settings, all channels, 44.1 kHz
    ~CGlisseoCore();

    // The owner, one thread at a time.

    void SetFormat(const GlisseoCoreFormat& format);  // not while Process may run; at most the channels built
    void ApplySettings(const GlisseoSettings& settings, const GlisseoMode& mode);
    const GlisseoSettings& GetSettings() const { return wanted_.settings; }
    const GlisseoMode& GetMode() const { return wanted_.mode; }

    // Any thread.

    const GlisseoCoreInit& GetInit() const;
    const GlisseoCoreFormat& GetFormat() const;
    int GetChannelCount() const { return GetFormat().channels; }
    // Samples, by the settings applied last, for blocks of this length.
    int GetLatency(int samples) const;
    int GetStageLatency() const { return stageLatency_; }  // the part of it that comes after the crossover

    // The record of so many blocks ago. A reader of 0 to 99 also gets the peaks that it has not seen yet.
    void ReadMeters(glisseoMeterDataTag& record, int delay = -1, int reader = -1);

    void SetSpeechDetected(bool speech) { speechDetected_ = speech; }
    void SetNoOutputMeters(bool on) { noOutputMeters_ = on; }  // the owner measures and collects itself
    // Noise through an equaliser, as events.
    void SetPeqPreviewActive(bool on);
    void SetAgcPreview(bool on);
    void SetWidebandListen(int compressor, bool on);

    // The audio thread, or any while there is no audio.

    void Process(const int32_t* const* in, int32_t* const* out, int samples);  // in and out may be the same
    void Reset();  // forgets the audio, and takes the settings applied last at once
    void CopyGainStates(CGlisseoCore& other);
    void AwaitEvents();  // until the last block raises no more of them
    void MeasureOutputPeaks(const int32_t* const* out, int samples);
    void CollectMeters(int samples);
    CTwoBandLimiter& GetTwoBandLimiter();

private:
    struct Setup {
        GlisseoSettings settings;
        GlisseoMode mode;
        uint32_t serial = 0;
    };

    void TakeSettings(int samples);
    void ProcessBlock(const int32_t* const* in, int32_t* const* out, int samples);

    std::unique_ptr<CCoreChain> chain_;
    Setup wanted_;  // the owner's
    CHandover<Setup> handover_;
    uint32_t takenSerial_ = 0;
    std::atomic<int> chainLatency_{0};
    std::atomic<int> stageLatency_{0};
    std::atomic<bool> speechDetected_{false};
    std::atomic<bool> noOutputMeters_{false};
};
