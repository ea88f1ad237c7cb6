#pragma once

#include <memory>
#include <string>

#include "nfguipages/base/GuiWatch.h"

struct CNfProductInfo;

namespace nfgui {

class CWindowContext;

std::unique_ptr<CNfParameter> MakeGuiVersionText();
std::unique_ptr<CNfParameter> MakeCurrentUserText(const CNfProductInfo& product, int accessLevel);

// The texts that the window shows about itself, as parameters outside any tree.
class CWindowParameters {
public:
    static constexpr const char* kLocationKey = "placeholder_system_location_string";

    explicit CWindowParameters(CWindowContext& context);
    ~CWindowParameters();

    CNfParameter& GetGuiVersion() { return *guiVersion_; }
    CNfParameter& GetCurrentUser() { return *currentUser_; }
    CNfParameter* GetLocationText();  // the vis list's title and the engine's location; null when both tell nothing

    std::string GetPlace() const;  // where the engine says it stands; empty when it does not tell

    void UpdateLocationText(int visListNumber);

private:
    CWindowContext& context_;
    const std::unique_ptr<CNfParameter> guiVersion_, guiInfo_, currentUser_;
    CNfParameter* const location_;
    int visListNumber_ = 0;
    CGuiParameterWatch watch_;
};

}  // namespace nfgui
