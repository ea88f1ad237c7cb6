#pragma once

#include <deque>
#include <vector>

#include "newframeworklib/groups/NfParameterList.h"
#include "nfguipages/items/VoDivPrioritySelector.h"

namespace nfgui {

class CWindowContext;

// The header's places for the parameters that matter most. The locked window has a row of its own, with texts only.
class CPriorityRow {
public:
    CPriorityRow(CWindowContext& context, CPageLayout& layout, const std::vector<CNfParameter*>& parameters,
                 bool isForLockedWindow, int tag);

    int GetCount() const { return static_cast<int>(selectors_.size()); }
    CVoDivPrioritySelector* GetSelector(int index);    // null out of range
    int FindOwner(const CPageLayoutItem& item) const;  // -1: none
    const CNfParameterList& GetParameters() const { return parameters_; }

    void Place(const std::vector<Rect>& cells);  // selectors without a cell are hidden

private:
    CNfParameterList parameters_;
    std::deque<CVoDivPrioritySelector> selectors_;
};

}  // namespace nfgui
