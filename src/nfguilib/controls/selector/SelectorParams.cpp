#include "nfguilib/controls/selector/SelectorParams.h"

#include <algorithm>

#include "nfguilib/layout/SpaceEvenly.h"

namespace nfgui {
namespace {

constexpr int kListFramePixels = 8;  // both sides together
constexpr float kAspectFactors[] = {1, 1.33f, 0.75f, 1.66f, 0.5f};
constexpr int kNarrowCellPixels = 60;
constexpr double kUprightAspect = 0.5;  // below it a list is better than a drop list, however crowded
constexpr double kGapShare = 0.15;

SelectorGrid ArrangeList(const CSelectorParams& params, Size room, int count, float aspect) {
    const GridChoice choice = TryGridAspect({}, room, count, aspect);
    const Size cell = {room.width / choice.columns, room.height / choice.rows};
    const bool isTooUpright =
        count > 1 && cell.width < kNarrowCellPixels && cell.width < params.listMaxAspect * cell.height;
    return {choice.columns, choice.rows,
            cell.width >= params.minListCell.width && cell.height >= params.minListCell.height &&
                choice.columns <= params.maxListColumns && choice.rows <= params.maxListRows && !isTooUpright};
}

}  // namespace

SelectorGrid FitGrid(const CSelectorParams& params, int count) {
    if (!params.gridAllowed || count < 1) return {};
    for (int rows = 1; rows <= params.maxGridRows; ++rows) {
        const int columns = (count + rows - 1) / rows;
        const Size cell = {params.rect.width / columns, params.rect.height / rows};
        if (rows > 1 && cell.height < params.minGridCell.height) break;
        if (cell.width < params.minGridCell.width || cell.width < params.minGridAspect * cell.height) continue;
        return {columns, rows, rows <= columns || params.allowTallGrid};
    }
    return {};
}

SelectorGrid FitList(const CSelectorParams& params, int count) {
    if (!params.listAllowed) return {};
    if (count < 1) return {1, 1, true};
    const Size room = {params.rect.width - kListFramePixels, params.rect.height - kListFramePixels};
    for (const float factor : kAspectFactors) {
        if (const SelectorGrid list = ArrangeList(params, room, count, factor * params.listAspect); list.fits)
            return list;
    }
    SelectorGrid crowded = ArrangeList(params, room, count, params.listAspect);
    crowded.fits = room.width < kUprightAspect * room.height;
    return crowded;
}

std::vector<Rect> PlaceGridButtons(const CSelectorParams& params, const SelectorGrid& grid, int count,
                                   const Insets& faceMargins) {
    const Rect& area = params.rect;
    const int gap = static_cast<int>(kGapShare * std::min(area.width / grid.columns, area.height / grid.rows));
    CLayout_SpaceEvenly_Down rows(area, grid.rows, std::max(gap, 2 * faceMargins.top));
    std::vector<Rect> cells;
    for (int rowsLeft = grid.rows; rowsLeft > 0; --rowsLeft) {
        const int itemsLeft = count - static_cast<int>(cells.size());
        const bool isShort = params.balanceRows && itemsLeft < grid.columns * rowsLeft;
        const int columns = std::max(grid.columns - isShort, 1);
        CLayout_SpaceEvenly_Across row(rows.NextCell(), columns, std::max(gap, faceMargins.Horizontal()));
        for (int i = 0; i < std::min(columns, itemsLeft); ++i) cells.push_back(row.NextCell().Grown(faceMargins));
    }
    return cells;
}

}  // namespace nfgui
