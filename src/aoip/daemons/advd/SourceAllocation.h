#pragma once

#include "aoip/daemons/advd/Advertiser.h"

namespace aoip {

// Lets a console reserve one of our sources, so that no second one takes it. A reservation runs out unless it is
// renewed. It is an agreement among the consoles: the stream itself can be received by anybody.
class CSourceAllocation {
public:
    explicit CSourceAllocation(const AdvdContext& context) : context_(context) {}

    // The requester's id when it is to be answered with a status.
    std::optional<uint64_t> AllocHandleRequest(const CTaggedMessage& message);
    void AllocSendStatus(AdvertisementType type, uint64_t requester);
    void Run();  // time-outs, the periodic status and the registry

private:
    struct Reservation {
        uint64_t owner = 0;  // a console's software id; 0: free
        TickMs expiry = 0;
        bool operator==(const Reservation&) const = default;
    };

    bool SetAddressed(int number, const CTaggedMessage& request, uint64_t owner, uint64_t requester);
    bool AllocSet(int index, uint64_t owner, uint64_t requester);
    bool Allocate(int index, uint64_t owner, uint64_t requester);
    void Release(int index, uint64_t requester);
    bool AllocExpire();  // true when a reservation has run out
    bool IsListed(int index) const;
    void Mirror(int index);
    void Trace(int index, const std::string& text);

    const AdvdContext& context_;
    std::array<Reservation, kMaxTerminalSources> reservations_;
    std::array<std::optional<Reservation>, kMaxTerminalSources> mirrored_;  // what the registry holds
    bool hasSentStatus_ = false;
    CDeadline status_;
};

}  // namespace aoip
