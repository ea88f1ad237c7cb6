#include "nfguipages/window/layout/HeaderLayout.h"

#include <algorithm>

#include "nfguilib/layout/SpaceEvenly.h"
#include "nfguilib/layout/SplitRect.h"

namespace nfgui {
namespace {

constexpr int kMostSelectorWidth = 240;
constexpr int kLeastSelectorRoom = 100;
constexpr int kFirstSelectorBonus = 15;  // for each selector of its row: the first one shows the location

Rect TakeLeft(Rect& rest, double width, int gap) {
    const RectPair parts = SplitRectAcross(rest, static_cast<int>(width), gap);
    rest = parts.second;
    return parts.first;
}

Rect TakeRight(Rect& rest, double width, int gap) {
    const RectPair parts = SplitRectAcrossRight(rest, static_cast<int>(width), gap);
    rest = parts.first;
    return parts.second;
}

double GetMenuWidth(const HeaderRequest& request) {
    const int width = request.header.width;
    const double wanted = CDPI::Scaled(50) + 0.05 * std::max(0, width - 200) + 0.1 * std::max(0, width - 500);
    return std::max(request.scale * std::min(100.0, wanted), 1.2 * request.header.height);
}

double GetSelectorPitch(const HeaderRequest& request) {
    return (request.header.height + CDPI::Scaled(120)) * request.scale * (request.compact.narrow ? 0.8 : 1);
}

// Also leaves the free strip by which a window without title bar is dragged.
Rect TakeProduct(Rect& rest, const HeaderRequest& request) {
    const int height = request.header.height;
    if (request.productWidth == 0) {
        TakeLeft(rest, height, 0);
        return {};
    }

    const bool isDragged = request.realScreen && !request.frontPanel;
    const double width = (height + request.productWidth) * request.scale + 8;
    const bool leavesSelectors = rest.width - width >= GetSelectorPitch(request) * (request.frontPanel ? 1 : 2.5);
    const bool fits = rest.width >= height / 2 + request.productWidth;
    if (fits && (request.productFirst || leavesSelectors || request.selectorCount == 0)) {
        const Rect product = TakeLeft(rest, std::min<double>(width, rest.width), 0);
        if (isDragged) TakeLeft(rest, std::clamp((request.header.width - 300) * 0.08, 0.0, 100.0), 0);
        return product;
    }

    if (request.statusLogo) {
        TakeLeft(rest, (request.realScreen ? 0.3 : 0.2) * request.scale * height, 0);
    } else if (isDragged) {
        TakeLeft(rest, request.compact.narrow ? height / 2 : height, 0);
    }
    return {};
}

void AddSelectorRow(std::vector<Rect>& selectors, Rect room, int count, int bonus, int gap) {
    if (count < 1) return;
    Rect row = TakeRight(room, std::min(room.width, CDPI::Scaled(kMostSelectorWidth) * count), 0);
    TakeLeft(row, bonus, 0);
    CLayout_SpaceEvenly_Across cells(row, count, gap);
    selectors.push_back(cells.NextCell().Grown({.left = bonus}));
    for (int i = 1; i < count; ++i) selectors.push_back(cells.NextCell());
}

std::vector<Rect> PlaceSelectors(const Rect& room, const HeaderRequest& request) {
    std::vector<Rect> selectors;
    const int fitting = room.width < kLeastSelectorRoom ? 0 : static_cast<int>(room.width / GetSelectorPitch(request));
    const int upperCount = std::min(fitting, request.selectorCount);
    if (!request.compact.twoRows) {
        AddSelectorRow(selectors, room, upperCount, kFirstSelectorBonus * upperCount, request.gap);
        return selectors;
    }

    // The lower row has one more, below the buttons.
    AddSelectorRow(selectors, room, upperCount, 0, request.gap);
    Rect belowButtons = request.secondRow;
    if (upperCount > 0) {
        const Rect below = TakeLeft(belowButtons, room.Right() - belowButtons.x, request.gap);
        const int lowerCount = std::min(fitting, request.selectorCount - upperCount);
        AddSelectorRow(selectors, below.Shrunk({.left = room.x - below.x}), lowerCount, 0, request.gap);
    }
    if (std::ssize(selectors) < request.selectorCount) selectors.push_back(belowButtons);
    return selectors;
}

}  // namespace

HeaderPlaces LayoutHeader(const HeaderRequest& request) {
    HeaderPlaces places;
    Rect rest = request.header;
    const double square = request.header.height * request.scale;
    if (request.statusLogo) places.statusLogo = TakeLeft(rest, 0.7 * square, 0);
    if (request.help) places.help = TakeRight(rest, square, request.gap);
    places.menu = TakeRight(rest, GetMenuWidth(request), request.gap);
    places.product = TakeProduct(rest, request);
    places.selectors = PlaceSelectors(rest, request);
    return places;
}

int ChooseBatteryPicture(int percent, bool charging, uint32_t nowMs) {
    if (!charging && percent < 15) return nowMs % 1000 < 500 ? 1 : 0;
    return 1 + std::clamp(percent / 30, 0, 3) + (charging ? 4 : 0);
}

}  // namespace nfgui
