#pragma once

#include <string_view>
#include <vector>

#include "nfcommonlib/text/StringAbbr.h"

class CNfParameter;

namespace nfgui {

struct PageBuilderItem {
    CNfParameter* parameter = nullptr;  // null: a heading
    CStringAbbr heading;
    bool columnBreak = false;   // starts a column
    bool sectionBreak = false;  // starts a group, which is kept together
};

// The entries of a page, in their order.
class CVoDivPageBuilderItemList {
public:
    void Add(const PageBuilderItem& entry) { entries_.push_back(entry); }
    void Clear() { entries_.clear(); }

    int GetCount() const { return static_cast<int>(entries_.size()); }
    const PageBuilderItem* GetItem(int index) const;          // null out of range
    CNfParameter* FindParameter(std::string_view key) const;  // case does not count
    auto begin() const { return entries_.begin(); }
    auto end() const { return entries_.end(); }

    // A group break starts one, unless it stands inside a titled section; so does what follows an end mark.
    std::vector<CVoDivPageBuilderItemList> SplitIntoSubCategories() const;

private:
    std::vector<PageBuilderItem> entries_;
};

}  // namespace nfgui
