#pragma once

#include <functional>
#include <map>
#include <optional>
#include <string>

#include "corvex/input/SilenceRule.h"
#include "newframeworklib/params/NfParameterCallback.h"
#include "newframeworklib/params/NfPresetGate.h"
#include "nfcommonlib/threads/SimpleMutex.h"

class CNfBuilder;
class CNfParameter;

// While something stands in for the programme, presets leave alone the settings by which it lives. Their values wait,
// and when the programme is back only they are set, so that whatever was tuned meanwhile stays. What a daypart,
// contact, script or web address switches off or replaces waits as well, but a stream's new address or another folder
// from there acts at once. So does what somebody changes himself, and what waited for that setting is forgotten.
//
// The values wait in a hidden parameter, saved with the settings, which is empty as long as nothing waits.
class CHeldSettings : private CNfPresetGate, private CNfParameterCallback {
public:
    struct OnAir {
        CSilenceRule::State state = CSilenceRule::kMain;
        InputRow row = kInputOff, backup = kInputOff;  // below the overlays; chosen as the backup
        InputLayer layer = kRowLayer;                  // the uppermost that plays
        bool isStandby = false;                        // the secondary stream
        bool isSilent = false;                         // nothing has sounded for "Silence Switch-over"
        bool isStarting = false;                       // nothing has sounded yet, but may do so in a moment
    };
    // Asked on any thread but audio threads.
    explicit CHeldSettings(std::function<OnAir()> getOnAir) : getOnAir_(std::move(getOnAir)) {}

    void Declare(CNfBuilder& tree);  // in the core of these settings, behind the last of them

    // A maintenance timer, every second: sets what need not wait any more. True when other values wait than before.
    bool OnSecond();
    std::string Describe() const;  // the titles of what waits; empty: nothing does

private:
    using Values = std::map<std::string, std::string>;  // by the parameters' keys

    bool KeepForLater(CNfParameter& parameter, const std::string& value) override;
    bool MaySetUnattended(CNfParameter& parameter, int32_t raw) override;
    std::optional<std::string> GetKept(const CNfParameter& parameter) const override;
    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    Values GetValues() const;
    bool Replace(const std::string& key, const std::optional<std::string>& value);  // true when one was there

    const std::function<OnAir()> getOnAir_;
    std::map<std::string, CNfParameter*> parameters_;  // by key; owned by the tree, like the next
    CNfParameter* waiting_ = nullptr;                  // "key=value key=value", each part encoded as in an address
    CSimpleMutex lock_{"CHeldSettings::lock"};         // of changes of that text
    std::string seen_;                                 // of the timer
};
