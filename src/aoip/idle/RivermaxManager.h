#pragma once

#include <array>
#include <atomic>
#include <map>
#include <string>

#include "aoip/wire/NetworkOrder.h"
#include "aoip/wire/StreamAddress.h"
#include "nfcommonlib/threads/SimpleMutex.h"

namespace aoip {

// Idle, like the sender that uses it (MellanoxSend.h). How the packets of one second lie in the memory of an adapter
// that paces them itself.
struct RivermaxGeometry {
    int packetUs = 0, packetsPerSecond = 0;
    int packetBytes = 0, strideBytes = 0;  // a stride is whole cache lines
    int stridesPerChunk = 0, chunks = 0;   // a chunk is handed over at once

    static RivermaxGeometry Of(int kind, int packetSamples);
};

std::string RivermaxStatusName(int code);

// The way to such an adapter. The process has none unless somebody sets one. Any thread may call it.
class CRivermaxManager {
public:
    enum Status : int { kOk = 0, kNoFreeChunk = 2, kNoDevice = 8, kBusy = 9, kInvalidSdp = 51 };

    virtual ~CRivermaxManager() = default;
    virtual bool IsReady() = 0;
    virtual bool IsPtpLocked() = 0;
    virtual int CreateStream(const std::string& sdp, const RivermaxGeometry& geometry, int& streamId) = 0;
    virtual int CommitChunk(int streamId, Bytes packets) = 0;  // of equal length, one behind the other
    virtual int DestroyStream(int streamId) = 0;               // drops what is unsent; to be repeated while busy
};

// Before the send channels are set up, and it outlives them.
void SetRivermaxManager(CRivermaxManager* manager);
CRivermaxManager* GetRivermaxManager();
bool IsRivermaxAvailable();

// Stands in for the adapter: sends each chunk at once through ordinary sockets.
class CSoftwareRivermax : public CRivermaxManager {
public:
    bool IsReady() override { return true; }
    bool IsPtpLocked() override { return isPtpLocked; }
    int CreateStream(const std::string& sdp, const RivermaxGeometry& geometry, int& streamId) override;
    int CommitChunk(int streamId, Bytes packets) override;
    int DestroyStream(int streamId) override;

    std::atomic<bool> isPtpLocked{false};  // its owner follows the clock

private:
    struct Output {
        size_t packetBytes = 0;
        std::array<platform::CSocket, 2> sockets;  // of the stream and its twin
        std::array<Endpoint, 2> destinations;
    };

    CSimpleCritSec mutex_{"CSoftwareRivermax::mutex"};
    std::map<int, Output> outputs_;
    int nextId_ = 0;
};

}  // namespace aoip
