#include "nfguivis/controls/DisplayControl.h"

#include "nfguilib/skins/SkinBase.h"

namespace nfgui {
namespace {

// The pictures of the frame.
constexpr int kOpening = 0, kRelief = 8, kRing = 2;

constexpr std::pair<WindowCode, NotifyKind> kClicks[] = {{GM_LBUTTONDOWN, CN_PRESSED},
                                                         {GM_LBUTTONUP, CN_RELEASED},
                                                         {GM_LBUTTONDBLCLK, CN_DBLCLICK},
                                                         {GM_RBUTTONUP, CN_RCLICK}};

}  // namespace

void CDisplayControl::Create(const CDisplayControlParams& params) {
    params_ = params;
    CUiControlBase::Create({params, kDisplayControlKind});
    Layout();
    if (params.drawOnCreate) Redraw(params.presentAfterCreate);
}

void CDisplayControl::Layout() {
    if (!IsCreated()) return;
    const Size size = GetSize();
    const CControlBitmapLib& frame = GetSkin().GetFrame(look_.elementId, size);
    isReady_ =
        !size.IsEmpty() && size.width >= frame.nineSlice.Horizontal() && size.height >= frame.nineSlice.Vertical();
    if (!isReady_) return;
    frame_.Prepare({.source = GetDrawBitmap(),
                    .frameA = frame.GetState(kOpening),
                    .frameB = frame.GetState(kRelief),
                    .frameC = frame.GetState(kRing),
                    .insets = frame.nineSlice,
                    .sourceRect = Rect::At(GetDrawOffset(), size),
                    .drawAt = GetOffset()});
    Notify({CN_IMAGERECT});
}

bool CDisplayControl::Redraw() {
    if (!isReady_ || !IsVisible() || !GetPhysicalBitmap()) return false;
    Notify({CN_PAINTIMAGE});
    if (CBitmapDC* target = GetPhysicalBitmap(); target && params_.framed) frame_.Draw(*target, params_.highlighted);
    return true;
}

void CDisplayControl::Redraw(bool present) {
    if (Redraw() && present) Present();
}

bool CDisplayControl::OnMessage(const WindowMessage& message) {
    for (const auto& [code, kind] : kClicks) {
        if (message.code != code || !HitTest(message.GetPosition())) continue;
        Notify({kind, message.value});
        return true;
    }
    if (message.code == GM_SETRECT) isReady_ = false;
    if (message.code == GM_REDRAW) {
        Layout();
        Redraw(message.value != 0);
    }
    if (auto* source = message.data.As<PaintSource>(); source && message.code == GM_PAINTSOURCE) {
        source->bitmap = GetPhysicalBitmap();
    }
    return false;
}

}  // namespace nfgui
