#pragma once

#include <array>
#include <optional>

#include "nfguilib/graphics/Drawing.h"

namespace nfgui {

enum class FrameLayout {
    NineSlice = 0,
    VerticalThreePart = 1,    // a fixed piece between top and bottom, such as the lower edge of a title area
    HorizontalThreePart = 2,  // a fixed piece between left and right, such as the divider of a drop list
};

// Where a picture is cut for the three-part layouts: the edges of its two stretchable areas, as columns and rows of
// the picture. The fixed middle piece lies between the two.
struct ThreePartCuts {
    Insets topPart;
    Insets rest;
};

// Lets single corners come from a second picture, for a window that is square where it touches the screen's edge.
struct CornerChoice {
    enum : unsigned {
        kTopLeft = 1,
        kTopRight = 2,
        kBottomLeft = 4,
        kBottomRight = 8,
        // The pieces of that side are read one pixel further inside, which drops the picture's outermost line.
        kSkipLeft = 0x10,
        kSkipTop = 0x20,
        kSkipRight = 0x40,
        kSkipBottom = 0x80,
    };
    const CBitmapDC* alternative = nullptr;  // of the source's size; without it the flags do not count
    unsigned flags = 0;
};

// Top, bottom, left and right strip of a border. They never overlap, however small the size.
std::array<Rect, 4> BorderStrips(Size size, const Insets& widths);

// Stretches a small picture to any size without filtering: corners and fixed pieces are copied, and the gaps between
// them repeat one column or row. An empty source or size gives an empty result. A border needs a few strips of a large
// one: `part` names the part that is made.
class CFrameScaler {
public:
    CFrameScaler() = delete;

    // By layout; `extent` is where the centre of the middle piece goes.
    [[nodiscard]] static CBitmapDC ScaleFrame(const CBitmapDC& source, FrameLayout layout, int extent,
                                              const Insets& corners, const ThreePartCuts& cuts, Size size,
                                              bool hollow = false);

    // The gaps repeat the last column and row of the top left corner. A negative bottom inset leaves all below the top
    // corners transparent; `hollow` leaves the centre so.
    [[nodiscard]] static CBitmapDC ScaleNineSlice(const CBitmapDC& source, const Insets& corners, Size size,
                                                  bool hollow = false, CornerChoice choice = {},
                                                  std::optional<Rect> part = {});
    [[nodiscard]] static CBitmapDC ScaleVerticalThreePart(const CBitmapDC& source, const ThreePartCuts& cuts, Size size,
                                                          int middleCentreY, bool hollow = false,
                                                          CornerChoice choice = {}, std::optional<Rect> part = {});
    [[nodiscard]] static CBitmapDC ScaleHorizontalThreePart(const CBitmapDC& source, const ThreePartCuts& cuts,
                                                            Size size, int middleCentreX, CornerChoice choice = {});
};

}  // namespace nfgui
