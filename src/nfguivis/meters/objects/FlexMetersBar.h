#pragma once

#include <array>
#include <optional>

#include "nfguivis/meters/objects/Bevel.h"
#include "nfguivis/meters/objects/FlexMetersGradient.h"
#include "nfguivis/meters/objects/FlexMetersObject.h"

namespace nfgui {

// A level bar. It shows up to five levels on top of each other, each in its own colours from where the one below ends,
// and a peak line. Levels are thousandths of its length; a negative one is absent.
class CFlexMeters_BarObject : public CFlexMeters_Object {
public:
    static constexpr int kFullScale = 1000;
    static constexpr size_t kLevelCount = 5;
    static constexpr int kSolidPeakLine = -1;

    struct Level {
        int value = 0;
        int fallRate = 0;  // sixteenths of a thousandth for each draw; 0: it falls at once
        Bevel bevel = Bevel::Strong;
        size_t gradientIndex = 0;
        const CFlexMeters_Gradient* external = nullptr;
    };
    struct PeakLine {
        int value = -1;
        float sizeFactor = 0.15f;  // of the bar's thickness
        int minLength = 2;
        int maxLength = 6;
        Bevel bevel = Bevel::Strong;
        int gradientIndex = 1;  // or kSolidPeakLine, for the colour below
        Pixel solidColour = 0x010101;
        const CFlexMeters_Gradient* external = nullptr;
    };
    struct Colours {
        std::array<CFlexMeters_Gradient, 8> gradients;
        CFlexMeters_Gradient background;
    };

    CFlexMeters_BarObject();

    Kind GetKind() const override { return Kind::Bar; }
    void Prepare(const CFlexMeters_Object* previous) override;
    void Invalidate() override { drawn_.reset(); }
    Rect Draw(const FlexCanvas& canvas) override;

    int LevelToPixel(int level) const;  // from the top or the left; -1 for an absent level

    std::array<Level, kLevelCount> levels;
    PeakLine peakLine;
    Bevel backgroundBevel = Bevel::None;
    const CFlexMeters_Gradient* externalBackground = nullptr;
    bool inverted = false;  // it hangs from the top, or grows from the right
    bool flat = false;      // no bevels; the layout decides

    // Its own colours, chosen by the indexes. With external gradients the pointers count instead, and their owner
    // builds them for the bar's length.
    Colours normal, highlight;
    bool isHighlighted = false;
    bool hasExternalGradients = false;

private:
    struct Span {
        int from = 0, to = 0;
        const CFlexMeters_Gradient* gradient = nullptr;  // without one: the colour
        Pixel colour = 0;
        Bevel bevel = Bevel::None;
        bool operator==(const Span&) const = default;
    };
    using Picture = std::array<Span, kLevelCount + 2>;  // the levels, the background, the peak line

    bool GrowsTowardsStart() const { return inverted == horizontal; }
    const Colours& GetColours() const { return isHighlighted ? highlight : normal; }
    const CFlexMeters_Gradient* PickGradient(const CFlexMeters_Gradient* external, size_t ownIndex) const;
    Picture Compose();
    Span PlacePeakLine() const;
    void PaintSpan(const FlexCanvas& canvas, const Span& span) const;

    std::array<int, kLevelCount> falling_{};  // what is shown, in sixteenths
    std::optional<Picture> drawn_;
};

}  // namespace nfgui
