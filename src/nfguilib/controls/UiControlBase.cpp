#include "nfguilib/controls/UiControlBase.h"

#include <algorithm>

#include "nfcommonlib/threads/NeverDestroyed.h"
#include "nfguilib/skins/SkinBase.h"
#include "nfguilib/windows/VirtualWindowManager.h"

namespace nfgui {
namespace {

// The indicator's share of the room, which grows where that is small so that it can still be seen.
constexpr double kIndicatorShare = 0.8;
constexpr double kIndicatorShareBesideLabel = 0.7;
constexpr int kSmallRoomPixels = 19;
constexpr double kSharePerMissingPixel = 0.04;
constexpr int kLeastIndicatorPixels = 10;

const CSkinBase* BlankSkin() {
    static CNeverDestroyed<CSkinBase> skin;
    return &skin.Get();
}

}  // namespace

CUiControlBaseParams::CUiControlBaseParams(const CUiControlParams& params, ControlKind kind, Element defaultElement)
    : window{.rect = params.rect,
             .parent = params.parent,
             .manager = params.manager,
             .visible = params.visible,
             .disabled = params.locked,
             .dragMovesWindow = params.dragMovesWindow,
             .tooltipsEnabled = params.tooltipsEnabled,
             .debugPrint = params.debugPrint,
             .caption = params.text,
             .toolTipText = params.toolTipText},
      look{.elementId = params.elementId == Element::Default ? defaultElement : params.elementId,
           .drawLevel = params.drawLevel,
           .alphaTarget = params.alphaTarget,
           .labelMode = params.labelMode,
           .labelThreshold = params.labelThreshold,
           .indicatorScale = params.indicatorScale,
           .indicatorAspect = params.aspect},
      defaultElement(defaultElement),
      grayed(params.grayed),
      kindCode(kind),
      userData(params.userData),
      notifyTarget(params.notifyTarget) {}

void CUiControlBase::Create(const CUiControlBaseParams& params) {
    if (IsCreated()) return;
    look_ = params.look;
    defaultElement_ = params.defaultElement;
    isGrayed_ = params.grayed;
    kindCode_ = params.kindCode;
    userData_ = params.userData;
    helpEnabled_ = params.helpEnabled;
    SetNotifyTarget(params.notifyTarget);
    const CVirtualWindow* const parent = params.window.parent;
    const CVirtualWindowManager* const manager = parent ? parent->GetManager() : params.window.manager;
    skin_ = params.skin ? params.skin : manager && manager->GetSkin() ? manager->GetSkin() : BlankSkin();
    CVirtualWindow::Create(params.window);
}

bool CUiControlBase::Redraw() {
    if (!IsVisible()) return false;
    Compose();
    CopyToPhysical(bitmap_);
    return true;
}

void CUiControlBase::Compose() {
    bitmap_.Create(GetSize());
    if (!IsCreated() || bitmap_.IsEmpty()) return;
    const bool hasCaption = look_.caption && !look_.caption->box.IsEmpty();
    const bool isDividerOutside =
        look_.labelMode == FrameLayout::HorizontalThreePart && look_.labelThreshold > bitmap_.GetWidth();
    if (isDividerOutside) {
        bitmap_ = GetDrawBitmap()->Cropped(Rect::At(GetDrawOffset(), GetSize()));
    } else {
        skin_->DrawElement({.target = &bitmap_,
                            .rect = bitmap_.GetRect(),
                            .alphaTarget = look_.alphaTarget,
                            .elementId = look_.elementId,
                            .drawFlags = look_.stateFlags,
                            .drawLevel = look_.drawLevel,
                            .dimmed = IsDimmed(),
                            .background = GetDrawBitmap(),
                            .backgroundOrigin = GetDrawOffset(),
                            .overlay = look_.icon,
                            .caption = hasCaption ? look_.caption : nullptr,
                            .layoutMode = look_.labelMode,
                            .layoutExtent = look_.labelThreshold});
    }
    if (!look_.hasIndicator) return;
    skin_->DrawElement({.target = &bitmap_,
                        .rect = PlaceIndicator(),
                        .alphaTarget = look_.alphaTarget,
                        .elementId = Element::Lamp,
                        .drawFlags = look_.indicatorFlags,
                        .dimmed = IsDimmed()});
}

Rect CUiControlBase::PlaceIndicator() const {
    const Size size = GetSize();
    const CControlBitmapLib& frame = skin_->GetFrame(look_.elementId, size);
    Insets margins = frame.contentMargins;
    const int sidePartWidth = size.width - frame.captionOffsets[0] - look_.labelThreshold - margins.right;
    if (look_.labelMode == FrameLayout::HorizontalThreePart && look_.labelThreshold >= sidePartWidth) {
        margins.left = look_.labelThreshold + frame.captionOffsets[2];
    }
    const Rect room = Rect::Of(size).Shrunk(margins);
    const int side = std::min(room.width, room.height);
    const double share = (look_.labelMode == FrameLayout::NineSlice ? kIndicatorShare : kIndicatorShareBesideLabel) +
                         std::max(kSmallRoomPixels - side, 0) * kSharePerMissingPixel;
    const int width = std::max(static_cast<int>(side * share * look_.indicatorScale), kLeastIndicatorPixels);
    const bool isUpright = look_.indicatorAspect > 0 && look_.indicatorAspect < 1;
    const int height = isUpright ? static_cast<int>(static_cast<float>(width) / look_.indicatorAspect) : width;

    const int across = (room.width - width) / 2;
    const int down = (room.height - height) / 2;
    const int push = look_.stateFlags & DrawFlag::kPressed ? 1 : 0;
    return room.Shrunk({across, down, across, down}).Moved({push, push});
}

bool CUiControlBase::Notify(CControlNotify& notify) {
    notify.sender = this;
    notify.kindCode = kindCode_;
    notify.userData = userData_;
    if (notify.handled || !IsCreated()) return false;
    const CServing serving(*this);
    if (!hasNotifyTarget_) return ForwardNotify(notify);
    return notifyTarget_ && notifyTarget_->SendNotify(notify);
}

void CUiControlBase::SetNotifyTarget(CWindowMessageCallback* target) {
    notifyTarget_ = target;
    hasNotifyTarget_ = target != nullptr;
}

bool CUiControlBase::OnWindowMessage(const WindowMessage& message) {
    if (message.code == GM_SETGRAYED) isGrayed_ = message.value != 0;
    if (message.code == GM_SETELEMENT) {
        look_.elementId = message.value ? static_cast<Element>(message.value) : defaultElement_;
    }
    return CVirtualWindow::OnWindowMessage(message);
}

bool CUiControlBase::PreFilterMessage(const WindowMessage& message) {
    COnlineHelpContent* const help = message.code == GM_HELPQUERY ? message.data.As<COnlineHelpContent>() : nullptr;
    if (!help || help->answered || !helpEnabled_ || !IsVisible()) return false;
    const Point inControl = message.GetPosition() - GetRect().Origin();
    if (!HitTest(inControl)) return false;
    if (!HelpHitTest(inControl, *help)) Notify({.kind = CN_HELP, .value = message.value, .data = help});
    if (help->answered) message.SetResult(1);
    return help->answered;
}

}  // namespace nfgui
