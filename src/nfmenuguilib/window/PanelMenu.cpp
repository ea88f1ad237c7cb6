#include "nfmenuguilib/window/PanelMenu.h"

#include <cstdlib>

#include "newframeworklib/settings/VirtualPreset.h"
#include "nfguipages/base/WindowAccess.h"
#include "nfmenuguilib/menus/displays/MenuDisplays.h"
#include "nfmenuguilib/window/content/CoreMenuBuilder.h"
#include "nftcp/client/NfTcpClient.h"

namespace nfgui {
namespace {

constexpr int kCrashExitCode = 255;

struct MaintenanceRow {
    const char* title;
    const char* action;
};

constexpr MaintenanceRow kMaintenanceRows[] = {{"Re-position Window|Re-pos Window|Re-pos", "repos_window"},
                                               {"Exit to Windows|Exit to OS|Exit", "exit"},
                                               {"Force Crash|Crash", "crash"}};

}  // namespace

CPanelMenu::CPanelMenu(PanelMenuSetup setup)
    : setup_(std::move(setup)),
      factory_(setup_.window, display_, setup_.closeWindow),
      maintenance_(MakeTitle("Maintenance Menu")),
      lock_(*this),
      displayOptions_(*this, setup_.displays, setup_.menuOptions),
      engineMenu_(*this, tree_) {
    maintenance_.SetShared();
    for (const MaintenanceRow& row : kMaintenanceRows) {
        if (maintenance_.GetChildCount() > 0) maintenance_.Add<CNfMenuItem>(CStringAbbr(), false);
        maintenance_.Add<CNfMenuItemUX>(MakeTitle(row.title), static_cast<CNfMenuItemUX_Callback&>(*this), row.action);
    }
}

void CPanelMenu::Start() {
    BuildEngineMenu();
    CNfSubMenu& root = engineMenu_.GetRoot();
    tree_.Setup({.display = &display_, .root = &root, .callback = &setup_.callback});
    if (engineMenu_.HasSingleCore() && root.GetChildCount() == 1) tree_.Enter(*root.GetChild(0));
}

void CPanelMenu::BuildEngineMenu() {
    engineMenu_.Clear();
    shortcuts_ = std::make_unique<CNfMenuPrio>(static_cast<CNfMenuHost&>(*this));
    std::vector<CNfMenuBase*> shared;
    if (setup_.displays.HasDisplays()) shared.push_back(&displayOptions_);
    if (shortcuts_->GetChildCount() > 0) shared.push_back(shortcuts_.get());
    CCoreMenuBuilder builder(*this, *setup_.window.settings, shared);
    engineMenu_.Build(builder, lock_.HasUsers() ? &lock_ : nullptr);
}

// --- Lock and user ---------------------------------------------------------------------------------------------------

void CPanelMenu::Lock() {
    if (!lock_.CanLock()) return;
    relay_.DropPending();  // a change of user, which would open it again
    tree_.Enter(engineMenu_.GetRoot());
    tree_.Enter(lock_);
}

// From the loop, since the lock is in the middle of a key.
void CPanelMenu::SetCurrentUser(int user) {
    relay_.PostTask([this, user] { SwitchUser(user); });
}

// The lock is the current menu until the new user's are complete.
void CPanelMenu::SwitchUser(int user) {
    setup_.window.accessLevel = user;
    factory_.ShowCurrentUser();
    BuildEngineMenu();
    tree_.DismissHint();
    tree_.Enter(engineMenu_.GetRoot());
}

bool CPanelMenu::MayAccess(const CNfParameter& parameter) {
    return nfgui::MayAccess(setup_.window, parameter);
}

bool CPanelMenu::BelongsHere(const CNfParameter& parameter) {
    return nfgui::BelongsHere(setup_.window, parameter);
}

CNfObjectServer& CPanelMenu::GetTree() {
    return *setup_.window.client;
}

// --- Maintenance -----------------------------------------------------------------------------------------------------

void CPanelMenu::OnUserAction(CNfMenuItemUX& item, int /*userValue*/) {
    if (item.GetIdentifier() == "repos_window") setup_.repositionWindow();
    if (item.GetIdentifier() == "exit") setup_.closeWindow();
    if (item.GetIdentifier() == "crash") std::_Exit(kCrashExitCode);  // to see the watchdog at work
}

}  // namespace nfgui
