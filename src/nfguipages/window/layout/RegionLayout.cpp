#include "nfguipages/window/layout/RegionLayout.h"

#include <algorithm>

#include "nfguilib/layout/SplitRect.h"

namespace nfgui {
namespace {

constexpr int kHeaderRowHeight = 39;
constexpr int kLeastDisplayHeight = 50;
constexpr int kLeastPageHeight = 80;
constexpr int kSmallPageArea = 64000;
constexpr int kGripWidth = 30;
constexpr int kMostGripHeight = 40;
constexpr int kLeastMenuRowHeight = 45;

int ShorterSide(Size size) {
    return std::min(size.width, size.height);
}

// Cuts the top off the rest, and returns it.
Rect TakeTop(Rect& rest, int height, int gap) {
    const RectPair parts = SplitRectDown(rest, height, gap);
    rest = parts.second;
    return parts.first;
}

// Leaves that width, and returns what lies beyond the gap.
Rect TakeRightOf(Rect& rest, double keptWidth, int gap) {
    const RectPair parts = SplitRectAcross(rest, static_cast<int>(keptWidth), gap);
    rest = parts.first;
    return parts.second;
}

// One pass over the area from the top down, for an assumed density.
class CRegionCutter {
public:
    CRegionCutter(const RegionRequest& request, LayoutDensity density) : request_(request), rest_(request.area) {
        regions_.gap = request.gap;
        regions_.density = density;
        regions_.displaysEnabled = request.displayHeight >= kLeastDisplayHeight;
    }

    WindowRegions Cut() {
        CutHeader();
        if (request_.batteryWidth > 0) CutBattery();
        if (request_.locked) {
            const int wanted = regions_.displaysEnabled ? request_.displayHeight : 0;
            regions_.displays = TakeTop(rest_, std::min(wanted, static_cast<int>(rest_.height * 0.4)), request_.gap);
        } else {
            if (request_.memoryCount > 1) CutMemoryStrip();
            CutDisplays();
            CutMenu();
            CutGrips();
            if (request_.tabbed) DivideMenu();
        }
        regions_.page = rest_;
        return regions_;
    }

private:
    void CutHeader() {
        const int gap = request_.gap;
        if (request_.compact.twoRows) {
            const int rowHeight = CDPI::Scaled(kHeaderRowHeight);
            regions_.secondHeaderRow = TakeTop(rest_, 2 * rowHeight + gap, gap - 1);
            regions_.header = TakeTop(regions_.secondHeaderRow, rowHeight, gap);
            return;
        }
        const int side = ShorterSide(request_.area.GetSize());
        const double growth = std::max(0.0, std::min((side - 480) * 0.01, side * 0.045 - kHeaderRowHeight));
        regions_.header = TakeTop(rest_, CDPI::Scaled(static_cast<int>(kHeaderRowHeight + growth)), gap - 1);
    }

    void CutBattery() {
        Rect& header = regions_.header;
        const int height = header.Union(regions_.secondHeaderRow).height;
        const double keptWidth = header.width - height * request_.scale * 0.5 - request_.batteryWidth;
        regions_.battery = TakeRightOf(header, keptWidth, request_.batteryWidth);
        regions_.battery.y -= CDPI::Scaled(4);
        regions_.battery.height = height + CDPI::Scaled(4) + CDPI::Scaled(1);
        if (request_.compact.twoRows) regions_.secondHeaderRow.width = header.width;
    }

    void CutMemoryStrip() {
        Rect& header = regions_.header;
        const double buttonWidth = header.height * request_.scale * (request_.compact.narrow ? 0.85 : 1);
        regions_.memoryStrip =
            TakeRightOf(header, header.width - buttonWidth * request_.memoryCount - request_.gap, request_.gap);
    }

    void CutDisplays() {
        int height = request_.displayHeight;
        const bool leavesNoRoom = request_.area.height - height < CDPI::Scaled(110);
        if (leavesNoRoom) height = request_.area.height - CDPI::Scaled(80);
        isAllDisplays_ = leavesNoRoom || regions_.density == LayoutDensity::NoPage;
        regions_.displays = TakeTop(rest_, height, request_.gap);
    }

    int GetPathBarHeight() const {
        const double side = ShorterSide(request_.area.GetSize()), dpi = CDPI::GetScale();
        const double growth = std::max(0.0, std::min((side - dpi * 480) * 0.1, side * 0.05 / dpi - 40));
        return CDPI::Scaled(static_cast<int>(40 + growth));
    }

    void CutMenu() {
        const int height = request_.tabbed ? request_.menuHeight : GetPathBarHeight();
        const bool takesAll = isAllDisplays_ || height > rest_.height - 30;
        regions_.menu = TakeTop(rest_, takesAll ? rest_.height : height, request_.gap);
    }

    void CutGrips() {
        const RectPair parts = SplitRectAcrossRight(regions_.menu, CDPI::Scaled(kGripWidth), request_.gap);
        regions_.menu = parts.first;
        regions_.displayGrip = parts.second;
        if (!request_.tabbed || isAllDisplays_) return;

        const auto [upper, lower] = SplitRectDownRatio(parts.second, 0.5f, request_.gap);
        const int mostHeight = CDPI::Scaled(kMostGripHeight);
        regions_.displayGrip = upper.Shrunk({.bottom = std::max(0, upper.height - mostHeight)});
        regions_.menuGrip = lower.Shrunk({.top = std::max(0, lower.height - mostHeight)});
    }

    void DivideMenu() {
        const auto countIfChoice = [](int count) { return count > 1 ? count : 0; };
        const int upperCount = countIfChoice(request_.instanceCount) + countIfChoice(request_.coreCount);
        if (regions_.density != LayoutDensity::Normal) {
            regions_.upperMenu = regions_.menu;
        } else if (upperCount == 0) {
            regions_.lowerMenu = regions_.menu;
        } else {
            ShareMenu(std::clamp(static_cast<double>(upperCount) / (upperCount + request_.pageCount), 0.2, 0.8));
        }
        if (isAllDisplays_ && !regions_.upperMenu.IsEmpty()) {
            regions_.upperMenu.height = request_.area.Bottom() - regions_.upperMenu.y;
        }
    }

    // One above the other, or side by side where that would make a row too flat.
    void ShareMenu(double upperShare) {
        const Rect& menu = regions_.menu;
        const int leastHeight = CDPI::Scaled(kLeastMenuRowHeight);
        const int rowGap = std::max(1, std::min(static_cast<int>((menu.height - 20) * 0.07), request_.gap));
        const int upperHeight = std::min(std::max(static_cast<int>(menu.height * upperShare), leastHeight),
                                         menu.height - leastHeight - rowGap);
        const RectPair parts = upperHeight >= leastHeight
                                   ? SplitRectDown(menu, upperHeight, rowGap)
                                   : SplitRectAcross(menu, static_cast<int>(menu.width * upperShare), request_.gap);
        regions_.upperMenu = parts.first;
        regions_.lowerMenu = parts.second;
    }

    const RegionRequest& request_;
    Rect rest_;
    WindowRegions regions_;
    bool isAllDisplays_ = false;  // the menu is all that is left below them
};

}  // namespace

CompactHeader ChooseCompactHeader(Size window, bool hasBattery) {
    const bool isUpright = window.height > window.width * 1.25;
    if (!isUpright || window.width >= CDPI::Scaled(780)) return {};
    if (window.width < CDPI::Scaled(630)) return {.twoRows = true, .narrow = true};
    if (window.width < CDPI::Scaled(720)) return {.twoRows = true, .narrow = hasBattery};
    return {.twoRows = false, .narrow = true};
}

RegionSpacing ChooseSpacing(Size window, bool displaysOnly, bool fingerRoom) {
    const int side = ShorterSide(window);
    const int border = displaysOnly ? 0 : std::clamp(static_cast<int>((side - 240) * 0.015), 1, 6);
    return {.border = border + (fingerRoom ? CDPI::Scaled(8) : 0), .gap = std::clamp(side / 100, 1, CDPI::Scaled(8))};
}

LayoutDensity GetLayoutDensity(Size page) {
    if (page.height < kLeastPageHeight) return LayoutDensity::NoPage;
    return page.width * page.height < kSmallPageArea ? LayoutDensity::Small : LayoutDensity::Normal;
}

WindowRegions LayoutRegions(const RegionRequest& request) {
    const WindowRegions trial = CRegionCutter(request, LayoutDensity::Normal).Cut();
    return CRegionCutter(request, GetLayoutDensity(trial.page.GetSize())).Cut();
}

}  // namespace nfgui
