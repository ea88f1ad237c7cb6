#include "nfgpio/dayparts/NfDaypartItem.h"

#include <algorithm>
#include <atomic>

#include "newframeworklib/tree/NfBuilder.h"
#include "nfcommonlib/logs/LogMgr.h"
#include "nfcommonlib/logs/LogMgrClient.h"
#include "nfgpio/base/GpioWorker.h"
#include "nfgpio/base/NamedRows.h"

namespace nfgpio {
namespace {

std::atomic<bool> usesLongKeys{false};

constexpr NfRow kEnable = {.key = "evt_{name}_enable",
                           .title = "Event {name} enable|Evt {name} enable|Evt {name}",
                           .control = nftoggle,
                           .set = NfFlag::BreakBefore,
                           .helpId = "evt_enable"};
constexpr NfRow kMinute = {.key = "evt_{name}_time",
                           .title = "Time: %s",
                           .max = 24 * 60 - 1,
                           .curve = NfCurve::MinutesSeconds,  // here hours and minutes
                           .helpId = "evt_time"};
constexpr NfRow kSecond = {
    .key = "evt_{name}_second", .title = "Second: %02.0f|Sec: %02.0f", .max = 59, .helpId = "evt_time"};
constexpr NfRow kTrigger = {.key = "evt_{name}_trig",
                            .title = "Trigger Now|Trig Now",
                            .control = nfcommand,
                            .type = nfnodata,
                            .helpId = "evt_trig"};
constexpr NfRow kSpacer = NfLabel("evt_{name}_spacer", "");
constexpr NfRow kFunctions[] = {SelectorRow("evt_{name}_action_sel", "Function|Func", "gpio_function"),
                                SelectorRow("event_{name}_action_sel", "Function|Func", "gpio_function")};
constexpr NfRow kStates[] = {SelectorRow("evt_{name}_state", "Apply", "evt_state", INT32_MAX),
                             SelectorRow("event_{name}_state", "Apply", "evt_state", INT32_MAX)};

constexpr NfRow DayRow(const char* key, const char* title, CNfFlagSet flags = {}) {
    return {.key = key, .title = title, .control = nftoggle, .set = flags, .helpId = "evt_day"};
}
constexpr NfRow kDays[] = {DayRow("evt_{name}_day_0", "Sunday|Sun|Su", NfFlag::BreakBefore),
                           DayRow("evt_{name}_day_1", "Monday|Mon|Mo"),
                           DayRow("evt_{name}_day_2", "Tuesday|Tue|Tu"),
                           DayRow("evt_{name}_day_3", "Wednesday|Wed|We"),
                           DayRow("evt_{name}_day_4", "Thursday|Thu|Th"),
                           DayRow("evt_{name}_day_5", "Friday|Fri|Fr"),
                           DayRow("evt_{name}_day_6", "Saturday|Sat|Sa")};

// Nobody watches when an event fires at night, so what became of it stands in the log.
void LogEvent(int level, const CStringAbbr& title, const std::string& text) {
    CLogMgrClient log;
    log.SetLogMgr(GetLogMgr(), "Event");
    log.Log(level, "%s %s", title.GetLongestText().c_str(), text.c_str());
}

}  // namespace

void CNfDaypartItem::UseLongEventKeys() {
    usesLongKeys = true;
}

void CNfDaypartItem::SetDefaultTitles(int index) {
    if (name.empty()) name = static_cast<char>('A' + index);
    if (title.IsEmpty()) title = MakeTitle(("Event " + name + "|Evt " + name).c_str());
}

void CNfDaypartItem::CreateParameters(CNfBuilder& builder, CGpioWorker& worker) {
    constexpr int kWhileEnabled = NfGray::NotEqual, kWhileDisabled = NfGray::Equal;
    const auto add = [&](const NfRow& row, int gray = NfGray::Ignored) {
        CNfParameter* const parameter = builder.AddParameter(MakeNamed(row, name, this));
        if (gray != NfGray::Ignored) parameter->AddAutoGrayCondition(gray, enable_, 0);
        return parameter;
    };
    worker_ = &worker;
    enable_ = add(kEnable);
    minute_ = add(kMinute, kWhileEnabled);
    second_ = add(kSecond, kWhileEnabled);
    trigger_ = add(kTrigger, kWhileDisabled);
    add(kSpacer);
    selectors.SetFunctionSelector(*add(kFunctions[usesLongKeys], kWhileEnabled));
    selectors.AddStateSelector(*add(kStates[usesLongKeys], kWhileEnabled));
    for (size_t day = 0; day < days_.size(); ++day) days_[day] = add(kDays[day], kWhileEnabled);
}

void CNfDaypartItem::NfParameterCallback(CNfParameterCallback*, CNfParameter* parameter, int kind, void*) {
    if (parameter == trigger_ && kind == NfKind::Command && IsEnabled()) worker_->Post([this] { Fire(); });
}

bool CNfDaypartItem::IsEnabled() const {
    return enable_->GetValue() != 0;
}

bool CNfDaypartItem::IsPlanned() const {
    return IsEnabled() && std::ranges::any_of(days_, [](const CNfParameter* day) { return day->GetValue() != 0; });
}

WeeklyTime CNfDaypartItem::GetTime() const {
    WeeklyTime time{.secondOfDay = 60 * minute_->GetValue() + second_->GetValue()};
    for (size_t day = 0; day < days_.size(); ++day) time.days[day] = days_[day]->GetValue() != 0;
    return time;
}

std::optional<LocalSeconds> CNfDaypartItem::Evaluate(const CWallClock::Reading& clock) {
    selectors.CheckActionChanged();
    return due_.Evaluate(IsEnabled() ? std::optional(GetTime()) : std::nullopt, clock);
}

void CNfDaypartItem::FireOnTime() {
    const CNfGpiAction* const action = selectors.GetSelectedAction();
    CStringAbbr state;
    selectors.GetStateSelector(0).GetTitleWithValue(state);
    LogEvent(kLogInfo, title,
             "fires: " + (action ? action->GetTitle().GetLongestText() : "") + ", " + state.GetLongestText());
    Fire();
}

void CNfDaypartItem::Fire() {
    if (selectors.Execute(0, {})) return;
    LogEvent(kLogWarning, title, "does nothing: \"" + selectors.GetStateSelector(0).GetValueText() + "\" is missing");
}

}  // namespace nfgpio
