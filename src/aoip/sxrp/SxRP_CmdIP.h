#pragma once

#include "aoip/sxrp/SxRP_CmdBase.h"

namespace aoip {

// The settings of the audio network's adapter, and the name under which the engine advertises itself.
class CSxRP_CmdIP final : public CSxRP_CmdWatched {
public:
    explicit CSxRP_CmdIP(SxRPClient& client) : CSxRP_CmdWatched(client, 1) {}
    bool Command(const Tokens& arguments) override;

private:
    std::string Describe() const override;
    bool Configure(const Tokens& arguments) const;
};

}  // namespace aoip
