#include "nfguipages/displays/views/analysers/VoDivAnalyser.h"

#include "newframeworklib/audio/NfAudioChannel.h"
#include "newframeworklib/params/NfParameter.h"
#include "nfguilib/skins/SkinBase.h"
#include "nfguipages/displays/memories/VoDivDisplaySettings.h"

namespace nfgui {

void CVoDivAnalyser::OnAttach() {
    Reconfigure();
    CreateControl();
}

void CVoDivAnalyser::OnParameter(CNfParameterCallback*, CNfParameter&, int kind) {
    if (kind == NfKind::ClientChanged) Reconfigure();
}

void CVoDivAnalyser::Reconfigure() {
    constexpr int kLeastSize = 10;
    const bool canShow =
        placement_.rect.width >= kLeastSize && placement_.rect.height >= kLeastSize && GetSourceRate() > 0;
    const CNfAudioChannel* const channel = canShow ? GetChannel() : nullptr;
    const bool isOtherSignal = channel != channel_ || GetSourceRate() != sampleRate_;
    channel_ = channel;
    sampleRate_ = GetSourceRate();
    title_ = IsLarge() ? SourceCaption() : "";
    isStale_ = true;
    if (isOtherSignal) ForgetSignal();
    if (channel) Configure(*channel);
}

void CVoDivAnalyser::Redraw(bool present) {
    if (present || isStale_ || (channel_ && HasNews())) Present();
}

void CVoDivAnalyser::Paint(CBitmapDC& bitmap, const Rect& area) {
    isStale_ = false;
    if (channel_) return PaintSignal(bitmap);
    bitmap.FillRect(area, nfdraw::kAlphaMask);
    if (!IsLarge() || placement_.settings->GetSelectedSet()) return;
    // The client has taken all sources away.
    constexpr std::string_view kReason = "No audio: streaming is off, or this link is too slow";
    constexpr Pixel kColour = 0x808080;
    const CTypeFace& face = GetTitleFace();
    const Point half = {face.GetTextWidth(kReason) / 2, face.GetLineHeight() / 2};
    face.DrawLine(bitmap, area.Centre() - half, kReason, kColour, area);
}

double CVoDivAnalyser::GetSetting(const char* key) const {
    const CNfParameter* const setting = FindSetting(key);
    return setting ? setting->GetFloatValue() : 0;
}

const CTypeFace& CVoDivAnalyser::GetTitleFace() const {
    return TypeFaceOrDefault(GetSkin().GetTypeFace(PickFontId()));
}

// With a dark outline, since it may stand on the brightest part of the picture. Between the thin letters of the
// monochrome skin that would run together.
void CVoDivAnalyser::DrawTitle(CBitmapDC& bitmap, Point at, Pixel colour) const {
    if (placement_.mono && !title_.empty()) {
        const Size size = {GetTitleFace().GetTextWidth(title_), GetTitleFace().GetLineHeight()};
        bitmap.FillRect(Rect::At(at, size).Grown({3, 1, 3, 1}).Intersection(placement_.rect), nfdraw::kAlphaMask);
        return GetTitleFace().DrawLine(bitmap, at, title_, nfdraw::kColourMask, placement_.rect);
    }
    for (const Point side : {Point{-1, 0}, {1, 0}, {0, -1}, {0, 1}, {1, 1}}) {
        GetTitleFace().DrawLine(bitmap, at + side, title_, 0, placement_.rect);
    }
    GetTitleFace().DrawLine(bitmap, at, title_, colour, placement_.rect);
}

}  // namespace nfgui
