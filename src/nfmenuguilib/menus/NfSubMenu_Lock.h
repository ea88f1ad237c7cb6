#pragma once

#include <optional>
#include <vector>

#include "newframeworklib/params/NfParameter.h"
#include "nfguipages/base/GuiWatch.h"
#include "nfmenuguilib/items/NfMenuItem.h"
#include "nfmenuguilib/menus/NfMenuHost.h"
#include "nfmenuguilib/tree/NfSubMenu.h"

namespace nfgui {

// The lock of the panel: a menu that Left does not leave until a user's password has been typed into it. That user is
// then the current one. The passwords are compared here, since a panel is connected as the administrator and so knows
// them all.
class CNfSubMenu_Lock : public CNfSubMenu, private CNfMenuItemUX_Callback {
public:
    explicit CNfSubMenu_Lock(CNfMenuHost& host);
    ~CNfSubMenu_Lock() override { ClearPages(); }  // before the parameters that its lines show

    bool HasUsers() const { return !passwords_.empty(); }
    bool CanLock() const;  // the administrator has a password

    bool IsSubMenu() override { return CanLock(); }
    CStringAbbr GetTitle() const override { return MakeTitle("Unit Locked"); }
    std::string GetClassName() const override { return "CNfSubMenu_Lock"; }
    bool LeftClosesHint() const override { return false; }
    void OnEnter() override;
    void OnLeave() override { typed_->SetValueText(nullptr, ""); }
    bool MenuHandlesKey(MenuKey key) override;
    void OnRight() override;

private:
    void FindPasswords();
    void AddStatusLine(const char* key);
    void AddLocationLine();
    std::optional<int> FindUser() const;
    void OnUserAction(CNfMenuItemUX& item, int userValue) override;

    CNfMenuHost& host_;
    std::vector<const CNfParameter*> passwords_;  // by user
    std::unique_ptr<CNfParameter> typed_;
    std::unique_ptr<CNfParameter> location_;  // a copy of the engine's, which could be edited
    CGuiParameterWatch locationWatch_;
};

}  // namespace nfgui
