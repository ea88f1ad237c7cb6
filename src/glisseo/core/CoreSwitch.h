#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <vector>

#include "glisseo/core/GlisseoCore.h"
#include "glisseo/mixing/ChannelRows.h"

class CSeamlessClient;

// Idle: the engine has one core, and sets none of these.
struct CoreSwitchOptions {
    bool twoCores = false;
    bool bypassThroughSwitch = false;            // bypass, too, goes on and off by a cross-fade
    bool postFadeLimiter = false;                // the last limiter works once, on the cross-faded signal
    CSeamlessClient* seamlessManager = nullptr;  // to take turns with the other switches of the process
};

// Runs one core, or two with a seamless switch: a new preset or band count is loaded into the idle core, which listens
// for half a second so that its gains settle, and then takes over in a slow cross-fade.
class CCoreSwitch {
public:
    // Gets the cross-faded block before the last limiter, on the audio thread.
    using PostCrossfade = std::function<void(int32_t* const* out, int samples)>;

    CCoreSwitch(GlisseoCoreInit init, const GlisseoCoreFormat& format, const CoreSwitchOptions& options,
                PostCrossfade postCrossfade = {});

    // Any thread but the audio thread.

    // With two cores the settings wait for the next tick, unless they are wanted at once.
    void ApplySettings(const GlisseoSettings& settings, const GlisseoMode& mode, bool atOnce);
    void RequestSwitch();  // the next settings come by a cross-fade, whatever they are
    void OnTick();         // every 50 ms; only two cores need it

    // Any thread.

    const std::vector<std::unique_ptr<CGlisseoCore>>& GetCores() const { return cores_; }
    CGlisseoCore& GetActive() const { return *cores_[active_]; }
    // Displays turn to the new core as soon as it has readings; the other one is for a second set of meters.
    CGlisseoCore& GetMetered() const { return *cores_[metered_]; }
    CGlisseoCore& GetNotMetered() const { return GetOther(metered_); }
    void SetMeterDelayBlocks(int blocks) { meterDelayBlocks_ = blocks; }
    int GetLatency(int samples) const;

    // The audio thread.

    void Process(const int32_t* const* in, int32_t* const* out, int samples);

private:
    enum State { kSteady, kRequested, kSwitching };
    struct Pending {
        GlisseoSettings settings;
        GlisseoMode mode;
    };

    CGlisseoCore& GetOther(int index) const { return *cores_[cores_.size() - 1 - index]; }
    void BeginSwitch();
    void ProcessBlock(const int32_t* const* in, int32_t* const* out, int samples);
    void RunIdleCore(const int32_t* const* in, int samples);
    void Crossfade(int32_t* const* out, int samples);
    void LimitAfterFade(int32_t* const* out, int samples, bool bothRan);

    const CoreSwitchOptions options_;
    const PostCrossfade postCrossfade_;
    std::vector<std::unique_ptr<CGlisseoCore>> cores_;
    std::atomic<int> active_{0}, metered_{0};
    std::atomic<int> meterDelayBlocks_{1};
    std::atomic<State> state_{kSteady};  // only the tick leaves the steady state, only the audio thread the others

    std::mutex mutex_;  // of these two, and of applying settings to a core
    std::optional<Pending> pending_;
    bool needsSwitch_ = false;

    CChannelRows idleOutput_;
    int switchSamples_ = 0;
    int fadePosition_ = 0;
};
