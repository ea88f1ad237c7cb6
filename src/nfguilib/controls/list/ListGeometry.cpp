#include "nfguilib/controls/list/ListGeometry.h"

#include <algorithm>

#include "nfguilib/layout/SpaceEvenly.h"
#include "nfguilib/layout/SplitRect.h"

namespace nfgui {
namespace {

constexpr int kGap = 2;  // between entries, and before the scroll bar
constexpr double kRowPerTextHeight = 1.2;
constexpr double kSingleEntryInset = 0.2;  // of the shorter side

int CountSlots(const CListControlParams& params, const Rect& area, int typeFaceHeight) {
    if (area.IsEmpty()) return 0;
    if (params.horizontal) return params.columns < 1 ? 0 : area.width / std::max(area.width / params.columns, 1);
    const double rowHeight = std::max(params.rowScale * (typeFaceHeight * kRowPerTextHeight), 0.0);
    return static_cast<int>(area.height / (rowHeight + kGap));
}

}  // namespace

// A horizontal list is laid out as a vertical one with the axes exchanged, and so is a horizontal grid.
void CListGeometry::ArrangeList(const CListControlParams& params, const Rect& area, int entryCount,
                                int typeFaceHeight) {
    *this = {};
    area_ = area;
    isHorizontal_ = params.horizontal;
    int slotCount = CountSlots(params, area, typeFaceHeight);
    if (params.fillToCount) slotCount = std::min(slotCount, entryCount);
    if (slotCount < 1) return;

    const auto turned = [this](const Rect& rect) { return isHorizontal_ ? Transposed(rect) : rect; };
    Rect rows = turned(area);
    const int barWidth = isHorizontal_ ? params.hScrollBarHeight : params.vScrollBarWidth;
    if (barWidth > 0 && entryCount > slotCount) {
        scrollBar_ = turned({rows.Right() - barWidth, rows.y, barWidth, rows.height});
        rows.width -= barWidth + kGap;
    }

    // Each edge is rounded by itself, so that the rows fill the height exactly.
    pitch_ = static_cast<double>(rows.height + kGap) / slotCount;
    const auto topOf = [&](int slot) { return static_cast<int>(slot * pitch_ + rows.y + 0.5); };
    for (int slot = 0; slot < slotCount; ++slot) {
        slots_.push_back(turned(Rect::FromEdges(rows.x, topOf(slot), rows.Right(), topOf(slot + 1) - kGap)));
    }
}

void CListGeometry::ArrangeGrid(const CListControlParams& params, const Rect& area, int entryCount) {
    MakeEmptyCells(area, entryCount);
    if (params.horizontal && params.centreSingleEntry && entryCount == 1) {
        slots_[0] = area.Shrunk(Insets::All(static_cast<int>(kSingleEntryInset * std::min(area.width, area.height))));
        return;
    }
    const auto turned = [&](const Rect& rect) { return params.horizontal ? Transposed(rect) : rect; };
    const int lineCount = params.horizontal ? params.rows : params.columns;
    const int cellsPerLine = params.horizontal ? params.columns : params.rows;
    CLayout_SpaceEvenly_Across lines(turned(area), lineCount, kGap);
    int placed = 0;
    for (int line = 0; line < lineCount; ++line) {
        const bool isShort = params.balanceGrid && entryCount - placed < (lineCount - line) * cellsPerLine;
        const int cellCount = isShort ? cellsPerLine - 1 : cellsPerLine;
        CLayout_SpaceEvenly_Down cells(lines.NextCell(), cellCount, kGap);
        for (int i = 0; i < cellCount && placed < entryCount; ++i) GetSlot(placed++) = turned(cells.NextCell());
    }
}

void CListGeometry::MakeEmptyCells(const Rect& area, int entryCount) {
    *this = {};
    area_ = area;
    hasCells_ = true;
    slots_.resize(static_cast<size_t>(std::max(entryCount, 0)));
}

int CListGeometry::FindSlotAt(Point point) const {
    if (hasCells_) {
        const auto found = std::ranges::find_if(slots_, [&](const Rect& cell) { return cell.Contains(point); });
        return found == slots_.end() ? -1 : static_cast<int>(found - slots_.begin());
    }
    if (slots_.empty() || !area_.Grown({0, 0, 1, 1}).Contains(point)) return -1;
    const int along = isHorizontal_ ? point.x - area_.x : point.y - area_.y;
    return std::min(static_cast<int>(along / pitch_), GetSlotCount() - 1);
}

}  // namespace nfgui
