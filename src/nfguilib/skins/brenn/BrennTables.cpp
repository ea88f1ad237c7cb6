#include "nfguilib/skins/brenn/BrennTables.h"

#include <cmath>

#include "nfguilib/skins/common/PictureSkin.h"

namespace nfgui::brenn {
namespace {

constexpr auto All = Insets::All;

// The side of a button on which it moves when pressed has one pixel more.
constexpr Insets Sides(int n) {
    return {n, n, n + 1, n + 1};
}
constexpr ThreePartCuts Divider(int from, int to) {
    return {{11, 10, from, 13}, {to, 10, 23, 13}};
}

// Nine-slice insets, content margins, second insets, indicator room, cuts, placement insets, separator height, caption
// offsets, whether it is the small form of another.
constexpr FrameRow kFrames[] = {
    {"window0", {{8, 20, 8, 5}, All(3), {}, {}, {{9, 6, 12, 20}, {9, 25, 12, 31}}}},
    {"window1", {{11, 28, 11, 5}, All(3), {}, {}, {{11, 10, 16, 27}, {11, 25, 16, 31}}}},
    {"window2", {{16, 36, 16, 10}, All(6), All(2), {}, {{17, 8, 23, 40}, {17, 49, 23, 62}}}},
    {"window3", {{16, 54, 16, 11}, All(9), All(3), {}, {{24, 8, 36, 40}, {24, 49, 36, 62}}}},
    {"window4", {{32, 72, 32, 20}, All(16), All(4), {}, {{34, 16, 46, 80}, {34, 98, 46, 124}}}},
    {"bare_window", {{16, 36, 16, 10}, All(2), {}, {}, {{17, 8, 23, 40}, {17, 49, 23, 62}}}},
    {"caption_button", {Sides(10), Sides(4), Sides(2), {4, 4, 4, 5}, Divider(15, 19), {}, 0, {1, -1, 0}}},
    {"large_button", {Sides(10), Sides(4), Sides(2), Sides(4), Divider(16, 18), {}, 0, {0, -1, 0}}},
    {"medium_button", {Sides(9), Sides(3), Sides(1), Sides(3), Divider(15, 17), {}, 0, {0, -1, 0}}},
    {"small_button", {Sides(8), Sides(2), Sides(0), Sides(2), Divider(14, 16), {}, 0, {0, -1, 0}, true}},
    {"key", {{4, 4, 7, 6}, {2, 1, 2, 1}, {}, {-1, 0, 0, 0}, {{6, 4, 7, 8}, {13, 4, 14, 8}}, {}, 0, {1, 0, 1}}},
    {"flat_key", {All(5), All(3), All(1), Sides(4), Divider(16, 18)}},
    {"track", {Sides(4)}},
    {"thumb", {{5, 6, 5, 7}, {3, 2, 2, 2}}},
    {"large_popup", {All(9), All(6)}},
    {"medium_popup", {All(9), All(4)}},
    {"small_popup", {All(9), All(3)}},
    {"menu_item", {{4, 4, 7, 6}, {}, Sides(0)}},
    {"edit_box", {{6, 6, 7, 6}, Sides(3), {0, 1, 0, 0}}},
    {"field", {All(8), All(2)}},
    {"small_field", {.nineSlice = All(4), .scaledCopies = true}},
    {"well", {All(7), All(3)}},
    {"small_well", {.nineSlice = All(4), .contentMargins = All(1), .scaledCopies = true}},
    {"panel", {{6, 8, 7, 8}, Sides(1)}},
    {"plain_frame", {All(8)}},
    {"pointer", {}},
};

struct TitleRow {
    int height, layoutHeight;
    Insets caption;  // left is scaled by the aspect, right counts from the window's edge, bottom from its top
    Point logoAt;
    double logoSize;
    int logoAdvance;
    int buttonWidth, buttonPadding;  // only the first is scaled by the aspect; without padding by its root
    int buttonHeight, buttonGap, buttonsInset, buttonsTop;
    Element buttonElement;
    int captionTypeFace, statusTypeFace, statusGap;
};

constexpr TitleRow kTitleRows[] = {
    {15, 15, {8, 0, 8, 16}, {3, 2}, 11, 7, 15, 0, 15, -1, 1, 2, Element::SmallButton, 41, 8, 2},
    {21, 21, {12, 0, 12, 23}, {4, 4}, 44.0 / 3, 8, 20, 0, 20, -2, 3, 2, Element::MediumButton, 40, 1, 3},
    {32, 29, {16, 2, 16, 32}, {6, 5}, 22, 14, 19, 5, 24, -2, 8, 5, Element::CaptionButton, 39, 5, 4},
    {48, 45, {24, 6, 16, 48}, {8, 8}, 33, 20, 26, 5, 31, -2, 10, 10, Element::CaptionButton, 39, 5, 4},
    {64, 60, {24, 6, 16, 64}, {11, 11}, 44, 36, 34, 6, 40, -2, 14, 14, Element::CaptionButton, 39, 5, 4},
};

}  // namespace

std::span<const FrameRow> Frames() {
    return kFrames;
}

CSkinColours Colours() {
    const TextColourPair white = RgbPair(0xF0F4FF), yellow = RgbPair(0xFFFF90), paleYellow = RgbPair(0xF0F0A0);
    const TextColourPair grey = RgbPair(0x748298), paleGrey = RgbPair(0xA7BADA), red = RgbPair(0xE89088);
    // Rows lie on nearly black ground, where engraved dark text would vanish: they are dimmed as buttons are.
    const CSkinRowColours rows{white, yellow, yellow, white, grey, paleGrey, red, paleYellow};
    return {
        .menu = rows,
        .text = {white, RgbPair(0x12141A, 0x3C4749), yellow, red},
        .button = {white, grey, RgbPair(0xFFFF50), red},
        .edit = {.selectionFocused = 0x407090C0,
                 .selectionUnfocused = 0x48000000,
                 .selectedText = 0xFFFFFFFF,
                 .selectedShadow = 0xFF000000,
                 .text = 0xFFFFFFFF,
                 .shadow = 0xFF000000,
                 .disabledText = 0xFF748298,
                 .disabledShadow = 0xFF000000,
                 .caretOverSelectedText = 0x80000000,
                 .caretOverText = 0x80000000,
                 .caretOverSelection = 0xB0FFFFFF,
                 .caret = 0xB0FFFFFF,
                 .caretOff = 0x407090C0},
        .list = rows,
        .display = RgbPair(0xD4DAE0),
    };
}

CTitleBarMetrics TitleBarMetrics(int windowWidth, int sizeClass) {
    const TitleRow& row = kTitleRows[sizeClass];
    const double aspect = GetFontWidthScale();
    const auto across = [aspect](double pixels) { return static_cast<int>(pixels * aspect); };
    const int buttonWidth = row.buttonPadding > 0 ? across(row.buttonWidth) + row.buttonPadding
                                                  : static_cast<int>(row.buttonWidth * std::sqrt(aspect));
    return {
        .titleHeight = row.height,
        .titleHeightOverride = row.layoutHeight,
        .captionBox = Rect::FromEdges(across(row.caption.left), row.caption.top, windowWidth - row.caption.right,
                                      row.caption.bottom),
        .active = {.titleColour = 0xFFFFFF, .statusColour = 0xFFFFFF},
        .inactive = {.titleColour = 0xB4A8A2,
                     .statusColour = 0xB4A8A2,
                     .logoRed = 128,
                     .logoGreen = 150,
                     .logoBlue = 170,
                     .iconLevel = 160},
        .logo = Rect::At(row.logoAt, {across(row.logoSize), static_cast<int>(row.logoSize)}),
        .logoAdvance = across(row.logoAdvance),
        .buttonSize = {buttonWidth, row.buttonHeight},
        .buttonGap = row.buttonGap,
        .buttonsRight = windowWidth - row.buttonsInset,
        .buttonsTop = row.buttonsTop,
        .buttonElement = row.buttonElement,
        .buttonDrawLevel = 128,
        .captionTypeFace = row.captionTypeFace,
        .statusTypeFace = row.statusTypeFace,
        .statusGap = row.statusGap,
    };
}

}  // namespace nfgui::brenn
