#include "nfguipages/displays/views/MeterCells.h"

#include <algorithm>
#include <cstdint>

namespace nfgui {
namespace {

using Run = std::pair<int64_t, int64_t>;  // of rows or columns; its end is excluded

bool Holds(const CNfMeterLayoutCell& cell, int groupId) {
    const auto covers = [groupId](const std::pair<int, int>& range) {
        return groupId >= range.first && groupId <= range.second;
    };
    return std::ranges::any_of(cell.ranges, covers) != (cell.inverted != 0);
}

// One axis of a grid, in which only the rows or columns count that some cell covers.
class CGridAxis {
public:
    explicit CGridAxis(std::vector<Run> runs) : runs_(std::move(runs)) { std::ranges::sort(runs_); }

    // The pixels of a cell, when the whole axis lies from `start` for `length`.
    std::pair<int, int> Place(Run cell, int start, int length) const {
        const double scale = length / static_cast<double>(CountBefore(INT64_MAX));
        const int from = static_cast<int>(static_cast<double>(CountBefore(cell.first)) * scale);
        return {start + from, static_cast<int>(static_cast<double>(CountBefore(cell.second)) * scale + 0.5) - from};
    }

private:
    int64_t CountBefore(int64_t line) const {
        int64_t count = 0, reached = INT32_MIN;
        for (const auto& [first, end] : runs_) {
            count += std::max<int64_t>(std::min(end, line) - std::min(std::max(first, reached), line), 0);
            reached = std::max(reached, end);
        }
        return count;
    }

    std::vector<Run> runs_;
};

Rect FitAspect(const Rect& area, const CNfMeterLayoutGrid& grid) {
    const double width = area.width, height = area.height;
    const int side = grid.fitMaxRatio > 0 ? static_cast<int>(std::max(width - height * grid.fitMaxRatio, 0.0) / 2) : 0;
    const int above = grid.fitMinRatio > 0 ? static_cast<int>(std::max(height - width / grid.fitMinRatio, 0.0) / 2) : 0;
    return side > 0 ? area.Shrunk({side, 0, side, 0}) : area.Shrunk({0, above, 0, above});
}

}  // namespace

std::vector<MeterCell> ArrangeMeterCells(const CNfMeterData& data, const CNfMeterLayoutGrid* grid, const Rect& area) {
    std::vector<const CNfMeterSource*> shown;
    for (const uint16_t index : data.order) {
        if (index < data.sources.size()) shown.push_back(&data.sources[index]);
    }
    if (!grid) return {{.rect = area, .sources = shown}};

    std::vector<MeterCell> cells;
    std::vector<Run> columns, rows;
    for (const CNfMeterLayoutCell& each : grid->cells) {
        MeterCell cell{.horizontal = each.horizontal != 0, .hasLabels = each.labels != 0, .hasScale = each.scale != 0};
        for (const CNfMeterSource* source : shown) {
            if (Holds(each, source->groupId)) cell.sources.push_back(source);
        }
        if (cell.sources.empty() || each.right <= each.left || each.bottom <= each.top) continue;
        cells.push_back(std::move(cell));
        columns.emplace_back(each.left, each.right);
        rows.emplace_back(each.top, each.bottom);
    }
    const Rect room = FitAspect(area, *grid);
    if (cells.empty()) return {{.rect = room}};

    const CGridAxis across(columns), down(rows);
    for (size_t i = 0; i < cells.size(); ++i) {
        const auto [x, width] = across.Place(columns[i], room.x, room.width);
        const auto [y, height] = down.Place(rows[i], room.y, room.height);
        cells[i].rect = {x, y, width, height};
    }
    return cells;
}

}  // namespace nfgui
