#pragma once

#include <array>
#include <optional>
#include <string>

#include "newframeworklib/params/NfParameterCallback.h"
#include "nfgpio/actions/ActionSelectors.h"
#include "nfgpio/dayparts/WeeklyTime.h"

class CNfBuilder;

namespace nfgpio {

class CGpioWorker;

// One weekly event: when it comes, and what it does then.
class CNfDaypartItem : private CNfParameterCallback {
public:
    // For the whole process, before any is declared: two of its keys begin with "event_" in place of "evt_".
    static void UseLongEventKeys();

    // --- While the tree is declared ---
    CActionSelectors selectors;
    CStringAbbr title;
    std::string name;  // empty: its letter
    void SetDefaultTitles(int index);
    void CreateParameters(CNfBuilder& builder, CGpioWorker& worker);

    // --- On the worker ---
    bool IsPlanned() const;  // it is on, and has a day on which it fires
    std::optional<LocalSeconds> Evaluate(const CWallClock::Reading& clock);  // the time for which it is to fire now
    void FireOnTime();

private:
    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CNfDaypartItem"; }
    bool IsEnabled() const;
    void Fire();
    WeeklyTime GetTime() const;

    CGpioWorker* worker_ = nullptr;
    CNfParameter *enable_ = nullptr, *minute_ = nullptr, *second_ = nullptr, *trigger_ = nullptr;
    std::array<CNfParameter*, 7> days_{};
    CWeeklyTrigger due_;
};

}  // namespace nfgpio
