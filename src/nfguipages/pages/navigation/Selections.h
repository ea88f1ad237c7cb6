#pragma once

#include "nfguilib/controls/selector/SelectorItemList.h"

// The selection of a list of the navigation, which may be missing. -1 is none.
namespace nfgui {

inline int SelectedIndexOf(const CSelectorItemList* list) {
    return list && list->GetSelectedItem() ? list->GetCurrentState()->index : -1;
}

inline void SelectIndexIn(CSelectorItemList* list, int index) {
    if (list && list->GetCurrentState()) list->GetCurrentState()->index = index;
}

}  // namespace nfgui
