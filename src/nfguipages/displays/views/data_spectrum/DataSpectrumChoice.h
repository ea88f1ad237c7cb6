#pragma once

#include "newframeworklib/vis/data/NfSpectrumDescription.h"

class CNfModelHoldings;
class CNfParameterList;
class CNfVisData;

namespace nfgui {

// The streams that the settings of a data spectrum display name.
struct DataSpectrumChoice {
    // Also fills the settings' lists of channels, resolutions and modes with what the chosen source has.
    static DataSpectrumChoice Resolve(const CNfParameterList& settings, CNfModelHoldings& tree);

    CNfVisData* bins = nullptr;  // null when the tree has no such spectrum
    CNfVisData* metadata = nullptr;
    NfSpectrumDescription description;
    CStringAbbr sourceTitle, channelTitle;  // the latter is empty where there is only one
};

}  // namespace nfgui
