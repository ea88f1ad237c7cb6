#include <algorithm>

#include "GpioBench.h"
#include "nfcommonlib/logs/LogMgr.h"
#include "nfcommonlib/text/TimeTexts.h"
#include "nfgpio/dayparts/WeeklyTime.h"

namespace {

using namespace nfgpio;

constexpr int64_t kFileTimePerSecond = 10'000'000, kHour = 3600;

int64_t Seconds(const char* time) {
    return ParseDateTimeToFileTime(time) / kFileTimePerSecond;
}

WeeklyTime At(int hour, int minute, int second, const std::string& days = "0123456") {
    WeeklyTime time{.secondOfDay = (hour * 60 + minute) * 60 + second};
    for (const char day : days) time.days[day - '0'] = true;
    return time;
}

// One event under the clock of central Europe in 2027.
class CBerlinEvent {
public:
    // Two readings a second, between two times in UTC. The local times at which it has fired.
    std::string Live(const std::optional<WeeklyTime>& time, const char* from, const char* to) {
        const int64_t summer = Seconds("2027-03-28 01:00:00"), winter = Seconds("2027-10-31 01:00:00");
        std::string fired;
        for (int64_t half = 2 * Seconds(from), end = 2 * Seconds(to); half <= end; ++half) {
            const int64_t utc = half / 2;
            const CWallClock::Reading reading =
                clock_.Read(utc, [=](int64_t at) { return at >= summer && at < winter ? 2 * kHour : kHour; });
            if (trigger_.Evaluate(time, reading))
                fired += FormatFileTime(reading.now * kFileTimePerSecond).substr(5) + ";";
        }
        return fired;
    }

private:
    CWallClock clock_;
    CWeeklyTrigger trigger_;
};

TEST(WeeklyTrigger, FiresExactlyOnceOnEachOfItsDays) {
    const char *spring = "2027-03-27 12:00:00", *springEnd = "2027-03-28 12:00:00";
    const char *autumn = "2027-10-30 12:00:00", *autumnEnd = "2027-10-31 12:00:00";
    const struct {
        WeeklyTime time;
        const char *from, *to, *fired;
    } cases[] = {
        {At(0, 0, 0, "0"), "2027-01-02 22:59:50", "2027-01-04 00:00:00", "01-03 00:00:00;"},
        {At(23, 59, 59, "6"), "2027-01-01 12:00:00", "2027-01-04 00:00:00", "01-02 23:59:59;"},
        {At(6, 30, 15, "12"), "2027-01-03 00:00:00", "2027-01-10 00:00:00", "01-04 06:30:15;01-05 06:30:15;"},
        {At(13, 0, 0), "2027-01-04 12:00:00", "2027-01-04 12:01:00", ""},  // started within its second
        {At(1, 59, 59), spring, springEnd, "03-28 01:59:59;"},
        {At(2, 0, 0), spring, springEnd, "03-28 03:00:00;"},
        {At(2, 30, 0), spring, springEnd, "03-28 03:00:00;"},
        {At(2, 30, 0, "6"), spring, springEnd, ""},
        {At(3, 0, 0), spring, springEnd, "03-28 03:00:00;"},
        {At(3, 0, 1), spring, springEnd, "03-28 03:00:01;"},
        {At(2, 0, 0), autumn, autumnEnd, "10-31 02:00:00;"},
        {At(2, 0, 1), autumn, autumnEnd, "10-31 02:00:01;"},
        {At(2, 59, 59), autumn, autumnEnd, "10-31 02:59:59;"},
        {At(3, 0, 0), autumn, autumnEnd, "10-31 03:00:00;"},
    };
    for (const auto& c : cases) EXPECT_EQ(CBerlinEvent().Live(c.time, c.from, c.to), c.fired) << c.time.secondOfDay;
}

TEST(WeeklyTrigger, ForgivesAShortStallButCatchesNothingUp) {
    for (const auto& [back, fired] :
         {std::pair("2027-01-04 12:00:29", "01-04 13:00:29;"), {"2027-01-04 12:00:30", ""}}) {
        CBerlinEvent event;
        event.Live(At(13, 0, 0), "2027-01-04 11:59:50", "2027-01-04 11:59:55");
        EXPECT_EQ(event.Live(At(13, 0, 0), back, "2027-01-04 12:05:00"), fired);
    }
    CBerlinEvent edited;
    edited.Live(At(13, 0, 20), "2027-01-04 12:00:00", "2027-01-04 12:00:05");
    EXPECT_EQ(edited.Live(At(13, 0, 0), "2027-01-04 12:00:06", "2027-01-04 12:01:00"), "") << "to a time just past";
}

TEST(WeeklyTrigger, TakesNoOtherTimeZoneForSummerTime) {
    CWallClock clock;
    CWeeklyTrigger trigger;
    const int64_t noon = Seconds("2027-01-04 12:00:00");
    EXPECT_FALSE(trigger.Evaluate(At(13, 30, 0), clock.Read(noon, [](int64_t) { return kHour; })));
    EXPECT_FALSE(trigger.Evaluate(At(13, 30, 0), clock.Read(noon + 1, [](int64_t) { return 2 * kHour; })));
}

TEST(WeeklyTrigger, FiresAgainOnlyWhenTheClockWasFarAhead) {
    const int64_t due = Seconds("2027-01-04 13:00:00");
    for (const auto& [backS, timesFired] : {std::pair(0, 1), {5, 1}, {29, 1}, {3600, 2}}) {
        CWallClock clock;
        CWeeklyTrigger trigger;
        int fired = 0;
        for (int64_t utc = due - 60; utc < due + 4000; ++utc) {
            const int64_t shown = utc - (utc > due + 3 ? backS : 0);
            fired += trigger.Evaluate(At(13, 0, 0), clock.Read(shown, [](int64_t) { return 0; })).has_value();
        }
        EXPECT_EQ(fired, timesFired) << backS;
    }
}

class Dayparts : public CGpioBench {};

// What the operator finds in the log "Event" the next morning.
class CEventLog {
public:
    explicit CEventLog(const std::string& folder) : folder_(folder + "/Event logs") {
        logs_.Configure({.logs = {{.name = "Event"}}, .programName = "Corvex", .folder = folder});
        SetGlobalLogMgr(&logs_);
    }
    ~CEventLog() { SetGlobalLogMgr(nullptr); }
    std::string Read() {
        logs_.Flush();
        std::string text;
        for (const auto& file : platform::ListFolder(folder_)) {
            text += platform::ReadWholeFile(folder_ + "/" + file.name).value_or("");
        }
        return text;
    }

private:
    const std::string folder_;
    CLogMgr logs_;
};

TEST_F(Dayparts, LoadsItsPresetAtItsTimeAndOnRequest) {
    Engine().Set("evt_C_action_sel=gpi_CVX_proc_preset;evt_C_state=Night;evt_C_time=390;evt_C_second=20;evt_C_day_1=1");
    Engine()["evt_C_trig"].TriggerCommand(nullptr);
    EXPECT_EQ(Engine().Step(), "") << "it is off";
    Engine().Set("evt_C_enable=1;evt_Z_enable=1");
    Restart();
    CEventLog log(folder_);

    platform::TickMs ticks = 0;
    const auto stepAt = [&](const char* localTime) {
        platform::SetCalendarOffsetForTest(0);
        platform::SetCalendarOffsetForTest(ParseDateTimeToFileTime(localTime) - platform::FileTimeNow());
        const int64_t zone = platform::LocalOffsetFileTime();
        platform::SetCalendarOffsetForTest(0);
        platform::SetCalendarOffsetForTest(ParseDateTimeToFileTime(localTime) - zone - platform::FileTimeNow());
        platform::SetTickOffsetForTest(ticks += 250);
        return Engine().Step();
    };
    EXPECT_EQ(stepAt("2027-01-04 06:30:00"), "");
    EXPECT_EQ(stepAt("2027-01-04 06:30:20"), "Night");
    EXPECT_EQ(stepAt("2027-01-04 06:30:21"), "");
    EXPECT_TRUE(Engine().Shown("event_last").starts_with("Last Event: C at 2027-01-04 06:30:"));
    EXPECT_EQ(Engine().Shown("event_info"), "Active: C") << "the other one has no day";
    EXPECT_EQ(Engine().Shown("evt_C_time"), "Time: 06:30");
    Engine()["evt_C_trig"].TriggerCommand(nullptr);
    EXPECT_EQ(Engine().Step(), "Night");

    EXPECT_EQ(stepAt("2027-01-11 06:29:00"), "");
    EXPECT_EQ(stepAt("2027-01-11 06:31:00"), "");
    const std::string text = log.Read();
    EXPECT_NE(text.find("Event C fires: Proc Preset, Apply: Night"), std::string::npos) << text;
}

TEST_F(Dayparts, PresetThatCannotBeReadLeavesALineInTheLog) {
    CEventLog log(folder_);
    Engine().Set("evt_C_action_sel=gpi_CVX_proc_preset;evt_C_state=Night;evt_C_enable=1");
    // Locked, since a damaged one leaves the list as soon as the tree's thread looks into the folder.
    EXPECT_TRUE(platform::WriteWholeFile("presets/Night.amx", "[Preset]\npresetname=Night\nEncryptedSection=1\n"));
    for (int i = 0; i < 100; ++i) {
        Engine()["evt_C_trig"].TriggerCommand(nullptr);
        EXPECT_EQ(Engine().Step(), "");
    }
    const std::string text = log.Read();
    EXPECT_NE(text.find("\"Night\" cannot be loaded"), std::string::npos) << text;
    EXPECT_LT(std::ranges::count(text, '\n'), 20) << "a contact that chatters must not fill the disk";
}

}  // namespace
