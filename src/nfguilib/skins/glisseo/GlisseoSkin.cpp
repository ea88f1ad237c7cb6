#include "nfguilib/skins/glisseo/GlisseoSkin.h"

#include <algorithm>
#include <utility>

#include "nfguilib/graphics/BrushedAluminum.h"
#include "nfguilib/skins/common/ThinLayout.h"

namespace nfgui {
namespace {

enum WindowState { kRounded = 0, kSquare = 1, kFreeCorners = 2 };

constexpr int kFrameBand = 8;
constexpr int kLeastFullSizeScrollBar = 12;
constexpr int kThumbFaceState = 7;

constexpr struct Accent {
    std::string_view pictureSet;
    uint32_t menuText, menuShadow;
} kAccents[] = {{"green", 0x306030, 0x00B000}, {"olive", 0x606030, 0xB0B000}, {"blue", 0x35507E, 0x567CBD}};

constexpr TypeFaceStep kLargeSteps[] = {{150, 18}, {120, 19}, {80, 20}, {64, 21}, {48, 22}, {35, 23},
                                        {27, 24},  {22, 25},  {20, 26}, {17, 28}, {13, 48}, {0, 49}};

constexpr LitSkinStyle kStyle{.cacheEntries = 20,
                              .popupLight = {1470, 1120},
                              .keyLight = {2200, 1800},
                              .keyDividerPressShift = 0,
                              .dimmedLampLevel = 64,
                              .keyboardSignShare = 0.8,
                              .titleTypeFaceScale = 0.9f,
                              .largeSteps = kLargeSteps};

CFrameSet MakeFrames(const Accent& accent) {
    constexpr auto All = Insets::All;
    const FrameRow own[] = {
        {"large_button", thin_layout::LargeButton({5, 4, 5, 4})},
        {"medium_button", thin_layout::MediumButton({3, 3, 4, 3})},
        {"small_button", thin_layout::SmallButton({1, 1, 2, 2})},
        {"medium_popup", thin_layout::MediumPopup({3, 3, 4, 3})},
        {"key", thin_layout::Key({2, 0, 2, 0})},
        {"track", {{8, 8, 9, 14}, All(2)}},
        {"small_track", {{4, 4, 4, 7}}},
        {"small_thumb", {{2, 3, 2, 3}, All(1)}},
        {"edit_box", {{6, 6, 7, 6}, {5, 3, 5, 4}}},
        {"field", {All(8)}},
        {"small_field", {.nineSlice = All(4), .scaledCopies = true}},
        {"well", {All(7), All(4)}},
        {"small_well", {.nineSlice = All(4), .contentMargins = All(1), .scaledCopies = true}},
        {"pointer", {}},
    };
    return CFrameSet({own, thin_layout::Frames(), CommonFrames()}, {accent.pictureSet, "glisseo"});
}

CSkinColours MakeColours(const Accent& accent) {
    const TextColourPair white = RgbPair(0xFFFFFF), yellow = RgbPair(0xFFFF90), paleYellow = RgbPair(0xF0F0A0);
    const CSkinTextColours captions{white, RgbPair(0x2B2B2B, 0x6A6867), yellow, RgbPair(0x490101, 0x5E5050)};
    return {
        .menu = {white,
                 yellow,
                 yellow,
                 white,
                 RgbPair(0x191919, 0x676564),
                 RgbPair(accent.menuText, accent.menuShadow),
                 {},
                 paleYellow},
        .text = captions,
        .button = captions,
        .edit = {.selectionFocused = 0x20808080,
                 .selectionUnfocused = 0x48000000,
                 .selectedText = 0xFFFFFFFF,
                 .selectedShadow = 0xFF000000,
                 .text = 0xFFFFFFFF,
                 .shadow = 0xFF000000,
                 .disabledText = 0xFF808080,
                 .disabledShadow = 0xFF000000,
                 .caretOverSelectedText = 0x80000000,
                 .caretOverText = 0x80000000,
                 .caretOverSelection = 0x80FFFFFF,
                 .caret = 0x80FFFFFF},
        .list = {white, yellow, yellow, white, RgbPair(0x151515, 0x505050), RgbPair(0xA0A8A0), RgbPair(0xE89088),
                 paleYellow},
        .display = RgbPair(0xD4D4D4),
    };
}

bool IsDisabled(const CElementJob& job) {
    return (job.request.drawFlags & DrawFlag::kDisabled) == DrawFlag::kDisabled;
}

// The lowest draw flags are the number of the face's picture, where it has one for them.
int FaceState(const CElementJob& job) {
    using namespace DrawFlag;
    constexpr int kSecondOnState = 9, kDisabledState = 10;
    if (IsDisabled(job)) return kDisabledState;
    const uint32_t look = job.request.drawFlags & 0x1F;
    if (look == kOn && job.Has(kSecondOn)) return kSecondOnState;
    return look <= (kOn | kPressed) || look == (kOn | kSheen) ? static_cast<int>(look) : 0;
}

CGradient LightFor(const CElementJob& job) {
    using namespace DrawFlag;
    if (job.Has(kSheen)) {
        CGradient sheen;
        sheen.SetSine(0.3f, 2.2f, 2.94f, 0);
        return sheen;
    }
    const Element element = job.request.elementId;
    const bool isButton = element >= Element::Button && element <= Element::SmallButton;
    const bool hovered = job.Has(kHovered) && !job.Has(kPressed);
    const auto lit = [&](Ramp ramp, int level) {
        if (hovered) level = static_cast<int>(level * (job.Has(kOn) ? 1.1 : 1.2));
        return CGradient(ramp.Scaled(static_cast<double>(level) / kFullLevel));
    };
    const int restLevel = isButton || element == Element::Popup ? 200 : kFullLevel;
    const int brightLevel = isButton ? 220 : kFullLevel;

    if (IsDisabled(job)) return lit({2400, 3300}, restLevel);
    if (job.Has(kBright)) return lit(job.Has(kFocusRing | kLight) ? Ramp{3700, 2400} : Ramp{2700, 1900}, brightLevel);
    if (job.Has(kLight)) return lit({2100, 2700}, restLevel);
    if (job.Has(kFocusRing)) return lit({3700, 2400}, brightLevel);
    return lit(hovered ? Ramp{1500, 2200} : Ramp{1600, 2100}, restLevel);
}

// A part of the frame, premultiplied. A title of height 0 is none.
CBitmapDC StretchWindowFrame(const CControlBitmapLib& frame, CSkinWindow& window, unsigned corners, int titleHeight,
                             const Rect& part) {
    const auto picture = [&](int state) { return Premultiplied(*frame.GetState(state)); };
    const CBitmapDC source = picture(corners != 0 || window.IsMaximised() ? kSquare : kRounded);
    const CBitmapDC freeCorners = picture(kFreeCorners);
    const CornerChoice choice{corners != 0 ? &freeCorners : nullptr,
                              window.GetMonitorEdges() * CornerChoice::kSkipLeft | corners};
    const Size size = window.GetBackBuffer().GetSize();
    if (titleHeight == 0) return CFrameScaler::ScaleNineSlice(source, frame.nineSlice, size, false, choice, part);
    return CFrameScaler::ScaleVerticalThreePart(source, frame.cuts, size, titleHeight, false, choice, part);
}

}  // namespace

CGlisseoSkin::CGlisseoSkin(GlisseoVariant variant) : CLitSkin(MakeFrames(kAccents[static_cast<int>(variant)]), kStyle) {
    colours_ = MakeColours(kAccents[static_cast<int>(variant)]);
    for (const SkinPicture tick : {SkinPicture::Confirm, SkinPicture::Success}) TrimPicture(tick, {0, 10, 8, 1});
}

const CControlBitmapLib& CGlisseoSkin::GetFrame(Element element, Size size) const {
    if (std::min(size.width, size.height) < kLeastFullSizeScrollBar) {
        if (element == Element::ScrollTrack) return frames_["small_track"];
        if (element == Element::ScrollThumb) return frames_["small_thumb"];
    }
    return thin_layout::GetFrame(frames_, element, size);
}

void CGlisseoSkin::AdjustTextRect(const CTypeFace& typeFace, Rect& textRect) const {
    thin_layout::AdjustTextRect(typeFace, textRect);
}

void CGlisseoSkin::GetMessageBoxMetrics(CMessageBoxMetrics& metrics) const {
    thin_layout::GetMessageBoxMetrics(metrics);
}

CTitleBarMetrics CGlisseoSkin::GetTitleBarMetrics(Size window, Element frameStyle) const {
    const auto across = [](double pixels) { return CDPI::Scaled(pixels * GetFontWidthScale()); };
    const int height = CDPI::Scaled(24), sizeClass = WindowSizeClass(frameStyle);
    CTitleBarMetrics metrics{
        .titleHeight = height,
        .captionBox = Rect::FromEdges(across(10), CDPI::Scaled(2), window.width - 15, height - 1),
        .active = {.titleShadow = 0xD9D9D9, .statusShadow = 0xFFFFFF},
        .logo = {CDPI::Scaled(2.5) + 2, CDPI::Scaled(3) + 1, across(17), CDPI::Scaled(17)},
        .logoAdvance = across(12.8),
        .buttonSize = {CDPI::Scaled(16), CDPI::Scaled(16)},
        .buttonGap = CDPI::Scaled(1),
        .buttonsRight = window.width - 3 - CDPI::Scaled(3),
        .buttonsTop = CDPI::Scaled(4),
        .buttonImageScale = 1.1f,
        .captionTypeFace = sizeClass == 1   ? 40
                           : sizeClass == 2 ? 39
                                            : 41,
        .statusTypeFace = TypeFaceKind::kCaption,
    };
    metrics.inactive.titleShadow = 0x8F8F8F;
    metrics.inactive.statusShadow = 0xACACAC;
    return metrics;
}

void CGlisseoSkin::DrawWindowBackground(CSkinWindow& window, const CSkinWindowParams& params) const {
    constexpr unsigned kAllCorners = 15;
    const Size size = window.GetBackBuffer().GetSize();
    const Element style = WindowFrameName(params.frameStyle) ? params.frameStyle : Element::WindowFrame;
    const int titleHeight = params.titleBar ? GetTitleBarMetrics(size, style).titleHeight : 0;
    const unsigned roundCorners = params.alwaysActive ? kAllCorners : window.GetCornerMask();
    const CControlBitmapLib& frame = GetFrame(style, size);

    RenderBrushedAluminum(window.GetBackBuffer(), {.brightness = 170});
    DressWindow(
        window, params,
        {.frame = [&](const Rect& part) { return StretchWindowFrame(frame, window, roundCorners, titleHeight, part); },
         .titleHeight = titleHeight,
         .bands = Insets::All(kFrameBand),
         .borderLines = 3});
}

void CGlisseoSkin::DrawGeneral(const CElementJob& job) const {
    job.CopyBackground();
    if (!job.Has(DrawFlag::kNoFrame) || IsDisabled(job)) {
        const auto key = CBitmapCache::MakeKey(job.request, job.size, job.request.indicator);
        job.Blit(*elementCache_.FindOrDraw(key, [&] { return MakeGeneral(job); }));
        job.DrawOverlay();
    }
    job.DrawCaption();
}

CBitmapDC CGlisseoSkin::MakeGeneral(const CElementJob& job) const {
    const CControlBitmapLib& frame = GetFrame(job.request.elementId, job.size);
    CBitmapDC face = job.Stretch(frame, FaceState(job));
    if (IsDisabled(job)) face.ScaleAlphaAll(kFullLevel / 2);
    if (!job.Has(DrawFlag::kHovered | DrawFlag::kPressed)) face.ScaleAlphaAll(job.request.drawLevel);
    if (job.request.indicator >= 0) {
        // The frame "pointer" has off, on, the same two pressed, and then the four again in small.
        const int state = (job.Has(DrawFlag::kOn) ? 1 : 0) + (job.Has(DrawFlag::kPressed) ? 2 : 0) +
                          (&frame == &frames_["small_button"] ? 4 : 0);
        job.DrawIndicator(face, {}, frame, *frames_["pointer"].GetState(state));
    }
    if (job.Has(DrawFlag::kWarning)) {
        PaintAmber(face, face.GetRect(), {400, 900}, CGradient::kUsualSlant);
    } else {
        LightFor(job).Shade(face, face.GetRect());
    }
    if (job.request.dimmed) face.ScaleAlphaAll(192);
    return Premultiplied(std::move(face));
}

// The light falls on the thumb's inner face only.
void CGlisseoSkin::DrawScrollButton(const CElementJob& job) const {
    CLitSkin::DrawScrollButton(job);
    const CBitmapDC face = job.Stretch(GetFrame(Element::ScrollThumb, job.size), kThumbFaceState);
    CGradient({job.Has(DrawFlag::kPressed) ? 2200 : 2300, 1900})
        .Build(job.size, 1, 0)
        .Render(job.target, job.rect.Origin(), {.mode = MonoRenderMode::Modulate, .mask = &face});
}

}  // namespace nfgui
