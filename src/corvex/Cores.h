#pragma once

#include "newframeworklib/tree/NfBuilder.h"

// The following parameters and objects belong to a new core of the current instance.
inline void EnterNextCore(CNfBuilder& tree, const CStringAbbr& title) {
    CNfBuilderContext context = tree.GetContext();
    context.core++;
    context.coreTitle = title;
    tree.SetContext(context);
}
