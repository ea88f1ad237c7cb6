#pragma once

#include "aoip/channels/SxRecvChannelNf.h"
#include "aoip/channels/SxSendChannelNf.h"

namespace aoip {

// Idle: no program declares them. The state of a channel as hidden values, for monitoring systems.
class CSxChannelAlarms {
public:
    void Watch(CSxRecvChannelNf& channel, bool hasTwin);  // before the channel creates its controls
    void Watch(CSxSendChannelNf& channel, bool hasTwin);

private:
    struct Single {
        uint32_t address = 0;
        int packetRate = 0, warnings = 0;
    };
    struct Values {
        bool isInUse = false, isWell = false;
        bool isFlowing = false;  // trouble becomes a failure five seconds after this was true last
        std::string sourceName, channelText;
        int packetSamples = 0;
        std::array<Single, 2> streams;  // the second is a twin
    };

    void Declare(const CChannelPage& page, const std::string& channelTitle, bool isInput, bool hasTwin);
    void Update(const Values& values);

    CNfParameter *total_ = nullptr, *sourceName_ = nullptr, *channelText_ = nullptr, *packetSamples_ = nullptr;
    std::array<CNfParameter*, 2> addresses_{}, packetRates_{}, warnings_{};
    CEventStamp lastFlowing_, warningsPublished_;
};

}  // namespace aoip
