#include "nfguilib/skins/common/LitSkin.h"

#include <algorithm>
#include <utility>

namespace nfgui {
namespace {

constexpr Ramp kFrameLight{2700, 1900};
constexpr Ramp kMenuItemLight{2000, 2300};
constexpr int kMostKeyboardSignHeight = 18;
constexpr int kWarningKeyLevel = 224;

constexpr TypeFaceStep kCaptionSteps[] = {{61, 3}, {46, 4}, {38, 5}, {29, 6}, {25, 7}, {15, 1}, {13, 8}, {0, 9}};
constexpr TypeFaceStep kUnsmoothedSteps[] = {{61, 38}, {46, 37}, {38, 36}, {29, 35}, {25, 34}, {15, 29}, {0, 32}};

int KindForHeight(std::span<const TypeFaceStep> steps, int height) {
    const auto step = std::ranges::find_if(steps, [=](const TypeFaceStep& s) { return height >= s.leastHeight; });
    return step == steps.end() ? steps.back().kind : step->kind;
}

bool IsTitleKind(int kind) {
    return kind >= 39 && kind <= 41;
}

// The states of the frame "key": plain 0, on 2, latched 10, each with its pressed form next to it.
int KeyState(const CElementJob& job) {
    constexpr int kOn = 2, kPreview = 8, kLatched = 10;
    if (job.Has(DrawFlag::kPreviewKey)) return kPreview;
    const int resting = job.Has(DrawFlag::kLatched) ? kLatched : job.Has(DrawFlag::kOn) ? kOn : 0;
    return resting + (job.Has(DrawFlag::kPressed) ? 1 : 0);
}

}  // namespace

CLitSkin::CLitSkin(CFrameSet frames, const LitSkinStyle& style)
    : CPictureSkin(std::move(frames), "symbols", style.popupLight),
      elementCache_(style.cacheEntries),
      style_(style),
      frameCache_(style.cacheEntries),
      keyCache_(style.cacheEntries) {
    for (int kind = 0; CTypeFace & typeFace : typeFaces_) {
        typeFace.CreateKind(kind, IsTitleKind(kind) ? style.titleTypeFaceScale : 1);
        ++kind;
    }
}

const CTypeFace* CLitSkin::GetTypeFace(int kind, int height) const {
    const int designHeight = static_cast<int>(static_cast<float>(height) / CDPI::GetScale());
    if (kind < 0 || kind >= TypeFaceKind::kCount) {
        kind = TypeFaceKind::kBold;
    } else if (kind == TypeFaceKind::kLarge) {
        kind = KindForHeight(style_.largeSteps, designHeight);
    } else if (kind == TypeFaceKind::kCaption && designHeight != 0) {
        kind = KindForHeight(kCaptionSteps, designHeight);
    } else if (kind == TypeFaceKind::kUnsmoothed && designHeight != 0) {
        kind = KindForHeight(kUnsmoothedSteps, designHeight);
    }
    return &typeFaces_[static_cast<size_t>(kind)];
}

void CLitSkin::DrawElement(const CSkinDrawParams& request) const {
    if (!request.target) return;
    const CElementJob job(request);
    if (job.size.IsEmpty()) return;
    switch (request.elementId) {
        using enum Element;
        case Plain:
            job.CopyBackground();
            job.DrawOverlay();
            return job.DrawCaption();
        case ScrollTrack:
        case Well:
        case SmallWell:
        case Separator:
        case ThickSeparator:
        case ThinOutline:
        case Outline:
        case VerticalSeparator:
        case ThickVerticalSeparator:
            return DrawShadedFrame(job, GetFrame(request.elementId, job.size));
        case Panel:
            return request.panelStyle ? DrawPanel(job) : DrawShadedFrame(job, frames_["panel"]);
        case ScrollThumb:
            return DrawScrollButton(job);
        case MenuItem:
            return DrawMenuItem(job);
        case Lamp:
            return DrawLamp(job);
        case EditBox:
            return DrawEditBox(job);
        case Key:
            return DrawKey(job);
        default:
            return DrawGeneral(job);
    }
}

void CLitSkin::DrawShadedFrame(const CElementJob& job, const CControlBitmapLib& frame) const {
    const auto shaded = frameCache_.FindOrDraw(CBitmapCache::MakeKey(job.request, job.size), [&] {
        CBitmapDC picture = job.Stretch(frame, 0);
        ShadeWithRamp(picture, kFrameLight);
        picture.ScaleAlphaAll(job.request.drawLevel);
        return Premultiplied(std::move(picture));
    });
    job.CopyBackground();
    job.Blit(*shaded);
}

void CLitSkin::DrawPanel(const CElementJob& job) const {
    constexpr int kPlain = 1, kRinged = 3;
    job.CopyBackground();
    job.Blit(Premultiplied(job.Stretch(frames_["panel"], job.Has(DrawFlag::kOn) ? kRinged : kPlain)));
}

void CLitSkin::DrawScrollButton(const CElementJob& job) const {
    job.CopyBackground();
    job.Blit(Premultiplied(job.Stretch(GetFrame(Element::ScrollThumb, job.size), job.Has(DrawFlag::kPressed) ? 1 : 0)));
}

void CLitSkin::DrawMenuItem(const CElementJob& job) const {
    CBitmapDC highlight = job.Stretch(frames_["menu_item"], 0);
    ShadeWithRamp(highlight, kMenuItemLight);
    job.Blit(Premultiplied(std::move(highlight)));
}

void CLitSkin::DrawEditBox(const CElementJob& job) const {
    const CControlBitmapLib& frame = frames_["edit_box"];
    CBitmapDC well = job.Stretch(frame, 0);
    ShadeWithRamp(well, kFrameLight);
    job.CopyBackground();
    job.Blit(Premultiplied(std::move(well)));
    if (job.request.keyboardSign) DrawKeyboardSign(job, frame.contentMargins);
}

void CLitSkin::DrawKeyboardSign(const CElementJob& job, const Insets& margins) const {
    const CBitmapDC& sign = *GetBitmap(SkinPicture::Keyboard, {}).bitmap;
    const Rect inside = job.rect.Shrunk(margins);
    const int height = std::min(static_cast<int>(inside.height * style_.keyboardSignShare), kMostKeyboardSignHeight);
    const Size size{sign.GetWidth() * height / sign.GetHeight(), height};
    const Rect place = Rect::At({inside.Right() - 1 - size.width, inside.Bottom() - 2 - size.height}, size);
    if (job.rect.Contains(place))
        CGuiUtil::Blit(job.target, place.Origin(),
                       Resampled(Premultiplied(sign), sign.GetRect(), size, nfdraw::ResampleFilter::Average));
}

void CLitSkin::DrawLamp(const CElementJob& job) const {
    if (!job.request.alphaTarget) job.CopyBackground();
    if (job.request.drawFlags >= LampColour::kCount) return;
    CBitmapDC lamp = job.Stretch(frames_["lamps"], static_cast<int>(job.request.drawFlags));
    if (job.request.drawFlags != LampColour::kOff) {
        CGradient glow;
        glow.SetSine(1, 0.7f, -0.3f, 0);
        glow.Shade(lamp, lamp.GetRect(), 1.5f, 0.45f);
    }
    if (job.request.dimmed) lamp.ScaleAlphaAll(style_.dimmedLampLevel);
    job.Blit(Premultiplied(std::move(lamp)));
}

void CLitSkin::DrawKey(const CElementJob& job) const {
    job.CopyBackground();
    job.Blit(*keyCache_.FindOrDraw(CBitmapCache::MakeKey(job.request, job.size), [&] { return MakeKeyFace(job); }));
    job.DrawOverlay();
    job.DrawCaption();
}

CBitmapDC CLitSkin::MakeKeyFace(const CElementJob& job) const {
    CBitmapDC face = job.Stretch(frames_["key"], KeyState(job), job.PressShift().x * style_.keyDividerPressShift);
    if (job.Has(DrawFlag::kWarning)) {
        PaintAmber(face, face.GetRect(), {500, 800}, CGradient::kUsualSlant);
        face.ScaleAlphaAll(kWarningKeyLevel);
    } else {
        ShadeWithRamp(face, style_.keyLight);
    }
    return Premultiplied(std::move(face));
}

void CLitSkin::PaintAmber(CBitmapDC& face, const Rect& area, Ramp ramp, float across, ChannelValues colour) {
    if (area.IsEmpty()) return;
    CGradient(ramp, true)
        .Build(face.GetSize(), 1, across)
        .Render(face, area.Origin(), {.mode = MonoRenderMode::Tint, .factors = colour}, area);
}

void CLitSkin::DressWindow(CSkinWindow& window, const CSkinWindowParams& params, const WindowDress& dress) const {
    CBitmapDC& buffer = window.GetBackBuffer();
    const Rect title{0, 0, buffer.GetWidth(), dress.titleHeight};
    CBitmapDC inactiveTitle = buffer.Cropped(title);
    CGuiUtil::Blit(inactiveTitle, {}, (dress.inactiveFrame ? dress.inactiveFrame : dress.frame)(title));

    buffer.ScaleColour(title, brightness_, brightness_, brightness_);
    Insets bands = dress.bands;
    bands.top += title.height;
    for (const Rect& band : BorderStrips(buffer.GetSize(), bands))
        if (!band.IsEmpty()) CGuiUtil::Blit(buffer, band.Origin(), dress.frame(band));
    window.AttachTitleBar(params.titleBar);
    window.SetWindowShape(kShapeKeyColour, CDPI::Scaled(16));

    // The border goes into the title's grounds too, or the title bar would paint over it.
    for (const Rect& side : BorderStrips(buffer.GetSize(), Insets::All(params.border ? dress.borderLines : 0))) {
        buffer.FillRect(side, params.borderColour);
        inactiveTitle.FillRect(side, params.borderColour);
    }
    if (params.titleBar) window.SetTitleBackgrounds(buffer.Cropped(title), inactiveTitle);
}

}  // namespace nfgui
