#pragma once

#include <string>

#include "nfguilib/graphics/Drawing.h"

struct CNfMeterSource;

namespace nfgui {

class CSkinBase;

// Where an object is drawn: the meter's top left corner lies at `origin`.
struct FlexCanvas {
    CBitmapDC& bitmap;
    Point origin;
    const CBitmapDC* background = nullptr;  // what lies under the meter, from its corner; absent until it is saved
};

// One element in the row of a CFlexMeters.
class CFlexMeters_Object {
public:
    enum class Kind { Bar = 1, Scale = 2, Text = 4 };

    virtual ~CFlexMeters_Object() = default;

    virtual Kind GetKind() const = 0;
    virtual bool TakesPartInSpacing() const { return true; }  // and stands inside a group's frame
    // After the layout, and after a change of colours. The object before it may have done the same work already.
    virtual void Prepare(const CFlexMeters_Object* /*previous*/) {}
    virtual void Invalidate() = 0;  // what it drew is gone
    // Draws what has changed since the last time, and answers that area of the meter.
    virtual Rect Draw(const FlexCanvas& canvas) = 0;

    Rect GetRect() const { return GetPart(0, length); }
    Rect GetPart(int from, int to) const {  // pixels along the bar
        return horizontal ? Rect{offset + from, position, to - from, thickness}
                          : Rect{position, offset + from, thickness, to - from};
    }

    // Its room in the row.
    int sizeShare = 100;    // percent
    int fixedSize = 0;      // pixels; wins over the share
    int groupGapShare = 0;  // percent; when not 0 its group ends here, and this gap follows

    std::string name;  // its tooltip
    std::string groupName;
    const CNfMeterSource* source = nullptr;  // what it was made from, if anything

    // Written by the meter.
    int index = 0;
    bool visible = true;
    bool horizontal = false;  // objects lie above each other
    int position = 0;         // these two across the bar
    int thickness = 0;
    int offset = 0;  // and these along it
    int length = 0;
    const CSkinBase* skin = nullptr;
};

}  // namespace nfgui
