#include "nfmenuguilib/window/content/MenuItemFactory.h"

#include "newframeworklib/params/NfParameter.h"
#include "nfguilib/skins/Skins.h"
#include "nfguipages/base/VoDivWindowParams.h"
#include "nfguipages/base/WindowAccess.h"
#include "nfguipages/services/picker/SxReceiver.h"
#include "nfguipages/window/tree/WindowParameters.h"
#include "nfmenuguilib/items/parameters/NfMenuItemCommand.h"
#include "nfmenuguilib/items/parameters/NfMenuItemCoupler.h"
#include "nfmenuguilib/items/parameters/NfMenuItemEdit.h"
#include "nfmenuguilib/items/parameters/NfMenuItemMultistring.h"
#include "nfmenuguilib/items/parameters/NfMenuItemSlider.h"
#include "nfmenuguilib/menus/NfMenuSoftwareUpdate.h"
#include "nfmenuguilib/menus/NfSubMenuSxChPicker.h"
#include "nftcp/client/NfTcpClient.h"

namespace nfgui {

CMenuItemFactory::CMenuItemFactory(const CVoDivWindowParams& window, CNfMenuDisplay& display,
                                   std::function<void()> closeWindow)
    : window_(window),
      display_(display),
      closeWindow_(std::move(closeWindow)),
      guiVersion_(MakeGuiVersionText()),
      currentUser_(MakeCurrentUserText(window.client->GetProductInfo(), window.accessLevel)) {}

CMenuItemFactory::~CMenuItemFactory() = default;

void CMenuItemFactory::ShowCurrentUser() {
    currentUser_->SetTitle(nullptr,
                           MakeCurrentUserText(window_.client->GetProductInfo(), window_.accessLevel)->GetTitle());
}

std::unique_ptr<CNfMenuBase> CMenuItemFactory::MakeItem(CNfParameter& parameter) const {
    if (parameter.key.starts_with("sxchpicker_")) return MakeChannelList(parameter);
    if (parameter.key.starts_with("placeholder_") || parameter.key.starts_with("page_placeholder_")) {
        return MakeStandIn(parameter);
    }
    switch (parameter.controlType) {
        case nfslider:
            return std::make_unique<CNfMenuItemSlider>(parameter);
        case nftoggle:
            return std::make_unique<CNfMenuItemToggle>(parameter);
        case nfmultistring:
            return std::make_unique<CNfMenuItemMultistring>(parameter);
        case nfedit:
            if (parameter.Has(NfFlag::ReadOnly)) return std::make_unique<CNfMenuItemText>(parameter);
            return std::make_unique<CNfMenuItemEdit>(parameter, display_);
        case nftext:
            return std::make_unique<CNfMenuItemText>(parameter);
        case nfcommand:
            return std::make_unique<CNfMenuItemCommand>(parameter);
        case nfcoupler:
            return std::make_unique<CNfMenuItemCoupler>(
                parameter, [this](const CNfParameter& member) { return MayAccess(window_, member); });
        default:
            return nullptr;
    }
}

// It changes the input's channel, which may be closed to a user who has access to the placeholder.
std::unique_ptr<CNfMenuBase> CMenuItemFactory::MakeChannelList(const CNfParameter& placeholder) const {
    const CNfParameter* const channel = CSxReceiver(*window_.client, placeholder).FindParameter("_channel");
    if (channel && !MayAccess(window_, *channel)) return nullptr;
    return std::make_unique<CNfSubMenuSxChPicker>(*window_.client, placeholder);
}

std::unique_ptr<CNfMenuBase> CMenuItemFactory::MakeStandIn(const CNfParameter& placeholder) const {
    if (placeholder.key == "placeholder_gui_version") return MakeItem(*guiVersion_);
    if (placeholder.key == "placeholder_current_user") return MakeItem(*currentUser_);
    if (placeholder.key != "placeholder_software_update") return nullptr;
    return std::make_unique<CNfMenuSoftwareUpdate>(
        CNfMenuSoftwareUpdateSetup{.watchdog = window_.watchdog,
                                   .mediaPath = placeholder.GetOptionText(),
                                   .productName = window_.client->GetProductInfo().productName.Get(0),
                                   .isScreenSmall = GetSkinChoice().monochrome,
                                   .closeWindow = closeWindow_});
}

}  // namespace nfgui
