#pragma once

#include <array>
#include <cstdint>

#include "stereogen/rds/LiveValue.h"
#include "stereogen/rds/RdsSettings.h"

// The values that take effect: written by the operations of RdsInterface.h, read group by group while they are sent.
struct RdsService {
    LiveValue<int> pi = 0xFFFF;
    LiveValue<bool> tp = false;
    LiveValue<bool> ta = false;
    LiveValue<int> pty = 0;
    LiveValue<bool> music = true;
    LiveValue<bool> stereo = false;
    LiveValue<bool> artificialHead = false;
    LiveValue<bool> compressed = true;
    LiveValue<bool> dynamicPty = false;
    LiveValue<bool> extendedMode = true;
    LiveValue<bool> translateTexts = true;

    // Alternative frequencies.
    static constexpr int kAfCodes = 205;  // VHF codes are 1 to 204
    struct AfNetwork {
        LiveValue<int> mainCode = -1;
        std::array<std::array<LiveValue<bool>, kAfCodes>, 2> sets;  // by code: same programme, regional variants
    };
    LiveValue<int> afMethod = 0;
    std::array<LiveValue<int>, kRdsAfEntries> af;
    std::array<AfNetwork, kRdsAfNetworks> afNetworks;
    std::array<LiveValue<uint8_t>, 8192> uecpAfList;
    LiveValue<bool> uecpAfListActive = false;

    // Slow labelling.
    LiveValue<bool> linkageActuator = false;
    LiveValue<int> programmeItemNumber = -1;
    std::array<LiveValue<int>, 8> slowLabeling;

    RdsService() {
        af.fill(-1);
        slowLabeling.fill(-1);
    }
};
