#include <filesystem>

#include <gmock/gmock.h>

#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/text/TimeTexts.h"
#include "nfprocbase/UpkeepBench.h"
#include "nfprocbase/time/NfProcBaseTimeDate.h"
#include "platform/system/Registry.h"

using testing::ElementsAre;
using testing::IsEmpty;
using testing::StartsWith;

namespace {

// A computer of its own below the test's folder, which notes what it is asked.
class TimeDate : public CUpkeepTest {
protected:
    TimeDate() {
        const char* const zones[][2] = {{"UTC", "UTC0"},
                                        {"Europe/Berlin", "CET-1CEST,M3.5.0,M10.5.0/3"},
                                        {"Europe/Dublin", "IST-1GMT0,M10.5.0,M3.5.0/1"},
                                        {"Asia/Kathmandu", "<+0545>-5:45"},
                                        {"America/St_Johns", "NST3:30NDT,M3.2.0,M11.1.0"}};
        std::string table = "# comment\n";
        for (const auto& [name, rule] : zones) {
            Write(std::string("usr/share/zoneinfo/") + name, std::string("TZif2\nbinary\n") + rule + "\n");
            table += std::string("XX\t+0+0\t") + name + "\tremark\n";
        }
        Write("usr/share/zoneinfo/zone.tab", table);
        Write("etc/adjtime", "0 0 0\n0\nUTC\n");
        Write("usr/sbin/chronyd", "");
        LinkZone("Etc/UTC");
        platform::SetRegistryFolders(folder_ + "/registry", folder_ + "/boot1");
        platform::SetSystemControl(
            {.setTimeZone = [this](const std::string& name) { return LinkZone(name), Note(name); },
             .setLocalTime = [this](const platform::SystemTime& time) { return Note(FormatSystemTimeMs(time)); },
             .setTimeService = [this](bool on,
                                      const auto& servers) { return Note(on ? "on " + servers.at(0) : "off"); }});
    }
    ~TimeDate() override {
        if (clock) clock->Stop();
        tree.Destroy();
        platform::SetCalendarOffsetForTest(0);
        platform::SetRegistryFolders("", "");
    }

    void LinkZone(const std::string& name) {
        std::filesystem::remove(folder_ + "/etc/localtime");
        std::filesystem::create_symlink("../usr/share/zoneinfo/" + name, folder_ + "/etc/localtime");
    }
    bool Note(const std::string& act) {
        const std::scoped_lock lock(lock_);
        acts_.push_back(act);
        return true;
    }
    std::vector<std::string> GetActs() {
        const std::scoped_lock lock(lock_);
        return acts_;
    }
    void Start() {
        clock.emplace(log, CNfProcBaseTimeDate::Machine{folder_, false});
        clock->Init(tree, {.onClockJump = [this] { ++jumps; }});
        tree.Finalize();
        ASSERT_TRUE(WaitUntil([&] { return !TitleOf("pbtime_date_1").empty(); }));
    }

    std::optional<CNfProcBaseTimeDate> clock;
    std::atomic<int> jumps{0};

private:
    std::mutex lock_;
    std::vector<std::string> acts_;
};

TEST_F(TimeDate, ZonesRunFromWestToEastByTheirWinterTime) {
    const CTimeZoneInfoManager zones(folder_);
    std::vector<std::string> names;
    for (const auto& zone : zones.GetZones()) names.push_back(zone.displayName);
    EXPECT_THAT(names, ElementsAre("(UTC-03:30) America/St Johns", "(UTC+00:00) Europe/Dublin",
                                   "(UTC) Coordinated Universal Time", "(UTC+01:00) Europe/Berlin",
                                   "(UTC+05:45) Asia/Kathmandu"));
    EXPECT_EQ(zones.GetCurrentZoneIndex(), 2);
}

TEST_F(TimeDate, TheComputerChangesOnlyWhenTheOperatorAsks) {
    Start();
    EXPECT_THAT(GetActs(), IsEmpty());
    Get("pbtime_timezone2").SetRaw(3, NF_CLIENT);
    Get("pbtime_set_year").SetRaw(2028);
    Get("pbtime_set_month").SetRaw(2);
    for (const int day : {30, 29}) {
        Get("pbtime_set_day").SetRaw(day);
        Get("pbtime_set_date").TriggerCommand(nullptr);
    }
    Get("pbtime_ntp_server_0").SetText("-b; reboot");
    Get("pbtime_ntp_enable").SetRaw(1, NF_CLIENT);
    EXPECT_TRUE(Get("pbtime_set_time").IsGrayed() && Get("pbtime_ntp_server_1").IsGrayed());
    ASSERT_TRUE(WaitUntil([&] { return GetActs().size() == 3; }));
    Get("pbtime_ntp_enable").SetRaw(0, NF_CLIENT);
    ASSERT_TRUE(WaitUntil([&] { return GetActs().size() == 4; }));
    EXPECT_THAT(GetActs(), ElementsAre("Europe/Berlin", StartsWith("2028-02-29 "), "on 1.pool.ntp.org", "off"));
}

TEST_F(TimeDate, ShowsTheNewDateAfterAJumpAndTellsOfIt) {
    Start();
    EXPECT_EQ(jumps, 0);
    platform::SetCalendarOffsetForTest(ParseDateTimeToFileTime("2031-06-01 12:00:00") - GetLocalFileTimeNow());
    EXPECT_TRUE(WaitUntil([&] { return TitleOf("pbtime_timedate_link").starts_with("Sunday 2031-06-01 "); }));
    EXPECT_EQ(jumps, 1);
}

TEST_F(TimeDate, StoredZoneReturnsOnceABootAndOnlyUnderAWriteFilter) {
    Write("a.ini", "[Sys]\npbtime_timezone2=" + MakeSafeFileName("(UTC+01:00) Europe/Berlin") + "\n");
    const auto start = [&](bool hasWriteFilter) {
        LinkZone("UTC");
        CNfProcBaseTimeDate(log, {folder_, hasWriteFilter}).PreInit({.settingsFile = "a.ini", .section = "Sys"});
    };
    start(false);
    EXPECT_THAT(GetActs(), IsEmpty());
    start(true);
    start(true);
    EXPECT_THAT(GetActs(), ElementsAre("Europe/Berlin"));  // a hardware clock in UTC was read right

    platform::SetRegistryFolders(folder_ + "/registry", folder_ + "/boot2");
    Write("etc/adjtime", "0 0 0\n0\nLOCAL\n");
    start(true);
    EXPECT_THAT(GetActs(), ElementsAre("Europe/Berlin", "Europe/Berlin", StartsWith("20")));
}

TEST_F(TimeDate, MaintenanceRunsInUtcAndKeepsTheStationsZone) {
    Write("a.ini", "[Sys]\npbtime_timezone2=" + MakeSafeFileName("(UTC+01:00) Europe/Berlin") + "\n");
    LinkZone("Europe/Berlin");
    clock.emplace(log, CNfProcBaseTimeDate::Machine{folder_, false});
    clock->PreInit({.setUtc = true, .settingsFile = "a.ini", .section = "Sys"});
    clock->Init(tree, {});
    tree.Finalize();
    EXPECT_THAT(GetActs(), ElementsAre("UTC"));
    EXPECT_EQ(Get("pbtime_timezone2").GetValue(), 3);
}

}  // namespace
