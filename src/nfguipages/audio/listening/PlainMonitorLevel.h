#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <optional>
#include <vector>

#include "glisseo/dynamics/NewNatl.h"
#include "nfcommonlib/audio/DitheredVolumeControl.h"

namespace nfgui {

// Volume and peak limiters for an output without loudspeaker management. With neither, samples pass as they are.
class CPlainMonitorLevel {
public:
    static constexpr int kMostChannels = 8;
    using Reductions = std::array<uint8_t, kMostChannels>;  // as volume controls show them

    void Init(bool hasVolume, bool hasLimiters);
    void Clear();  // while no audio runs

    // Any thread.
    void SetVolumeDb(float db);
    Reductions TakeReductions();  // the deepest since the last call

    void Process(int32_t* const* rows, int channels, int frames);  // the device's thread; 24-bit values

private:
    std::optional<CDitheredVolumeControl> volume_;
    std::vector<CNewNatl> limiters_;
    std::array<std::atomic<uint16_t>, kMostChannels> reductions_{};
};

}  // namespace nfgui
