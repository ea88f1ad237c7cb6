#pragma once

#include <atomic>
#include <cstdint>
#include <string>
#include <vector>

#include "newframeworklib/params/NfParameterCallback.h"
#include "nfcommonlib/logs/LogRation.h"
#include "nfcommonlib/text/StringAbbr.h"
#include "nfcommonlib/threads/SimpleMutex.h"
#include "nfcommonlib/timers/UtilityTimer.h"
#include "platform/threads/Clock.h"
#include "snmplink/IdleSettings.h"

class CNfBuilder;

namespace snmplink {

struct CMibwright_AlarmsInitStruct : CMibwright_AlarmsIdleSettings {
    CNfBuilder* builder = nullptr;
    uint32_t graceMs = 10000;  // after Init the tally rests for this long
    // All alarms that are off or on are watched, and these changes to that.
    std::vector<CNfParameter*> included, excluded;
    std::vector<CNfParameter*> told;               // by their owner, in the log
    int refreshMs = 1000;                          // 0: the owner calls Refresh
    int64_t (*clockUs)() = platform::MonotonicUs;  // of the log's rations
};

// The list of current alarms: a line for each one that is active or has cleared in the last half minute, and the tally,
// which is 1 while an active one is not acknowledged. The log "Event" keeps when each began and ended. Any thread but
// audio threads.
class CMibwright_Alarms : private CNfParameterCallback, private CUtilityTimerCallback {
public:
    ~CMibwright_Alarms() override { timer_.Stop(); }

    void Init(const CMibwright_AlarmsInitStruct& setup);  // declares into the current group
    void Start();                                         // all alarms are declared
    void StopTimer() { timer_.Suspend(); }
    void Stop();

    void Acknowledge();
    void Refresh();
    bool HasUnacknowledged() const { return hasUnacknowledged_; }
    const std::vector<CNfParameter*>& GetLines() const { return lines_; }

private:
    struct Entry {
        const CNfParameter* alarm;
        bool isActive = true, isAcknowledged = false;
        int countdown = 0;  // refreshes until it leaves the list, once it has cleared
    };
    struct Line {
        CStringAbbr title;
        uint32_t colour = 0;
    };
    struct Logged {
        const CNfParameter* alarm;
        std::string text;     // as the log has it; empty: it is over
        CLogRation ration{};  // it may come and go for months
    };

    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CMibwright_Alarms"; }
    void OnTimer(CUtilityTimer*) override { Refresh(); }
    bool NoteState(const CNfParameter& alarm);  // true: it is new in the list
    std::vector<Line> Advance();
    static Line Describe(const Entry& entry);
    void Publish(const std::vector<Line>& lines);
    void UpdateLog();

    CMibwright_AlarmsInitStruct setup_;
    platform::TickMs initTick_ = 0;
    bool isGraceOver_ = false;
    CNfParameter *acknowledge_ = nullptr, *tally_ = nullptr;
    std::vector<CNfParameter*> lines_, watched_;
    std::vector<Logged> logged_;  // all that are watched; for whoever refreshes

    CSimpleMutex mutex_{"CMibwright_Alarms::mutexCurAlarms"};  // never held while a parameter is set
    std::vector<Entry> entries_;                               // oldest first
    std::atomic<bool> hasUnacknowledged_{false};
    std::atomic<int> wantedRefreshes_{0};
    CUtilityTimer timer_;
};

}  // namespace snmplink
