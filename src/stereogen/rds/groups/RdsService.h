#pragma once

#include <array>
#include <cstdint>

#include "nfcommonlib/threads/NfShared.h"
#include "stereogen/settings/RdsSettings.h"

// The values that take effect: written by the operations of RdsInterface.h, read group by group while they are sent.
struct RdsService {
    CNfShared<int> pi = 0xFFFF;
    CNfShared<bool> tp = false;
    CNfShared<bool> ta = false;
    CNfShared<int> pty = 0;
    CNfShared<bool> music = true;
    CNfShared<bool> stereo = false;
    CNfShared<bool> artificialHead = false;
    CNfShared<bool> compressed = true;
    CNfShared<bool> dynamicPty = false;
    CNfShared<bool> extendedMode = true;
    CNfShared<bool> translateTexts = true;

    // Alternative frequencies.
    static constexpr int kAfCodes = 205;  // VHF codes are 1 to 204
    struct AfNetwork {
        CNfShared<int> mainCode = -1;
        std::array<std::array<CNfShared<bool>, kAfCodes>, 2> sets;  // by code: same programme, regional variants
    };
    CNfShared<int> afMethod = 0;
    std::array<CNfShared<int>, kRdsAfEntries> af;
    std::array<AfNetwork, kRdsAfNetworks> afNetworks;
    std::array<CNfShared<uint8_t>, 8192> uecpAfList;
    CNfShared<bool> uecpAfListActive = false;

    // Slow labelling.
    CNfShared<bool> linkageActuator = false;
    CNfShared<int> programmeItemNumber = -1;
    std::array<CNfShared<int>, 8> slowLabeling;

    RdsService() {
        af.fill(-1);
        slowLabeling.fill(-1);
    }
};
