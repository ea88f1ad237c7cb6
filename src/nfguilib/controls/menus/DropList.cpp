#include "nfguilib/controls/menus/DropList.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfguilib/skins/SkinBase.h"

namespace nfgui {
namespace {

constexpr double kLargestArrowShare = 0.33;  // of the width

// Where the label ends and the arrow's part begins.
int DividerOf(const CDropListParams& params, Size size) {
    const int side = params.indicatorSize != 0 ? std::min(params.indicatorSize, size.height) : size.height;
    const int arrowWidth = std::min(static_cast<int>(size.width * kLargestArrowShare), side);
    return std::max(size.width + 1 - static_cast<int>(static_cast<float>(arrowWidth) * params.aspect), 0);
}

void TellWhyNoStep(CStringAbbr& text, int entryCount) {
    if (entryCount == 0) {
        text.SetN(3, "List is empty", "List empty", "Empty");
    } else if (entryCount == 1) {
        text.SetN(3, "There are no more selections", "No more selections", "No more items");
    } else {
        text.SetN(2, "All other items are currently grayed", "All other items are grayed");
    }
}

}  // namespace

CDropList::~CDropList() {
    CDropList::Destroy();
}

void CDropList::Create(const CDropListParams& params) {
    if (IsCreated()) return;
    params_ = params;
    if (!params.notifyTarget) params_.notifyTarget = params.altTarget;
    CUiControlBase::Create({params_, ControlKind::DropList});
    Refresh(params.drawOnCreate);
}

void CDropList::Destroy() {
    menu_.Close();
    CUiControlBase::Destroy();
}

// --- Selection -------------------------------------------------------------------------------------------------------

void CDropList::SetEntries(CDropListItemList* entries) {
    CDropListItemList* const next = entries ? entries : &ownEntries_;
    if (std::exchange(entries_, next) != next) menu_.Close();
}

void CDropList::UpdateSelection(bool present) {
    Refresh(present);
    menu_.Redraw();
}

void CDropList::SelectIndex(int index) {
    const int previous = GetCurrentIndex();
    entries_->SelectIndex(index);
    if (GetCurrentIndex() == previous) return;
    Refresh(false);
    ReportSelection();
}

void CDropList::Step(bool wrap, int step) {
    SelectIndex(entries_->StepFrom(GetCurrentIndex(), step, wrap));
}

void CDropList::ReportSelection() {
    CDropListItem* const entry = GetCurrentItem();
    if (entry) Notify({.kind = CN_SELECTED, .value = entry->index, .secondValue = params_.userData, .data = entry});
}

// --- Face ------------------------------------------------------------------------------------------------------------

bool CDropList::Redraw() {
    if (!IsVisible()) return false;
    CreateFace();
    return CUiControlBase::Redraw();
}

void CDropList::Refresh(bool present) {
    if (Redraw() && present) Present();
}

void CDropList::SetFlag(uint32_t flag, bool on) {
    if (look_.SetFlag(flag, on)) Refresh(true);
}

void CDropList::CreateFace() {
    look_.labelMode = params_.noArrowArea ? FrameLayout::NineSlice : FrameLayout::HorizontalThreePart;
    look_.labelThreshold = params_.noArrowArea ? 0 : DividerOf(params_, GetSize());
    CButtonFaceParams face{.skin = &GetSkin(),
                           .elementId = look_.elementId,
                           .size = GetSize(),
                           .hasImage = !params_.noArrowArea,
                           .bitmapId = params_.stepMode ? SkinPicture::Turn : SkinPicture::TriangleDown,
                           .imageAspect = params_.aspect,
                           .typeFace = params_.typeFace,
                           .textHeight = params_.textSize,
                           .greyed = IsDimmed(),
                           .faceLayout = look_.labelMode,
                           .indicatorWidth = look_.labelThreshold};
    ChooseText(face);
    if (!params_.text.Variants.empty()) face.text = params_.text;
    face_.Build(face);

    look_.caption = &face_.GetTextParams();
    look_.caption->lines = params_.textLines;
    look_.caption->fit = TextFit::ShortenThenShrink;
    SetIcon(face.hasImage ? &face_.GetBitmap(look_.Has(DrawFlag::kPressed)) : nullptr);
}

int CDropList::NextSelectableIndex() const {
    return entries_->StepFrom(GetCurrentIndex(), 1, true);
}

bool CDropList::IsStepArmed() const {
    return params_.stepMode && !IsGrayed() && look_.Has(DrawFlag::kPressed);
}

// While a step is armed, the face shows what the release would choose.
void CDropList::ChooseText(CButtonFaceParams& face) const {
    const int index = IsStepArmed() ? NextSelectableIndex() : GetCurrentIndex();
    if (IsStepArmed() && index == GetCurrentIndex()) {
        TellWhyNoStep(face.text, entries_->GetCount());
        face.highlighted = true;
    } else if (const CDropListItem* const entry = entries_->GetItem(index)) {
        face.text = entry->closedText.Variants.empty() ? entry->text : entry->closedText;
        face.flagged = params_.highlightDifferent && entry->value != params_.reference;
        face.highlighted = entry->grayed;
    } else {
        face.text = params_.placeholder;
        face.highlighted = params_.grayPlaceholder;
    }
}

// --- Menu ------------------------------------------------------------------------------------------------------------

void CDropList::Open(uint32_t autoCloseMs) {
    if (!IsCreated() || entries_->GetCount() == 0) return;
    CDropListMenuParams menu = MakeMenuParams(autoCloseMs);
    PlaceMenu(menu);
    menu_.Open(menu);
}

void CDropList::ScrollAutoOpen(int lines, uint32_t autoCloseMs) {
    if (!IsVisible() || lines == 0) return;
    DebugPrintf("ScrollAutoOpen %i\n", lines);
    const CServing serving(*this);
    if (menu_.IsOpen()) {
        menu_.GetPhysicalWindow().SetAutoClose(autoCloseMs);
    } else {
        Open(autoCloseMs);
    }
    Step(false, -lines);
    if (!IsCreated()) return;
    menu_.SetCurrent(GetCurrentIndex(), true);
    menu_.EnsureVisible(GetCurrentIndex());
    Present();
}

Element CDropList::GetMenuFrameElement() const {
    if (params_.menuFrameElement != Element::Default) return params_.menuFrameElement;
    switch (look_.elementId) {
        case Element::LargeButton:
            return Element::LargePopup;
        case Element::MediumButton:
            return Element::MediumPopup;
        case Element::SmallButton:
            return Element::SmallPopup;
        default:
            return Element::Popup;
    }
}

CDropListMenuParams CDropList::MakeMenuParams(uint32_t autoCloseMs) {
    const int innerHeight = GetSize().height - GetSkin().GetFrame(look_.elementId, GetSize()).contentMargins.Vertical();
    return {.manager = GetManager(),
            .owner = this,
            .entries = entries_,
            .reportValue = params_.userData,
            .ownerRect = GetScreenRect(),
            .placementFlags = kPlaceKeepHorizontal,
            .frame = &GetSkin().GetFrame(GetMenuFrameElement(), GetSize()),
            .rows = params_.menuRows,
            .rowHeight = std::min(std::max(innerHeight, params_.minRowHeight), params_.maxRowHeight),
            .textSize = params_.textSize != 0 ? params_.textSize : innerHeight,
            .scrollBarWidth =
                params_.menuScrollBarWidth != 0 ? params_.menuScrollBarWidth : CDropListMenuParams::kAutomaticWidth,
            .highlightDifferent = params_.highlightDifferent,
            .reference = params_.reference,
            .cursor = params_.popupCursor,
            .eatClosingClick = true,
            .autoCloseMs = autoCloseMs,
            .wheelScrolls = params_.wheelEnabled,
            .hoverFollowsPointer = autoCloseMs == 0};
}

// The menu's face is as wide as the control's and touches it; the outlines of the two overlap.
void CDropList::PlaceMenu(CDropListMenuParams& menu) const {
    const Rect face = menu.ownerRect.Shrunk(GetSkin().GetFrame(look_.elementId, GetSize()).secondInsets);
    menu.rect = Rect{face.x, face.Bottom(), face.width, 0}.Grown(menu.frame->secondInsets);

    int width = std::max(menu.rect.width, params_.minMenuWidth);
    if (params_.maxMenuWidth > 0) width = std::min(width, params_.maxMenuWidth);
    menu.rect.x += (menu.rect.width - width) / 2;
    menu.rect.width = width;

    if (!CDropListMenu::Place(menu).bottom && !params_.openUpward) return;
    menu.rect.y -= GetSize().height + menu.rect.height;
    if (const auto monitor = GetMonitorRects(menu.ownerRect)) menu.rect.y = std::max(menu.rect.y, monitor->area.y);
}

bool CDropList::OnControlNotify(CControlNotify& notify) {
    if (notify.kindCode != ControlKind::DropListMenu) return false;
    if (notify.kind == CN_PRESSCANCEL) look_.SetFlag(DrawFlag::kPressed, false);
    Refresh(true);
    if (notify.kind == CN_SELECTED) ReportSelection();
    return true;
}

// --- Input -----------------------------------------------------------------------------------------------------------

bool CDropList::OnMessage(const WindowMessage& message) {
    switch (message.code) {
        case GM_LBUTTONDOWN:
        case GM_LBUTTONDBLCLK:
            OnPress(message);
            break;
        case GM_MOUSEMOVE:
            OnMove(message.GetPosition());
            break;
        case GM_LBUTTONUP:
        case GM_RBUTTONUP:
            OnRelease(message.GetPosition(), message.code == GM_LBUTTONUP);
            break;
        case GM_RBUTTONDOWN:
        case GM_RBUTTONDBLCLK:
            isRightPressed_ = true;
            break;
        case GM_CAPTURELOST:
            SetFlag(DrawFlag::kPressed, false);
            break;
        case GM_MOUSEENTER:
        case GM_MOUSELEAVE:
            SetFlag(DrawFlag::kHovered, message.code == GM_MOUSEENTER && !menu_.IsOpen());
            break;
        case GM_FOCUS:
            if (params_.focusRing) SetFlag(DrawFlag::kFocusRing, message.value == 1);
            break;
        case GM_KEYDOWN:
            return OnKeyDown(static_cast<int>(message.value));
        case GM_MOUSEWHEEL:
            if (!params_.wheelEnabled || !OnWheel(message)) break;
            message.SetResult(1);
            return true;
        default:
            OnSetting(message);
    }
    return false;
}

// True for a key that works the control, which is then no shortcut of its owner.
bool CDropList::OnKeyDown(int key) {
    const bool isStep = key == kKeyUp || key == kKeyDown, isClick = key == kKeyReturn || key == kKeySpace;
    if (!params_.focusRing || !(isStep || isClick) || IsDisabled()) return false;
    if (isClick && !params_.stepMode) {
        Open();
    } else {
        Step(isClick, key == kKeyUp ? -1 : 1);
        Present();
    }
    return true;
}

void CDropList::OnSetting(const WindowMessage& message) {
    switch (message.code) {
        case GM_SETTEXTSIZE:
            params_.textSize = static_cast<int>(message.value);
            break;
        case GM_SETTYPEFACE:
            params_.typeFace = message.data.As<const CTypeFace>();
            break;
        case GM_SHOW:
        case GM_DISABLE:
            if (!IsVisible() || IsDisabled()) menu_.Close();
            [[fallthrough]];
        case GM_SETGRAYED:
            return Refresh(false);
        case GM_REDRAW:
            return Refresh(message.value != 0);
        default:
            break;
    }
}

void CDropList::OnPress(const WindowMessage& message) {
    pressPoint_ = message.GetPosition();
    pressDevice_ = message.GetDevice();
    SetCapture(true);
    SetFocus();
    SetFlag(DrawFlag::kPressed, true);
    if (!params_.stepMode && !params_.noOpenOnPress) Open();
}

void CDropList::OnMove(Point point) {
    if (!HasCapture()) return;
    SetFlag(DrawFlag::kPressed, HitTest(point));
    if (params_.stepMode || !menu_.IsOpen()) return;
    if (menu_.RowAt(menu_.GetPhysicalWindow().ScreenToWindow(GetScreenRect().Origin() + point)) < 0) return;

    const Point way = point - pressPoint_;
    const bool isStill = std::abs(way.x) < params_.handoff.width / 2 && std::abs(way.y) < params_.handoff.height / 2;
    DebugPrintf(isStill ? "SUPPRESS\n" : "HANDOFF OK\n");
    if (!isStill) menu_.CaptureHandoff(this, pressDevice_);
}

void CDropList::OnRelease(Point point, bool isLeft) {
    const bool isRightClick = !isLeft && std::exchange(isRightPressed_, false);
    const bool isClick = HitTest(point) && (isLeft ? HasCapture() : isRightClick);
    const bool steps = isClick && isLeft && IsStepArmed();
    menu_.KeepOnForeignPress();
    SetCapture(false);
    look_.SetFlag(DrawFlag::kPressed, false);
    if (steps) SelectIndex(NextSelectableIndex());
    Refresh(true);
    if (isClick) Notify({CN_CLICKED});
    if (isRightClick) Notify({CN_RCLICK});
}

bool CDropList::OnWheel(const WindowMessage& message) {
    if (menu_.IsOpen()) {
        DebugPrintf("DropList Mouse Wheel (isopen)\n");
        if (!menu_.HasAutoClose()) return menu_.Send(message.From(this, kFromPhysicalWindow));
        DebugPrintf("NOT OURS\n");  // the owner goes on with ScrollAutoOpen
        return false;
    }
    if (params_.wheelSteps && !Notify({.kind = CN_WHEEL, .value = message.value, .data = message.data})) {
        if (IsCreated() && message.value != 0) Step(false, -static_cast<int>(message.value));
        Present();
        return true;
    }
    return params_.stepMode && look_.Has(DrawFlag::kPressed);
}

}  // namespace nfgui
