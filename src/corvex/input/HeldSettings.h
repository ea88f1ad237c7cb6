#pragma once

#include <functional>
#include <map>
#include <optional>
#include <string>

#include "newframeworklib/params/NfPresetGate.h"
#include "nfcommonlib/threads/SimpleMutex.h"

class CNfBuilder;
class CNfParameter;

// While something stands in for the programme, presets, dayparts, contacts, scripts and web addresses leave alone the
// settings of the fall-back: what they want waits until the programme is back. What adds a stand-in acts at once, and
// so does what somebody changes himself; what waited for that setting is forgotten then.
//
// The values wait in a hidden parameter, saved with the settings, which is empty as long as nothing waits.
class CHeldSettings : private CNfPresetGate {
public:
    enum Air { kProgramme, kStandIn, kNothing };  // kNothing: silence has lasted, and nobody knows a source with sound
    // Asked on any thread but audio threads.
    CHeldSettings(std::function<Air()> getAir, std::function<bool(int)> isRowHeard)
        : getAir_(std::move(getAir)), isRowHeard_(std::move(isRowHeard)) {}

    void Declare(CNfBuilder& tree);  // in the core of these settings, behind the last of them

    // A maintenance timer, every second: sets what need not wait any more. True when other values wait than before.
    bool OnSecond(bool isProgrammeBack);
    std::string Describe() const;  // the titles of what waits; empty: nothing does

private:
    using Values = std::map<std::string, std::string>;  // by the parameters' keys

    bool MustWait(const CNfParameter& parameter, const std::string& value) const override;
    void Hear(CNfParameter& parameter, const std::string& value, bool mustWait) override;
    std::optional<std::string> GetWaitingOrder(const CNfParameter& parameter) const override;
    bool IsProgramme(const std::string& key, const char* chosen) const;
    Values GetValues() const;
    void Replace(const std::string& key, const std::optional<std::string>& value);

    const std::function<Air()> getAir_;
    const std::function<bool(int)> isRowHeard_;           // of the inputs
    std::map<std::string, CNfParameter*> parameters_;     // by key; owned by the tree, like the next
    std::map<std::string, const CNfParameter*> choices_;  // of the programme; by the same keys
    CNfParameter* waiting_ = nullptr;                     // "key=value key=value", each part encoded as in an address
    CSimpleMutex lock_{"CHeldSettings::lock"};            // of changes of that text
    std::string seen_;                                    // of the timer
};
