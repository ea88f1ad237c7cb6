#pragma once

#include <functional>
#include <memory>

#include "nfguipages/base/VoDivWindowParams.h"
#include "nfmenuguilib/display/NfMenuDisplay.h"
#include "nfmenuguilib/menus/NfMenuPrio.h"
#include "nfmenuguilib/menus/NfSubMenu_Lock.h"
#include "nfmenuguilib/menus/displays/NfMenuVisSel.h"
#include "nfmenuguilib/tree/NfMenu.h"
#include "nfmenuguilib/window/content/EngineMenu.h"
#include "nfmenuguilib/window/content/MenuItemFactory.h"

namespace nfgui {

struct PanelMenuSetup {
    CVoDivWindowParams window;
    CMenuDisplays& displays;
    CNfParameterList menuOptions;
    CNfMenuCallback& callback;
    std::function<void()> closeWindow;
    std::function<void()> repositionWindow;
};

// All menus of the window, the tree that drives them and the lines that they are shown on; and who may see what: the
// lock and the current user. Call Start when the callback is ready to hear of them.
class CPanelMenu : private CNfMenuHost, private CNfMenuItemUX_Callback {
public:
    explicit CPanelMenu(PanelMenuSetup setup);

    void Start();

    CNfMenu& GetMenuTree() { return tree_; }
    CNfMenuDisplay& GetDisplay() override { return display_; }
    CEngineMenu& GetEngineMenu() { return engineMenu_; }

    void Lock();  // where the administrator has a password
    bool IsLocked() const { return CNfMenu::IsAncestorOrSelf(&lock_, tree_.GetCurrentMenu()); }
    bool IsRootOrLock(const CNfMenuBase* menu) { return menu == &engineMenu_.GetRoot() || menu == &lock_; }
    void OpenMaintenanceMenu() { tree_.Enter(maintenance_); }

private:
    void BuildEngineMenu();
    void SwitchUser(int user);
    void OnUserAction(CNfMenuItemUX& item, int userValue) override;

    // CNfMenuHost
    CNfObjectServer& GetTree() override;
    std::unique_ptr<CNfMenuBase> MakeItem(CNfParameter& parameter) override { return factory_.MakeItem(parameter); }
    bool MayAccess(const CNfParameter& parameter) override;
    bool BelongsHere(const CNfParameter& parameter) override;
    int GetCurrentUser() override { return setup_.window.accessLevel; }
    void SetCurrentUser(int user) override;

    PanelMenuSetup setup_;
    CNfMenuDisplay display_;
    CNfMenu tree_;
    CMenuItemFactory factory_;
    CNfSubMenu maintenance_;
    CNfSubMenu_Lock lock_;
    CNfMenuVisSel displayOptions_;
    std::unique_ptr<CNfMenuPrio> shortcuts_;
    CEngineMenu engineMenu_;  // holds the three above
    CGuiRelay relay_;
};

}  // namespace nfgui
