#include "nfguilib/dialogs/MessageBoxLayout.h"

#include <algorithm>

#include "nfguilib/layout/SpaceEvenly.h"
#include "nfguilib/layout/SplitRect.h"

namespace nfgui {
namespace {

constexpr double kMostPanelShare = 0.7;
constexpr int kEditGap = 3;

constexpr int kCompactMargin = 2;
constexpr int kCompactGap = 3;
constexpr int kCompactButtonGap = 2;
constexpr double kCompactWideAspect = 3;  // beyond it the buttons stand beside the text
constexpr double kCompactTextShare = 0.8;
constexpr double kCompactPictureShare = 0.15;

template <class Line>
std::vector<Rect> Cells(const Rect& area, int count, int gap) {
    Line line(area, count, gap);
    std::vector<Rect> cells(count);
    for (Rect& cell : cells) cell = line.NextCell();
    return cells;
}

void CutPicture(MessageBoxLayout::Places& places, int size, int gap) {
    const auto [text, picture] = SplitRectAcross(places.text, places.text.width - size, gap);
    places.text = text;
    places.picture = picture;
}

void CutEdit(MessageBoxLayout::Places& places, int height) {
    const int gap = CDPI::Scaled(kEditGap);
    const auto [text, edit] = SplitRectDown(places.text, places.text.height - (height - gap), gap);
    places.text = text;
    places.edit = edit;
}

// The panel takes what the buttons do not need to keep their shape.
int ChoosePanelHeight(const CMessageBoxMetrics& m, Size room, int buttonCount) {
    const int textBlock = m.textHeight + 2 * m.textInset;
    const int buttonWidth = (room.width - 2 * m.buttonRowInset - (buttonCount - 1) * m.buttonSpacing) / buttonCount;
    const int share = std::min(static_cast<int>(std::max(room.height * kMostPanelShare, 0.0)), textBlock);
    const int left = room.height - m.buttonRowGap - share;
    int height = textBlock;
    if (buttonWidth < m.maxButtonAspect * left || left > m.maxButtonHeight) {
        const int shaped = static_cast<int>(buttonWidth / m.maxButtonAspect);
        const int buttonHeight = std::min(std::max(shaped, m.minButtonHeight), m.maxButtonHeight);
        height = std::max(height, room.height - m.buttonRowGap - buttonHeight);
    }
    // A text higher than the screen must not push the buttons out of the window.
    return std::min(height, room.height - m.buttonRowGap - std::min(m.minButtonHeight, m.maxButtonHeight));
}

}  // namespace

// The picture is as high as the text, within the skin's limits.
int MessageBoxLayout::GetPictureSize() const {
    const CMessageBoxMetrics& m = metrics;
    return std::min({std::max(m.textHeight, m.minPictureSize), m.pictureLimit1, m.pictureLimit2});
}

int MessageBoxLayout::GetWidthBesideText() const {
    const CMessageBoxMetrics& m = metrics;
    return 3 * m.textInset + 2 * m.margin + (hasPicture ? GetPictureSize() + m.pictureGap : 0);
}

Size MessageBoxLayout::GetWindowSize(int frameAndTitleHeight) const {
    const CMessageBoxMetrics& m = metrics;
    const int buttonRow = (m.buttonWidth + m.buttonSpacing) * buttonCount + 2 * m.buttonRowInset;
    return {std::max(m.textInset + buttonRow + 2 * m.margin, GetWidthBesideText() + m.textWidth),
            frameAndTitleHeight + m.minButtonHeight + m.buttonRowGap + m.textHeight + 2 * (m.textInset + m.margin)};
}

MessageBoxLayout::Places MessageBoxLayout::Arrange(const Rect& client) const {
    const CMessageBoxMetrics& m = metrics;
    const Rect room = client.Shrunk(Insets::All(m.margin));
    const auto [panel, buttonRow] =
        SplitRectDown(room, ChoosePanelHeight(m, room.GetSize(), buttonCount), m.buttonRowGap);

    Places places = {.panel = panel, .text = panel.Shrunk(Insets::All(m.textInset))};
    places.buttons = Cells<CLayout_SpaceEvenly_Across>(buttonRow.Shrunk({m.buttonRowInset, 0, m.buttonRowInset, 0}),
                                                       buttonCount, m.buttonSpacing);
    if (editHeight > 0) CutEdit(places, editHeight);
    if (hasPicture) {
        const int size = std::min({std::max({places.text.height, m.textHeight, m.minPictureSize}), m.pictureLimit1,
                                   m.pictureLimit2, places.text.width - m.pictureGap - m.textWidth});
        if (size > 0) CutPicture(places, size + m.pictureGap, m.pictureGap);
    }
    return places;
}

MessageBoxLayout::Places MessageBoxLayout::ArrangeCompact(const Rect& client) const {
    const Rect room = client.Shrunk(Insets::All(kCompactMargin));
    const bool isWide = room.width > kCompactWideAspect * room.height;
    const auto [text, buttons] =
        isWide ? SplitRectAcross(room, room.width - room.height, kCompactGap)
               : SplitRectDown(room, static_cast<int>(room.height * kCompactTextShare), kCompactGap);
    Places places = {.text = text};
    places.buttons = isWide ? Cells<CLayout_SpaceEvenly_Down>(buttons, buttonCount, kCompactButtonGap)
                            : Cells<CLayout_SpaceEvenly_Across>(buttons, buttonCount, kCompactButtonGap);
    if (editHeight > 0) CutEdit(places, std::min(editHeight, text.height / 2));
    if (hasPicture) {
        CutPicture(places, std::min(static_cast<int>(text.width * kCompactPictureShare), places.text.height),
                   kCompactGap);
    }
    return places;
}

}  // namespace nfgui
