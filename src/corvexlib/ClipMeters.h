#pragma once

#include <array>
#include <atomic>
#include <cstdint>

#include "newframeworklib/vis/meters/NfMeterSource.h"
#include "nfcommonlib/audio/MeterDelayManager.h"
#include "nfcommonlib/data/buffers/StateHold.h"
#include "platform/threads/Clock.h"

struct StGenClipLevels;

// What the clip meters show: 0 is the top of a scale, 64000 its bottom.
struct Corvex_Trevo_ClipMeters {
    platform::TickMs timeStamp = 0;
    std::array<uint16_t, 2> bassLow{}, bassHigh{};  // ceilings of the bass, +6 to -8 dB
    std::array<uint16_t, 2> reduction{};            // 0 to -10.5 dB
};

// Without the protection of the bass its meters are at rest.
Corvex_Trevo_ClipMeters ClipMetersOfLevels(const StGenClipLevels& levels, bool bassProtectionOn);

// Delays meter readings until the audio that they belong to is heard.
class CCorvex_Trevo_MeterDelay : public CMeterDelayManager<Corvex_Trevo_ClipMeters> {
    bool WantsInterpolation() const override { return true; }
    void Interpolate(const Corvex_Trevo_ClipMeters& earlier, const Corvex_Trevo_ClipMeters& later, float weight,
                     Corvex_Trevo_ClipMeters& out) override;
};

// The meters of the stereo generator's final clipper.
class CClipMeters : public CNfMeterSourceCallback {
public:
    CClipMeters();

    void Define(CNfVisMeters& meters);  // before the tree is finalised
    void SetDelay(int milliseconds) { delayMs_ = milliseconds; }

    // Wherever the composite leaves CCorvex_Trevo: in OnOutputBlock, or without worker threads in ProcessBlock.
    void Store(const StGenClipLevels& levels);

    // Whether the bass meters are shown. Any thread.
    void SetBassProtection(bool on) { bassProtectionOn_ = on; }

private:
    void OnMeterRefresh(CNfVisMeters* meters, int phase) override;
    void OnMeterVisibility(std::vector<CNfMeterVisibility>& list) override;

    int delayMs_ = 0;
    std::atomic<bool> bassProtectionOn_{true};
    CCorvex_Trevo_MeterDelay delay_;

    // Of the vis thread.
    Corvex_Trevo_ClipMeters current_;
    CState shownBass_;
};
