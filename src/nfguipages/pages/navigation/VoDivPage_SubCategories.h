#pragma once

#include <vector>

#include "nfguilib/controls/selector/Selector.h"
#include "nfguipages/pages/VoDivPage.h"

namespace nfgui {

// A description with too many parameters for one page: a selector at the left, and one part of them beside it. The
// description remembers which.
class CVoDivPage_SubCategories : public CVoDivPage {
public:
    bool UsesBuilderItems() const override { return true; }
    void PrepareItems() override { BuildSubCategories(); }
    const CVoDivPageBuilderItemList& GetEntries() const override { return entries_; }
    bool ChecksEdgeSliders() const override { return false; }
    void Layout(const Rect& area, bool first) override;
    bool OnControlNotify(CControlNotify& notify) override;

    const CSelectorItemList& GetTitles() const { return titles_; }

private:
    void BuildSubCategories();

    CVoDivPageBuilderItemList entries_;  // of the chosen one
    CSelectorItemList titles_;
    const std::unique_ptr<CSelector> selector_ = std::make_unique<CSelector>();
};

}  // namespace nfgui
