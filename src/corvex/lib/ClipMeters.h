#pragma once

#include <array>
#include <atomic>
#include <cstdint>

#include "newframeworklib/vis/NfMeterSource.h"
#include "nfcommonlib/data/StateHold.h"
#include "platform/Clock.h"

struct StGenClipLevels;

// What the clip meters show: 0 is the top of a scale, 64000 its bottom.
struct Corvex_Trevo_ClipMeters {
    std::array<uint16_t, 2> bassLow{}, bassHigh{};  // ceilings of the bass, +6 to -8 dB
    std::array<uint16_t, 2> reduction{};            // 0 to -10.5 dB
};

// Without the protection of the bass its meters are at rest.
Corvex_Trevo_ClipMeters ClipMetersOfLevels(const StGenClipLevels& levels, bool bassProtectionOn);

// Gives readings back when the audio that they belong to is heard. One thread stores while others read.
class CCorvex_Trevo_MeterDelay {
public:
    void Store(const Corvex_Trevo_ClipMeters& meters, platform::TickMs now);
    // Between the two readings around this time. False when there are none.
    [[nodiscard]] bool Read(platform::TickMs time, Corvex_Trevo_ClipMeters& meters) const;

private:
    static constexpr uint32_t kLength = 200;  // some 10 s
    struct Entry {
        std::atomic<platform::TickMs> time{0};
        std::array<std::atomic<uint16_t>, 6> values{};
    };
    std::array<Entry, kLength> ring_;
    std::atomic<uint32_t> written_{0};
};

// The meters of the stereo generator's final clipper.
class CClipMeters : public CNfMeterSourceCallback {
public:
    void Define(CNfVisMeters& meters, int firstId);  // before the tree is finalised
    void SetDelay(int milliseconds) { delayMs_ = milliseconds; }

    // From the thread that delivers composite.
    void Store(const StGenClipLevels& levels);

    // Whether the bass meters are shown. Any thread.
    void SetBassProtection(bool on) { bassProtectionOn_ = on; }

private:
    void OnMeterRefresh(CNfVisMeters* meters, int phase) override;
    void OnMeterVisibility(std::vector<CNfMeterVisibility>& list) override;

    int delayMs_ = 0, firstId_ = 0;
    std::atomic<bool> bassProtectionOn_{true};
    CCorvex_Trevo_MeterDelay delay_;

    // Of the vis thread.
    Corvex_Trevo_ClipMeters current_;
    CState shownBass_;
};
