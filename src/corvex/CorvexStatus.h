#pragma once

#include <cstdint>
#include <deque>
#include <vector>

#include "newframeworklib/params/NfParameterCallback.h"
#include "nfcommonlib/logs/LogMgrClient.h"
#include "nfcommonlib/logs/LogRation.h"
#include "platform/threads/Clock.h"

class CNfBuilder;
class CNfParameter;

// What operators see of the instance. Updated on the thread of the maintenance timers.
class CCorvexStatus : private CNfParameterCallback {
public:
    struct Figures {
        int64_t frames = 0;            // of programme that went through
        int64_t compositeSamples = 0;  // that the generator has delivered
        int lateBlocks = 0;
        double latencyMs = 0;  // from the input to the outputs
        double powerDbr = 0;   // of the composite
    };

    void Declare(CNfBuilder& tree);
    void Update(const Figures& figures, platform::TickMs now);
    std::vector<CNfParameter*> GetMainItems() const { return {latency_, composite_, power_}; }

private:
    struct Moment {
        int64_t frames;
        platform::TickMs time;
    };

    void NfParameterCallback(CNfParameterCallback*, CNfParameter*, int, void*) override {}
    const char* GetCallbackName() override { return "CCorvexStatus"; }
    bool IsCompositeMissing(const Figures& figures, platform::TickMs now);
    double MeasureRate(int64_t frames, platform::TickMs now);

    // Owned by the tree.
    CNfParameter *latency_ = nullptr, *composite_ = nullptr, *power_ = nullptr, *rate_ = nullptr, *alarm_ = nullptr;

    int64_t frames_ = 0, compositeSamples_ = 0;
    platform::TickMs programmeTime_ = 0, compositeTime_ = 0;  // when they last went on
    bool hasProgramme_ = false;
    std::deque<Moment> moments_;  // of the last 10 s

    CLogMgrClient log_;
    CLogRation logRation_;
};
