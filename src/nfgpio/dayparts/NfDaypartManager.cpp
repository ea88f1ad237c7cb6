#include "nfgpio/dayparts/NfDaypartManager.h"

#include <algorithm>
#include <map>

#include "newframeworklib/tree/NfBuilder.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/text/TimeTexts.h"
#include "nfgpio/base/GpioWorker.h"
#include "nfgpio/base/NamedRows.h"
#include "platform/system/TimeZones.h"
#include "platform/threads/Clock.h"

namespace nfgpio {
namespace {

using platform::kFileTimePerSecond;

constexpr char kNone[] = "None";

char LetterOf(size_t index) {
    return static_cast<char>('A' + index);
}

}  // namespace

void CNfDaypartManager::Init(CNfDaypartManagerSetup setup) {
    CNfBuilder& builder = *setup.builder;
    const auto addText = [&builder](const char* key, const char* title, const char* text) {
        NfRow row = TextRow(key, title, nfstring, "");
        row.text = text;
        return builder.AddParameter(MakeNamed(row, "", nullptr));
    };
    events_ = std::move(setup.events);
    builder.SetGroupTitle(MakeTitle("Info"), "daypart_info");
    timeText_ = addText("system_time", "Time", "");
    plannedText_ = addText("event_info", "Active", kNone);
    lastText_ = addText("event_last", "Last Event|Last", kNone);
    DeclareEvents(builder, *setup.worker, setup.groupSize);
    setup.worker->AddCheck([this] { Check(); });
}

void CNfDaypartManager::DeclareEvents(CNfBuilder& builder, CGpioWorker& worker, size_t groupSize) {
    for (size_t i = 0; i < events_.size(); ++i) events_[i]->SetDefaultTitles(static_cast<int>(i));
    for (size_t i = 0; i < events_.size(); ++i) {
        if (i % groupSize == 0) {
            const std::string span =
                events_[i]->name + "-" + events_[std::min(i + groupSize, events_.size()) - 1]->name;
            builder.SetGroupTitle(MakeTitle(("Event " + span + "|Evt " + span).c_str()),
                                  ("daypart_event_" + span).c_str());
        }
        events_[i]->CreateParameters(builder, worker);
    }
}

void CNfDaypartManager::BindActions() {
    for (const auto& event : events_) event->selectors.Bind();
}

void CNfDaypartManager::Stop() {
    for (const auto& event : events_) event->selectors.Detach();
}

void CNfDaypartManager::Check() {
    const CWallClock::Reading clock = clock_.Read(platform::FileTimeNow() / kFileTimePerSecond, [](int64_t utcSeconds) {
        return platform::GetTimeZoneOffsetAt(utcSeconds * kFileTimePerSecond) / kFileTimePerSecond;
    });
    timeText_->SetText(FormatFileTime(clock.now * kFileTimePerSecond));
    FireDueEvents(clock);
    ShowPlannedEvents();
}

// In the order of their times, so that of those in a skipped hour the latest has the last word.
void CNfDaypartManager::FireDueEvents(const CWallClock::Reading& clock) {
    std::multimap<LocalSeconds, size_t> due;
    for (size_t i = 0; i < events_.size(); ++i) {
        if (const std::optional<LocalSeconds> time = events_[i]->Evaluate(clock)) due.emplace(*time, i);
    }
    for (const auto& [time, i] : due) {
        events_[i]->FireOnTime();
        lastText_->SetText(FormatString("%c at %s", LetterOf(i), timeText_->GetValueText().c_str()));
    }
}

void CNfDaypartManager::ShowPlannedEvents() {
    std::string letters;
    for (size_t i = 0; i < events_.size(); ++i) {
        if (events_[i]->IsPlanned()) letters += LetterOf(i);
    }
    plannedText_->SetText(letters.empty() ? kNone : letters);
}

}  // namespace nfgpio
