#include "nfguipages/window/layout/WindowLook.h"

#include "newframeworklib/holdings/NfBitmap.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "newframeworklib/tree/NfObjectServer.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfguilib/graphics/Pictures.h"
#include "nfguilib/skins/SkinBase.h"
#include "nfguilib/tools/EnumDisplayMonitors.h"
#include "nfguipages/window/WindowContext.h"

namespace nfgui {
namespace {

constexpr Pixel kFactoryColour = 0xFFB000;
constexpr Size kLargestWindow = {3840, 2160};
constexpr int kSizeHintInset = 20;

// All of the pictures have their hot spot in the centre.
Cursor MakeCursor(const char* name, float scale, float stretch) {
    const CBitmapDC picture = CGuiUtil::ScaleBitmap(LoadPicture(name), scale * stretch, scale);
    platform::Image image{picture.GetSize(), {picture.GetBits().begin(), picture.GetBits().end()}};
    return {.picture = std::make_shared<platform::Image>(std::move(image)), .hotSpot = picture.GetRect().Centre()};
}

CBitmapDC FindPicture(const CWindowContext& context, NfBitmapId id) {
    const CNfBitmap* const bitmap = context.GetTree().FindObjectById(id);
    return bitmap ? bitmap->GetBitmap() : CBitmapDC();
}

CStringAbbr MakeWindowTitle(const CWindowContext& context) {
    const CNfProductInfo& product = context.GetProduct();
    const std::string connection = context.params.title.Get(0);
    const std::string host = " - " + product.hostName;
    CStringAbbr title = product.productName.SingleLineOnly();
    title.AppendToAll(connection.empty() ? host : host + " - " + connection);
    if (!connection.empty()) title.Add(product.productName.Get(0) + host);
    title.Add(product.productName.Get(0));
    return title;
}

}  // namespace

Cursor MakeWindowCursor(const CVoDivWindowParams& params) {
    if (!params.touchLayout) return {};
    if (params.presentation) return MakeCursor("cursor-finger", CDPI::GetScale() / 2, params.cursorStretch);
    return params.touchSimulation ? Cursor() : MakeCursor("cursor-touch", CDPI::GetScale(), params.cursorStretch);
}

Cursor MakeHelpCursor(const CVoDivWindowParams& params) {
    return MakeCursor("cursor-help", CDPI::GetScale() / (params.presentation ? 2 : 3), params.cursorStretch);
}

CMainWindowParams CWindowLook::MakeParams(const CWindowContext& context, const CSkinBase& skin, bool hasStatusLogo) {
    const CVoDivWindowParams& from = context.params;
    CMainWindowParams params;
    params.title = MakeWindowTitle(context);
    params.skin = &skin;
    params.rect = from.rect;
    params.placementFlags = from.frontPanel ? 0U : unsigned{kPlaceInWorkArea};
    params.activateOnShow = true;
    params.taskbarButton = !from.noTaskbarButton;
    params.borderFlag = context.options.factoryMode;
    params.borderColour = kFactoryColour;
    if (from.noTitleBar || from.frontPanel) {
        params.ownTitleBar = false;
        params.frameStyle = Element::BareWindowFrame;
    }
    params.borderSizing = !from.frontPanel;
    params.moveFromAnywhere = from.noTitleBar && !from.frontPanel;

    icon_ = FindPicture(context, kNfBitmapProductPicture);
    if (icon_.IsEmpty()) icon_ = LoadPicture("mark");
    params.logo = &icon_;
    titleLogo_ = FindPicture(context, kNfBitmapTitleLogo2);
    params.titleLogo = !hasStatusLogo && titleLogo_.IsEmpty();
    if (titleLogo_.IsEmpty()) titleLogo_ = FindPicture(context, kNfBitmapTitleLogo1);
    if (!titleLogo_.IsEmpty() && !from.touchLayout) params.iconSource = &titleLogo_;

    params.saveState = params.saveStatePeriodically = !from.frontPanel;
    params.stateStore = from.frontPanel ? nullptr : from.settings;
    params.stateSection = "User Interface";
    params.stateKey = "MainWindowState";

    params.cursor = context.pageSettings.cursor;
    params.cursorHideDelayMs = context.pageSettings.cursorHideDelayMs;
    if (from.touchLayout) {
        params.cornerSize = CDPI::Scaled(30);
        params.borderSize = CDPI::Scaled(10);
    }
    return params;
}

void LimitWindowSize(const CWindowContext& context, Rect& wanted, SizingBorder border) {
    const int least = CDPI::Scaled(context.params.touchLayout ? 480 : 400);
    CGuiUtil::LimitSizingRect(wanted, border, {least, least}, kLargestWindow);
    if (border == SizingBorder::None) return;

    CVirtualWindowManager& manager = context.GetManager();
    manager.ShowToolTip(nullptr, {.text = FormatString("%ix%i", wanted.width, wanted.height),
                                  .position = {wanted.Right() - kSizeHintInset, wanted.Bottom() - kSizeHintInset},
                                  .anchor = ToolTipAnchor::BottomRight,
                                  .typeFace = manager.GetSkin()->GetTypeFace(kHintTypeFace),
                                  .closeOnMove = false});
}

void PlaceFrontPanel(const CWindowContext& context) {
    CPhysicalWindow& window = context.GetPhysicalWindow();
    if (context.params.isRectGiven) return window.SetPositionLocked(true);

    const int number = context.params.frontPanelMonitor;
    CEnumDisplayMonitors list;
    if (number >= 0 && list.Enumerate({}, number) && number < std::ssize(list.monitors)) {
        window.SetPosition(list.monitors[number].Origin());
    }
    window.Maximize(MaximiseMode::WholeMonitor);
}

}  // namespace nfgui
