#pragma once

#include <array>
#include <atomic>
#include <functional>
#include <optional>
#include <string>

#include "nfcommonlib/timers/UtilityTimer.h"
#include "nfprocbase/time/BootTimeZone.h"
#include "nfprocbase/time/ManualClock.h"
#include "nfprocbase/time/NtpControl.h"
#include "nfprocbase/time/TimeZoneInfoManager.h"
#include "platform/system/SystemInfo.h"

class CStringAbbr;

struct PreInitTimeDateRecord {
    bool setUtc = false;                // the system disk takes changes: they go into the image
    std::string settingsFile, section;  // where the station's zone is stored
};

struct TimeDateInitRecord {
    bool useSubPages = false;           // one page with sections, in place of four pages
    std::function<void()> onClockJump;  // by more than two seconds; on a timer's thread. May be empty

    // --- Idle: no product sets these ---
    int ntpServerCount = 5;
    bool applyZoneWithRestart = false;      // offers a button that restarts the computer
    std::function<void()> restartComputer;  // the host's, for that button
};

// The computer's clock as the operator sees and sets it: date and time, zone, NTP. It keeps no clock of its own.
class CNfProcBaseTimeDate final : private CNfParameterCallback, private CUtilityTimerCallback {
public:
    struct Machine {
        std::string root;  // of the system's files; empty for the real one
        bool hasWriteFilter = platform::ReadWriteFilterState() == platform::WriteFilterState::Enabled;
    };

    CNfProcBaseTimeDate(CLogMgrClient& log, const Machine& machine);
    ~CNfProcBaseTimeDate() override { Stop(); }

    void PreInit(const PreInitTimeDateRecord& record);  // before the logs are opened, whose names are dates
    void Init(CNfBuilder& tree, const TimeDateInitRecord& record);
    void Stop();  // before the tree goes

private:
    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CNfProcBaseTimeDate"; }
    void OnTimer(CUtilityTimer* timer) override;

    void OpenPage(CNfBuilder& tree, const char* titles, const char* key) const;
    void BuildTimeZonePage(CNfBuilder& tree);
    void AddClockLinks(CNfBuilder& tree, const char* suffix);
    void ApplyTimeZone(int index);
    void ShowTime(const platform::SystemTime& time, bool isWaiting);

    enum Label : size_t { kTimeAndDate, kTime, kDate, kDay };

    CLogMgrClient& log_;
    const Machine machine_;
    TimeDateInitRecord record_;
    const CTimeZoneInfoManager zones_;
    CBootTimeZone boot_;
    CNtpControl ntp_{log_};
    CManualClock manualClock_{log_};
    std::array<CNfParameter*, 4> labels_{};  // owned by the tree, like the zone
    CNfParameter* zone_ = nullptr;
    std::optional<int> zoneAfterMaintenance_;  // the station's, which the settings keep while the system is in UTC

    // Of the timer's thread.
    bool isFirstTick_ = true;
    std::optional<int64_t> lastLead_;  // of the local time over the monotonic clock, in 100 ns
    std::pair<platform::SystemTime, bool> shown_;
    CUtilityTimer timer_;
};
