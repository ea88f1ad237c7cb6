#include "nfprocbase/time/NfProcBaseTimeDate.h"

#include <cstdlib>

#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nfcommonlib/logs/LogMgrClient.h"
#include "nfcommonlib/system/settings/ProfileFile.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "platform/system/TimeService.h"
#include "platform/system/TimeZones.h"

namespace {

constexpr char kZoneKey[] = "pbtime_timezone2";
constexpr const char* kLabelKeys[] = {"pbtime_timedate", "pbtime_time", "pbtime_date", "pbtime_day"};
constexpr const char* kWeekdays[] = {"Sunday|Sun|Su",   "Monday|Mon|Mo", "Tuesday|Tue|Tu", "Wednesday|Wed|We",
                                     "Thursday|Thu|Th", "Friday|Fri|Fr", "Saturday|Sat|Sa"};
constexpr int kTickMs = 100;
constexpr size_t kShortestZoneTitle = 12;     // of its town, on the front panel
constexpr int64_t kLargestStep = 20'000'000;  // 100 ns; more is a jump

void AddLink(CNfBuilder& tree, CNfParameter* label, const char* suffix) {
    auto link = CNfParameter::ConstructLinked(nullptr, label);
    link->key = label->key + suffix;
    link->Set(NfFlag::Visible);
    tree.AddParameter(std::move(link));
}

}  // namespace

CNfProcBaseTimeDate::CNfProcBaseTimeDate(CLogMgrClient& log, const Machine& machine)
    : log_(log), machine_(machine), zones_(machine.root), boot_(zones_, platform::IsHardwareClockLocal(machine.root)) {}

// A system that remembers its zone is its administrator's.
void CNfProcBaseTimeDate::PreInit(const PreInitTimeDateRecord& record) {
    const int stored = zones_.FindByStoredName(ReadProfileString(record.settingsFile, record.section, kZoneKey, ""));
    if (record.setUtc) {
        boot_.SetUtc();
        if (stored >= 0) zoneAfterMaintenance_ = stored;
    } else if (machine_.hasWriteFilter && stored >= 0) {
        boot_.BiosCompensation(stored);
    }
    boot_.FlushPreinitLog(log_);
}

// --- Pages -----------------------------------------------------------------------------------------------------------

void CNfProcBaseTimeDate::Init(CNfBuilder& tree, const TimeDateInitRecord& record) {
    record_ = record;
    const bool isNtpAvailable = platform::FindTimeService(machine_.root) != nullptr;
    log_.Log(kLogInfo, "NfProcBaseTimeDate: NTP is %s", isNtpAvailable ? "available" : "NOT available");
    log_.Log(kLogInfo, "NfProcBaseTimeDate: bHasEWF=%i", machine_.hasWriteFilter);

    tree.SetGroupTitle(MakeTitle("Time / Date|Time\nDate|Time"), "time_date");
    if (record.useSubPages) OpenPage(tree, "Main", "time_date_main");
    for (size_t i = 0; i < labels_.size(); ++i) {
        auto label = NfMakeParameter(NfLabel(kLabelKeys[i], ""));
        label->Set(NfFlag::Visible, false);
        labels_[i] = tree.AddParameter(std::move(label));
    }
    OpenPage(tree, "Time Zone|Time", "time_zone");
    BuildTimeZonePage(tree);

    CNfParameter* ntpSwitch = nullptr;
    if (isNtpAvailable) {
        OpenPage(tree, "NTP", "ntp");
        ntpSwitch = &ntp_.DeclareSwitch(tree);
        AddClockLinks(tree, "_2");
        ntp_.DeclareServers(tree, record.ntpServerCount);
    }
    OpenPage(tree, "Set Clock Manually|Set Clock|Set\nClk|Set Clk|Clk", "set_clock_manually");
    tree.AddParameter(NfMakeParameter(NfLabel("pbtime_time_label", "Current Time and Date:|Current Time:|Cur Time:")));
    tree.AddParameter(NfMakeParameter(NfLabel("pbtime_time_spacer", "")));
    AddClockLinks(tree, "_1");
    manualClock_.Declare(tree, ntpSwitch);
    tree.ClearSectionTitle();
}

void CNfProcBaseTimeDate::OpenPage(CNfBuilder& tree, const char* titles, const char* key) const {
    if (!record_.useSubPages) return tree.SetGroupTitle(MakeTitle(titles), key);
    tree.SetSectionTitle(MakeTitle(titles), key);
    tree.MarkNextParameter();
}

void CNfProcBaseTimeDate::AddClockLinks(CNfBuilder& tree, const char* suffix) {
    for (const Label label : {kTime, kDate, kDay}) AddLink(tree, labels_[label], suffix);
}

void CNfProcBaseTimeDate::BuildTimeZonePage(CNfBuilder& tree) {
    AddLink(tree, labels_[kTimeAndDate], "_link");
    auto zone =
        NfMakeParameter({.key = kZoneKey,
                         .title = "Time Zone|TZ",
                         .control = nfmultistring,
                         .max = static_cast<int>(zones_.GetZones().size()),
                         .value = zoneAfterMaintenance_.value_or(zones_.GetCurrentZoneIndex()),
                         .set = NfFlag::StoreByIdentifier | NfFlag::Display14 | NfFlag::Display25 | NfFlag::Display26},
                        this);
    std::vector<CNfParameterMultistringItem> items;
    for (const CTimeZoneInfoManager::Zone& entry : zones_.GetZones()) {
        CStringAbbr titles = MakeTitle(entry.displayName.c_str());
        if (entry.displayName != CTimeZoneInfoManager::kUtcName) titles.Add("(" + entry.displayName.substr(4));
        titles.Add(GetFileNamePart(entry.standardName).substr(0, kShortestZoneTitle));
        items.emplace_back(titles, static_cast<int>(items.size()), entry.GetStoredName().c_str());
    }
    zone->SetMultistringList(std::make_shared<const std::vector<CNfParameterMultistringItem>>(std::move(items)));
    zone->Set(NfFlag::NoLoad, !machine_.hasWriteFilter);
    zone->minWidth = 300;
    zone->userMask = 0;
    zone_ = tree.AddParameter(std::move(zone));
    if (!record_.applyZoneWithRestart) return;

    constexpr int kWarningIcon = 1002;
    auto apply = NfMakeParameter(
        {.key = "pbtime_apply_timezone", .title = "Apply Time Zone|Apply TZ", .control = nfcommand, .type = nfnodata},
        this);
    apply->confirmMode = kNfConfirmAlways;
    apply->confirmText = "The system will be OFF THE AIR\nfor a couple of minutes.";
    apply->confirmIcon = kWarningIcon;
    apply->userMask = 0;
    tree.AddParameter(std::move(apply));
}

// --- Running ---------------------------------------------------------------------------------------------------------

void CNfProcBaseTimeDate::NfParameterCallback(CNfParameterCallback*, CNfParameter* parameter, int kind, void*) {
    if (!parameter) {
        if (kind != NfKind::Loaded || timer_.GetInterval() != 0) return;
        timer_.SetName("CNfProcBaseTimeDate::timer");
        timer_.SetSingleton(GetUtilityTimerSingleton(UtilityTimerGroup::SlowInit));
        timer_.Start(this, kTickMs);
    } else if (parameter == zone_ && kind == NfKind::ClientChanged) {
        const auto* const zone = zones_.GetZone(zone_->GetValue());
        log_.Log(kLogNotice, "NfPbTimeDate: USER changing time zone to %s", zone ? zone->displayName.c_str() : "N/A");
        ApplyTimeZone(zone_->GetValue());
    } else if (parameter != zone_ && kind == NfKind::Command) {
        record_.restartComputer();
    }
}

void CNfProcBaseTimeDate::ApplyTimeZone(int index) {
    if (std::string result; !zones_.SetTimeZone(index, result)) {
        log_.Log(kLogError, "NfProcBaseTimeDate Error: %s", result.c_str());
    }
}

void CNfProcBaseTimeDate::OnTimer(CUtilityTimer*) {
    if (std::exchange(isFirstTick_, false) && machine_.hasWriteFilter) {
        if (!boot_.BiosCompensation(zone_->GetValue())) ApplyTimeZone(zone_->GetValue());
        boot_.FlushPreinitLog(log_);
    }
    // Against the monotonic clock, so that a late tick is no jump.
    platform::SystemTime time = platform::LocalTimeNow();
    const int64_t lead = platform::SystemTimeToFileTime(time) - platform::MonotonicUs() * 10;
    const bool hasJumped = lastLead_ && std::abs(lead - *lastLead_) > kLargestStep;
    lastLead_ = lead;
    if (hasJumped && record_.onClockJump) record_.onClockJump();

    time.milliseconds = 0;
    const std::pair now(time, ntp_.IsWorking());
    if (now != std::exchange(shown_, now)) ShowTime(now.first, now.second);
}

void CNfProcBaseTimeDate::ShowTime(const platform::SystemTime& time, bool isWaiting) {
    const std::string clock = FormatString("%02i:%02i.%02i", time.hour, time.minute, time.second);
    const std::string date = FormatString("%04i-%02i-%02i", time.year, time.month, time.day);
    const CStringAbbr day = MakeTitle(kWeekdays[time.dayOfWeek]);
    CStringAbbr titles[] = {day, MakeTitle(clock.c_str()), MakeTitle(date.c_str()), day};
    titles[kTimeAndDate].AppendToAll(" " + date + " " + clock);
    for (size_t i = 0; i < labels_.size(); ++i) {
        labels_[i]->SetTitle(this, isWaiting ? MakeTitle("Please Wait...|Pls Wait...|Wait...|Wait") : titles[i]);
    }
}

void CNfProcBaseTimeDate::Stop() {
    timer_.Stop();
    ntp_.Stop();
}
