#include "nfguipages/pages/builder/PageGrid.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>
#include <utility>

#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfguilib/layout/SpaceEvenly.h"

namespace nfgui {
namespace {

using Entries = std::span<const GridEntry>;

constexpr int kShortPagePixels = 90;
constexpr int kLeastSidewaysCellPixels = 60;
constexpr int kLongestOpeningGroup = 6;
constexpr double kLeastFilledHeight = 0.6;
constexpr double kLeastLegibleShare = 0.7;  // of the least row height

// --- Groups ----------------------------------------------------------------------------------------------------------

int GroupLengthAt(Entries entries, size_t first) {
    size_t end = first + 1;
    while (end < entries.size() && !entries[end].IsBreak()) ++end;
    return static_cast<int>(end - first);
}

// What stands before the first break counts as no group: it may flow over several columns, unless it is short and
// others follow.
struct GroupStatistics {
    explicit GroupStatistics(Entries entries) : cellCount(static_cast<int>(entries.size())) {
        std::map<int, int> countByLength;
        int lastLength = 0;
        for (size_t i = 0; i < entries.size(); ++i) {
            if (!entries[i].IsBreak()) continue;
            lastLength = GroupLengthAt(entries, i);
            ++countByLength[lastLength];
            ++cellCount;
            longest = std::max(longest, lastLength);
        }
        const int opening = countByLength.empty() ? 0 : GroupLengthAt(entries, 0);
        if (opening <= kLongestOpeningGroup) longest = std::max(longest, opening);

        int commonest = 0;
        int highestCount = 2;
        for (const auto& [length, count] : countByLength) {
            if (count < highestCount) continue;
            highestCount = count;
            commonest = length;
        }
        if (commonest >= 3 && commonest == lastLength && countByLength.size() >= 2) seriesLength = commonest;
    }

    int cellCount;  // every break costs an empty one
    int longest = 0;
    int seriesLength = 0;  // the page ends in equal groups of this length, such as one for each band; 0: it does not
};

// --- Cells -----------------------------------------------------------------------------------------------------------

struct Shape {
    int columns;
    int rows;
};

// The entries' indexes, down each column.
struct Cells {
    static constexpr int kEmpty = -1;
    static constexpr int kSpacer = -2;

    explicit Cells(Shape of) : shape(of), indexes(static_cast<size_t>(of.columns) * of.rows, kEmpty) {}

    int& At(int column, int row) { return indexes[column * shape.rows + row]; }
    int At(int column, int row) const { return indexes[column * shape.rows + row]; }
    std::span<const int> GetColumn(int column) const {
        return std::span(indexes).subspan(static_cast<size_t>(column) * shape.rows, shape.rows);
    }

    Cells Transposed() const {
        Cells turned({shape.rows, shape.columns});
        for (int column = 0; column < shape.columns; ++column) {
            for (int row = 0; row < shape.rows; ++row) turned.At(row, column) = At(column, row);
        }
        return turned;
    }

    // Without empty columns, and without empty rows at the bottom.
    Cells Compacted() const {
        std::vector<int> usedColumns;
        int usedRows = 0;
        for (int column = 0; column < shape.columns; ++column) {
            int end = shape.rows;
            while (end > 0 && At(column, end - 1) < 0) --end;
            if (end > 0) usedColumns.push_back(column);
            usedRows = std::max(usedRows, end);
        }
        Cells compact({static_cast<int>(usedColumns.size()), usedRows});
        for (int column = 0; column < compact.shape.columns; ++column) {
            for (int row = 0; row < usedRows; ++row) compact.At(column, row) = At(usedColumns[column], row);
        }
        return compact;
    }

    Shape shape;
    std::vector<int> indexes;
};

// One try to place all entries in a grid of a given shape.
class CGroupPlacer {
public:
    CGroupPlacer(Entries entries, const GroupStatistics& groups, bool headed, Shape shape)
        : entries_(entries), groups_(groups), headed_(headed), cells_(shape), rows_(shape.rows) {}

    std::optional<Cells> PlaceAll() {
        for (size_t i = 0; i < entries_.size(); ++i) {
            const GridEntry& entry = entries_[i];
            if (entry.columnBreak) {
                MoveToNextColumn(!entry.isHeading);
            } else if (entry.sectionBreak && !StartGroup(entry, GroupLengthAt(entries_, i))) {
                return std::nullopt;
            }
            if (headed_ && !entry.isHeading && IsAtEmptyTop()) cells_.indexes[cursor_++] = Cells::kSpacer;
            if (!IsEmpty(cursor_)) return std::nullopt;
            cells_.indexes[cursor_++] = static_cast<int>(i);
        }
        return cells_;
    }

private:
    int GetCellCount() const { return static_cast<int>(cells_.indexes.size()); }
    bool IsEmpty(int cell) const { return cell < GetCellCount() && cells_.indexes[cell] == Cells::kEmpty; }
    bool IsAtEmptyTop() const { return cursor_ % rows_ == 0 && IsEmpty(cursor_); }
    void MoveToNextColumn(bool belowTop) { cursor_ = (cursor_ / rows_ + 1) * rows_ + (belowTop ? 1 : 0); }

    bool StartGroup(const GridEntry& first, int length) {
        if (IsAtEmptyTop()) return true;
        if (IsEmpty(cursor_)) cells_.indexes[cursor_] = Cells::kSpacer;
        if (++cursor_ >= GetCellCount()) return false;

        const bool fitsBelow = rows_ - cursor_ % rows_ >= length;
        if (headed_) {
            if (!fitsBelow) MoveToNextColumn(!first.isHeading);
        } else if (length == groups_.seriesLength) {
            if (std::exchange(isFirstOfSeries_, false) || !fitsBelow) MoveToNextColumn(false);
        } else {
            cursor_ = FindRoom(length);
        }
        return true;
    }

    // The first of that many empty cells below each other; past the end when there are none.
    int FindRoom(int length) const {
        int run = 0;
        for (int cell = 0; cell < GetCellCount(); ++cell) {
            if (cell % rows_ == 0) run = 0;
            run = IsEmpty(cell) ? run + 1 : 0;
            if (run == length) return cell - length + 1;
        }
        return GetCellCount();
    }

    const Entries entries_;
    const GroupStatistics& groups_;
    const bool headed_;
    Cells cells_;
    const int rows_;
    int cursor_ = 0;
    bool isFirstOfSeries_ = true;
};

// --- The search ------------------------------------------------------------------------------------------------------

class CGridSearch {
public:
    CGridSearch(Entries entries, const Rect& area, const CVoDivPageSettings& settings, const GridRules& rules)
        : entries_(entries), groups_(entries), area_(area), settings_(settings), rules_(rules) {}

    std::vector<Rect> Run() {
        Arrange(GuessShape(true));
        const double filledHeight = (cells_.shape.rows - 1) * gap_.height + cells_.shape.rows * cellHeight_;
        const int room = area_.height - 2 * rules_.margin;
        if (cells_.shape.columns >= 4 && room * kLeastFilledHeight > static_cast<int>(filledHeight)) {
            Arrange(GuessShape(false));
        }
        if (cellHeight_ < kLeastLegibleShare * settings_.minRowHeight) SpreadOverMoreColumns();
        return GetRects();
    }

private:
    enum class Side { Left, Centre, Right };

    // Half as many cells again as are needed, as more columns or as more rows.
    Shape GuessShape(bool isWide) const {
        const double across = area_.width / double{rules_.headed ? settings_.headedAspect : settings_.plainAspect};
        const double density = std::sqrt(groups_.cellCount / (area_.height * across));
        const auto count = [](double cells) { return std::max(1, static_cast<int>(cells)); };
        const double columns = density * across;
        const double rows = density * area_.height;
        Shape shape = isWide ? Shape{count(1.5 * columns) + 1, count(rows)} : Shape{count(columns), count(1.5 * rows)};

        const int longest = groups_.longest;
        const bool hasRoom = shape.rows < longest && area_.height / longest >= settings_.minRowHeight;
        if (hasRoom || shape.rows == longest - 1) shape.rows = longest;
        return shape;
    }

    // Narrow cells can still be read, where very flat ones cannot.
    void SpreadOverMoreColumns() {
        const int rows = std::max(groups_.longest, area_.height / settings_.minRowHeight - 1);
        if (rows < 1 || rows >= cells_.shape.rows) return;
        const Shape shape = {static_cast<int>(entries_.size()), rows};
        if (area_.width / Fill(shape).Compacted().shape.columns >= kLeastSidewaysCellPixels) Arrange(shape);
    }

    Cells Fill(Shape shape) const {
        for (const Shape more : {Shape{0, 0}, Shape{0, 1}, Shape{1, 1}}) {
            shape = {shape.columns + more.columns, shape.rows + more.rows};
            if (auto cells = CGroupPlacer(entries_, groups_, rules_.headed, shape).PlaceAll()) return *cells;
        }
        DebugPrintf("GIVE UP, retries=%i\n", 3);
        const int count = static_cast<int>(entries_.size());
        Cells cells({shape.columns, (count + shape.columns - 1) / shape.columns});
        for (int i = 0; i < count; ++i) cells.indexes[i] = i;
        return cells;
    }

    void Arrange(Shape shape) {
        Cells cells = Fill(shape);
        const Shape used = cells.Compacted().shape;
        isSideways_ = used.rows < used.columns && used.rows < groups_.longest;
        if (isSideways_) {
            DebugPrintf("SIDEWAYS 2\n");
            cells = Fill({cells.shape.rows, cells.shape.columns}).Transposed();
            if (area_.width / cells.Compacted().shape.columns < kLeastSidewaysCellPixels) {
                DebugPrintf("disallow sideways\n");
                isSideways_ = false;
                cells = Fill(cells.shape);
            }
        }
        cells_ = cells.Compacted();
        ChooseGaps();
        ChooseCellSize();
    }

    void ChooseGaps() {
        const int rowPitch = area_.height / cells_.shape.rows;
        const int columnPitch = area_.width / cells_.shape.columns;
        int across = static_cast<int>(columnPitch * 0.03);
        int down = std::clamp(static_cast<int>(rowPitch * 0.1 - 2), 1, 4);
        if (isSideways_) {
            across = 3;
            down = std::clamp(static_cast<int>(area_.height * 0.03 - 2), 0, 10);
        }
        gap_ = {static_cast<int>(1.5 * across), 2 + static_cast<int>(1.5 * down)};
    }

    bool HasSlider(int column) const {
        return std::ranges::any_of(cells_.GetColumn(column), [this](int i) { return i >= 0 && entries_[i].isSlider; });
    }

    // A finger that drags a slider needs room beside it.
    int ChooseSideAndWidth() {
        const bool mindsEdges = settings_.touch && cells_.shape.columns > 3;
        const bool left = mindsEdges && rules_.checksLeftEdge && HasSlider(0);
        const bool right = mindsEdges && HasSlider(cells_.shape.columns - 1);
        side_ = left == right ? Side::Centre : left ? Side::Right : Side::Left;
        if (!left && !right) return area_.width - rules_.margin;
        return static_cast<int>(area_.width * (left && right ? 0.8 : 0.9));
    }

    void ChooseCellSize() {
        const Size usable = {ChooseSideAndWidth(), area_.height - rules_.margin};
        const int width = (usable.width + gap_.width) / cells_.shape.columns - gap_.width;
        const int height = (usable.height + gap_.height) / cells_.shape.rows - gap_.height;
        cellWidth_ = width;
        cellHeight_ = height;
        if (!rules_.limitsCellSize) return;
        const int tallest = static_cast<int>(std::clamp(usable.height * 0.3, 30.0, 70.0) * settings_.scale);
        cellWidth_ = std::min(width, usable.width - 40);
        cellHeight_ = std::min<double>(std::min(height, tallest), cellWidth_ / (0.8 * settings_.cellAspect));
    }

    std::vector<Rect> GetRects() const {
        const double pitchAcross = cellWidth_ + gap_.width;
        const double pitchDown = cellHeight_ + gap_.height;
        const Rect inner = area_.Shrunk(Insets::All(rules_.margin));
        const int spareWidth = inner.width - static_cast<int>(pitchAcross * cells_.shape.columns - gap_.width);
        const int spareHeight = inner.height - static_cast<int>(pitchDown * cells_.shape.rows - gap_.height);
        const int left = inner.x + (side_ == Side::Left ? 0 : side_ == Side::Right ? spareWidth : spareWidth / 2);
        const int top = inner.y + spareHeight / 2;
        const Size size = {static_cast<int>(cellWidth_), static_cast<int>(cellHeight_)};

        std::vector<Rect> rects(entries_.size());
        for (int column = 0; column < cells_.shape.columns && !size.IsEmpty(); ++column) {
            for (int row = 0; row < cells_.shape.rows; ++row) {
                const Point offset = {static_cast<int>(pitchAcross * column), static_cast<int>(pitchDown * row)};
                if (const int i = cells_.At(column, row); i >= 0) rects[i] = Rect::At(Point{left, top} + offset, size);
            }
        }
        return rects;
    }

    const Entries entries_;
    const GroupStatistics groups_;
    const Rect area_;
    const CVoDivPageSettings& settings_;
    const GridRules& rules_;

    Cells cells_{{0, 0}};
    bool isSideways_ = false;
    Size gap_;
    Side side_ = Side::Centre;
    double cellWidth_ = 0;
    double cellHeight_ = 0;
};

// There is no room for groups.
std::vector<Rect> LayOutShortPage(int count, const Rect& area, int margin, float scale) {
    const int gap = static_cast<int>(scale * 4);
    CLayout_SpaceEvenly_Grid grid;
    grid.Arrange(area.Shrunk(Insets::All(margin)), count,
                 {.aspect = 5,
                  .maxRows = std::max(1, area.height / 25),
                  .maxColumns = 10,
                  .gapAcross = gap,
                  .gapDown = gap,
                  .columnsFirst = true});
    std::vector<Rect> rects;
    for (int i = 0; i < count; ++i) rects.push_back(grid.GetCell(i));
    return rects;
}

}  // namespace

std::vector<Rect> LayOutPageGrid(Entries entries, const Rect& area, const CVoDivPageSettings& settings,
                                 const GridRules& rules) {
    if (entries.empty() || area.Shrunk(Insets::All(rules.margin)).IsEmpty()) return std::vector<Rect>(entries.size());
    if (area.height < static_cast<int>(settings.scale * kShortPagePixels)) {
        return LayOutShortPage(static_cast<int>(entries.size()), area, rules.margin, settings.scale);
    }
    return CGridSearch(entries, area, settings, rules).Run();
}

}  // namespace nfgui
