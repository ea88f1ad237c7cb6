#pragma once

#include <atomic>
#include <optional>
#include <vector>

#include "aoip/wire/StreamKinds.h"
#include "aoip/wire/SxLog.h"
#include "glisseo/detectors/GetPeak.h"
#include "glisseo/mixing/ChannelRows.h"
#include "nfcommonlib/audio/PeakHoldWindows.h"

namespace aoip {

// The gain stage of a channel, and the peak meters behind it. The Process operations and PushPeak belong to the audio
// thread; after Configure the rest may come from any.
class CSxGainAndPeak {
public:
    static constexpr int kMaxFrames = 16384;  // of ProcessCopy
    static constexpr float kSilenceDb = -144.0f;

    struct Settings {
        int channels = 2;
        int sampleRate = kMediaClockRate;
        bool hasGain = true;

        // --- Idle: no program switches these on ---
        bool hasMeters = true;
        int stride = 1;                      // between the samples that the meters read
        std::vector<int32_t> peakOverrides;  // 0 and more is shown in place of that channel's peak
        bool HasOwnRules() const { return stride != 1 || !peakOverrides.empty(); }
    };

    void Configure(const Settings& settings);
    void SetGainDb(float db);
    float GetGainDb() const { return gainDb_; }

    void ProcessInPlace(int32_t* const* rows, int frames);
    const int32_t* const* ProcessCopy(const int32_t* const* rows, int frames);  // the caller's own rows at unity
    void PushPeak(int32_t peak, int channel, int frames);

    int32_t GetPeak(int channel, bool isShort);  // 0 when no audio has passed for half a second
    float GetPeakDb(int channel, bool isShort);

private:
    static constexpr int32_t kUnity = 1 << 24;

    struct Meter {
        CPeakHoldWindows shortHold, longHold;
        std::atomic<int32_t> shortPeak{0}, longPeak{0};
    };

    bool Scale(const int32_t* const* from, int32_t* const* to, int frames) const;
    void Measure(const int32_t* const* rows, int frames);

    Settings settings_;
    CGetPeak detector_;
    std::atomic<int32_t> factor_{kUnity};
    std::atomic<float> gainDb_{0};
    std::optional<CChannelRows> copies_;
    std::vector<Meter> meters_;
    std::atomic<bool> areMetersStale_{false};
    CEventStamp lastAudio_;

    // --- Idle: no program switches these on ---
    int32_t FindPeakByRules(int channel, const int32_t* samples, int frames) const;
};

}  // namespace aoip
