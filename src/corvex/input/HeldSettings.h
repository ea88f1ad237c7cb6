#pragma once

#include <functional>
#include <map>
#include <optional>
#include <string>
#include <utility>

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
    // Whether the programme is missing is asked on any thread but audio threads, whether an input sounds in OnSecond.
    CHeldSettings(std::function<bool()> isRescue, std::function<bool(int)> isInputHeard)
        : isRescue_(std::move(isRescue)), isInputHeard_(std::move(isInputHeard)) {}

    void Declare(CNfBuilder& tree);  // in the core of these settings, behind the last of them

    enum Air { kProgramme, kStandIn, kNothing };  // kNothing: silence has lasted, and nobody knows a source with sound
    // A maintenance timer, every second: sets what need not wait any more. True when other values wait than before.
    bool OnSecond(Air air);
    std::string Describe() const;  // the titles of what waits; empty: nothing does

private:
    struct Setting {
        CNfParameter* parameter;     // owned by the tree, like the next
        const CNfParameter* choice;  // of the programme
        const char* programme;       // its value that makes this setting's source the programme
        const char* off;  // the value that puts nothing on the air; null: of a source that is always programme

        bool IsOfProgramme() const;
    };
    using Values = std::map<std::string, std::string>;  // by the parameters' keys

    bool MustWait(const CNfParameter& parameter, const std::string& value) const override;
    void Hear(CNfParameter& parameter, const std::string& value, bool mustWait) override;
    std::optional<std::string> GetWaitingOrder(const CNfParameter& parameter) const override;
    bool Helps(const std::string& key, const std::string& value) const;
    Values GetValues() const;
    void Replace(const std::string& key, const std::optional<std::string>& value);

    const std::function<bool()> isRescue_;
    const std::function<bool(int)> isInputHeard_;
    std::map<std::string, Setting> settings_;   // by key
    CNfParameter* waiting_ = nullptr;           // "key=value key=value", each part encoded as in an address
    CSimpleMutex lock_{"CHeldSettings::lock"};  // of changes of that text
    std::string seen_;                          // of the timer
};
