#include "nfguilib/frames/MainWindowGL.h"

#include <limits>
#include <utility>

#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfguilib/controls/pictures/CustomIcon.h"
#include "nfguilib/frames/TitleBar.h"
#include "nfguilib/frames/WindowMenu.h"
#include "nfguilib/messages/GuiSession.h"
#include "nfguilib/skins/Skins.h"

namespace nfgui {
namespace {

constexpr Size kLeastSizeForLargeGrip = {300, 150};
constexpr Point kGripInset = {4, 3};

}  // namespace

void ApplyGuiOptions(std::string_view commandLine) {
    CDPI::Initialise(commandLine, Desktop().settings.dpi, Desktop().settings.dpi);
    InitClearType(commandLine);
    constexpr int kAbsent = std::numeric_limits<int>::min();
    const int hoverDelayMs = GetOptionInt(commandLine, "hover_delay", kAbsent);
    if (hoverDelayMs != kAbsent) SetHoverDelayMs(hoverDelayMs);
}

CMainWindowGL::CMainWindowGL() : titleBar_(std::make_unique<CTitleBar>()) {}

CMainWindowGL::~CMainWindowGL() {
    const std::shared_ptr<CSkinBase> ownSkin = std::move(ownSkin_);
    const bool isInOwnHandler = IsBeingServed();
    CMainWindowGL::Destroy();
    DeleteAllItems();
    if (ownSkin && isInOwnHandler) DeleteLater(ownSkin);
}

// --- Life ------------------------------------------------------------------------------------------------------------

WindowId CMainWindowGL::Create(CMainWindowParams params) {
    if (IsCreated()) return window_.GetHwnd();
    if (params.dpiAware) CDPI::Initialise("", Desktop().settings.dpi, Desktop().settings.dpi);
    if (!params.skin && !ownSkin_) ownSkin_ = SelectDefaultSkin();
    skin_ = params.skin ? params.skin : ownSkin_.get();
    params_ = params;
    PreCreate(params);
    params_ = std::move(params);
    wasSized_ = false;

    const Watched self(this);
    const CPhysicalWindowParams physical = MakePhysicalParams();
    manager_.Create(MakeManagerParams(params_.rect.GetSize()));
    const std::optional<PhysicalWindowState> saved = window_.ReadWindowState(physical);
    isDockedAtCreation_ = saved && params_.dockable && !params_.child && saved->GetDockEdge() != ScreenEdge::None;
    const bool isOpen = window_.Create(physical);
    if (!self) return 0;

    const bool hasFailedToDock = std::exchange(isDockedAtCreation_, false) && window_.GetDockEdge() == ScreenEdge::None;
    if (isOpen && hasFailedToDock) manager_.ResendSize();
    return self ? window_.GetHwnd() : 0;
}

CPhysicalWindowParams CMainWindowGL::MakePhysicalParams() {
    CPhysicalWindowParams physical = params_;
    physical.title = params_.title.Get(0);
    physical.skin = skin_;
    if (params_.logo) {
        CCustomIcon icon;
        icon.Build(*params_.logo);
        physical.icons = icon.GetIcons();
    }
    if (!params_.parentWindow && params_.parentHandle == 0) {
        physical.openWindowMenu = [this](Point onScreen) {
            if (!windowMenu_) windowMenu_ = std::make_unique<CWindowMenu>();
            windowMenu_->Show(manager_, onScreen);
        };
    }
    return physical;
}

CVirtualWindowManagerParams CMainWindowGL::MakeManagerParams(Size size) {
    return {.size = size,
            .title = params_.title,
            .physicalWindow = &window_,
            .owner = this,
            .skin = skin_,
            .frameStyle = params_.frameStyle,
            .redrawOnSize = params_.redrawOnSize};
}

void CMainWindowGL::Destroy() {
    const Watched self(this);
    windowMenu_.reset();
    titleBar_->Destroy();
    if (self) window_.Destroy();
    if (self) manager_.DestroyAllWindows();
    if (!self) return;
    manager_.Attach({});
    skin_ = nullptr;
    // The control whose notification has led here is still running, and so may the windows that borrowed the skin.
    if (ownSkin_) DeleteLater(std::exchange(ownSkin_, nullptr));
}

bool CMainWindowGL::OnWindowMessage(const WindowMessage& message) {
    if (message.level == kFromPhysicalWindow) {
        if (message.code == GM_CLOSE) Destroy();
        // Just before it is shown, in the size that a saved state may have given it: it appears complete.
        if (message.code == GM_ERASEBKGND && !wasSized_) manager_.ResendSize();
    }
    if (message.level != kFromManager) return false;
    if (message.code == GM_PRECREATE) {
        CreateTitleBar();
    } else if (message.code == GM_CREATE) {
        itemTemplate.manager = &manager_;
        itemTemplate.parent = nullptr;
        itemTemplate.locked = false;
        Layout(GetLayoutArea(), true);
    } else if (message.code == GM_SIZE) {
        HandleSize();
    }
    return false;
}

// --- Title bar -------------------------------------------------------------------------------------------------------

void CMainWindowGL::CreateTitleBar() {
    titleBar_->Create({.manager = &manager_,
                       .frameStyle = params_.frameStyle,
                       .logo = params_.titleLogo ? params_.logo : nullptr,
                       .iconSource = params_.iconSource,
                       .showTitle = !params_.hideTitle,
                       .shown = HasOwnTitleBar()});
}

bool CMainWindowGL::HasOwnTitleBar() const {
    return params_.ownTitleBar && isTitleBarShown_ && !isDockedAtCreation_ &&
           window_.GetDockEdge() == ScreenEdge::None && window_.IsTaskbarButtonWanted();
}

void CMainWindowGL::ShowTitleBar(bool show) {
    window_.SetTaskbarButtonSaved(show);
    if (std::exchange(isTitleBarShown_, show) != show) titleBar_->Show(show);
}

void CMainWindowGL::SetTitle(const CStringAbbr& title) {
    params_.title = title;
    if (!IsCreated()) return;
    manager_.Attach(MakeManagerParams(manager_.GetSize()));
    titleBar_->SetTitle(title);
    PresentTitleBar();
    window_.SetTitleWhenDifferent(title.Get(0));
}

void CMainWindowGL::SetStatusText(const std::string& text) {
    titleBar_->SetStatusText(text);
    PresentTitleBar();
}

void CMainWindowGL::PresentTitleBar() {
    titleBar_->Paint();
    titleBar_->Present();
}

// --- Painting and layout ---------------------------------------------------------------------------------------------

void CMainWindowGL::Redraw() {
    if (!IsCreated()) return;
    const Watched self(this);
    wasSized_ = true;
    Paint();
    OnSize(manager_.GetSize(), true);
    if (self) window_.Present();
}

void CMainWindowGL::HandleSize() {
    const Watched self(this);
    Paint();
    manager_.UpdateTitleBar();
    OnSize(manager_.GetSize(), !std::exchange(wasSized_, true));
    if (self) window_.Present();
}

void CMainWindowGL::Paint() {
    PaintBackground();
    PaintFrame();
}

void CMainWindowGL::PaintBackground() {
    skin_->DrawWindowBackground(manager_, {.frameStyle = params_.frameStyle,
                                           .titleBar = HasOwnTitleBar(),
                                           .alwaysActive = params_.alwaysActive,
                                           .border = params_.borderFlag,
                                           .borderColour = params_.borderColour});
    if (params_.sizeGrip && window_.GetDockEdge() == ScreenEdge::None && !window_.IsMaximized()) DrawSizeGrip();
}

void CMainWindowGL::DrawSizeGrip() {
    const Size size = manager_.GetSize();
    const bool isSmall = size.width < kLeastSizeForLargeGrip.width || size.height < kLeastSizeForLargeGrip.height;
    const CSkinBitmap picture = skin_->GetBitmap(isSmall ? SkinPicture::SmallSizeGrip : SkinPicture::SizeGrip);
    if (!picture.bitmap) return;
    const CBitmapDC grip = Premultiplied(picture.bitmap->Cropped(picture.block));
    const Point corner = {size.width - grip.GetWidth(), size.height - grip.GetHeight()};
    CGuiUtil::Blit(manager_.GetBackBuffer(), corner - kGripInset, grip);
}

void CMainWindowGL::PaintFrame() {
    if (CBitmapDC* const bitmap = window_.GetBitmap()) {
        const CGrabBitmap grab(*bitmap);
        bitmap->CopyRect(manager_.GetBackBuffer(), {}, {});
    }
    titleBar_->Show(HasOwnTitleBar() && manager_.GetTitleBarHeight() > 0);  // the skin may have none
    titleBar_->Paint();
}

void CMainWindowGL::OnSize(Size /*size*/, bool /*first*/) {
    Layout(GetLayoutArea(), false);
}

Rect CMainWindowGL::GetLayoutArea() const {
    return Rect::Of(manager_.GetSize()).Shrunk({.top = manager_.GetTitleBarHeight()});
}

Rect CMainWindowGL::GetClientRect() const {
    return GetLayoutArea().Shrunk(GetFrameMargins());
}

Insets CMainWindowGL::GetFrameMargins() const {
    constexpr Size kTypicalWindow = {300, 300};
    return skin_->GetFrame(Element::WindowFrame, kTypicalWindow).contentMargins;
}

}  // namespace nfgui
