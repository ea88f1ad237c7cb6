#include "nfguilib/skins/mono/MonoSkin.h"

#include "nfguilib/graphics/Pictures.h"
#include "nfguilib/skins/common/ElementJob.h"
#include "nfguilib/skins/common/ThinLayout.h"

namespace nfgui {
namespace {

constexpr Pixel kBlack = 0x000000, kDarkGrey = 0x404040, kGrey = 0x808080, kLightGrey = 0xB0B0B0, kWhite = 0xFFFFFF;

// A menu has white text and black symbols. A display without greys shows this as black, and the row by its outline.
constexpr Pixel kCurrentRowGrey = 0x707070;

CFrameSet MakeFrames() {
    constexpr auto All = Insets::All;
    const FrameRow own[] = {
        {"large_button", thin_layout::LargeButton(All(2))},
        {"medium_button", thin_layout::MediumButton({1, 1, 1, 2})},
        {"small_button", thin_layout::SmallButton({1, 1, 1, 2})},
        {"medium_popup", thin_layout::MediumPopup({1, 1, 1, 2})},
        {"key", thin_layout::Key({0, 0, 1, 1})},
        {"track", {{8, 8, 9, 14}}},
        {"edit_box", {{6, 6, 7, 6}, All(2)}},
        {"field", {All(1)}},
        {"small_field", {.nineSlice = All(1), .scaledCopies = true}},
        {"well", {All(1), All(1)}},
        {"small_well", {.nineSlice = All(1), .contentMargins = All(1), .scaledCopies = true}},
    };
    return CFrameSet({own, thin_layout::Frames(), CommonFrames()}, {"mono", "glisseo"});
}

CSkinColours MakeColours() {
    const TextColourPair black = RgbPair(kBlack, kWhite), white = RgbPair(kWhite, kBlack);
    const TextColourPair yellow = RgbPair(0xFFFF90), paleYellow = RgbPair(0xF0F0A0);
    constexpr Pixel kOpaqueBlack = 0xFF000000, kOpaqueWhite = 0xFFFFFFFF;
    return {
        .menu = {white, yellow, yellow, white, RgbPair(0x191919, 0x676564), RgbPair(kLightGrey), {}, paleYellow},
        .text = {black, RgbPair(0x2B2B2B, 0x6A6867), yellow, RgbPair(0x490101, 0x5E5050)},
        .button = {black, white, black, black},
        .edit = {.selectionFocused = kOpaqueBlack,
                 .selectionUnfocused = kOpaqueBlack | kDarkGrey,
                 .selectedText = kOpaqueWhite,
                 .selectedShadow = kOpaqueBlack,
                 .text = kOpaqueBlack,
                 .shadow = kOpaqueWhite,
                 .disabledText = kOpaqueBlack,
                 .disabledShadow = kOpaqueWhite,
                 .caretOverSelectedText = kOpaqueBlack,
                 .caretOverText = kOpaqueBlack,
                 .caretOverSelection = kOpaqueWhite,
                 .caret = kOpaqueBlack},
        .list = {black, yellow, yellow, white, RgbPair(0x151515, 0x505050), RgbPair(0x202733, 0x5E6B80),
                 RgbPair(0x6D0202, 0x8C7171), paleYellow},
        .display = black,
        .toolTip = {.text = kBlack, .shadow = kGrey, .border = kBlack, .face = kWhite},
    };
}

void DrawBox(const CElementJob& job, Pixel fill, Pixel outline) {
    job.target.FillRect(job.rect, outline);
    job.target.FillRect(job.rect.Shrunk(Insets::All(1)), fill);
}

void DrawContent(const CElementJob& job) {
    job.DrawOverlay();
    job.DrawCaption();
}

void DrawButton(const CElementJob& job) {
    const bool on = job.Has(DrawFlag::kOn);
    DrawBox(job, on ? kLightGrey : kWhite, job.Has(DrawFlag::kFocusRing) ? kBlack : on ? kDarkGrey : kWhite);
    if (job.request.layoutMode != FrameLayout::NineSlice) {
        const Rect divider{job.rect.x + job.request.layoutExtent, job.rect.y, 1, job.size.height};
        job.target.FillRect(divider.Intersection(job.rect), kBlack);
    }
    DrawContent(job);
}

}  // namespace

CMonoSkin::CMonoSkin() : CPictureSkin(MakeFrames(), "mono-symbols", {1470, 1120}) {
    colours_ = MakeColours();
    typeFace_.CreateFont({.faceName = "Small Fonts", .height = 11, .quality = FontQuality::NotAntialiased});
    TrimPicture(SkinPicture::Confirm, {0, 10, 8, 1});
    SetPicture(SkinPicture::Success, LoadPicture("mono-small_symbols"), {20, 0, 9, 11});
}

void CMonoSkin::DrawElement(const CSkinDrawParams& request) const {
    if (!request.target) return;
    const CElementJob job(request);
    if (job.size.IsEmpty()) return;
    switch (request.elementId) {
        case Element::Plain:
            DrawBox(job, kWhite, kWhite);
            return DrawContent(job);
        case Element::Button:
        case Element::LargeButton:
        case Element::MediumButton:
        case Element::SmallButton:
        case Element::Key:
        case Element::FlatKey:
            return DrawButton(job);
        case Element::ScrollTrack:
            return DrawBox(job, kBlack, kBlack);
        case Element::ScrollThumb:
            return DrawBox(job, kGrey, kWhite);
        case Element::EditBox:
        case Element::Well:
        case Element::SmallWell:
            return DrawBox(job, kWhite, kBlack);
        case Element::MenuItem:
            return DrawBox(job, kCurrentRowGrey, kWhite);
        case Element::Lamp:
            return DrawBox(job, request.drawFlags == LampColour::kOff ? kWhite : kBlack, kBlack);
        case Element::Panel:
            return;
        case Element::Separator:
        case Element::ThickSeparator:
        case Element::VerticalSeparator:
        case Element::ThickVerticalSeparator:
            return DrawBox(job, kBlack, kBlack);
        default:
            return DrawBox(job, kWhite, kBlack);
    }
}

void CMonoSkin::DrawWindowBackground(CSkinWindow& window, const CSkinWindowParams&) const {
    window.AttachTitleBar(false);
    window.GetBackBuffer().Clear(kWhite);
}

const CControlBitmapLib& CMonoSkin::GetFrame(Element element, Size size) const {
    return thin_layout::GetFrame(frames_, element, size);
}

// No window has a title bar, but message boxes lay themselves out by these numbers.
CTitleBarMetrics CMonoSkin::GetTitleBarMetrics(Size window, Element) const {
    const auto across = [](double pixels) { return CDPI::Scaled(pixels * GetFontWidthScale()); };
    const int height = CDPI::Scaled(24), inset = CDPI::Scaled(2);
    CTitleBarMetrics metrics{
        .titleHeight = height,
        .captionBox = Rect::FromEdges(across(10), 0, window.width - 65, height - 1),
        .logo = {inset + 2, inset + 2, across(17), CDPI::Scaled(17)},
        .logoAdvance = across(14),
        .buttonSize = {CDPI::Scaled(16), CDPI::Scaled(16)},
        .buttonGap = CDPI::Scaled(1),
        .buttonsRight = window.width - inset,
        .buttonsTop = inset,
        .buttonImageScale = 1.1f,
        .statusTypeFace = TypeFaceKind::kCaption,
    };
    for (TitleLook* const look : {&metrics.active, &metrics.inactive}) look->titleShadow = look->statusShadow = kWhite;
    return metrics;
}

void CMonoSkin::GetMessageBoxMetrics(CMessageBoxMetrics& metrics) const {
    thin_layout::GetMessageBoxMetrics(metrics);
}

}  // namespace nfgui
