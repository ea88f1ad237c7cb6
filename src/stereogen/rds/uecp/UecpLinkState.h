#pragma once

#include <array>
#include <cstdint>
#include <functional>

#include "nfcommonlib/threads/NfShared.h"

inline constexpr int kUecpSlots = 4;
inline constexpr int kUecpAddresses = 4;

// Shared by the UECP servers of one stereo generator and their owner.
struct UecpLinkState {
    // Written by the owner.
    struct Slot {
        CNfShared<bool> enabled = false;
        CNfShared<bool> textMode = false;  // command lines instead of binary frames
        CNfShared<int> port = 0;

        // Written by the server.
        CNfShared<bool> connected = false;     // a TCP client is there, or a UDP sender has been heard
        CNfShared<uint32_t> messageCount = 0;  // elements and lines received since the start
    };
    std::array<Slot, kUecpSlots> slots;

    // Frames are taken when they are for one of the addresses. 0 on either side stands for all.
    struct Address {
        CNfShared<bool> used = false;
        CNfShared<int> address = 0;
    };
    CNfShared<bool> filterOn = false;
    std::array<Address, kUecpAddresses> sites;     // 10 bits
    std::array<Address, kUecpAddresses> encoders;  // 6 bits
    CNfShared<int> dataSet = 0;
    CNfShared<int> programmeService = 0;  // other numbers are other networks

    CNfShared<bool> slowLabelingRestricted = false;  // country code and emergency warning stay the operator's
    CNfShared<bool> useStoredOnDrop = false;         // the operator's settings return when the last client is gone

    // Set before any server starts.
    uint32_t unendedLineMs = 2000;                // some clients send no line ends, others pause within a line
    std::function<bool(uint32_t ip)> mayConnect;  // null lets everybody in; called on the servers' threads
};
