#include "snmplink/MibwrightAlarms.h"

#include <algorithm>
#include <utility>

#include "newframeworklib/params/NfParameterKinds.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nfcommonlib/logs/LogMgr.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/SimpleThread.h"

namespace snmplink {
namespace {

constexpr int kClearedRefreshes = 30;
constexpr uint32_t kAlarmColour = 0xFFA0A0, kClearedColour = 0x80FF80;

constexpr NfRow kAcknowledge = {
    .key = "acknowledge_alarms", .title = "Acknowledge Alarms|Ack Alarms", .control = nfcommand, .type = nfnodata};

}  // namespace

void CMibwright_Alarms::Init(const CMibwright_AlarmsInitStruct& setup) {
    setup_ = setup;
    initTick_ = platform::TickCount();
    CNfBuilder& tree = *setup.builder;
    acknowledge_ = tree.AddParameter(NfMakeParameter(kAcknowledge, this));
    tally_ = tree.AddParameter(NfMakeParameter(NfLabel("alarm_tally", "Alarm Tally: %.0f")));
    tally_->dataType = nfint;
    for (int i = 0; i < setup.lineSlots - 1; ++i) {
        const int place = i + setup.groupOffset;
        if (place != 0 && setup.groupSize > 0 && place % setup.groupSize == 0) tree.MarkNextColumn();
        lines_.push_back(tree.AddParameter(NfMakeParameter(NfLabel("snmp_cur_alarm_{i}", ""), nullptr, i)));
    }
}

void CMibwright_Alarms::Start() {
    watched_ = setup_.included;
    for (int i = 0; i < setup_.builder->GetParameterCount(); ++i) {
        CNfParameter* const parameter = setup_.builder->GetParameter(i);
        const bool isExcluded = std::ranges::find(setup_.excluded, parameter) != setup_.excluded.end();
        if (parameter && IsTwoStateAlarm(*parameter) && !isExcluded) watched_.push_back(parameter);
    }
    for (CNfParameter* const alarm : watched_) {
        if (std::ranges::find(setup_.told, alarm) == setup_.told.end()) logged_.push_back({alarm, ""});
        alarm->AddCallback(this);
    }
}

void CMibwright_Alarms::Stop() {
    for (CNfParameter* const alarm : std::exchange(watched_, {})) alarm->RemoveCallback(this);
    timer_.Stop();
    const CGrabSimpleMutex guard(&mutex_, "Stop");
    entries_.clear();
}

void CMibwright_Alarms::NfParameterCallback(CNfParameterCallback*, CNfParameter* parameter, int kind, void*) {
    if (!parameter) {
        if (kind != NfKind::Loaded || setup_.refreshMs == 0) return;
        timer_.SetName("CMibwright_Alarms::timer");
        timer_.Start(this, setup_.refreshMs);
    } else if (parameter == acknowledge_) {
        if (kind == NfKind::Command) Acknowledge();
    } else if (kind == NfKind::Changed || kind == NfKind::ClientChanged || kind == NfKind::Loaded) {
        if (NoteState(*parameter)) Refresh();
    }
}

bool CMibwright_Alarms::NoteState(const CNfParameter& alarm) {
    const CGrabSimpleMutex guard(&mutex_, "NoteState");
    const bool isActive = alarm.IsAlarmActive();
    const auto entry = std::ranges::find(entries_, &alarm, &Entry::alarm);
    if (entry == entries_.end()) {
        if (isActive) entries_.push_back({.alarm = &alarm, .countdown = kClearedRefreshes});
        return isActive;
    }
    entry->isActive = isActive;
    if (isActive) entry->countdown = kClearedRefreshes;
    return false;
}

void CMibwright_Alarms::Acknowledge() {
    bool hasChanged = false;
    {
        const CGrabSimpleMutex guard(&mutex_, "Acknowledge");
        for (Entry& entry : entries_) hasChanged |= entry.isActive && !std::exchange(entry.isAcknowledged, true);
    }
    if (hasChanged) Refresh();
}

// One thread at a time, or an older list could be shown last. Who comes meanwhile leaves the work to that one, which
// must get to the end whatever a listener throws.
void CMibwright_Alarms::Refresh() {
    if (wantedRefreshes_++ > 0) return;
    for (int taken = 1; taken > 0; taken = wantedRefreshes_ -= taken) RunGuarded([this] { Publish(Advance()); });
}

// Entries for which there is no line count all the same; their countdown waits until they are shown.
std::vector<CMibwright_Alarms::Line> CMibwright_Alarms::Advance() {
    const CGrabSimpleMutex guard(&mutex_, "Advance");
    std::vector<Line> lines(lines_.size());
    for (size_t i = 0; i < entries_.size(); ++i) {
        Entry& entry = entries_[i];
        if (!entry.isActive) entry.isAcknowledged = false;
        if (i >= lines.size()) continue;
        lines[i] = Describe(entry);
        if (!entry.isActive) --entry.countdown;
    }
    std::erase_if(entries_, [](const Entry& entry) { return entry.countdown <= 0; });
    hasUnacknowledged_ = std::ranges::any_of(entries_, [](const Entry& e) { return e.isActive && !e.isAcknowledged; });
    return lines;
}

CMibwright_Alarms::Line CMibwright_Alarms::Describe(const Entry& entry) {
    CStringAbbr title;
    entry.alarm->GetTitleWithValue(title);
    title.SearchReplace("%", "%%");  // in the line's own title it would stand for a value
    if (!entry.isActive) {
        CStringAbbr ending;
        ending.sprintf(IsTwoStateAlarm(*entry.alarm) ? "OK (%i)" : "(%i)", entry.countdown);
        return {CStringAbbr::StringAbbrCat(title, &ending, " "), kClearedColour};
    }
    const uint32_t own = entry.alarm->GetColour();
    return {title, entry.isAcknowledged ? kNfNoColour : own != kNfNoColour ? own : kAlarmColour};
}

void CMibwright_Alarms::Publish(const std::vector<Line>& lines) {
    for (size_t i = 0; i < lines.size(); ++i) {
        lines_[i]->SetTitle(this, lines[i].title);
        lines_[i]->SetColour(this, lines[i].colour);
    }
    isGraceOver_ = isGraceOver_ || platform::TickCount() - initTick_ >= setup_.graceMs;
    if (!isGraceOver_) return;
    tally_->SetValue(this, hasUnacknowledged_);
    tally_->SetColour(this, hasUnacknowledged_ ? kAlarmColour : kNfNoColour);
    UpdateLog();
}

// What a ration has held back is told as soon as it allows, so the last line is true.
void CMibwright_Alarms::UpdateLog() {
    CLogMgrClient log;
    log.SetLogMgr(GetLogMgr(), "Event");
    const int64_t now = setup_.clockUs();
    for (Logged& logged : logged_) {
        CStringAbbr title;
        if (logged.alarm->IsAlarmActive()) logged.alarm->GetTitleWithValue(title);
        const std::string text = title.GetLongestText();
        if (text == logged.text || !logged.ration.Admit(now)) continue;
        const char* const rest = logged.ration.IsOpen(now) ? "" : " (what comes next waits for an hour)";
        if (text.empty()) {
            log.Log(kLogInfo, "Alarm is over: %s%s", logged.text.c_str(), rest);
        } else {
            log.Log(kLogWarning, "Alarm: %s%s", text.c_str(), rest);
        }
        logged.text = text;
    }
}

}  // namespace snmplink
