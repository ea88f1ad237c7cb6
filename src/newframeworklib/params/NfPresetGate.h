#pragma once

#include <cstdint>
#include <optional>
#include <string>

class CNfParameter;

// Keeps presets and scripts from changing some settings for a while, such as those on which the station lives at this
// moment. It is asked on whichever thread does so. Values are texts as GetValueText gives them.
class CNfPresetGate {
public:
    virtual ~CNfPresetGate() = default;

    // A preset brings this value. True: the gate keeps it for later, and the parameter stays as it is.
    virtual bool KeepForLater(CNfParameter& parameter, const std::string& value) = 0;
    // Asked before each NF_UNATTENDED change, even to the value that the parameter has. False: it stays as it is.
    virtual bool MaySetUnattended(CNfParameter& /*parameter*/, int32_t /*raw*/) { return true; }
    // What it keeps for the parameter. Presets that are saved meanwhile get it in place of the value in use.
    virtual std::optional<std::string> GetKept(const CNfParameter& parameter) const = 0;
    // Whether somebody has set that. If not, it is for saved presets alone.
    virtual bool IsKeptForSomebody() const { return true; }
};
