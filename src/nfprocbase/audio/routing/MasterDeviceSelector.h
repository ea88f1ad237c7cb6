#pragma once

#include <string>
#include <vector>

#include "nfcommonlib/text/StringAbbr.h"

class CNfBuilder;
class CNfParameter;
class CNfParameterCallback;
class CNfPbAudio;

// Devices of which the operator chooses one as the master.
struct CNfPbDeviceChoiceGroup {
    // Its values are positions in devices; one that is disabled is grey.
    void DeclareMasterDeviceSelector(CNfBuilder& config, CNfParameterCallback& owner);
    void TraceMasterDeviceSelector() const;  // to the debug output

    std::string name;
    CStringAbbr title;
    std::vector<CNfPbAudio*> devices;
    CNfParameter* selector = nullptr;  // of the configuration tree, once it is declared
};
