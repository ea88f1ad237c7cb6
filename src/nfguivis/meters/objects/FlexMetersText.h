#pragma once

#include <optional>
#include <vector>

#include "nfcommonlib/text/StringAbbr.h"
#include "nfguivis/meters/objects/FlexMetersObject.h"

namespace nfgui {

// Texts in the place of a bar: cells that share its length.
class CFlexMeters_TextObject : public CFlexMeters_Object {
public:
    static constexpr size_t kMaxCells = 8;

    // Colours are 0xRRGGBB.
    struct Cell {
        int weight = 100;
        int fontSize = 100000;  // before the display scale; never more than the cell holds
        Pixel backgroundColour = 0;
        Pixel textColour = 0xFFFFFF;
        Pixel shadowColour = 0;
        CStringAbbr text;
        bool operator==(const Cell&) const = default;
    };

    Kind GetKind() const override { return Kind::Text; }
    void Prepare(const CFlexMeters_Object* previous) override;
    void Invalidate() override;
    Rect Draw(const FlexCanvas& canvas) override;

    std::vector<Cell> cells;  // their number and weights count from the next Prepare

private:
    struct Placed {
        Rect rect;
        std::optional<Cell> drawn;
    };

    void DrawCell(CBitmapDC& target, const Rect& area, const Cell& cell) const;

    std::vector<Placed> placed_;
};

}  // namespace nfgui
