#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

#include "nfguilib/graphics/Drawing.h"

namespace nfgui {

class CTypeFace;

// The screen of an analogue oscilloscope. The beam lights the phosphor the more the slower it moves, and the glow fades
// from frame to frame. Levels count as in CScopeManagerV2's traces; full scale lies at 83 % of the half height.
//
// For each frame: DrawTrace, DrawLevelLine as often as wanted, Render.
class COscilloscope {
public:
    static constexpr int kHold = 64;  // the persistence at which nothing fades

    void SetRect(const Rect& rect);  // in the bitmap that it is rendered into; the screen is dark afterwards
    void SetPersistence(int persistence);
    void SetOverlay(std::string_view title, const CTypeFace* font, Point at);  // it glows on the screen too

    void DrawTrace(std::span<const int16_t> points);  // from edge to edge
    void DrawLevelLine(double level);
    void Render(CBitmapDC& target, bool monochrome = false);

private:
    float GetBeamBrightness(size_t pointCount) const;
    float RowOf(float level) const;
    void AddStroke(float x, float top, float bottom, float brightness);
    void Expose();
    void BurnInOverlay();

    Rect rect_;
    int persistence_ = 40;
    std::vector<uint16_t> phosphor_;  // row by row
    // The strokes of one trace, as the change of brightness from each row to the next. A stroke then costs the same
    // however long it is, and a composite has 32768 long ones.
    std::vector<float> strokeEdges_, rowLight_;
    CBitmapDC overlay_;
    Point overlayAt_;
};

}  // namespace nfgui
