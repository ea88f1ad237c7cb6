#pragma once

#include <optional>
#include <vector>

#include "nfguilib/controls/list/ListControlParams.h"

namespace nfgui {

// Where the entries of a list control stand, in the control's own coordinates. A slot is a place for one entry: the
// first slot shows the first visible entry, and in a grid every entry has one.
class CListGeometry {
public:
    void ArrangeList(const CListControlParams& params, const Rect& area, int entryCount, int typeFaceHeight);
    void ArrangeGrid(const CListControlParams& params, const Rect& area, int entryCount);
    void MakeEmptyCells(const Rect& area, int entryCount);  // for someone else to place

    bool HasCells() const { return hasCells_; }
    const Rect& GetArea() const { return area_; }  // with the scroll bar
    const std::optional<Rect>& GetScrollBarRect() const { return scrollBar_; }
    double GetPitch() const { return pitch_; }  // from one row or column of a list to the next

    int GetSlotCount() const { return static_cast<int>(slots_.size()); }
    Rect& GetSlot(int slot) { return slots_.at(static_cast<size_t>(slot)); }
    const Rect& GetSlot(int slot) const { return slots_.at(static_cast<size_t>(slot)); }
    int FindSlotAt(Point point) const;  // -1 for none; in a list the gaps count as the entry before them

private:
    Rect area_;
    bool hasCells_ = false;
    bool isHorizontal_ = false;
    double pitch_ = 0;
    std::optional<Rect> scrollBar_;
    std::vector<Rect> slots_;
};

}  // namespace nfgui
