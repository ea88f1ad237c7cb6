#include "nfprocbase/time/ManualClock.h"

#include <algorithm>

#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nfcommonlib/logs/LogMgrClient.h"
#include "nfcommonlib/text/TimeTexts.h"
#include "platform/system/SystemControl.h"
#include "platform/system/TimeService.h"
#include "platform/text/ErrorNumbers.h"

namespace {

using platform::SystemTime;

constexpr int kFirstYear = 2011, kYearsAhead = 20;
constexpr const char* kMonths[] = {"January", "February", "March",     "April",   "May",      "June",
                                   "July",    "August",   "September", "October", "November", "December"};

// The rows of each half, and the fields of its three sliders.
enum Row : int { kUpdate, kFirstSlider, kApply = kFirstSlider + 3, kRowsOfAHalf };
constexpr int SystemTime::*kFields[2][3] = {{&SystemTime::hour, &SystemTime::minute, &SystemTime::second},
                                            {&SystemTime::year, &SystemTime::month, &SystemTime::day}};
constexpr NfRow Button(const char* key, const char* title) {
    return {.key = key, .title = title, .control = nfcommand, .type = nfnodata};
}
constexpr NfRow kRows[] = {
    Button("pbtime_update_time_sliders", "Update Time Sliders|Update Time|Update"),
    {.key = "pbtime_set_hour", .title = "Set Hour: %02.0f|Set Hr: %02.0f|Hr: %02.0f", .max = 23},
    {.key = "pbtime_set_minute", .title = "Set Minute: %02.0f|Set Min: %02.0f|Min: %02.0f", .max = 59},
    {.key = "pbtime_set_second", .title = "Set Second: %02.0f|Set Sec: %02.0f|Sec: %02.0f", .max = 59},
    Button("pbtime_set_time", "Apply Time|Apply"),

    Button("pbtime_update_date_sliders", "Update Date Sliders|Update Date|Update"),
    {.key = "pbtime_set_year", .title = "Set Year: %.0f|Set Yr: %.0f|Yr: %.0f", .min = kFirstYear, .value = kFirstYear},
    {.key = "pbtime_set_month", .title = "Set Month: X|Month: X|Mo: X", .min = 1, .max = 12, .value = 1},
    {.key = "pbtime_set_day", .title = "Set Day: %02.0f|Day: %02.0f", .min = 1, .max = 31, .value = 1},
    Button("pbtime_set_date", "Apply Date|Apply"),
};

void AddMonthTitles(CNfParameter& slider) {
    int number = 0;
    for (const std::string name : kMonths) {
        const std::string brief = name.substr(0, 3);
        const std::string titles =
            "Set Month: " + name + "|Set Month: " + brief + "|Set Mo: " + brief + "|Mo: " + brief;
        slider.AddValueTitle(++number, MakeTitle(titles.c_str()));
    }
}

// A fresh system runs its time service although our own switch is off.
std::string ExplainRefusal(int error) {
    if (error != platform::kErrorTimeServiceRunning) return platform::ErrorText(error);
    return "the computer's time service is running; switching NTP on and off again stops it";
}

}  // namespace

void CManualClock::Declare(CNfBuilder& tree, CNfParameter* ntpSwitch) {
    const int lastYear = std::max(platform::LocalTimeNow().year, kFirstYear - 1) + kYearsAhead;
    CNfTableDeclarer(tree, this)
        .BeforeAdd([&](CNfParameter& parameter, const NfRow& row, int) {
            const auto number = static_cast<int>(&row - kRows), place = number % kRowsOfAHalf;
            parameter.callbackId = place;
            parameter.callbackIndex = number / kRowsOfAHalf;
            parameter.userMask = 0;
            parameter.Set(NfFlag::NoLoad | NfFlag::NoSave);
            parameter.Set(NfFlag::BreakBefore, place == kUpdate);
            if (place == kApply) {  // sliders that nobody has touched show when the engine started
                parameter.confirmMode = kNfConfirmAlways;
                parameter.confirmText = "The clock will be set\nto what the sliders show.";
            }
            if (ntpSwitch) parameter.AddAutoGrayCondition(NfGray::NotEqual, ntpSwitch, 0);
            if (row.control == nfslider) sliders_[number / kRowsOfAHalf][place - kFirstSlider] = &parameter;
            if (parameter.key == "pbtime_set_year") parameter.maxValue = lastYear;
            if (parameter.key == "pbtime_set_month") AddMonthTitles(parameter);
        })
        .Declare(kRows);
    UpdateSliders(kTime);
    UpdateSliders(kDate);
}

void CManualClock::NfParameterCallback(CNfParameterCallback*, CNfParameter* parameter, int kind, void*) {
    if (!parameter || kind != NfKind::Command) return;
    const Half half = parameter->callbackIndex == kDate ? kDate : kTime;
    if (parameter->callbackId == kUpdate) UpdateSliders(half);
    if (parameter->callbackId == kApply) Apply(half);
}

void CManualClock::UpdateSliders(Half half) {
    const SystemTime now = platform::LocalTimeNow();
    for (size_t i = 0; i < sliders_[half].size(); ++i) sliders_[half][i]->SetValue(this, now.*kFields[half][i]);
}

void CManualClock::Apply(Half half) {
    SystemTime time = platform::LocalTimeNow();
    for (size_t i = 0; i < sliders_[half].size(); ++i) time.*kFields[half][i] = sliders_[half][i]->GetValue();
    if (half == kTime) time.milliseconds = 0;
    const char* const what = half == kTime ? "time" : "date";
    const std::string text = FormatSystemTimeMs(time);
    log_.Log(kLogNotice, "NfPbTimeDate: USER changing system %s to %s", what, text.c_str());
    // The system would take 31 February for a day in March.
    if (ParseDateTimeToFileTime(text) == 0) {
        log_.Log(kLogError, "NfPbTimeDate: system %s not changed: there is no such day", what);
    } else if (platform::SetLocalTime(time)) {
        log_.Log(kLogNotice, "NfPbTimeDate: USER changed system %s to %s", what, text.c_str());
    } else {
        log_.Log(kLogError, "NfPbTimeDate: system %s not changed: %s", what,
                 ExplainRefusal(platform::LastError()).c_str());
    }
}
