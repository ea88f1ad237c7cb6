#pragma once

#include <atomic>
#include <optional>
#include <string>
#include <vector>

#include "newframeworklib/params/NfParameterCallback.h"
#include "nfgpio/actions/ActionSelectors.h"

class CNfBuilder;

namespace nfgpio {

class CGpioWorker;

// One input: contact -> invert -> (physical state) -> latch -> function -> (logical state).
class CNfGpiItem : private CNfParameterCallback {
public:
    // --- Filled in by whoever creates it; all may stay as they are ---
    CActionSelectors selectors;
    CStringAbbr title, functionTitle, groupTitle;
    std::string name;  // in its keys; empty: its letter
    std::string shortName;
    bool isLatchAvailable = true, latchDefault = false, isLatchForced = false;
    bool isVisible = true;
    int groupSize = 0;                                   // from this input on; 0: as before
    std::vector<CNfParameter*> extraBefore, extraAfter;  // of other owners, shown with its own

    void SetDefaultTitles(int index);
    void CreateParameters(CNfBuilder& builder, CGpioWorker& worker, CNfParameter& gpiEnable);

    // Takes the stored settings, with the contact at rest, and runs no action: a restart is no news from the studio.
    void SetLevelAtRest(bool level) { level_ = level; }  // where that is known; else it is low until the first reading
    void Start(bool isEnabled);

    // --- On the worker ---
    void SetLevel(bool level);
    void SetEnabled(bool isEnabled);
    void Apply(bool force);  // runs the choice of the present state, unless that was the last one to run
    void OnTimer();
    CNfGpiAction* GetSelectedAction() const { return selectors.GetSelectedAction(); }
    bool GetPhysicalState() const { return physical_; }
    bool GetLogicalState() const { return logical_; }

private:
    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CNfGpiItem"; }
    CNfParameter* CreateLatch(CNfBuilder& builder);
    bool ReadPhysicalState() const;
    void EvaluateInput();
    bool DoLatch(bool input);
    bool IsLatchActive() const;
    void FollowSelectedAction();
    void UpdateLogicalState();
    CStringAbbr GetStateTitle(bool state) const;
    void UpdateStateTitles();
    void UpdateStatus();

    CGpioWorker* worker_ = nullptr;
    CNfParameter *latch_ = nullptr, *invert_ = nullptr, *status_ = nullptr;  // the first may be absent

    bool isEnabled_ = false;
    CNfGpiAction* activeAction_ = nullptr;
    std::optional<bool> level_;           // none before the first reading
    std::optional<bool> lastLatchInput_;  // likewise
    bool physical_ = false, latched_ = false, output_ = false, logical_ = false;
    bool lastApplied_ = false;
    std::atomic<bool> isStatusStale_{false};
};

}  // namespace nfgpio
