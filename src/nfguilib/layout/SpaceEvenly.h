#pragma once

#include <vector>

#include "nfguilib/graphics/Drawing.h"

// Layouts that hand out equal cells: side by side, one below the other, or in a grid.
//
//     CLayout_SpaceEvenly_Across row(area, buttons.size(), 4);
//     for (auto& button : buttons) Place(button, row.NextCell());
namespace nfgui {

class CLayout_SpaceEvenly {
public:
    virtual Rect GetCell(int index) const = 0;
    virtual Rect GetCells(int first, int last) const = 0;  // one rectangle over them all
    Rect NextCell() { return GetCell(cursor_++); }
    virtual Rect NextTwoCells() = 0;

protected:
    ~CLayout_SpaceEvenly() = default;

    int cursor_ = 0;
};

// Cells along one axis.
class CLayout_SpaceEvenly_Line : public CLayout_SpaceEvenly {
public:
    // With an exact end all gaps are equal and the cells differ by a pixel; without, the other way round. A count below
    // 1 leaves the layout as it was.
    void Init(const Rect& rect, int count, double gap, bool exactEnd = true);

    Rect GetCell(int index) const override { return GetCells(index, index); }
    Rect GetCells(int first, int last) const override;
    Rect NextTwoCells() override;

protected:
    explicit CLayout_SpaceEvenly_Line(bool isDown) : isDown_(isDown) {}
    ~CLayout_SpaceEvenly_Line() = default;

private:
    bool isDown_;
    Rect row_;  // transposed when the cells go down
    double pitch_ = 0;
    double gap_ = 0;
    bool exactEnd_ = true;
};

class CLayout_SpaceEvenly_Across final : public CLayout_SpaceEvenly_Line {
public:
    CLayout_SpaceEvenly_Across() : CLayout_SpaceEvenly_Line(false) {}
    CLayout_SpaceEvenly_Across(const Rect& rect, int count, double gap, bool exactEnd = true)
        : CLayout_SpaceEvenly_Across() {
        Init(rect, count, gap, exactEnd);
    }
};

class CLayout_SpaceEvenly_Down final : public CLayout_SpaceEvenly_Line {
public:
    CLayout_SpaceEvenly_Down() : CLayout_SpaceEvenly_Line(true) {}
    CLayout_SpaceEvenly_Down(const Rect& rect, int count, double gap, bool exactEnd = true)
        : CLayout_SpaceEvenly_Down() {
        Init(rect, count, gap, exactEnd);
    }
};

struct CLayout_SpaceEvenly_GridParams {
    float aspect = 1;  // the wanted width over height of a cell
    Size minCellSize = {5, 5};
    int maxRows = 99;
    int maxColumns = 99;
    float minAspect = 0.01f;
    float maxAspect = 100;
    int gapAcross = 0;
    int gapDown = 0;
    bool balance = true;  // the first rows hold one cell less each, instead of the last being left short
    bool columnsFirst = false;
    bool fixedGrid = false;  // maxColumns by maxRows, whatever the count
};

struct GridChoice {
    int columns = 1;
    int rows = 1;
    bool fits = false;  // keeps the limits
};

// The columns and rows that give that many cells of about that aspect.
GridChoice TryGridAspect(const CLayout_SpaceEvenly_GridParams& limits, Size size, int count, float aspect);

class CLayout_SpaceEvenly_Grid final : public CLayout_SpaceEvenly {
public:
    void Init(const Rect& rect, int count, int gap, float aspect);
    // Called again with the same count and the same record, it keeps its columns and rows.
    void Arrange(const Rect& rect, int count, const CLayout_SpaceEvenly_GridParams& limits);
    void ChooseColumnsRows(const Rect& rect, int count, const CLayout_SpaceEvenly_GridParams& limits);

    int GetColumns() const { return choice_.columns; }
    int GetRows() const { return choice_.rows; }

    Rect GetCell(int index) const override;                                   // all zero where there is none
    Rect GetCells(int /*first*/, int /*last*/) const override { return {}; }  // a grid has no spans
    Rect NextTwoCells() override { return {}; }

private:
    GridChoice choice_;
    int count_ = -1;
    const void* limitsAddress_ = nullptr;  // only compared
    std::vector<Rect> cells_;
};

}  // namespace nfgui
