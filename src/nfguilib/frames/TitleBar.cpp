#include "nfguilib/frames/TitleBar.h"

#include <algorithm>
#include <utility>

#include "nfguilib/controls/buttons/PushButton.h"
#include "nfguilib/layout/SplitRect.h"
#include "nfguilib/physical/PhysicalWindow.h"
#include "nfguilib/skins/SkinBase.h"
#include "nfguilib/text/DrawText.h"

namespace nfgui {
namespace {

struct ButtonSetup {
    const char* toolTip;
    SkinPicture picture;
    WindowCommand command;
};
constexpr ButtonSetup kButtons[CTitleBar::kButtonCount] = {
    {"Close", SkinPicture::Close, kCommandClose},
    {"Maximize", SkinPicture::Maximise, kCommandMaximise},
    {"Minimize", SkinPicture::Minimise, kCommandMinimise},
    {"Dock", SkinPicture::None, kCommandDock},
};

// Pixels.
constexpr int kTitleToButtons = 2;
constexpr int kStatusToButtons = 4;
constexpr int kIconLeft = 2;
constexpr int kTitleDesignMargin = 25;  // that CDrawText keeps free in a wide box

}  // namespace

CTitleBar::DockLook CTitleBar::DockCaption(const DockChoice& choice) {
    constexpr std::pair<const char*, SkinPicture> kByEdge[] = {{"Dock", SkinPicture::None},
                                                               {"Dock to Left", SkinPicture::ArrowLeft},
                                                               {"Dock to Top", SkinPicture::ArrowUp},
                                                               {"Dock to Right", SkinPicture::ArrowRight},
                                                               {"Dock to Bottom", SkinPicture::ArrowDown}};
    const auto [text, picture] = kByEdge[static_cast<size_t>(choice.edge)];
    return {choice.isFar ? "Move the window close to a screen edge to dock." : text, picture};
}

CTitleBar::CTitleBar() {
    title_.text = status_.text = "";
    title_.fit = TextFit::ShortenThenShrink;
    status_.horizontalAlign = HorizontalAlign::Right;
    status_.fit = TextFit::ShortenThenShrink;
    status_.horizontalMargin = 0;
}

CTitleBar::~CTitleBar() = default;

void CTitleBar::Create(const CTitleBarParams& params) {
    Destroy();
    params_ = params;
    isActive_ = isIconPrepared_ = false;
    CVirtualWindowManager& manager = *params.manager;
    const CSkinBase& skin = *manager.GetSkin();
    metrics_ = skin.GetTitleBarMetrics(manager.GetSize(), params.frameStyle);
    title_.typeFace = skin.GetTypeFace(metrics_.captionTypeFace);
    status_.typeFace = skin.GetTypeFace(metrics_.statusTypeFace);
    active_ = inactive_ = {};
    if (params.logo) PrepareLogos(*params.logo);

    CVirtualWindow::Create({.rect = {0, 0, manager.GetSize().width, metrics_.titleHeight}, .manager = &manager});
    manager.OfferTitleBar(this);
    Layout();
    CreateButtons();
    Show(params.shown);
}

void CTitleBar::Destroy() {
    for (auto& button : buttons_) button.reset();
    CVirtualWindow::Destroy();
}

void CTitleBar::PrepareLogos(const CBitmapDC& logo) {
    nfdraw::CStretchIcon scaled;
    scaled.Build(Rect::Of(metrics_.logo.GetSize()), logo, {.keepAspect = false});
    active_.logo = inactive_.logo = scaled.GetBitmap();
    const TitleLook& look = metrics_.inactive;
    inactive_.logo.ScaleColour(look.logoRed, look.logoGreen, look.logoBlue);
}

void CTitleBar::CreateButtons() {
    CPushButtonParams params;
    params.manager = GetManager();
    params.parent = this;
    params.visible = false;  // until Show
    params.elementId = metrics_.buttonElement;
    params.imageScale = metrics_.buttonImageScale;
    params.drawLevel = metrics_.buttonDrawLevel;
    params.hasImage = true;
    params.initialFlags = DrawFlag::kLight;
    for (int i = 0; i < kButtonCount; ++i) {
        params.rect = buttonRects_[i];
        params.toolTipText = kButtons[i].toolTip;
        params.bitmapId = kButtons[i].picture;
        params.userData = kButtons[i].command;
        buttons_[i] = std::make_unique<CPushButton>();
        buttons_[i]->Create(params);
    }
}

void CTitleBar::SetIconSource(const CBitmapDC* picture) {
    params_.iconSource = picture;
    isIconPrepared_ = false;
}

void CTitleBar::SetBackgrounds(const CBitmapDC& active, const CBitmapDC& inactive) {
    active_.background = active;
    inactive_.background = inactive;
}

void CTitleBar::Show(bool shown) {
    if (!IsCreated()) return;
    if (shown && GetPhysicalWindow()->IsActiveCaption()) isActive_ = true;
    Send({GM_SHOW, shown});
    for (int i = 0; i < kButtonCount; ++i) buttons_[i]->Send({GM_SHOW, shown && IsOffered(static_cast<Button>(i))});
}

bool CTitleBar::IsOffered(Button button) {
    const CPhysicalWindowParams& window = GetPhysicalWindow()->GetParams();
    switch (button) {
        case kClose:
            return window.closeBox;
        case kMaximise:
            return window.maximisable;
        case kMinimise:
            return window.minimisable;
        default:
            return window.dockable && dockChoice_.edge != ScreenEdge::None && !dockChoice_.isFar;
    }
}

void CTitleBar::Layout() {
    metrics_ = GetManager()->GetSkin()->GetTitleBarMetrics(GetManager()->GetSize(), params_.frameStyle);
    dockChoice_ = GetPhysicalWindow()->GetNearestDockEdge();

    const Size size = metrics_.buttonSize;
    int freeRight = metrics_.buttonsRight;
    for (int i = 0; i < kButtonCount; ++i) {
        buttonRects_[i] = Rect::At({freeRight - size.width, metrics_.buttonsTop}, size);
        if (IsOffered(static_cast<Button>(i))) freeRight -= size.width + metrics_.buttonGap;
    }
    status_.box = {0, metrics_.buttonsTop, freeRight - metrics_.statusGap - kStatusToButtons, size.height};

    title_.box = metrics_.captionBox.Shrunk({.left = params_.logo ? metrics_.logoAdvance : 0});
    title_.box.width = std::min(title_.box.width, freeRight - kTitleToButtons - title_.box.x);
    if (params_.iconSource) PlaceIcon();
    if (params_.showTitle && params_.showStatusText && !status_.text.IsEmpty()) SeparateTexts();
}

// Where there is no room for both, each may have half of it.
void CTitleBar::SeparateTexts() {
    const auto widthOf = [](const CTextDrawParams& text) {
        return CDrawText::GetTextSize(text, text.text.GetLongestText()).width;
    };
    const int room = status_.box.Right() - title_.box.x;
    const int leftByTitle = room - widthOf(title_) - CDPI::Scaled(kTitleDesignMargin);
    const int statusWidth = std::min(widthOf(status_), std::max(leftByTitle, room / 2));
    status_.box = SplitRectAcrossRight(status_.box, statusWidth, 0).second;
    title_.box.width = std::min(title_.box.width, status_.box.x - title_.box.x);
}

void CTitleBar::PlaceIcon() {
    Rect& text = title_.box;
    if (!std::exchange(isIconPrepared_, true)) {
        const CBitmapDC& source = *params_.iconSource;
        const int height = std::min(text.height, metrics_.titleHeight - text.y);
        const Rect box = {params_.logo ? text.x : kIconLeft, text.y,
                          source.GetWidth() * height / std::max(source.GetHeight(), 1), height};
        active_.icon.Build(box, source, {.level = metrics_.active.iconLevel});
        inactive_.icon.Build(box, source, {.level = metrics_.inactive.iconLevel});
    }
    text = text.Shrunk({.left = std::max(active_.icon.GetBox().Right() + kIconLeft - text.x, 0)});
}

void CTitleBar::Paint() {
    if (!IsVisible()) return;
    Layout();
    const Pictures& pictures = isActive_ ? active_ : inactive_;
    CBitmapDC canvas = pictures.background;
    DrawTexts(canvas, isActive_ ? metrics_.active : metrics_.inactive);
    if (params_.iconSource) pictures.icon.Draw(canvas);
    if (params_.logo) CGuiUtil::Blit(canvas, metrics_.logo.Origin(), pictures.logo);
    CopyToPhysical(canvas);
    PaintButtons();
}

void CTitleBar::DrawTexts(CBitmapDC& target, const TitleLook& look) {
    title_.verticalAlign = status_.verticalAlign = look.verticalAlign;
    title_.shadow = status_.shadow = look.shadow;
    title_.horizontalAlign = look.horizontalAlign;
    title_.textColour = titleColour_.value_or(look.titleColour);
    title_.shadowColour = look.titleShadow;
    status_.textColour = look.statusColour;
    status_.shadowColour = look.statusShadow;
    if (params_.showTitle) CDrawText::DrawText(target, title_);
    if (params_.showStatusText) CDrawText::DrawText(target, status_);
}

void CTitleBar::PaintButtons() {
    const auto setLook = [this](Button button, const std::string& toolTip, SkinPicture picture) {
        buttons_[button]->SetToolTipText(toolTip);
        buttons_[button]->Send({GM_SETBITMAPID, static_cast<intptr_t>(picture)});
    };
    const bool isMaximised = GetPhysicalWindow()->IsMaximized();
    setLook(kMaximise, isMaximised ? "Restore" : "Maximize",
            isMaximised ? SkinPicture::Restore : SkinPicture::Maximise);
    const DockLook dock = DockCaption(dockChoice_);
    setLook(kDock, dock.toolTip, dock.picture);

    for (int i = 0; i < kButtonCount; ++i) {
        CPushButton& button = *buttons_[i];
        button.Send({GM_SETRECT, 0, &buttonRects_[i]});
        button.Send({GM_RESIZEBUFFER});
        button.Send({GM_SHOW, IsOffered(static_cast<Button>(i))});  // draws it
    }
}

void CTitleBar::UpdateDockState() {
    const CPhysicalWindow& window = *GetPhysicalWindow();
    if (!window.GetParams().dockable || window.GetNearestDockEdge() == dockChoice_) return;
    Paint();
    Present();
}

bool CTitleBar::OnMessage(const WindowMessage& message) {
    switch (message.code) {
        case GM_LBUTTONDOWN:
        case GM_LBUTTONDBLCLK:
            GetPhysicalWindow()->BeginMove();
            break;
        case GM_ACTIVATE:
            isActive_ = message.value != 0;
            [[fallthrough]];
        case GM_REDRAW:
            Paint();
            Present();
            break;
        case GM_SETTEXT:
            if (const auto* title = message.data.As<CStringAbbr>(); title && message.level == kFromManager) {
                SetTitle(*title);
            }
            break;
        case GM_MOVE:
            UpdateDockState();
            break;
        default:
            break;
    }
    return false;
}

}  // namespace nfgui
