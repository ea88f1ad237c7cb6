#pragma once

#include "nfguilib/controls/selector/Selector.h"
#include "nfguipages/pages/VoDivPage.h"

namespace nfgui {

// One level of tree navigation as a page: the instances, the cores of one, or the pages of a core.
class CVoDivPage_Menu : public CVoDivPage {
public:
    void Create(const CVoDivPageCreateParams& params) override;  // clears the level's selection
    void Layout(const Rect& area, bool first) override;
    bool OnControlNotify(CControlNotify& notify) override;

    const CVoDivMenu& GetMenu() const { return GetBuilder().GetParams().menu; }

private:
    void Descend(int index);

    // A copy, since the window's own selectors show the same list at another place.
    CSelectorItemList choices_;
    const std::unique_ptr<CSelector> selector_ = std::make_unique<CSelector>();
};

}  // namespace nfgui
