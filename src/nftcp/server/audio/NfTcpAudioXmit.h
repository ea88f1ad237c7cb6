#pragma once

#include <atomic>
#include <cstdint>
#include <vector>

class CNfTcpAudioSrv;
class CNfTcpAudioSrv_Set;
class CNfTcpSrvConn;

// One connection's end of a stream server: knows what its client listens to, and sends that. A client that falls behind
// loses audio, and keeps its link.
class CNfTcpAudioXmit {
public:
    CNfTcpAudioXmit(CNfTcpAudioSrv& server, CNfTcpSrvConn& connection);
    ~CNfTcpAudioXmit();
    CNfTcpAudioXmit(const CNfTcpAudioXmit&) = delete;
    CNfTcpAudioXmit& operator=(const CNfTcpAudioXmit&) = delete;

    // On the receive thread. False for a number that no audio set has.
    [[nodiscard]] bool OnUsage(uint32_t setNumber, uint32_t channelMask);

    // For the server, under its lock of the transmitters.
    void Deliver(const CNfTcpAudioSrv_Set& set);
    void OnMetadataChanged(int setNumber) { sets_[setNumber].isMetadataDue = true; }
    void OnStatusChanged(int setNumber) { sets_[setNumber].isStatusDue = true; }
    void SendPending();

private:
    struct CNfTcpAudioXmitSet {
        std::atomic<uint32_t> channelMask{0};
        // Either may have changed since the client's snapshot was written.
        bool isMetadataDue = true, isStatusDue = true;
    };

    bool IsBehind() const;

    CNfTcpAudioSrv& server_;
    CNfTcpSrvConn& connection_;
    std::vector<CNfTcpAudioXmitSet> sets_;
};
