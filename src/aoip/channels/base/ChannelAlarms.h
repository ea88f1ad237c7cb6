#pragma once

#include "aoip/channels/base/ChannelPage.h"

namespace aoip {

// The state of a channel as hidden values, for monitoring systems.
class CSxChannelAlarms {
public:
    struct Values {
        bool isInUse = false, isWell = false;
        bool isFlowing = false;  // trouble becomes a failure five seconds after this was true last
        PerStream<uint32_t> addresses{};
        std::string sourceName, channelText;
        PerStream<int> packetRates{}, warnings{};
        int packetSamples = 0;
    };

    void Declare(const CChannelPage& page, const std::string& channelTitle, bool isInput, bool hasSecondary);
    void Update(const Values& values);  // does nothing unless they were declared

private:
    CNfParameter *total_ = nullptr, *sourceName_ = nullptr, *channelText_ = nullptr, *packetSamples_ = nullptr;
    PerStream<CNfParameter*> addresses_{}, packetRates_{}, warnings_{};
    CEventStamp lastFlowing_, warningsPublished_;
};

}  // namespace aoip
