#include "nfguilib/layout/SpaceEvenly.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "nfguilib/layout/SplitRect.h"

namespace nfgui {
namespace {

int Rounded(double value) {
    return static_cast<int>(value + 0.5);
}

}  // namespace

void CLayout_SpaceEvenly_Line::Init(const Rect& rect, int count, double gap, bool exactEnd) {
    if (count < 1) return;
    row_ = isDown_ ? Transposed(rect) : rect;
    gap_ = gap;
    exactEnd_ = exactEnd;
    pitch_ = (row_.width + gap) / count;
    cursor_ = 0;
}

Rect CLayout_SpaceEvenly_Line::GetCells(int first, int last) const {
    Rect cells = row_;
    cells.x = Rounded(first * pitch_ + row_.x);
    cells.width = exactEnd_ ? static_cast<int>(Rounded((last + 1) * pitch_ + row_.x) - cells.x - gap_)
                            : Rounded(pitch_ - gap_ + (last - first) * pitch_);
    return isDown_ ? Transposed(cells) : cells;
}

Rect CLayout_SpaceEvenly_Line::NextTwoCells() {
    cursor_ += 2;
    return GetCells(cursor_ - 2, cursor_ - 1);
}

GridChoice TryGridAspect(const CLayout_SpaceEvenly_GridParams& limits, Size size, int count, float aspect) {
    if (count < 1) return {};
    if (size.IsEmpty() || !(aspect > 0)) return {.columns = 1, .rows = count};
    const auto width = static_cast<float>(size.width);
    const auto height = static_cast<float>(size.height);
    const float rowsPerPixel = std::sqrt(static_cast<float>(count) / (height * (width / aspect)));
    const float idealColumns = rowsPerPixel * width / aspect;
    const float idealRows = rowsPerPixel * height;
    const auto nearest = [](float ideal) { return static_cast<int>(std::clamp(ideal + 0.49, 1.0, 1e6)); };

    GridChoice choice = {nearest(idealColumns), nearest(idealRows)};
    // The axis that has more cells makes up the difference.
    const bool isWide = idealColumns > idealRows;
    const int kept = isWide ? choice.rows : choice.columns;
    (isWide ? choice.columns : choice.rows) = (count + kept - 1) / kept;

    const Size cell = {size.width / choice.columns, size.height / choice.rows};
    const float cellAspect = static_cast<float>(cell.width) / static_cast<float>(std::max(cell.height, 1));
    choice.fits = cell.width >= limits.minCellSize.width && cell.height >= limits.minCellSize.height &&
                  choice.rows <= limits.maxRows && choice.columns <= limits.maxColumns &&
                  (count == 1 || (cellAspect >= limits.minAspect && cellAspect <= limits.maxAspect));
    return choice;
}

void CLayout_SpaceEvenly_Grid::Init(const Rect& rect, int count, int gap, float aspect) {
    limitsAddress_ = nullptr;
    Arrange(rect, count, {.aspect = aspect, .gapAcross = gap, .gapDown = gap});
    limitsAddress_ = nullptr;  // a caller's record may come to lie at that address
}

void CLayout_SpaceEvenly_Grid::ChooseColumnsRows(const Rect& rect, int count,
                                                 const CLayout_SpaceEvenly_GridParams& limits) {
    count_ = count;
    limitsAddress_ = &limits;
    choice_ = {limits.maxColumns, limits.maxRows};
    if (limits.fixedGrid) return;
    for (const float factor : {1.0f, 1.33f, 0.75f, 1.66f, 0.5f, 1.0f}) {  // when none fits, the wanted aspect it is
        choice_ = TryGridAspect(limits, rect.GetSize(), count, limits.aspect * factor);
        if (choice_.fits) return;
    }
}

void CLayout_SpaceEvenly_Grid::Arrange(const Rect& rect, int count, const CLayout_SpaceEvenly_GridParams& limits) {
    cursor_ = 0;
    if (count != count_ || &limits != limitsAddress_) ChooseColumnsRows(rect, count, limits);
    cells_.clear();

    // Columns first is rows first with the axes exchanged.
    const bool transposes = limits.columnsFirst;
    const int bandCount = transposes ? choice_.columns : choice_.rows;
    const int cellsPerBand = transposes ? choice_.rows : choice_.columns;
    const CLayout_SpaceEvenly_Down bands(transposes ? Transposed(rect) : rect, bandCount,
                                         transposes ? limits.gapAcross : limits.gapDown);
    for (int band = 0; band < bandCount; ++band) {
        const int left = count - static_cast<int>(cells_.size());
        const bool isShort = limits.balance && left < cellsPerBand * (bandCount - band);
        const int places = cellsPerBand - (isShort ? 1 : 0);
        CLayout_SpaceEvenly_Across row(bands.GetCell(band), places, transposes ? limits.gapDown : limits.gapAcross);
        for (int i = 0; i < std::min(places, left); ++i) {
            cells_.push_back(transposes ? Transposed(row.NextCell()) : row.NextCell());
        }
    }
}

Rect CLayout_SpaceEvenly_Grid::GetCell(int index) const {
    return index >= 0 && index < std::ssize(cells_) ? cells_[index] : Rect{};
}

}  // namespace nfgui
