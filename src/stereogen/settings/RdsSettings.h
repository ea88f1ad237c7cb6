#pragma once

#include <array>
#include <string>

#include "nfcommonlib/threads/NfShared.h"

inline constexpr int kRdsAfEntries = 25;
inline constexpr int kRdsEonSlots = 10;
inline constexpr int kRdsAfNetworks = 20;

// Values that go out as they are set. They exist twice: the operator's in RdsSettings, and those on air in RdsService,
// which automation (UECP) may change too.
struct RdsValues {
    CNfShared<int> pi = 0xFFFF;
    CNfShared<bool> tp = false;
    CNfShared<int> pty = 0;
    CNfShared<bool> dynamicPty = false;
    CNfShared<bool> music = true;
    CNfShared<bool> stereo = true;
    CNfShared<bool> artificialHead = false;
    CNfShared<bool> compressed = true;
    CNfShared<bool> rtEnabled = true;
    CNfShared<bool> ptynEnabled = false;
    CNfShared<int> afMethod = 0;                   // 0 method A, 2 method B
    std::array<CNfShared<int>, kRdsAfEntries> af;  // AF codes, -1 where there is none
    std::array<CNfShared<int>, 8> slowLabeling;    // values of the group 1A variants, -1 where none is sent
    CNfShared<int> programmeItemNumber = -1;
    CNfShared<bool> linkageActuator = false;

    RdsValues() {
        af.fill(-1);
        slowLabeling.fill(-1);
    }
};

// What the operator has set, in one place, so that it comes back when automation goes away. Texts are in the RDS
// character set and cut to the lengths given.
struct RdsSettings : RdsValues {
    std::string psText;  // 8191 characters, as the two below
    std::string rtText;
    std::string ptynText;
    CNfShared<bool> ta = false;
    CNfShared<float> taTimeout = 120.0f;  // seconds
    CNfShared<bool> taTimeoutEnabled = false;
    CNfShared<bool> customGroupSequence = false;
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
    CNfShared<bool> eonEnabled = false;
    CNfShared<bool> eonFilterPsn = false;
    std::array<EonSlot, kRdsEonSlots> eon;

    // Main, equal and regional frequencies of each method B network; 1439 characters.
    std::array<std::array<std::string, 3>, kRdsAfNetworks> afMethodB;
};
