#include "nfguivis/meters/FlexMeters.h"

namespace nfgui {
namespace {

constexpr Pixel kBlack = 0xFF000000;
constexpr Pixel kEdgeInShade = 0xFF202020;
constexpr Pixel kEdgeInLight = 0xFF606060;
constexpr Pixel kDebugOutline = 0xFFFFFF00;
constexpr size_t kDebugLevel = 3;

}  // namespace

CFlexMetersSettings CFlexMeters::Reset() {
    Clear();
    return {};
}

void CFlexMeters::Clear() {
    objects_.clear();
    layout_ = {};
    isLaidOut_ = false;
}

CFlexMeters_Object* CFlexMeters::GetObject(int index) const {
    return index >= 0 && index < GetObjectCount() ? objects_[static_cast<size_t>(index)].get() : nullptr;
}

CFlexMeters_GradationObject* CFlexMeters::GetScale(int index) const {
    return dynamic_cast<CFlexMeters_GradationObject*>(GetObject(index));
}

CFlexMeters_Object* CFlexMeters::HitTest(Point inMeter) const {
    for (const auto& object : objects_) {
        if (object->visible && object->GetRect().Contains(inMeter)) return object.get();
    }
    return nullptr;
}

void CFlexMeters::Layout() {
    backBuffer_.Create(settings_.externalBitmap ? Size{} : settings_.rect.GetSize());
    backBuffer_.Clear(kBlack);
    background_.Release();
    layout_ = LayOutFlexObjects(objects_, settings_);
    for (int i = 0; i < GetObjectCount(); ++i) {
        if (CFlexMeters_BarObject* bar = GetBar(i)) bar->flat = settings_.flat || bar->thickness < 2;
    }
    PrepareObjects();
    isLaidOut_ = true;
}

void CFlexMeters::PrepareObjects() {
    const CFlexMeters_Object* previous = nullptr;
    for (const auto& object : objects_) {
        if (!object->visible) continue;
        object->Prepare(previous);
        previous = object.get();
    }
}

void CFlexMeters::DrawGroupFrames(CFlexMeters_Draw3dFrameCallback& painter) const {
    for (const Rect& frame : layout_.groupFrames) painter.Draw3dFrame(frame);
}

void CFlexMeters::Draw3dFrame(const Rect& inMeter) {
    const Rect frame = inMeter.Moved(GetOrigin());
    GetBitmap().FillRect(frame, kEdgeInLight);
    GetBitmap().FillRect(frame.Shrunk({0, 0, 1, 1}), kEdgeInShade);
    GetBitmap().FillRect(frame.Shrunk(Insets::All(1)), kBlack);
}

Rect CFlexMeters::GetGroupRect(int first, int last) const {
    if (!GetObject(first) || !GetObject(last)) return {};
    const Rect objects = GetObject(first)->GetRect().Union(GetObject(last)->GetRect());
    const Rect& band = layout_.labelBand;
    const Rect label = settings_.horizontal ? Rect{band.x, objects.y, band.width, objects.height}
                                            : Rect{objects.x, band.y, objects.width, band.height};
    return label.Moved(GetOrigin());
}

void CFlexMeters::DrawGroupLabel(int first, int last, std::string_view text) {
    if (!GetObject(first) || !GetObject(last)) return;
    const Rect place = GetGroupRect(first, last);
    const int ascent = GetAscent(settings_.label.font);
    const Point anchor = settings_.horizontal
                             ? Point{place.Right() - settings_.labelIndent, place.Centre().y + ascent / 2}
                             : Point{place.Centre().x, place.y + settings_.labelOffset + ascent};
    DrawBaselineText(GetBitmap(), anchor, settings_.horizontal ? HorizontalAlign::Right : HorizontalAlign::Centre, text,
                     settings_.label, Rect::At(GetOrigin(), settings_.rect.GetSize()));
}

void CFlexMeters::SaveBackground() {
    background_ = GetBitmap().Cropped(Rect::At(GetOrigin(), settings_.rect.GetSize()));
    Invalidate();
}

void CFlexMeters::Invalidate() {
    for (const auto& object : objects_) object->Invalidate();
}

void CFlexMeters::Draw(CBitmapDC& target) {
    const Rect inOwnBitmap = Rect::At(GetOrigin(), settings_.rect.GetSize());
    if (!isLaidOut_ || inOwnBitmap.IsEmpty()) return;
    if (settings_.debugOutline) {
        GetBitmap().DrawPatternFrame(inOwnBitmap, kDebugOutline, 3, 2);
        for (int i = 0; i < GetObjectCount(); ++i) {
            if (CFlexMeters_BarObject* bar = GetBar(i)) bar->levels[kDebugLevel].value = bar->kFullScale;
        }
    }
    DrawObjects(GetBitmap(), GetOrigin());
    if (&target != &GetBitmap()) target.CopyRect(GetBitmap(), inOwnBitmap, settings_.rect.Origin());
}

Rect CFlexMeters::DrawObjectsInto(CBitmapDC& target) {
    return isLaidOut_ ? DrawObjects(target, settings_.rect.Origin()) : Rect{};
}

Rect CFlexMeters::DrawObjects(CBitmapDC& target, Point origin) {
    const FlexCanvas canvas{target, origin, background_.IsEmpty() ? nullptr : &background_};
    const Rect meter = Rect::Of(settings_.rect.GetSize());
    Rect changed;
    for (const auto& object : objects_) {
        // In a meter that is much too small, the last objects lie beyond its edge.
        if (object->visible && meter.Contains(object->GetRect())) changed = changed.Union(object->Draw(canvas));
    }
    return changed.Moved(origin);
}

}  // namespace nfgui
