#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "nfcommonlib/text/StringAbbr.h"

namespace nfgui {

struct CSelectorParams;

struct CSelectorItem {
    CStringAbbr text;  // its identifier is the item's key
    std::string name;  // shown for a disabled item: the reason
    bool disabled = false;
    int value = 0;  // reported with a selection
    intptr_t userData = 0;
};

struct CSelectorState {
    int index = -1;  // of the selected item
    int referenceValue = -1;
    int previousIndex = -1;  // the selection at the selector's last update
    bool highlightDifferent = false;
    bool locked = false;
    bool grayed = false;
};

// What a selector offers and what is chosen, in one state for each of its owner's views. It needs no window, and menus
// read it too.
struct CSelectorItemList {
    // The state that `currentState` names, else the first; null when there is none.
    CSelectorState* GetCurrentState();
    const CSelectorState* GetCurrentState() const;
    const CSelectorItem* GetItem(int index) const;  // null when out of range
    const CSelectorItem* GetSelectedItem() const;
    const CSelectorItem* GetSelectedItemOfState(int state) const;

    // The first match becomes the current state's selection. Case does not count.
    bool SelectByKey(const std::string& identifier);
    bool SelectByText(const std::string& text);  // any of its lengths
    bool SelectByValue(int value);
    std::optional<int> FindByShortText(const std::string& text) const;

    void ResetStates(int value);  // as index and reference value of all

    std::vector<CSelectorItem> items;
    CStringAbbr title;
    std::vector<CSelectorState> states{1};
    const int* currentState = nullptr;        // the owner's
    const CSelectorParams* params = nullptr;  // the owner's; null: the selector's defaults

    // Written by the selector when it chooses its form.
    int gridColumns = 0;
    int gridRows = 0;
    int listColumns = 0;
    int listRows = 0;
};

}  // namespace nfgui
