#pragma once

#include <array>

#include "newframeworklib/tree/base/NfObjectClient.h"
#include "nfcommonlib/threads/SimpleThread.h"
#include "nftcp/server/NfTcpStreamService.h"
#include "nftcp/server/audio/NfTcpAudioSrvFormats.h"

class CNfObjectServer;

// Monitoring audio for the clients of one server: the stream servers, and the thread that encodes for all of them.
//
//     audio thread -> FIFO of a set -> this thread: encoder -> transmitter of each connection -> its send queue
class CNfTcpAudioSrvMgr : public CNfTcpStreamService, private CNfObjectClient, private CSimpleThreadHandler {
public:
    CNfTcpAudioSrvMgr(CNfObjectServer& tree, CLogMgrClient* startLog);
    ~CNfTcpAudioSrvMgr() override;

    CNfTcpAudioSrv* GetServer(int format);  // null for one that is not offered
    void Wake() { thread_.Wake(); }         // a client wants something new

    std::unique_ptr<CNfTcpStreamSession> OpenSession(CNfTcpSrvConn& connection) override;
    void PrimeKill() override { thread_.RequestStop(); }

private:
    void ThreadProc(CSimpleThread& thread) override;
    bool PollSets();
    void OnAudioSetMetadataChanged(CNfAudioSet* set) override;
    void OnAudioSetStatusChanged(CNfAudioSet* set) override;

    CNfObjectServer& tree_;
    CLogMgrClient log_;
    CNfTcpAudioSrvNicam nicam_;
    CNfTcpAudioSrvVorbis vorbis_;
    const std::array<CNfTcpAudioSrv*, 2> servers_{&nicam_, &vorbis_};
    CSimpleThread thread_{"CNfTcpAudioSrvMgr::thread", this};
};
