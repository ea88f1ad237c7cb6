#include "nfguilib/skins/common/ThinLayout.h"

#include <algorithm>

namespace nfgui::thin_layout {
namespace {

constexpr auto All = Insets::All;

constexpr Insets kLargeIndicator{2, 3, 1, 4};
constexpr Insets kMediumIndicator{2, 2, 1, 3};
constexpr ThreePartCuts kLargeCuts{{8, 7, 13, 11}, {20, 7, 23, 11}};
constexpr ThreePartCuts kMediumCuts{{6, 6, 10, 9}, {15, 6, 20, 9}};

// Nine-slice insets, content margins, second insets, indicator room, cuts, placement insets.
constexpr FrameRow kFrames[] = {
    {"window0", {.nineSlice = All(8), .cuts = {{8, 4, 12, 10}, {8, 16, 12, 21}}, .scaledCopies = true}},
    {"window1", {All(8), All(4), {}, {}, {{8, 8, 27, 18}, {8, 30, 27, 44}}}},
    {"window2", {All(8), All(4), {}, {}, {{8, 8, 27, 18}, {8, 30, 27, 44}}}},
    {"window3", {All(8), All(4), {}, {}, {{8, 8, 27, 30}, {8, 42, 27, 56}}}},
    {"window4", {All(8), All(4), {}, {}, {{8, 8, 27, 44}, {8, 54, 27, 66}}}},
    {"flat_key", {All(5), All(3), All(1), kLargeIndicator, kLargeCuts, {}, 0, {2, -2, 3}}},
    {"large_popup", {All(8), {4, 4, 6, 4}, {}, kLargeIndicator, kLargeCuts, {0, 0, 3, 1}}},
    {"thumb", {{4, 6, 5, 7}, {3, 2, 2, 2}}},
    {"menu_item", {{4, 4, 7, 6}}},
    {"panel", {{6, 8, 7, 8}, All(3)}},
};

}  // namespace

FrameNumbers LargeButton(Insets contentMargins) {
    return {All(8), contentMargins, {}, kLargeIndicator, kLargeCuts, {}, 0, {2, -2, 3}};
}

FrameNumbers MediumButton(Insets contentMargins) {
    return {All(6), contentMargins, {}, kMediumIndicator, kMediumCuts, {}, 0, {2, -1, 2}, true};
}

FrameNumbers SmallButton(Insets contentMargins) {
    return {All(4), contentMargins, {}, {2, 1, 1, 2}, {{4, 4, 5, 6}, {9, 4, 12, 6}}, {}, 0, {0, -1, 1}, true};
}

FrameNumbers MediumPopup(Insets contentMargins) {
    return {All(6), contentMargins, {}, kMediumIndicator, kMediumCuts, {0, 0, 1, 1}, 0, {}, true};
}

FrameNumbers Key(Insets contentMargins) {
    return {{4, 4, 7, 6}, contentMargins, {}, {-1, 0, 0, 0}, {{6, 4, 7, 8}, {13, 4, 14, 8}}, {}, 0, {1, 0, 1}};
}

std::span<const FrameRow> Frames() {
    return kFrames;
}

const CControlBitmapLib& GetFrame(const CFrameSet& frames, Element element, Size size) {
    if (element == Element::Popup) return frames["large_popup"];
    if (element == Element::Panel) return frames["track"];
    if (const CControlBitmapLib* const own = frames.FindFor(element)) return *own;
    const int shorterSide = std::min(size.width, size.height);
    return frames[shorterSide > 20 ? "large_button" : shorterSide > 16 ? "medium_button" : "small_button"];
}

void GetMessageBoxMetrics(CMessageBoxMetrics& metrics) {
    metrics.typeFaceId = TypeFaceKind::kMessage;
    for (int* const size : {&metrics.minPictureSize, &metrics.pictureLimit1, &metrics.pictureLimit2})
        *size = CDPI::Scaled(*size);
    metrics.textHeight = std::max({metrics.textHeight, metrics.minPictureSize, CDPI::Scaled(80)});
    metrics.textInset = metrics.margin = CDPI::Scaled(15);
    metrics.buttonWidth = CDPI::Scaled(80);
    metrics.minButtonHeight = std::max(CDPI::Scaled(metrics.textHeight * 0.2), CDPI::Scaled(50));
    metrics.pictureGap = metrics.buttonRowGap = metrics.minButtonHeight / 2;
    metrics.buttonSpacing = CDPI::Scaled(10);
    metrics.buttonRowInset = CDPI::Scaled(18);
}

void AdjustTextRect(const CTypeFace& typeFace, Rect& textRect) {
    if (typeFace.GetKind() == TypeFaceKind::kCaption && textRect.height == 15) textRect = textRect.Grown({.top = 1});
}

}  // namespace nfgui::thin_layout
