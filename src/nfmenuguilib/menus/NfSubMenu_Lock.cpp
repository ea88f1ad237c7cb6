#include "nfmenuguilib/menus/NfSubMenu_Lock.h"

#include <algorithm>

#include "newframeworklib/tree/NfObjectServer.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfmenuguilib/items/parameters/NfMenuItemEdit.h"
#include "nfmenuguilib/items/parameters/NfMenuItemParameter.h"
#include "nfmenuguilib/menus/MenuRows.h"
#include "nfmenuguilib/tree/NfMenu.h"

namespace nfgui {
namespace {

constexpr const char* kPasswordKey = "security_password";

}  // namespace

CNfSubMenu_Lock::CNfSubMenu_Lock(CNfMenuHost& host)
    : CNfSubMenu(MakeTitle("Lock Front Panel|Lock Panel|Lock")),
      host_(host),
      typed_(NfMakeParameter({.key = "panel_password",
                              .title = "Password",
                              .control = nfedit,
                              .type = nfstring,
                              .editStyle = kNfEditPassword})),
      locationWatch_(
          [this](CNfParameter& location, int) { location_->SetValueText(nullptr, location.GetValueText()); }) {
    SetShared();
    typed_->Finalize();
    FindPasswords();
    if (!HasUsers()) return;

    Add<CNfMenuItemEdit>(*typed_, host.GetDisplay());
    Add<CNfMenuItemUX>(MakeTitle("Unlock"), static_cast<CNfMenuItemUX_Callback&>(*this), "do_unlock");
    Add<CNfMenuSpacer>();
    AddStatusLine("status_hostname_link");
    AddStatusLine("status_ip_link");
    AddLocationLine();
    AddStatusLine("status_version_link");
    Add<CNfMenuSpacer>();
    Add<CNfMenuFullscreen>();
}

void CNfSubMenu_Lock::FindPasswords() {
    CNfObjectServer& tree = host_.GetTree();
    if (!tree.FindParameterByName(kPasswordKey)) return;
    for (int i = 0; i < tree.GetParameterCount(); ++i) {
        const CNfParameter* const parameter = tree.GetParameter(i);
        if (parameter && ToLowerString(parameter->key).starts_with(kPasswordKey)) passwords_.push_back(parameter);
    }
}

void CNfSubMenu_Lock::AddStatusLine(const char* key) {
    if (CNfParameter* const status = host_.GetTree().FindParameterByName(key)) Add<CNfMenuItemText>(*status);
}

void CNfSubMenu_Lock::AddLocationLine() {
    CNfParameter* const source = host_.GetTree().FindParameterByName("placeholder_system_location_string");
    if (!source) return;
    location_ = NfMakeParameter({.key = "locked_syslocation", .control = nftext, .type = nfstring});
    location_->title = source->GetTitle();
    location_->SetQuiet(source->GetValueText());
    location_->Finalize();
    locationWatch_.Watch(source);
    Add<CNfMenuItemText>(*location_);
}

bool CNfSubMenu_Lock::CanLock() const {
    return HasUsers() && !passwords_.front()->GetValueText().empty();
}

void CNfSubMenu_Lock::OnEnter() {
    typed_->SetValueText(nullptr, "");
    SetFocusIndex(0);
}

void CNfSubMenu_Lock::OnRight() {
    GetOwnerMenu()->ShowHint("No password set");
}

std::optional<int> CNfSubMenu_Lock::FindUser() const {
    if (!CanLock()) return host_.GetCurrentUser();  // the password was removed meanwhile
    const std::string typed = typed_->GetValueText();
    const auto found = std::ranges::find(passwords_, typed, &CNfParameter::GetValueText);
    if (typed.empty() || found == passwords_.end()) return std::nullopt;
    return static_cast<int>(found - passwords_.begin());
}

// Another user gets out by way of the menus that are built for him, never into those of the last.
bool CNfSubMenu_Lock::MenuHandlesKey(MenuKey key) {
    if (key != MenuKey::Left) return true;
    const std::optional<int> user = FindUser();
    if (user == host_.GetCurrentUser()) return true;
    if (user) host_.SetCurrentUser(*user);
    return false;
}

void CNfSubMenu_Lock::OnUserAction(CNfMenuItemUX& /*item*/, int /*userValue*/) {
    if (!FindUser()) return GetOwnerMenu()->ShowHint("Password incorrect");
    GetOwnerMenu()->DismissHint();
    GetOwnerMenu()->OnKnobLeft();
}

}  // namespace nfgui
