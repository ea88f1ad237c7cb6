#pragma once

#include <climits>
#include <span>
#include <vector>

#include "nfguivis/meters/objects/FlexMetersGradient.h"

namespace nfgui {

// How the trace looks. Gradients are reversed: position 0 is the bottom of the plot.
struct SpectrumColours {
    CNfGradient peakHold{{.stripeFactor = 1.0f, .reversed = true}, {{0x166200, 400}, {0x2A9201, 1000}}};
    CNfGradient body{{.stripeFactor = 0.8f, .reversed = true}, {{0x18AB00, 0}, {0x4EFF31, 1000}}};
    Pixel cap = 0xCEFFA6;
};

struct SpectrumLayer {
    int firstColumn = 0, endColumn = INT_MAX;
    SpectrumColours colours;
};

// Paints a spectrum, one column for each pixel: from the bottom its body, a cap that reaches down to its neighbours so
// that the trace is one line, the held peak, and above that the grid.
class CSpectrumV3_Draw {
public:
    // Of layers that overlap, the later one counts; columns outside all of them look like the first.
    void Setup(Size plot, std::span<const SpectrumLayer> layers, bool monochrome);

    // The background. Colour 0 is the usual grey.
    CBitmapDC& GetGridBitmap() { return grid_; }
    void DrawGridRow(int row, Pixel colour = 0);
    void DrawGridColumn(int column, Pixel colour = 0, int firstRow = 0);
    void KeepLegible(const Rect& label);  // a place in the grid where traces are dimmed

    // Heights count from the bottom. Right of the last one only the grid shows. The plot must lie inside the target.
    void DrawColumns(CBitmapDC& target, Point origin, std::span<const int> levels, std::span<const int> holds);

private:
    struct DrawLayer {
        CFlexMeters_Gradient peakHold, body;
        Pixel cap = 0;
    };
    struct Run {  // columns of one layer
        int first, end;
        size_t layer;
    };

    void MeasureColumns(std::span<const int> levels, std::span<const int> holds);
    void DimBehindLabels(CBitmapDC& target, Point origin) const;

    CBitmapDC grid_;
    std::vector<Rect> labels_;
    std::vector<DrawLayer> layers_;
    std::vector<Run> runs_;
    std::vector<int> bodyTops_, capTops_, holdTops_;
};

}  // namespace nfgui
