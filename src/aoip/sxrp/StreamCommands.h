#pragma once

#include <array>

#include "aoip/sxrp/SxRP_CmdBase.h"
#include "aoip/wire/StreamAddress.h"

// To the protocol a send channel is a source and a receive channel a destination. Gains are in tenths of a dB.
// Channels cut names and labels to the length that they keep.

namespace aoip {

// A watched object that stands for a channel.
class CSxRP_CmdChannel : public CSxRP_CmdWatched {
public:
    CSxRP_CmdChannel(SxRPClient& client, int number, CSxChBase& channel)
        : CSxRP_CmdWatched(client, number), channel_(channel) {}

protected:
    CSxChBase& channel_;
};

class CSxRP_CmdSRC final : public CSxRP_CmdChannel {
    using CSxRP_CmdChannel::CSxRP_CmdChannel;
    std::string Describe() const override;
    bool SetValue(const Attribute& attribute) override;
};

class CSxRP_CmdDST final : public CSxRP_CmdChannel {
    using CSxRP_CmdChannel::CSxRP_CmdChannel;
    std::string Describe() const override;
    bool SetValue(const Attribute& attribute) override;
};

class CSxRP_CmdSTATSRC final : public CSxRP_CmdChannel {
    using CSxRP_CmdChannel::CSxRP_CmdChannel;
    std::string Describe() const override;
};

// Polled once a second. A stream that has stumbled in between is reported as down, and at once as up again.
class CSxRP_CmdSTATDST final : public CSxRP_CmdBase {
public:
    CSxRP_CmdSTATDST(SxRPClient& client, int number, CSxChBase& channel)
        : CSxRP_CmdBase(client, number), channel_(channel) {}
    std::string Print() override;

private:
    struct Statistics {
        Endpoint stream;
        int packetSamples = 0;
        bool isReceiving = false;
        std::array<int, 4> glitches{};
        bool operator==(const Statistics&) const = default;
    };

    void Poll() override;
    Statistics Read() const;
    std::string Describe(bool isUp) const;

    CSxChBase& channel_;
    Statistics last_;
    std::optional<TickMs> pollTick_;
};

}  // namespace aoip
