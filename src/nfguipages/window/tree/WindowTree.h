#pragma once

#include "nfguipages/base/GuiWatch.h"
#include "nfguipages/base/VoDivSelectorUserdata.h"
#include "nfguipages/window/tree/Handlers.h"

namespace nfgui {

class CCombinedTree;
class CPlaceholders;
class CWindowContext;

// The handlers of one window: it fills them from the tree, keeps their selections in the settings and follows the
// cores' adjustment levels and titles. It needs no controls.
class CWindowTree {
public:
    CWindowTree(CWindowContext& context, CPlaceholders& placeholders);

    CVoDiv_instancehandlerlist& GetHandlers() { return handlers_; }
    void StoreSelections() const { ties_.StoreAll(); }

    // Tabs always show a page, so every list needs a selection.
    void SelectFirstWhereNone();
    // Tree navigation then begins with the menu of the first list that offers a choice.
    void ClearFirstChoice();

    void SetInstanceTitle(int instance, const CStringAbbr& title);  // the tree's numbers
    void SetCoreTitle(int instance, int core, const CNfTitle& title);

    int GetMostCores() const { return mostCores_; }
    int GetMostPages() const { return mostPages_; }

private:
    bool HasAnythingToShow(const CNfCoreDescriptor& core) const;
    void AddInstance(CCombinedTree& tree, int number, CPlaceholders& placeholders);
    void WatchCore(CNfCoreDescriptor& core);
    void BindSelections();
    void CreateSelectorPages();
    std::unique_ptr<CVoDivPageBuilder> CreateSelectorPage(CVoDivMenu::Level level, CSelectorItemList& list) const;
    CVirtualPreset_item* GetTagFilterItem(const CNfCoreDescriptor& core) const;
    void OnParameterChanged(CNfParameter& parameter);

    CWindowContext& context_;
    CVoDiv_instancehandlerlist handlers_;
    CVoDivSelectorUserdataMgr ties_;
    CGuiParameterWatch watch_;
    int mostCores_ = 0;
    int mostPages_ = 0;
};

}  // namespace nfgui
