#include "nfguilib/skins/brenn/BrennSkin.h"

#include <algorithm>
#include <utility>

#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfguilib/graphics/BrushedAluminum.h"
#include "nfguilib/graphics/Pictures.h"
#include "nfguilib/skins/brenn/BrennTables.h"

namespace nfgui {
namespace {

// The states of a button's frame are layers, not looks: the looks come from the light.
enum ButtonLayer { kFace = 0, kOutline = 1, kRim = 3, kPressedShadow = 4, kFocusRing = 5, kPressedFocusRing = 6 };
enum WindowState { kInactive = 0, kMaximised = 1, kActive = 2, kWithoutTitle = 3 };

constexpr double kGlossShare = 0.3;  // of a face's height
constexpr int kOutlineLevel = 96;
constexpr int kPointerReach = 5;  // nearer to an end than this, the pointer lies under the rim

constexpr TypeFaceStep kLargeSteps[] = {{120, 18}, {96, 19}, {64, 20}, {52, 21}, {39, 22}, {28, 23},
                                        {22, 24},  {18, 25}, {16, 26}, {13, 48}, {0, 49}};

constexpr LitSkinStyle kStyle{.cacheEntries = 50,
                              .popupLight = {2380, 1120},
                              .keyLight = {2200, 2300},
                              .keyDividerPressShift = 1,
                              .dimmedLampLevel = 96,
                              .keyboardSignShare = 0.7,
                              .titleTypeFaceScale = 1,
                              .largeSteps = kLargeSteps};

// The light on a face, above and below the edge of its gloss.
struct FaceLight {
    Ramp gloss;
    Ramp body;
};

FaceLight LightFor(const CElementJob& job) {
    const bool on = job.Has(DrawFlag::kOn);
    FaceLight light = on                            ? FaceLight{{7900, 5900}, {4800, 2100}}
                      : job.Has(DrawFlag::kPressed) ? FaceLight{{4560, 3200}, {2520, 1125}}
                                                    : FaceLight{{5700, 4000}, {2800, 1250}};
    if (job.Has(DrawFlag::kHovered)) light = {light.gloss.Scaled(1.45, 1.25), light.body.Scaled(1.25)};
    if (job.request.dimmed && on) light = {light.gloss.Scaled(0.8), light.body.Scaled(0.8)};
    if (job.request.dimmed) light = {light.gloss.Scaled(0.8), light.body.Scaled(0.9)};
    return light;
}

// What lies under the face: the focus ring, or else a shadow.
CBitmapDC MakeUnderlay(const CElementJob& job, const CControlBitmapLib& frame) {
    const bool pressed = job.Has(DrawFlag::kPressed);
    if (job.Has(DrawFlag::kFocusRing)) return job.Stretch(frame, pressed ? kPressedFocusRing : kFocusRing);
    if (job.Has(DrawFlag::kNoFrame)) return {};
    if (pressed) return job.Stretch(frame, kPressedShadow);
    CBitmapDC outline = job.Stretch(frame, kOutline);
    outline.ScaleAlphaAll(kOutlineLevel);
    return outline;
}

CBitmapDC StretchWindowFrame(const CControlBitmapLib& frame, int state, Size size, const Rect& part) {
    const CBitmapDC* const picture = frame.GetState(state);
    if (!picture) return {};
    return CFrameScaler::ScaleNineSlice(Premultiplied(*picture), frame.nineSlice, size, true, {}, part);
}

}  // namespace

CBrennSkin::CBrennSkin() : CLitSkin(CFrameSet({brenn::Frames(), CommonFrames()}, {"brenn"}), kStyle) {
    colours_ = brenn::Colours();
    SetPicture(SkinPicture::Disc, LoadPicture("disc"), {});
    TrimPicture(SkinPicture::Confirm, {0, 0, 4, 3});
    TrimPicture(SkinPicture::Success, {0, 0, 8, 0});
}

const CControlBitmapLib& CBrennSkin::GetFrame(Element element, Size size) const {
    if (const CControlBitmapLib* const own = frames_.FindFor(element)) return *own;
    const bool large = size.width >= 150 && size.height >= 50;
    switch (element) {
        case Element::LargeButton:
            return frames_["large_button"];
        case Element::SmallButton:
            return frames_["small_button"];
        case Element::Panel:
            return frames_["panel"];
        case Element::Popup:
            return frames_[large                                   ? "large_popup"
                           : size.width >= 17 && size.height >= 19 ? "medium_popup"
                                                                   : "small_popup"];
        default:
            return frames_[large                                   ? "large_button"
                           : size.width >= 17 && size.height >= 23 ? "medium_button"
                                                                   : "small_button"];
    }
}

Size CBrennSkin::GetElementSize(Element element) const {
    return element == Element::LargeButton ? Size{21, 23} : element == Element::MediumButton ? Size{17, 19} : Size{};
}

void CBrennSkin::AdjustTextRect(const CTypeFace& typeFace, Rect& textRect) const {
    if (typeFace.GetKind() != TypeFaceKind::kNarrow) return;
    if (textRect.height == 13 || textRect.height == 14) textRect = textRect.Moved({0, 1});
    if (textRect.height == 11) textRect = textRect.Grown({0, 2, 0, -1});
}

CTitleBarMetrics CBrennSkin::GetTitleBarMetrics(Size window, Element frameStyle) const {
    CTitleBarMetrics metrics = brenn::TitleBarMetrics(window.width, WindowSizeClass(frameStyle));
    // Typefaces grow faster with the display scale than the bars of the small frame styles.
    const CTypeFace* typeFace = GetTypeFace(metrics.captionTypeFace, 0);
    while (typeFace->GetHeight() > metrics.titleHeight && GetSmallerTypeFace(typeFace))
        typeFace = GetSmallerTypeFace(typeFace);
    metrics.captionTypeFace = typeFace->GetKind();
    return metrics;
}

void CBrennSkin::GetMessageBoxMetrics(CMessageBoxMetrics& metrics) const {
    metrics.typeFaceId = TypeFaceKind::kMessage;
    metrics.minPictureSize = CDPI::Scaled(32);
    metrics.pictureLimit1 = metrics.pictureLimit2 = CDPI::Scaled(100);
    metrics.textHeight = std::max(metrics.textHeight, CDPI::Scaled(80));
    metrics.margin = CDPI::Scaled(15);
    metrics.textInset = CDPI::Scaled(17);
    metrics.minButtonHeight = std::max(metrics.textHeight / 5, CDPI::Scaled(50));
    metrics.maxButtonHeight = CDPI::Scaled(100);
    metrics.pictureGap = metrics.buttonRowGap = CDPI::Scaled(18);
    metrics.buttonWidth = CDPI::Scaled(150);
    metrics.buttonSpacing = CDPI::Scaled(10);
    metrics.buttonRowInset = CDPI::Scaled(12);
}

void CBrennSkin::DrawWindowBackground(CSkinWindow& window, const CSkinWindowParams& params) const {
    const Size size = window.GetBackBuffer().GetSize();
    const Element style = params.frameStyle == Element::Default ? Element::WindowFrame : params.frameStyle;
    const CControlBitmapLib& frame = GetFrame(style, size);
    const int state = !params.titleBar ? kWithoutTitle : window.IsMaximised() ? kMaximised : kActive;
    const Size topSize{size.width, frame.nineSlice.Vertical()};
    const auto inactiveFrame = [&](const Rect& part) { return StretchWindowFrame(frame, kInactive, topSize, part); };

    RenderBrushedAluminum(window.GetBackBuffer(), {.brightness = 150, .red = 0.75f, .green = 0.8f, .blue = 0.9f});
    DressWindow(window, params,
                {.frame = [&](const Rect& part) { return StretchWindowFrame(frame, state, size, part); },
                 .inactiveFrame = state == kActive ? WindowFrame(inactiveFrame) : nullptr,
                 .titleHeight = params.titleBar ? GetTitleBarMetrics(size, style).titleHeight : 0,
                 .bands = frame.contentMargins,
                 .borderLines = frame.secondInsets.left});
}

void CBrennSkin::DrawGeneral(const CElementJob& job) const {
    const CSkinDrawParams& request = job.request;
    if (request.elementId == Element::PlainFrame)
        return job.Blit(Premultiplied(job.Stretch(frames_["plain_frame"], 0)));
    if (request.debugPrint)
        DebugPrintf("destination %p controlstate %x\n", static_cast<void*>(request.target), request.drawFlags);

    // A pointer that moves along a bar is drawn afterwards, or each of its places would fill the cache.
    const CControlBitmapLib& frame = GetFrame(request.elementId, job.size);
    const bool hasPointer = request.indicator >= 0;
    const bool underRim = hasPointer && (request.indicator < frame.indicator.left + kPointerReach ||
                                         request.indicator > job.size.width - frame.indicator.right - kPointerReach);
    const auto key =
        CBitmapCache::MakeKey(request, job.size, underRim ? request.indicator : CSkinDrawParams::kNoIndicator);
    const auto element = elementCache_.FindOrDraw(key, [&] { return MakeGeneral(job, frame, underRim); });

    if (request.alphaTarget) {
        job.target.CopyRect(*element, {}, job.rect.Origin());
    } else {
        job.CopyBackground();
        job.Blit(*element);
    }
    if (hasPointer && !underRim) job.DrawIndicator(job.target, job.rect.Origin(), frame, GetPointer(job, frame));
    job.DrawOverlay();
    job.DrawCaption();
}

CBitmapDC CBrennSkin::MakeGeneral(const CElementJob& job, const CControlBitmapLib& frame, bool withIndicator) const {
    CBitmapDC element(job.size);
    const auto lay = [&](CBitmapDC layer) {
        CGuiUtil::Blit(element, job.PressShift(), Premultiplied(std::move(layer)));
    };
    const bool framed = !job.Has(DrawFlag::kNoFrame);

    lay(MakeUnderlay(job, frame));
    if (framed) lay(MakeFace(job, frame));
    if (withIndicator) job.DrawIndicator(element, {}, frame, GetPointer(job, frame));
    if (framed) {
        CBitmapDC rim = job.Stretch(frame, kRim);
        ShadeWithRamp(rim, {job.request.dimmed ? 2000 : 3500, 800});
        lay(std::move(rim));
    }
    if (!job.request.dimmed && job.request.drawLevel < kFullLevel)
        element.Transform(element.GetRect(), [level = std::max(job.request.drawLevel, 0)](Pixel pixel) {
            return nfdraw::Faded(pixel, level);
        });
    return element;
}

CBitmapDC CBrennSkin::MakeFace(const CElementJob& job, const CControlBitmapLib& frame) {
    CBitmapDC face = job.Stretch(frame, kFace);
    const Rect gloss{0, 0, job.size.width, static_cast<int>(job.size.height * kGlossShare)};
    const Rect body = Rect::Of(job.size).Shrunk({.top = gloss.height});
    if (job.Has(DrawFlag::kWarning)) {
        PaintAmber(face, gloss, {400, 900}, -0.15f, {24000, 19000, 10000});
        PaintAmber(face, body, {400, 900}, -0.15f);
    } else {
        const FaceLight light = LightFor(job);
        CGradient(light.gloss).Shade(face, gloss);
        CGradient(light.body).Shade(face, body);
    }
    return face;
}

// The frame "pointer" has the pictures for on and, two states further, for off; each is followed by that for low bars.
const CBitmapDC& CBrennSkin::GetPointer(const CElementJob& job, const CControlBitmapLib& frame) const {
    const bool low = job.size.height - frame.indicator.Vertical() < 30;
    return *frames_["pointer"].GetState((job.Has(DrawFlag::kOn) ? 0 : 2) + (low ? 1 : 0));
}

}  // namespace nfgui
