#pragma once

#include <vector>

#include "nfguivis/meters/objects/Bevel.h"
#include "nfguivis/meters/objects/FlexMetersGradient.h"

namespace nfgui {

// The ramps of NfMeterColour, for all bars of one meter. Each has an alternate form, greyed, for a block that is not in
// use.
class CNfFlexmeterGradients {
public:
    struct Look {
        const CFlexMeters_Gradient* gradient;  // lives until the next BuildAll
        Bevel bevel;
    };

    void BuildAll(bool horizontal, bool monochrome);
    Look Get(int pixelCount, int kind, bool alternate = false);  // an unknown kind is amber

private:
    std::vector<CFlexMeters_Gradient> gradients_;  // the kinds, then their alternate forms
    bool isMonochrome_ = false;
};

}  // namespace nfgui
