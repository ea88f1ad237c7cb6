#include "nfguivis/meters/NfFlexmeterGradients.h"

#include "nfcommonlib/data/numbers/Colours.h"

namespace nfgui {
namespace {

using Colours = CFlexMeters_Gradient_ColourInfo;
using Stops = std::vector<GradientStop>;
using enum Bevel;

// Where the breakpoints of the loudness colours lie on a meter of another range.
struct Stretch {
    float factor, offset;
};
constexpr Stretch kWide{1.0f, 22}, kNarrow{1.788f, -185}, kMiddle{1.4f, -138}, kLowered{1.0f, -98};
constexpr float kLoudnessBrightness = 1.1f;

Colours Through(Stops stops, float brightness = 1) {
    return {{.brightness = brightness}, std::move(stops)};
}

Stops Stretched(Stops stops, Stretch by) {
    for (GradientStop& stop : stops) {
        stop.position = static_cast<int>(by.factor * static_cast<float>(stop.position) + by.offset);
    }
    return stops;
}

Colours TargetBand(Stretch by) {
    return Through(Stretched({{0, 0}, {0, 473}, {0x707070, 474}, {0x707070, 482}, {0, 483}, {0, 1000}}, by),
                   kLoudnessBrightness);
}

Colours LoudnessRamp(Stretch by, bool withTargetBand) {
    Stops stops = {{0x0000C0, 0}, {0x0000FF, 120}, {0x0090C0, 260}, {0x00E000, 380}};
    if (withTargetBand) stops.insert(stops.end(), {{0x00FF00, 473}, {0xFFFFC0, 474}, {0xFFFFC0, 482}, {0x00FF00, 483}});
    stops.insert(stops.end(), {{0xE0F000, 520}, {0xFFB000, 560}, {0xFF0000, 620}});
    stops = Stretched(stops, by);
    stops.push_back({0xB00000, 1000});
    return Through(stops, kLoudnessBrightness);
}

Colours Ramp(Pixel bottom, Pixel top, float brightness) {
    return Through({{bottom, 0}, {top, 1000}}, brightness);
}

Colours Mirrored(Pixel ends, Pixel middle) {
    return Through({{ends, 0}, {middle, 500}, {ends, 1000}}, 1.2f);
}

// A lamp at the foot of an empty bar.
Colours Glow(Pixel dim, Pixel bright, int end) {
    return Through({{dim, 0}, {bright, 30}, {dim, end - 40}, {0, end}, {0, 1000}});
}

struct KindRow {
    Colours colours;
    Bevel bevel = Strong;
};

const KindRow& GetKind(int kind) {
    // clang-format off
    static const KindRow kKinds[CNfFlexmeterGradients::kKindCount] = {
        /*  0 */ {Ramp(ScaleRgbColour(0xFFC000, 0.9f), 0xFFC020, 1.2f)},
        /*  1 */ {Ramp(0xCF9300, 0xFFB000, 1.03f)},
        /*  2 */ {Ramp(0xCF9200, 0xFFB000, 0.9f)},
        /*  3 */ {Ramp(0xFF0000, 0xB00000, 1.5f)},
        /*  4 */ {Ramp(0x400000, 0x800000, 1), Faint},
        /*  5 */ {Ramp(0, 0, 1), None},
        /*  6 */ {Mirrored(0xFF0000, 0xCF0000)},
        /*  7 */ {Mirrored(0xCFA200, 0xFFE000)},
        /*  8 */ {TargetBand(kWide), None},
        /*  9 */ {LoudnessRamp(kWide, true), Firm},
        /* 10 */ {Mirrored(0xFF4040, 0xFFFFB0)},
        /* 11 */ {LoudnessRamp(kWide, false)},
        /* 12 */ {Ramp(0x00C000, 0x20FF20, 1.3f)},
        /* 13 */ {Ramp(0x00AA00, 0x00D800, 1)},
        /* 14 */ {Ramp(0x008200, 0x00B000, 0.9f), Faint},
        /* 15 */ {Ramp(0xFF0000, 0xB00000, 1.1f)},
        /* 16 */ {Ramp(0x0000C0, 0x2020FF, 1.3f)},
        /* 17 */ {Ramp(0x0000AA, 0x0000D8, 1), Faint},
        /* 18 */ {Ramp(0x000082, 0x0000B0, 0.9f), Faint},
        /* 19 */ {Glow(0x300000, 0x502000, 110), None},
        /* 20 */ {Glow(0x400000, 0x702000, 100), None},
        /* 21 */ {Glow(0x003000, 0x005000, 110), None},
        /* 22 */ {Glow(0x004000, 0x007000, 100), None},
        /* 23 */ {TargetBand(kNarrow), None},
        /* 24 */ {LoudnessRamp(kNarrow, true), Firm},
        /* 25 */ {LoudnessRamp(kNarrow, false)},
        /* 26 */ {Through({{0xA00000, 0}, {0xFF0000, 500}, {0xD00000, 600}, {0xB0B000, 800}, {0xB0B000, 850},
                           {0x00B000, 1000}}, 1.2f)},
        /* 27 */ {Ramp(0x009800, 0x00C000, 1)},
        /* 28 */ {Ramp(0xB00000, 0x700000, 1)},
        /* 29 */ {Through({{0xFF0000, 0}, {0xFF0000, 300}, {0xFF4000, 600}, {0xFF8000, 800}, {0xFFC000, 900},
                           {0xFFC020, 1000}}, 1.2f)},
        /* 30 */ {Through({{0xA0A0A0, 0}, {0xC0C0C0, 650}, {0xE0E0E0, 850}, {0xFFFFFF, 1000}}, 1.4f)},
        /* 31 */ {Ramp(0xA0A0A0, 0xFFFFFF, 0.9f)},
        /* 32 */ {Ramp(0xA0A0A0, 0xFFFFFF, 0.7f)},
        /* 33 */ {Ramp(0xFF0000, 0xB00000, 1.1f), None},
        /* 34 */ {Through({{0x0006F5, 0}, {0x0085F5, 140}, {0x8FDADB, 280}, {0xECF500, 390}, {0xDBF218, 480},
                           {0x0CFF00, 620}, {0x0CF500, 1000}}, 1.2f)},
        /* 35 */ {TargetBand(kMiddle), None},
        /* 36 */ {Through({{0x0006F5, 0}, {0x0006F5, 166}, {0x0085F5, 260}, {0x8FDADB, 353}, {0xECF500, 426},
                           {0xDBF218, 486}, {0x0CFF00, 580}, {0x0CF500, 833}, {0xFFFF00, 900}, {0xFF8000, 966},
                           {0xFF0000, 1000}})},
        /* 37 */ {LoudnessRamp(kLowered, false)},
    };
    // clang-format on
    return kKinds[kind];
}

Colours Greyed(Colours colours) {
    for (GradientStop& stop : colours.stops) {
        const Pixel colour = stop.colour;
        const auto grey = static_cast<uint8_t>(
            (3 * nfdraw::RedOf(colour) + 5 * nfdraw::GreenOf(colour) + 2 * nfdraw::BlueOf(colour)) / 10);
        stop.colour = ScaleRgbColour(BlendColours(RgbFromBytes(grey, grey, grey), colour, 0.6f), 0.8f);
    }
    return colours;
}

// Dark bars on a white ground.
Colours Monochrome(int kind) {
    const auto plain = [](Pixel colour) { return Through({{colour, 0}}); };
    switch (kind) {
        case 1:
            return plain(0x404040);
        case 2:
            return plain(0x808080);
        case 3:
            return plain(0xC0C0C0);
        case 5:
        case 19:
        case 20:
        case 21:
        case 22:
            return plain(0xFFFFFF);
        case 8:
        case 9:
        case 23:
        case 24:
        case 25:
            return GetKind(kind).colours;
        case 11:
            return {{.quantisationLevels = 5},
                    {{0xC0C0C0, 100}, {0x808080, 400}, {0x808080, 500}, {0x404040, 600}, {0, 700}}};
        default:
            return plain(0);
    }
}

}  // namespace

void CNfFlexmeterGradients::BuildAll(bool horizontal, bool monochrome) {
    isMonochrome_ = monochrome;
    gradients_.assign(size_t{2} * kKindCount, {});
    for (int index = 0; CFlexMeters_Gradient & gradient : gradients_) {
        const int kind = index % kKindCount;
        const Colours& colours = GetKind(kind).colours;
        gradient.SetColours(monochrome ? Monochrome(kind) : index < kKindCount ? colours : Greyed(colours));
        if (monochrome) gradient.stripeFactor = 1;
        gradient.horizontal = horizontal;
        ++index;
    }
}

CNfFlexmeterGradients::Look CNfFlexmeterGradients::Get(int pixelCount, int kind, bool alternate) {
    if (kind < 0 || kind >= kKindCount) kind = kAmber;
    CFlexMeters_Gradient& gradient = gradients_.at(static_cast<size_t>(alternate ? kind + kKindCount : kind));
    if (gradient.GetCount() != pixelCount) gradient.Build(pixelCount);
    return {&gradient, isMonochrome_ ? None : GetKind(kind).bevel};
}

}  // namespace nfgui
