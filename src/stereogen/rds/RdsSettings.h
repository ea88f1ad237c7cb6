#pragma once

#include <array>
#include <string>

#include "stereogen/rds/LiveValue.h"

inline constexpr int kRdsAfEntries = 25;
inline constexpr int kRdsEonSlots = 10;
inline constexpr int kRdsAfNetworks = 20;

// What the operator has set, in one place. Automation (UECP) changes what is sent but nothing here, so this is what
// comes back when automation goes away. Texts are in the RDS character set and cut to the lengths given.
struct RdsSettings {
    std::string psText;  // 8191 characters, as the two below
    std::string rtText;
    std::string ptynText;
    LiveValue<bool> rtEnabled = false;
    LiveValue<bool> ptynEnabled = false;
    LiveValue<int> programmeItemNumber = -1;
    LiveValue<bool> linkageActuator = false;
    std::array<LiveValue<int>, 8> slowLabeling;  // values of the group 1A variants, -1 where none is sent
    LiveValue<float> taTimeout = 120.0f;         // seconds
    LiveValue<bool> taTimeoutEnabled = false;
    LiveValue<int> afMethod = 0;  // 0 method A, 2 method B
    LiveValue<int> pi = 0xFFFF;
    LiveValue<bool> stereo = true;
    LiveValue<bool> artificialHead = false;
    LiveValue<bool> compressed = true;
    LiveValue<bool> dynamicPty = false;
    LiveValue<bool> ta = false;
    LiveValue<bool> tp = false;
    LiveValue<bool> music = true;
    LiveValue<int> pty = 0;
    std::array<LiveValue<int>, kRdsAfEntries> af;  // AF codes, -1 where there is none
    LiveValue<bool> customGroupSequence = false;
    std::string groupSequence;     // 1023 characters
    std::string extGroupSequence;  // 1023 characters

    struct EonSlot {
        bool enabled = false;
        int psn = -1;  // programme service number, -1 for none
        int pi = 0;
        std::string ps;  // 8 characters
        int pty = 0;
        int pin = 0;
        bool ta = false;
        bool tp = false;
        int linkage = 0;
        std::string afList;  // 3072 characters
        bool hasLinkage = true;
        bool burst14b = true;
        bool hasPin = true;
    };
    LiveValue<bool> eonEnabled = false;
    LiveValue<bool> eonFilterPsn = false;
    std::array<EonSlot, kRdsEonSlots> eon;

    // Main, equal and regional frequencies of each method B network; 1439 characters.
    std::array<std::array<std::string, 3>, kRdsAfNetworks> afMethodB;

    RdsSettings() {
        af.fill(-1);
        slowLabeling.fill(-1);
    }
};
