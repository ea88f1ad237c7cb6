#include "nfmenuguilib/window/content/MenuLayout.h"

#include <algorithm>
#include <cmath>

#include "nfdraw/DPI.h"
#include "nfguilib/layout/SplitRect.h"

namespace nfgui {
namespace {

constexpr int kLeastLinePixels = 18;
constexpr int kLeastLineAspect = 3, kMostLineAspect = 9;  // width to height; the second only without displays

struct FrameMeasures {
    int border;  // beyond what the window's size gives
    int gapBelowBorder;
    int fullScreenMargin;
    int logoShrink, logoInset;
};

FrameMeasures MeasuresOf(Element frame) {
    if (frame == Element::SmallWindowFrame) return {2, 5, 4, 4, 6};
    if (frame == Element::TinyWindowFrame) return {1, 4, 3, 0, 3};
    return {3, 5, 6, 4, 6};
}

Rect PlaceLogo(const MenuLayoutRequest& request, Rect& client) {
    const auto widthFor = [&](int height) { return static_cast<int>(request.scale * height * 0.75); };
    if (request.titleHeight == 0) {  // in a column of its own
        const int height = std::min(client.height, CDPI::Scaled(24));
        const auto [rest, column] = SplitRectAcrossRight(client, widthFor(height), CDPI::Scaled(2));
        client = rest;
        return {column.x, column.y, column.width, height};
    }
    const FrameMeasures measures = MeasuresOf(request.frame);
    const int height = request.titleHeight - measures.logoShrink;
    return {request.window.width - measures.logoInset - widthFor(height), measures.logoShrink / 2, widthFor(height),
            height};
}

// Lines that would be too stubby or too long become more or fewer.
int FitLineCount(const MenuLayoutRequest& request, Size list) {
    const int aspect = list.width / std::max(list.height / request.lineCount, 1);
    const auto countFor = [&](int wanted) {
        return static_cast<int>(std::lround(1.0 * wanted * list.height / list.width));
    };
    if (aspect < kLeastLineAspect) return countFor(kLeastLineAspect);
    if (aspect > kMostLineAspect && request.menuPercent >= 100) return std::max(countFor(kMostLineAspect), 3);
    return request.lineCount;
}

// A display of black and white has no pixel to spare.
void PlaceList(const MenuLayoutRequest& request, MenuLayout& layout) {
    const int inset = request.isMono ? 1 : layout.menuArea.width / 40 + 2;
    const int barWidth = request.isMono ? 5 : std::max(inset, CDPI::Scaled(8));
    const int down = request.frame == Element::BareWindowFrame ? 1 : inset;
    const Rect inside = layout.menuArea.Shrunk({inset, down, request.isMono ? 0 : inset / 2, down});
    const auto [list, bar] = SplitRectAcrossRight(inside, barWidth, request.isMono ? 2 : inset / 2);
    layout.list = list;
    layout.scrollBar = bar;
    layout.lineCount = list.IsEmpty() ? request.lineCount : FitLineCount(request, list.GetSize());
    if (request.isMono && request.barHeight > 0) layout.lineCount--;  // which has the height of a line
}

}  // namespace

Element ChooseMenuFrame(int windowHeight) {
    if (windowHeight < CDPI::Scaled(180)) return Element::BareWindowFrame;
    if (windowHeight <= 240) return Element::TinyWindowFrame;
    return windowHeight < 300 ? Element::SmallWindowFrame : Element::Default;
}

// The displays keep about 150 pixels, and a quarter of a narrow window.
int GetWidestMenuPercent(int windowWidth) {
    const int percent = 4 + static_cast<int>(100 - 15000.0 / std::max(windowWidth, 1));
    return std::clamp(percent / 5 * 5, 75, 85);
}

int GetMostMenuLines(int heightBelowTitle, bool isMono) {
    return std::clamp(heightBelowTitle / CDPI::Scaled(kLeastLinePixels), isMono ? 6 : 5, 20);
}

MenuLayout LayOutMenuWindow(const MenuLayoutRequest& request) {
    const FrameMeasures measures = MeasuresOf(request.frame);
    const bool isCompact = request.frame == Element::BareWindowFrame || request.isMono;
    Rect client = Rect::Of(request.window).Shrunk({.top = request.titleHeight + request.barHeight});
    const int border = std::max(std::min(client.width, client.height), 300) / 70 + measures.border;

    MenuLayout layout;
    layout.gap = isCompact ? 1 : std::max(border - measures.gapBelowBorder, 1);
    if (request.isFullScreen) {
        layout.displays = client.Shrunk(Insets::All(request.isMono ? 0 : measures.fullScreenMargin));
        return layout;
    }
    client = client.Shrunk(Insets::All(request.isMono ? 0 : isCompact ? CDPI::Scaled(3) : border));
    if (request.hasLogo) layout.logo = PlaceLogo(request, client);
    layout.menuArea = client;
    if (request.menuPercent < 100) {
        const auto [menu, displays] = SplitRectAcrossRatio(client, request.menuPercent / 100.0F, layout.gap);
        layout.menuArea = menu;
        layout.displays = displays;
    }
    PlaceList(request, layout);
    return layout;
}

}  // namespace nfgui
