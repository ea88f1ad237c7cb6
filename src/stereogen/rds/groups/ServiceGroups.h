#pragma once

#include <atomic>
#include <cstdint>
#include <mutex>
#include <string>

#include "nfcommonlib/threads/Handover.h"
#include "stereogen/rds/groups/RdsClock.h"
#include "stereogen/rds/groups/RdsGroupGenerator.h"

// 4A: date and time, once a minute.
class ClockGroupGenerator : public RdsGroupGenerator {
public:
    using RdsGroupGenerator::RdsGroupGenerator;
    void SetTime(const RdsWallTime& time) { time_ = time; }
    bool BuildGroup(RdsGroup& group) override;

    // The time sent last, for display; empty before the first. Any thread.
    bool GetCurrentText(std::string& text, bool& changed);

private:
    struct Text {
        char characters[48] = "";
    };
    RdsWallTime time_{};
    std::mutex shownMutex_;  // between those who ask
    CHandover<Text> shown_;
};

// 1A: programme item number and one of eight slowly repeated values.
class SlowLabelingGenerator : public RdsGroupGenerator {
public:
    using RdsGroupGenerator::RdsGroupGenerator;
    bool SlowLabelingDue();
    bool BuildGroup(RdsGroup& group) override;

    // A changed group is sent four times at a higher rate. The request comes from any thread.
    void RequestFastRepeats() { fastRepeats_ = 4; }
    bool IsRepeatingFast() const { return fastRepeats_ > 0; }
    void UseFastRepeat();

private:
    std::atomic<int> fastRepeats_{0};
    int variant_ = 7;
    int value_ = 0;
};

// 15B: the switching information alone, right after a traffic announcement began or ended.
class FastSwitchingGenerator : public RdsGroupGenerator {
public:
    using RdsGroupGenerator::RdsGroupGenerator;
    void TriggerFastSwitching() { pending_ = 4; }  // any thread
    bool IsPending() const { return pending_ > 0; }
    bool BuildGroup(RdsGroup& group) override;

private:
    std::atomic<int> pending_{0};
    bool secondPair_ = false;
};
