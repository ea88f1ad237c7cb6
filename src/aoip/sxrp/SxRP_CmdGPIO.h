#pragma once

#include "aoip/sxrp/SxGPIO.h"
#include "aoip/sxrp/SxRP_CmdBase.h"

namespace aoip {

// One port of five contacts. Its state line has a letter for each, h or l; a capital one where a subscribed client has
// not yet heard of the level.
class CSxRP_CmdGPIO final : public CSxRP_CmdBase {
public:
    enum class Verb { Configure, Add, Delete, State };

    CSxRP_CmdGPIO(SxRPClient& client, int number, CSxGPIO& gpio, bool isOutput)
        : CSxRP_CmdBase(client, number), gpio_(gpio), isOutput_(isOutput) {}

    // With what follows the port's number. The reply, which may be empty; none when the client may not do that.
    std::optional<std::string> Handle(Verb verb, std::span<const std::string> settings);
    void Tick() override;
    std::string Print() override;

private:
    uint8_t GetMask() const { return gpio_.GetPortBits(number_ - 1, !isOutput_); }
    std::string DescribeCfg() const;
    std::string PrintCfg() { return *(lastConfiguration_ = DescribeCfg()); }
    void Configure(std::span<const std::string> settings) const;
    void SetPins(std::span<const std::string> settings);

    CSxGPIO& gpio_;
    const bool isOutput_;  // a GPO port
    bool followsState_ = false;
    uint8_t lastMask_ = 0;
    std::optional<std::string> lastConfiguration_;  // from the first time that it was asked for
};

}  // namespace aoip
