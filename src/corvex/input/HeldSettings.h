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

// While the programme is missing, a source of the fall-back waits as a whole. What presets, dayparts, contacts, scripts
// and web addresses say about it is set together when the programme is back, when that source is the programme itself
// (a show on the secondary stream: only when that is there), when it was off, or when nothing sounds any more and it
// may help. What somebody changes himself acts at once, and when he switches a source, all that waited for it is
// forgotten.
//
// The values wait in a hidden parameter, saved with the settings, which is empty as long as nothing waits.
class CHeldSettings : private CNfPresetGate {
public:
    // kStandIn: the programme is missing, or may fail again. kNothing: silence has lasted, and no source is known that
    // has sound.
    enum Air { kProgramme, kStandIn, kNothing };
    // getAir is called on any thread but audio threads, the others in OnSecond. findsStream tells whether one of these
    // addresses has sound by now. It is asked every time, with an empty list when no show is awaited.
    CHeldSettings(std::function<Air()> getAir, std::function<bool(int)> isInputHeard,
                  std::function<bool(const std::string&)> findsStream)
        : getAir_(std::move(getAir)), isInputHeard_(std::move(isInputHeard)), findsStream_(std::move(findsStream)) {}

    void Declare(CNfBuilder& tree);  // in the core of these settings, behind the last of them

    // A maintenance timer, every second: sets what need not wait any more. True when other values wait than before.
    bool OnSecond(Air air);
    std::string Describe() const;  // the titles of what waits; empty: nothing does

private:
    struct Setting {
        CNfParameter* parameter;      // owned by the tree, like the next
        const CNfParameter* standIn;  // makes its source a stand-in
        const char* off;              // the value of that one which brings no source; null: any but `programme`
        const CNfParameter* choice;   // of the programme
        const char* programme;        // its value that makes this setting's source the programme
    };
    // By the parameters' keys, from the last to the first: a source gets its own settings before it is switched on.
    using Values = std::map<std::string, std::string, std::greater<>>;

    bool MustWait(const CNfParameter& parameter, const std::string& value) const override;
    void Hear(CNfParameter& parameter, const std::string& value, bool mustWait) override;
    std::optional<std::string> GetWaitingOrder(const CNfParameter& parameter) const override;
    static bool StandsIn(const Setting& setting, const std::string& choice);
    bool IsOfProgramme(const Setting& setting) const;
    bool SeeksShow(const Values& values) const;
    bool TakesSource(const Setting& setting, const std::string& value) const;
    Values GetValues() const;
    void Keep(const Values& values);

    const std::function<Air()> getAir_;
    const std::function<bool(int)> isInputHeard_;
    const std::function<bool(const std::string&)> findsStream_;
    std::map<std::string, Setting> settings_;   // by key
    CNfParameter* waiting_ = nullptr;           // "key=value key=value", each part encoded as in an address
    CSimpleMutex lock_{"CHeldSettings::lock"};  // of changes of that text
    std::string seen_;                          // of the timer, like the next
    int nothingS_ = 0;                          // for so long nothing has sounded
};
