#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "newframeworklib/holdings/NfSxSrcList.h"
#include "nfguilib/controls/list/ListControlItem.h"

namespace nfgui {

// The rows of the channel picker: a copy of the advertised sources, narrowed by a search, by ascending channel.
class CSxChList final : public CListControlItemList_Interface {
public:
    static constexpr size_t kMostMatches = 200;  // a row that says so follows them

    CSxChList();

    void CopySourceList(CNfSxSrcList& sources);
    void SetSearchText(const std::string& text);  // every word must occur in one of the columns
    const std::string& GetSearchText() const { return searchText_; }
    bool IsFiltered() const { return !words_.empty(); }

    const CNfSxSrcItem* GetSource(int index) const;  // null for a row that is none
    uint32_t GetChannel(int index) const;            // 0 for the same
    // -1 when it is not shown; with `nearest` the next higher channel then, where there is one.
    int FindIndexByChannel(uint32_t channel, bool nearest) const;

    int GetCount() override { return static_cast<int>(shown_.size()) + hasOverflow_; }
    CListControlItem_Interface* GetItem(int index) override;
    void Lock() override {}
    void Unlock() override {}

private:
    struct Row : CListControlItem {
        CStringAbbr GetColumnText(int column) const override;
        CNfSxSrcItem source;
    };

    bool Matches(const CNfSxSrcItem& source) const;
    void ApplyFilter();

    std::vector<Row> rows_;
    std::vector<Row*> shown_;
    std::string searchText_;
    std::vector<std::string> words_;
    Row overflow_;
    bool hasOverflow_ = false;
};

}  // namespace nfgui
