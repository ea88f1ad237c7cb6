#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "newframeworklib/vis/data/NfVisData.h"
#include "nftcp/protocol/NfTcpLink.h"
#include "nftcp/protocol/vis/NfTcpVisDataCodec.h"

class CNfModelHoldings;

// Sends one data stream, in one of its codings, to all clients that have subscribed to that. A frame is coded once, on
// the producer's thread. Without subscribers it is no client of the stream.
class CNfTcpVisDataSrv : private CNfVisDataClient {
public:
    CNfTcpVisDataSrv(CNfVisData& stream, int number, const CNfVisDataCodecConfig& config);
    ~CNfTcpVisDataSrv() override { Detach(); }

    int GetThreshold() const { return config_.threshold; }
    void RegisterSrvConn(CNfTcpClientInterface& link);
    void UnregisterSrvConn(CNfTcpClientInterface& link);  // nothing is sent to it afterwards
    void Detach();

private:
    struct Subscriber {
        CNfTcpClientInterface* link;
        bool hasWholeFrame;
    };

    void OnItem(CNfVisData*, uint32_t, const CNfVisDataItem* item) override { OnDataUpdated(*item); }
    void OnItemRemoved(uint16_t id) override { removedIds_.push_back(id); }
    void OnDataUpdated(const CNfVisDataItem& frame);
    void WriteNextFrame(CSerialize& out, const CNfVisDataItem& frame);
    void SendInitial(Subscriber& subscriber);

    CNfVisData& stream_;
    const int number_;
    const CNfVisDataCodecConfig config_;
    // Held while attaching and detaching, which waits for a frame that is being sent. Taken before the other.
    CSimpleMutex attachLock_{"CNfTcpVisDataSrv::mutexAttach"};

    CSimpleMutex lock_{"CNfTcpVisDataSrv::mutexSrvConn"};
    const std::unique_ptr<CNfTcpVisDataCodec> codec_;  // may be null
    std::vector<Subscriber> subscribers_;
    std::optional<uint16_t> lastSequence_;
    std::optional<CNfVisDataItem> lastSent_;  // what the next frame's changes refer to
    std::vector<uint16_t> removedIds_;
};

// The servers of all data streams of a tree.
class CNfTcpVisDataSrvMgr {
public:
    explicit CNfTcpVisDataSrvMgr(CNfModelHoldings& tree);
    void DetachAll();

    int GetStreamCount() const { return static_cast<int>(streams_.size()); }
    // The leanest coding whose threshold the link does not exceed, else the first. Null out of range.
    CNfTcpVisDataSrv* FindServer(int stream, int linkRate) const;
    void WriteDescriptions(CSerialize& snapshot) const;

private:
    struct CTcpVisDataSrvMgrCodec {
        const CNfVisData* stream;
        std::vector<std::unique_ptr<CNfTcpVisDataSrv>> servers;
    };
    std::vector<CTcpVisDataSrvMgrCodec> streams_;
};

// What one client has of one data stream.
class CNfTcpVisDataSrvConn {
public:
    CNfTcpVisDataSrvConn(const CNfTcpVisDataSrvMgr& servers, int stream, CNfTcpClientInterface& link)
        : servers_(servers), stream_(stream), link_(link) {}
    ~CNfTcpVisDataSrvConn() { Unsubscribe(); }
    CNfTcpVisDataSrvConn(const CNfTcpVisDataSrvConn&) = delete;
    CNfTcpVisDataSrvConn& operator=(const CNfTcpVisDataSrvConn&) = delete;

    void HandleCommand(int command);  // receive thread

private:
    void Subscribe();
    void Unsubscribe();

    const CNfTcpVisDataSrvMgr& servers_;
    const int stream_;
    CNfTcpClientInterface& link_;
    CNfTcpVisDataSrv* server_ = nullptr;
};
