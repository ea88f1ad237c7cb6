#pragma once

#include <optional>
#include <string>

class CNfParameter;

// Keeps presets and scripts from changing some settings for a while, such as those on which the station lives at this
// moment. The parameter uses it, on whichever thread sets one. Values are texts as GetValueText gives them.
class CNfPresetGate {
public:
    virtual ~CNfPresetGate() = default;

    // Whether the parameter has to stay as it is for now, although a preset or script wants this value.
    virtual bool MustWait(const CNfParameter& parameter, const std::string& value) const = 0;
    // The last word on the parameter, whoever has it. The gate keeps what has to wait, and sets it when its time has
    // come. Any other value is set right after this call, and nothing waits any more.
    virtual void Hear(CNfParameter& parameter, const std::string& value, bool mustWait) = 0;
    // What waits.
    virtual std::optional<std::string> GetWaitingOrder(const CNfParameter& parameter) const = 0;
    // What presets that are saved meanwhile get in place of the value in use.
    virtual std::optional<std::string> GetWaitingPreset(const CNfParameter& parameter) const {
        return GetWaitingOrder(parameter);
    }
};
