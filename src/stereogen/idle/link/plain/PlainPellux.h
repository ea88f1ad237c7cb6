#pragma once

#include <atomic>

#include "nfcommonlib/data/buffers/Fifo.h"
#include "nfcommonlib/threads/Handover.h"
#include "platform/net/Socket.h"
#include "platform/threads/Event.h"
#include "platform/threads/Thread.h"
#include "stereogen/idle/link/PelluxSettings.h"
#include "stereogen/idle/link/QuillonPellux.h"
#include "stereogen/idle/link/plain/PartsPacket.h"

class QuillonExternalCallbacks;

// The simplest codec: it sends the parts as they are, in RTP over UDP, at 9.8 Mbit/s for 153.6 kHz. It has no
// compression, error correction or key, and so no use for any setting but the rate. A thread of its own does all that
// may wait.
class PlainPellux : public QuillonPellux {
public:
    // The callbacks take messages and may be null. The mask says where the thread may run; 0 is anywhere.
    PlainPellux(QuillonExternalCallbacks* callbacks, uint64_t affinity);
    ~PlainPellux() override;  // sends what it still has

    void initialize() override;

    void setSetting(UserSettings::IntegerSetting, int32_t) override {}
    void setSetting(UserSettings::BooleanSetting, bool) override {}
    void setSetting(UserSettings::FloatSetting, float) override {}
    void setSetting(UserSettings::StringSetting, std::string_view) override {}
    void setInternalSetting(InternalSettings::IntegerSetting setting, int32_t value) override;
    std::string_view getSetting(UserSettings::StringSetting) const override { return {}; }
    void resetAverageBitrate() override {}

    int addDestination(std::string_view host, std::string_view port, std::string_view interface, bool on) override;
    void removeDestination(int handle) override;

    bool feedDemodulatedAudio(const Parts& parts) override;

private:
    struct Destination {
        FixedText<64> host;
        uint16_t port = 0;  // 0: the handle is free
        bool operator==(const Destination&) const = default;
    };
    using Destinations = std::array<Destination, PelluxSettings::kDestinations>;

    void run();
    void resolve(const Destinations& wanted);
    void send(const PartsPacket& packet);
    void report(const Destination& destination, const char* problem) const;

    QuillonExternalCallbacks* const callbacks_;
    const uint64_t affinity_;

    // Audio threads.
    Destinations destinations_;
    PartsPacket next_;

    CHandover<Destinations> handover_;
    CFifo queue_;  // of packets
    platform::CEvent wake_;
    std::atomic<bool> stop_{false};

    // The sending thread.
    struct Peer {
        Destination destination;
        platform::NetAddress address;  // no port while there is none
        bool has_failed = false;       // reported once
    };
    std::array<Peer, PelluxSettings::kDestinations> peers_;
    platform::CSocket socket_;

    platform::CThread thread_;
};
