#pragma once

#include <atomic>
#include <cstdint>
#include <vector>

#include "newframeworklib/params/NfParameterCallback.h"
#include "nfcommonlib/logs/LogMgrClient.h"
#include "nfcommonlib/logs/LogThrottle.h"
#include "nfcommonlib/system/machine/CpuLoad.h"
#include "nfcommonlib/threads/SimpleThread.h"

class CNfBuilder;
class CNfParameter;

struct CpuCoresSettings {
    CNfBuilder* builder = nullptr;
    int32_t yellowThreshold = 65;  // per cent
    int32_t redThreshold = 80;
};

// Shows the load of every processor core, and logs an alarm when cores have no time left. Samples once a second on a
// thread of its own.
class CCpuCoresAltNf : public CSimpleThreadHandler, private CNfParameterCallback {
public:
    CCpuCoresAltNf();
    ~CCpuCoresAltNf() override;

    bool Init(const CpuCoresSettings& settings);  // false: nothing was made
    void Wake();
    void Stop();

    void Publish(const std::vector<float>& loads);  // per cent

private:
    void ThreadProc(CSimpleThread& thread) override;
    void NfParameterCallback(CNfParameterCallback*, CNfParameter* parameter, int kind, void*) override {
        if (!parameter && kind == NfKind::Loaded) isTreeReady_ = true;
    }
    const char* GetCallbackName() override { return "CpuCoresAltNf.cpp CCpuCoresAltNf"; }

    CNfParameter* AddParameter(const std::string& key, const std::string& title);
    void Show(CNfParameter& parameter, float percent);

    CpuCoresSettings settings_;
    CLogMgrClient log_;
    CLogThrottle throttle_;
    CCpuCoreLoads loads_;
    CNfParameter *highest_ = nullptr, *lowest_ = nullptr;
    std::vector<CNfParameter*> cores_;  // owned by the tree, as the two above
    std::atomic<bool> isTreeReady_{false};
    CSimpleThread thread_;
};
