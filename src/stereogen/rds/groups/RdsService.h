#pragma once

#include <array>
#include <cstdint>

#include "nfcommonlib/threads/NfShared.h"
#include "stereogen/settings/RdsSettings.h"

// The values that take effect: written by the operations of RdsInterface.h, read group by group while they are sent.
struct RdsService : RdsValues {
    CNfShared<bool> ta = false;
    CNfShared<bool> extendedMode = true;
    CNfShared<bool> translateTexts = true;

    // Alternative frequencies.
    static constexpr int kAfCodes = 205;  // VHF codes are 1 to 204
    struct AfNetwork {
        CNfShared<int> mainCode = -1;
        std::array<std::array<CNfShared<bool>, kAfCodes>, 2> sets;  // by code: same programme, regional variants
    };
    std::array<AfNetwork, kRdsAfNetworks> afNetworks;
    std::array<CNfShared<uint8_t>, 8192> uecpAfList;
    CNfShared<bool> uecpAfListActive = false;
};
