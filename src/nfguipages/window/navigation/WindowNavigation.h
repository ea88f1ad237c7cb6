#pragma once

#include "nfguipages/pages/navigation/VoDivMenuCrumbs.h"
#include "nfguipages/window/navigation/WindowSelector.h"
#include "nfguipages/window/tree/WindowTree.h"

namespace nfgui {

class CPageOpener;

// How the operator gets to a page. Tabbed navigation ("expert mode") shows instances, cores and pages as three
// selectors; tree navigation shows one list at a time in the page area, below a path bar.
class CWindowNavigation : public CVoDivNavigation {
public:
    CWindowNavigation(CWindowContext& context, CWindowTree& tree, CPageOpener& pages);

    bool IsExpertMode() const { return isExpertMode_; }
    void SetExpertMode(bool on);

    CVoDivPageBuilder* ChoosePage();  // the one that the selections name, which it stores; may be null
    void Place();                     // in the window's present regions; presents nothing
    void StepPage(int notches) { pageSelector_.Step(notches); }
    void SelectDisplayPage();
    bool GetPageHelp(int page, COnlineHelpContent& answer);  // -1: the current one

    // CVoDivNavigation
    CSelectorItemList& GetInstanceList() override { return handlers_.instanceList; }
    CSelectorItemList* GetCoreList(int instance) override;
    CSelectorItemList* GetPageList(int instance, int core) override;
    CVoDivPage* GetOpenPage() override;
    void OnNavigated() override;

private:
    bool ReadExpertMode() const;
    CVoDivPageBuilder* ChooseTreePage();
    void PlaceTabs();
    bool GetInstanceHelp(int instance, COnlineHelpContent& answer);
    bool GetCoreHelp(int core, COnlineHelpContent& answer);
    CWindowSelector::Handlers MakeHandlers(bool (CWindowNavigation::*help)(int, COnlineHelpContent&));

    CWindowContext& context_;
    CWindowTree& tree_;
    CVoDiv_instancehandlerlist& handlers_;
    CPageOpener& pages_;
    bool isExpertMode_;
    CWindowSelector instanceSelector_, coreSelector_, pageSelector_;
    CVoDivMenuCrumbs crumbs_;
};

}  // namespace nfgui
