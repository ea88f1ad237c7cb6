#pragma once

#include <cstdint>
#include <deque>
#include <vector>

#include "newframeworklib/params/NfParameterCallback.h"
#include "platform/Clock.h"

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
    // Tells how long a count has stood still.
    class CProgress {
    public:
        bool IsMoving(int64_t count, platform::TickMs now);

    private:
        int64_t count_ = 0;
        platform::TickMs lastChange_ = 0;
        bool hasMoved_ = false;
    };
    struct Moment {
        int64_t frames;
        platform::TickMs time;
    };

    void NfParameterCallback(CNfParameterCallback*, CNfParameter*, int, void*) override {}
    const char* GetCallbackName() override { return "CCorvexStatus"; }
    double MeasureRate(int64_t frames, platform::TickMs now);

    // Owned by the tree.
    CNfParameter *latency_ = nullptr, *composite_ = nullptr, *power_ = nullptr, *rate_ = nullptr, *alarm_ = nullptr;
    CProgress programme_, generator_;
    std::deque<Moment> moments_;  // of the last 10 s
};
