#pragma once

#include <optional>
#include <string_view>

#include "quayserve/session/FtpStream.h"

namespace quayserve {

// Where the next data connection of a session comes from. Its other end is always the client's own address.
class CFtpDataLink {
public:
    CFtpDataLink(uint32_t clientIp, const FtpPatience& patience) : clientIp_(clientIp), patience_(patience) {}

    [[nodiscard]] bool SetActiveAddress(std::string_view sixNumbers);  // holds until the next one
    std::optional<uint16_t> Listen(int firstPort, int lastPort);       // for one connection, which comes first
    void StopListening() { listener_.Close(); }
    const char* GetModeName() const { return listener_.IsOpen() ? "passive" : "active"; }

    std::optional<CFtpStream> OpenDataConnection();

private:
    platform::CSocket Accept();
    platform::CSocket Connect() const;

    const uint32_t clientIp_;
    const FtpPatience& patience_;
    platform::CSocket listener_;
    uint16_t activePort_ = 0;
};

}  // namespace quayserve
