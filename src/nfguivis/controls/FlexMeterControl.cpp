#include "nfguivis/controls/FlexMeterControl.h"

#include <utility>

#include "nfguilib/skins/SkinBase.h"
#include "nfguilib/windows/VirtualWindowManager.h"

namespace nfgui {
namespace {

constexpr int kTintLevel = 210;
constexpr int kInset = 10;
constexpr double kMarginShare = 0.02;  // of the shorter side

}  // namespace

void CFlexMeterControl::Create(const CFlexMeterControlParams& params) {
    params_ = params;
    CUiControlBase::Create({params, kFlexMeterControlKind});
    Redraw();
}

void CFlexMeterControl::Destroy() {
    isReady_ = false;
    hovered_ = nullptr;
    meters_.Clear();
    ground_.Release();
    CUiControlBase::Destroy();
}

void CFlexMeterControl::MoveTo(const Rect& rect) {
    Send({GM_SETRECT, 0, &rect});
    Redraw();
}

bool CFlexMeterControl::Redraw() {
    Resize();
    UpdateValues();
    return isReady_;
}

void CFlexMeterControl::Resize() {
    isReady_ = false;
    hovered_ = nullptr;
    CBitmapDC* const target = GetPhysicalBitmap();
    const Size size = GetSize();
    if (!target || !IsVisible() || size.IsEmpty()) return;
    ground_ = params_.background ? params_.background->Cropped(Rect::At(params_.backgroundOrigin, size))
                                 : GetDrawBitmap()->Cropped(Rect::At(GetDrawOffset(), size));
    changed_ = Rect::At(GetOffset(), size);
    const Insets& frame = GetSkin().GetFrame(params_.groupFrameStyle, size).contentMargins;
    if (size.width < frame.Horizontal() || size.height < frame.Vertical()) return CopyToPhysical(ground_);
    if (params_.tinted) ground_.ScaleColour(kTintLevel, kTintLevel, kTintLevel);
    Rebuild(*target);
    isReady_ = IsCreated();
}

CFlexMetersSettings CFlexMeterControl::MakeSettings(CBitmapDC& target) const {
    const Size size = GetSize();
    CFlexMetersSettings settings{.rect = Rect::At(GetOffset(), size), .externalBitmap = &target, .skin = &GetSkin()};
    settings.groupFrameMargins = GetSkin().GetFrame(params_.groupFrameStyle, size).contentMargins;
    settings.inset = kInset;
    settings.margins = {};
    if (look_.elementId != Element::Plain) {
        const Insets& well = GetSkin().GetFrame(look_.elementId, size).contentMargins;
        const int more = static_cast<int>(std::min(size.width, size.height) * kMarginShare + 1);
        settings.margins = {well.left + more, well.top + more, well.right + more, well.bottom + more};
    }
    return settings;
}

void CFlexMeterControl::Rebuild(CBitmapDC& target) {
    meters_.Clear();
    CFlexMetersSettings settings = MakeSettings(target);
    Tell(FlexMeterEvent::FillSettings, &settings);
    meters_.SetSettings(settings);
    Tell(FlexMeterEvent::BuildObjects);
    meters_.Layout();
    if (look_.elementId != Element::Plain) GetSkin().DrawElement({.target = &ground_, .elementId = look_.elementId});
    meters_.DrawGroupFrames(*this);
    CopyToPhysical(ground_);
    Tell(FlexMeterEvent::DrawLabels);
    meters_.SaveBackground();
}

void CFlexMeterControl::Draw3dFrame(const Rect& inMeter) {
    GetSkin().DrawElement({.target = &ground_, .rect = inMeter, .elementId = params_.groupFrameStyle});
}

void CFlexMeterControl::UpdateValues() {
    if (!isReady_) return;
    if (Tell(FlexMeterEvent::UpdateValues)) changed_ = Rect::At(GetOffset(), GetSize());
    if (CBitmapDC* target = GetPhysicalBitmap()) changed_ = changed_.Union(meters_.DrawObjectsInto(*target));
}

void CFlexMeterControl::PresentChanges() {
    if (IsVisible() && !changed_.IsEmpty()) GetManager()->PresentRect(std::exchange(changed_, {}));
}

void CFlexMeterControl::RestoreBackground(const Rect& place) {
    const Rect inside = place.Intersection(Rect::At(GetOffset(), GetSize()));
    CBitmapDC* const target = GetPhysicalBitmap();
    if (target && !inside.IsEmpty()) target->CopyRect(ground_, inside.Moved(Point{} - GetOffset()), inside.Origin());
}

bool CFlexMeterControl::Tell(FlexMeterEvent event, MessageData data) {
    return Notify({.kind = CN_FLEXMETER, .value = static_cast<intptr_t>(event), .data = data});
}

bool CFlexMeterControl::OnMessage(const WindowMessage& message) {
    switch (message.code) {
        case GM_LBUTTONDOWN:
            return OnButton(message, FlexMeterEvent::Pressed);
        case GM_LBUTTONUP:
            return OnButton(message, FlexMeterEvent::Released);
        case GM_LBUTTONDBLCLK:
            return OnButton(message, FlexMeterEvent::DoubleClicked);
        case GM_RBUTTONUP:
            return HitTest(message.GetPosition()) && Notify({CN_RCLICK, message.value});
        case GM_MOUSEMOVE:
            SetHovered(meters_.HitTest(message.GetPosition()));
            break;
        case GM_MOUSELEAVE:
            SetHovered(nullptr);
            break;
        case GM_REDRAW:
            if (params_.rebuildsOnRedraw && Redraw() && message.value) PresentChanges();
            break;
        default:
            break;
    }
    return false;
}

bool CFlexMeterControl::OnButton(const WindowMessage& message, FlexMeterEvent event) {
    SetCapture(event != FlexMeterEvent::Released);
    Tell(event, meters_.HitTest(message.GetPosition()));
    return true;
}

void CFlexMeterControl::SetHovered(CFlexMeters_Object* object) {
    if (object == hovered_) return;
    for (CFlexMeters_Object* const each : {std::exchange(hovered_, object), object}) {
        auto* const bar = dynamic_cast<CFlexMeters_BarObject*>(each);
        if (bar && params_.highlightsHover) bar->isHighlighted = each == object;
    }
    GetManager()->HideToolTipFor(this);
    SetToolTipText(object ? object->name : "");
}

}  // namespace nfgui
