#include "nfmenuguilib/window/NfMenuGuiWindow.h"

#include <algorithm>
#include <utility>

#include "newframeworklib/holdings/NfBitmap.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfdraw/GuiUtil.h"
#include "nfguilib/messages/GuiSession.h"
#include "nfguilib/skins/SkinBase.h"
#include "nfguipages/window/PickSkin.h"
#include "nfmenuguilib/window/MenuWindowParts.h"
#include "nfmenuguilib/window/appliance/Backdrop.h"
#include "nfmenuguilib/window/appliance/ZoomTest.h"
#include "nftcp/client/NfTcpClient.h"

namespace nfgui {
namespace {

using Event = VoDivWindowEvent::Type;

enum TimerId { kFrameTimer = 673, kHalfSecondTimer = 675 };

constexpr Size kUsualSize = {640, 480}, kLeastSize = {96, 32}, kLargestSize = {3840, 2160};

constexpr std::pair<int, void (CNfMenu::*)()> kPushKeys[] = {{kKeyLeft, &CNfMenu::OnKnobLeft},
                                                             {kKeyUp, &CNfMenu::OnKnobUp},
                                                             {kKeyRight, &CNfMenu::OnKnobRight},
                                                             {kKeyDown, &CNfMenu::OnKnobDown},
                                                             {kKeyClear, &CNfMenu::OnKnobPress}};

struct TurnKey {
    int key;
    int steps;
    bool isPunctuation = false;
};

constexpr TurnKey kTurnKeys[] = {
    {kKeyPageUp, -1},  {kKeyPadDivide, -1},  {kKeyF1 + 10, -1}, {kKeyComma, -1, true}, {kKeyEnd, -10},
    {kKeyPageDown, 1}, {kKeyPadMultiply, 1}, {kKeyF1 + 11, 1},  {kKeyPeriod, 1, true}, {kKeyHome, 10},
};

Rect ReadRect(const std::string& options) {
    return {GetOptionInt(options, "PosX", 0), GetOptionInt(options, "PosY", 0),
            std::clamp(GetOptionInt(options, "SizeX", kUsualSize.width), kLeastSize.width, kLargestSize.width),
            std::clamp(GetOptionInt(options, "SizeY", kUsualSize.height), kLeastSize.height, kLargestSize.height)};
}

}  // namespace

// --- Life ------------------------------------------------------------------------------------------------------------

CNfMenuGuiWindow::CNfMenuGuiWindow(std::string commandLine) : options_(std::move(commandLine)) {}

CNfMenuGuiWindow::~CNfMenuGuiWindow() {
    CNfMenuGuiWindow::Destroy();
}

WindowId CNfMenuGuiWindow::Create(const CVoDivWindowParams& params) {
    if (ownSkin_) return GetHwnd();
    params_ = params;
    params_.rect = ReadRect(options_);
    ownSkin_ = PickSkin(*params.client, params.skin);
    if (params.frontPanel) backdrop_ = std::make_unique<CBackdrop>(params_.rect, GetPhysicalWindow());
    if (CMainWindowGL::Create(MakeFrame()) == 0) return 0;

    GetPhysicalWindow().SetTimer(kFrameTimer, CVoDivDisplayArea::kTickMs);
    GetPhysicalWindow().SetTimer(kHalfSecondTimer, 500);
    if (const int zoom = GetOptionInt(options_, "zoomtest", 0); zoom != 0) {
        zoomTest_ = std::make_unique<CZoomTest>(params_.rect.GetSize(), zoom, ownSkin_->IsMono(), params.settings);
    }
    if (params.frontPanel) Reposition();
    TellOwner(Event::Shown);
    return GetHwnd();
}

CMainWindowParams CNfMenuGuiWindow::MakeFrame() {
    CMainWindowParams frame;
    frame.title = params_.client->GetProductInfo().productName;
    frame.skin = ownSkin_.get();
    frame.rect = params_.rect;
    frame.frameStyle = ChooseMenuFrame(params_.rect.height);
    frame.ownTitleBar = frame.frameStyle != Element::BareWindowFrame;
    frame.activateOnShow = true;
    frame.taskbarButton = !params_.noTaskbarButton;
    ChoosePictures(frame);

    // On the appliance every push of the knob is a click as well.
    const bool isOnDesktop = !params_.frontPanel;
    frame.mouseBlocked = !isOnDesktop;
    frame.alwaysActive = !isOnDesktop;
    frame.movable = frame.borderSizing = frame.closeBox = frame.maximisable = frame.minimisable = isOnDesktop;
    frame.moveFromAnywhere = isOnDesktop && (!frame.ownTitleBar || ownSkin_->IsMono());
    return frame;
}

void CNfMenuGuiWindow::ChoosePictures(CMainWindowParams& frame) {
    const auto find = [this](NfBitmapId id) {
        const CNfBitmap* const bitmap = params_.client->FindObjectById(id);
        return bitmap ? bitmap->GetBitmap() : CBitmapDC();
    };
    icon_ = find(kNfBitmapProductPicture);
    titlePicture_ = find(kNfBitmapTitleLogo2);
    frame.titleLogo = titlePicture_.IsEmpty() && !CMenuTitle::FindLogoLink(*params_.client);
    if (frame.titleLogo) titlePicture_ = find(kNfBitmapTitleLogo1);
    if (!icon_.IsEmpty()) frame.logo = &icon_;
    if (!titlePicture_.IsEmpty()) frame.iconSource = &titlePicture_;
}

void CNfMenuGuiWindow::Destroy() {
    isClosing_ = true;
    trayIcon_.Hide();
    zoomTest_.reset();
    backdrop_.reset();
    parts_.reset();
    CMainWindowGL::Destroy();
    // The control whose notification has led here may still draw.
    if (ownSkin_ && IsBeingServed()) DeleteLater(ownSkin_);
}

void CNfMenuGuiWindow::Reposition() {
    CPhysicalWindow& window = GetPhysicalWindow();
    window.SetRect(Rect::At(params_.rect.Origin(), window.GetWindowRect().GetSize()));
    window.BringToForeground();
}

void CNfMenuGuiWindow::TellOwner(Event type) {
    if (params_.callback) params_.callback->OnGuiWindowEvent(*this, {type});
}

void CNfMenuGuiWindow::PostClose() {
    mustClose_ = true;
    GetPhysicalWindow().PostClose();
}

// Behind a locked panel lies the machine's desktop.
void CNfMenuGuiWindow::OnCloseRequest() {
    if (!mustClose_ && params_.IsAnyFrontPanel() && parts_->GetMenu().IsLocked()) return;
    ReportEnd(Event::CloseRequested);
    Destroy();
}

void CNfMenuGuiWindow::ReportEnd(Event type) {
    if (std::exchange(isClosing_, true)) return;
    params_.callback ? TellOwner(type) : PostQuit(0);
}

// --- Painting --------------------------------------------------------------------------------------------------------

void CNfMenuGuiWindow::PaintBackground() {
    if (parts_ && parts_->IsFullScreen()) {
        GetSkin()->DrawWindowBackground(GetManager(), {.frameStyle = Element::BareWindowFrame, .titleBar = false});
    } else {
        CMainWindowGL::PaintBackground();
    }
    if (!parts_) return;
    const Rect menuArea = parts_->Measure().menuArea;
    if (GetSkin()->IsMono()) GetManager().GetBackBuffer().FillRect(menuArea, 0);
}

void CNfMenuGuiWindow::Layout(const Rect& /*area*/, bool first) {
    if (first) {
        parts_ = std::make_unique<CMenuWindowParts>(*this, params_, options_);  // the first size follows
    } else if (parts_) {
        parts_->Place();
    }
}

// --- Window codes ----------------------------------------------------------------------------------------------------

bool CNfMenuGuiWindow::OnWindowMessage(const WindowMessage& message) {
    if (message.code == GM_SIZING) {
        CGuiUtil::LimitSizingRect(*message.data.As<Rect>(), static_cast<SizingBorder>(message.value), kLeastSize,
                                  kLargestSize);
    }
    if (!parts_ || message.level == kFromManager) return CMainWindowGL::OnWindowMessage(message);
    switch (message.code) {
        case GM_KEYDOWN:
            return OnKey(static_cast<int>(message.value));
        case GM_TIMER:
            OnTimer(static_cast<int>(message.value));
            break;
        case GM_ERASEBKGND:
            return CMainWindowGL::OnWindowMessage(message);
        case GM_ENDSESSION:
            TellOwner(Event::SaveSettings);
            break;
        case GM_CLOSE:
            OnCloseRequest();
            break;
        case GM_DESTROY:
            ReportEnd(Event::Destroyed);
            parts_.reset();
            break;
        default:
            break;
    }
    return false;
}

void CNfMenuGuiWindow::OnTimer(int id) {
    if (id == kHalfSecondTimer) parts_->TickHalfSecond();
    if (id != kFrameTimer) return;
    parts_->TickFrame();
    if (zoomTest_) zoomTest_->Update(*GetPhysicalWindow().GetBitmap());
}

bool CNfMenuGuiWindow::OnKey(int key) {
    CPanelMenu& menu = parts_->GetMenu();
    if (key == 'W' && (GetModifierKeys() & kControlBit)) {
        if (!menu.IsLocked()) PostClose();
        return true;
    }
    for (const auto& [pushKey, push] : kPushKeys) {
        if (pushKey != key) continue;
        (menu.GetMenuTree().*push)();
        return true;
    }
    const TurnKey* const turn = std::ranges::find(kTurnKeys, key, &TurnKey::key);
    if (turn == std::end(kTurnKeys) || (turn->isPunctuation && !HasOption(options_, "punctuation_adjust")))
        return false;
    menu.GetMenuTree().OnKnobTurn(turn->steps, false);
    return true;
}

}  // namespace nfgui
