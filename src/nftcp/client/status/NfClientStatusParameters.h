#pragma once

#include "newframeworklib/groups/NfParameterList.h"

class CNfObjectServer;

// The parameters that tell how the link stands, as a group that the pages of each core show last.
class CNfClientStatusParameters {
public:
    // On the GUI thread, once the tree is complete. A tree without a link has none.
    void Setup(CNfObjectServer& tree);
    void Refresh() {}  // the link keeps their values up to date by itself
    const CNfParameterList& GetParameters() const { return parameters_; }

private:
    CNfParameterList parameters_;  // the tree's
};
