#pragma once

#include <memory>

class CNfObjectMgr;

namespace nfgui {

class CSkinBase;

// The skin of a window that shows this tree. Numbers 2 to 4 are the variants of the metal skin; 0 leaves the choice
// to the product.
std::unique_ptr<CSkinBase> PickSkin(CNfObjectMgr& tree, int requestedIndex);

}  // namespace nfgui
