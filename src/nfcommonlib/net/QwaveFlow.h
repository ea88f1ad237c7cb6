#pragma once

#include "platform/net/Socket.h"

// Gives the packets of a sender's socket their rank among all that leave this machine. The type of service that the
// packets carry through the network stays as the sender set it.
class CQwaveFlow {
public:
    enum TrafficType { kBestEffort, kBackground, kExcellentEffort, kAudioVideo, kVoice, kControl };

    ~CQwaveFlow() { Remove(); }

    // Cheap when nothing has changed. Call Remove before the socket is closed or moved.
    void Assign(platform::CSocket& socket, platform::NetAddress destination, TrafficType type);
    void Remove();

private:
    platform::CSocket* socket_ = nullptr;
    platform::NetAddress destination_;
    TrafficType type_ = kBestEffort;
};
