#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "nfcommonlib/data/lists/ClientListMgr.h"
#include "nfcommonlib/threads/SimpleMutex.h"
#include "nfcommonlib/threads/SimpleThread.h"
#include "nfcommonlib/timers/UtilityTimer.h"
#include "tamberlink2/kwl/KwlMessages.h"

namespace tamberlink2 {

class CKWLaudio;

// An input of the KWL link: listens on a TCP port for up to five senders on the whitelist, and mixes them to stereo.
class CKWLhost : private CUtilityTimerCallback {
public:
    static constexpr int kListening = 0, kNoPort = -2;

    CKWLhost();
    virtual ~CKWLhost();

    // Takes the first free port from this one on.
    int StartServer(int port, const KwlDescription& description);
    void SetSampleBits(int bits) { sampleBits_ = bits; }  // of the mix: 16, as at first, or 24
    void SetTimeCriticalApp() { isTimeCritical_ = true; }
    void RequestStop();  // waits for nothing
    void Stop();

    int GetPort() const { return port_; }  // 0 when it does not listen
    int GetConnectionCount() const { return connectionCount_; }

    // The audio thread. Both answer how many senders are heard. With MixSet the latest of them replaces the pair, which
    // stays as it is when there is none.
    int MixAdd(int32_t* left, int32_t* right, int frames) { return Mix(left, right, frames, true); }
    int MixSet(int32_t* left, int32_t* right, int frames) { return Mix(left, right, frames, false); }

    // --- Idle: no program switches these on ---
    std::string GetStatusText() const;

protected:
    // Idle as well.
    virtual void DescribeChannel(KwlChannelDescription&) {}  // on a receive thread: whoever overrides it stops first

private:
    friend class CKWLhostConn;
    class CServer;

    const KwlDescription& GetDescription() const { return description_; }
    void AddConnection(CKWLaudio& audio);
    void RemoveConnection(CKWLaudio& audio);  // when it returns, no other thread uses it
    void ForEachConnection(void (CKWLaudio::*operation)());
    void OnTimer(CUtilityTimer*) override;

    int Mix(int32_t* left, int32_t* right, int frames, bool adds);
    bool MixConnection(CKWLaudio& audio, int32_t* left, int32_t* right, int frames, bool adds);

    KwlDescription description_;
    std::atomic<int> port_{0}, sampleBits_{16}, connectionCount_{0};
    std::atomic<bool> isTimeCritical_{false};

    // In the order of connecting: once for the audio thread, which takes no lock, and once for all others.
    CClientListSrvThread mixer_;
    CClientListMgr mixed_;
    CSimpleMutex connectionsLock_{"CKWLhost::connections"};  // the timer waits for it
    std::vector<CKWLaudio*> connections_;

    std::vector<int16_t> samples_;  // of the audio thread
    std::unique_ptr<CServer> server_;
    CSimpleThread serverThread_{"CKWLhost::threadTcpServer"};
    CUtilityTimer maintenanceTimer_;
};

}  // namespace tamberlink2
