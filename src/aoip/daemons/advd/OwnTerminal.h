#pragma once

#include <array>

#include "aoip/daemons/advd/AdvdOptions.h"

namespace aoip {

// A device of the network is a terminal. These are the limits of what one advertises.
inline constexpr int kMaxTerminalSources = 240;
inline constexpr size_t kSourceNameBytes = 16, kSourceLabelBytes = 10, kHostNameBytes = 32;

inline constexpr uint16_t kRequestPort = 4000;
inline constexpr Endpoint kAdvertisementGroup{0xEFC0FF03, 4001};

enum AdvertisementType : uint8_t { kFull = 1, kShort, kPeriodicAllocation, kRequestedAllocation };

// What every advertisement begins with.
CTaggedWriter BeginAdvertisement(AdvertisementType type, const CTaggedWriter& terminal);

struct OwnSource {
    uint32_t id = 0;  // its channel; 0: not advertised
    uint32_t address = 0;
    int streamType = 0, shareable = 0;
    int forwardMode = 1, backfeedType = 1;  // for the receivers; they mean nothing here
    std::string name, label;
};

// This engine, as its routing-protocol server has described it.
class COwnTerminal {
public:
    explicit COwnTerminal(const AdvdOptions& options) : options_(options) {}

    bool AdvdParseLine(std::string_view line);  // true when it ends a change
    void AdvdInitTestSources();

    uint32_t address = 0;
    uint16_t hardwareId = 0, requestPort = kRequestPort;
    Endpoint group = kAdvertisementGroup;
    std::string advertisedName, hostName;  // the first is the computer's until the advertiser takes the second
    int timeSlot = 0;                      // 1 to 1000: the 10 ms of each 10 s in which it advertises; else at random
    int allocationMode = 0;                // allocations are advertised: 0 while there are any, 1 always, else never
    std::array<OwnSource, kMaxTerminalSources> sources;

private:
    bool ReadSource(std::string_view line);
    void ReadSettings(std::string_view line);
    void ReadAddress(std::string_view line);

    const AdvdOptions& options_;
    bool isInBlock_ = false, hasChanged_ = false;
};

}  // namespace aoip
