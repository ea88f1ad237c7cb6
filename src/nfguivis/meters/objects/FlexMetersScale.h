#pragma once

#include <optional>
#include <string>
#include <vector>

#include "nfguivis/meters/objects/BaselineText.h"
#include "nfguivis/meters/objects/FlexMetersObject.h"

namespace nfgui {

// The scale beside bars: numbers, and ticks at the edge towards the bars. Values are in the unit of the numbers,
// usually dB.
class CFlexMeters_GradationObject : public CFlexMeters_Object {
public:
    struct Tick {
        int pixel = 0;  // along the bar
        float value = 0;
        bool isLabelled = false;
    };

    Kind GetKind() const override { return Kind::Scale; }
    bool TakesPartInSpacing() const override { return false; }
    void Prepare(const CFlexMeters_Object*) override { Invalidate(); }
    void Invalidate() override { drawnOffset_.reset(); }
    Rect Draw(const FlexCanvas& canvas) override;

    std::vector<Tick> GetTicks() const;  // those that have room
    std::string FormatLabel(float value) const;

    // Ticks run from top to bottom. The bar's length stands for `range`, and its full end for `valueOffset`, which
    // alone may change between draws.
    float top = 0, bottom = -60;
    float range = 60;
    float valueOffset = 0;
    float labelStep = 6;
    int subdivisions = 1;
    bool reverse = false;  // of a horizontal scale

    // With a base, a label shows base ^ (value / divisor) * multiplier.
    float conversionBase = 0, conversionDivisor = 1, conversionMultiplier = 1;
    bool showsMagnitude = false;
    bool showsPlusSign = false;

    BaselineTextStyle text;
    HorizontalAlign align = HorizontalAlign::Right;
    int textOffset = 10;  // from a tick down to the baseline of its label
    int labelIndent = 0;
    int extraLength = 0;         // beyond the end of the bars, for the last label
    int leadIn = 0;              // before their start, for the first
    Pixel backgroundColour = 0;  // while the meter has no background

    bool showsTicks = false;
    int tickOffset = 0;
    Pixel majorTickColour = 0xFFFFFF, minorTickColour = 0x808080;

private:
    void DrawLabel(CBitmapDC& target, Point start, const Rect& clip, const Tick& tick) const;

    std::optional<float> drawnOffset_;
};

}  // namespace nfgui
