#pragma once

#include <atomic>
#include <memory>
#include <vector>

#include "newframeworklib/params/NfParameterCallback.h"
#include "nfcommonlib/threads/SimpleThread.h"

class CLogMgrClient;
class CNfBuilder;

// The NTP switch and its servers. The system's time service is left alone until the switch has been on.
class CNtpControl final : private CNfParameterCallback, private CSimpleThreadHandler {
public:
    explicit CNtpControl(CLogMgrClient& log) : log_(log) {}
    ~CNtpControl() override { Stop(); }

    // On the present page.
    CNfParameter& DeclareSwitch(CNfBuilder& tree);
    void DeclareServers(CNfBuilder& tree, int count);
    void Stop() { thread_.Stop(); }

    bool IsWorking() const { return isWorking_; }

private:
    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CNtpControl"; }
    void ThreadProc(CSimpleThread& thread) override;

    void NtpServiceControl(bool on);

    CLogMgrClient& log_;
    CNfParameter* switch_ = nullptr;  // owned by the tree, like the servers
    std::vector<CNfParameter*> servers_;
    std::atomic<bool> isLoaded_{false}, isPassWanted_{false}, isWorking_{false};
    CSimpleThread thread_{"NtpSvcCtlThread", this};
};
