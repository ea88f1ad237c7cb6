#pragma once

#include <atomic>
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
    bool isVisible = true;
    int groupSize = 0;                       // from this input on; 0: as before
    std::vector<CNfParameter*> extraBefore;  // of other owners, shown with its own

    void SetDefaultTitles(int index);
    void CreateParameters(CNfBuilder& builder, CGpioWorker& worker, CNfParameter& gpiEnable);

    // How it is shown until its first reading; low unless told. A virtual contact really is there, so the first level
    // that differs is somebody who works it, and not where another one was left.
    void SetAtRest(bool level, bool isVirtual) {
        level_ = level;
        isVirtual_ = isVirtual;
    }
    void Start(bool isEnabled);  // takes the stored settings, and runs no action

    // --- On the worker ---
    void SetLevel(bool level);  // a reading. The first one acts whichever it is: the contact may have moved before
    void SetEnabled(bool isEnabled);
    void Apply(bool isChange);  // runs the choice of the present state, once there was a reading
    void OnTimer();
    CNfGpiAction* GetSelectedAction() const { return selectors.GetSelectedAction(); }
    bool GetPhysicalState() const { return physical_; }
    bool GetLogicalState() const { return logical_; }

    // --- Idle: no program sets these, so their defaults hold ---
    bool isLatchAvailable = true, latchDefault = false, isLatchForced = false;
    std::vector<CNfParameter*> extraAfter;

private:
    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CNfGpiItem"; }
    CNfParameter* CreateLatch(CNfBuilder& builder);
    bool ReadPhysicalState() const;
    void EvaluateInput();
    void TakeAsItIs();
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
    bool level_ = false, isRead_ = false, isVirtual_ = false;
    bool physical_ = false, latched_ = false, output_ = false, logical_ = false;
    std::atomic<bool> isStatusStale_{false};
};

}  // namespace nfgpio
