#include "nfguivis/meters/NfFlexmeterGradients.h"

#include <map>

#include "newframeworklib/vis/meters/NfMeterData.h"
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
    static const std::map<int, KindRow> kKinds = {
        {NfMeterColour::Amber, {Ramp(ScaleRgbColour(0xFFC000, 0.9f), 0xFFC020, 1.2f)}},
        {NfMeterColour::DarkAmber, {Ramp(0xCF9300, 0xFFB000, 1.03f)}},
        {NfMeterColour::DarkerAmber, {Ramp(0xCF9200, 0xFFB000, 0.9f)}},
        {NfMeterColour::Red, {Ramp(0xFF0000, 0xB00000, 1.5f)}},
        {NfMeterColour::Maroon, {Ramp(0x400000, 0x800000, 1), Faint}},
        {NfMeterColour::Black, {Ramp(0, 0, 1), None}},
        {NfMeterColour::RedFromCentre, {Mirrored(0xFF0000, 0xCF0000)}},
        {NfMeterColour::YellowFromCentre, {Mirrored(0xCFA200, 0xFFE000)}},
        {NfMeterColour::LoudnessTarget, {TargetBand(kWide), None}},
        {NfMeterColour::LoudnessWithTarget, {LoudnessRamp(kWide, true), Firm}},
        {NfMeterColour::PaleFromCentre, {Mirrored(0xFF4040, 0xFFFFB0)}},
        {NfMeterColour::Loudness, {LoudnessRamp(kWide, false)}},
        {NfMeterColour::Green, {Ramp(0x00C000, 0x20FF20, 1.3f)}},
        {NfMeterColour::DarkGreen, {Ramp(0x00AA00, 0x00D800, 1)}},
        {NfMeterColour::DarkerGreen, {Ramp(0x008200, 0x00B000, 0.9f), Faint}},
        {NfMeterColour::PlainRed, {Ramp(0xFF0000, 0xB00000, 1.1f)}},
        {NfMeterColour::Blue, {Ramp(0x0000C0, 0x2020FF, 1.3f)}},
        {NfMeterColour::DarkBlue, {Ramp(0x0000AA, 0x0000D8, 1), Faint}},
        {NfMeterColour::DarkerBlue, {Ramp(0x000082, 0x0000B0, 0.9f), Faint}},
        {NfMeterColour::RedGlow, {Glow(0x300000, 0x502000, 110), None}},
        {NfMeterColour::BrightRedGlow, {Glow(0x400000, 0x702000, 100), None}},
        {NfMeterColour::GreenGlow, {Glow(0x003000, 0x005000, 110), None}},
        {NfMeterColour::BrightGreenGlow, {Glow(0x004000, 0x007000, 100), None}},
        {NfMeterColour::NarrowLoudnessTarget, {TargetBand(kNarrow), None}},
        {NfMeterColour::NarrowLoudnessWithTarget, {LoudnessRamp(kNarrow, true), Firm}},
        {NfMeterColour::NarrowLoudness, {LoudnessRamp(kNarrow, false)}},
        {NfMeterColour::GreenAboveRed,
         {Through({{0xA00000, 0}, {0xFF0000, 500}, {0xD00000, 600}, {0xB0B000, 800}, {0xB0B000, 850}, {0x00B000, 1000}},
                  1.2f)}},
        {NfMeterColour::LeafGreen, {Ramp(0x009800, 0x00C000, 1)}},
        {NfMeterColour::FadingRed, {Ramp(0xB00000, 0x700000, 1)}},
        {NfMeterColour::AmberAboveRed,
         {Through({{0xFF0000, 0}, {0xFF0000, 300}, {0xFF4000, 600}, {0xFF8000, 800}, {0xFFC000, 900}, {0xFFC020, 1000}},
                  1.2f)}},
        {NfMeterColour::BrightWhite,
         {Through({{0xA0A0A0, 0}, {0xC0C0C0, 650}, {0xE0E0E0, 850}, {0xFFFFFF, 1000}}, 1.4f)}},
        {NfMeterColour::White, {Ramp(0xA0A0A0, 0xFFFFFF, 0.9f)}},
        {NfMeterColour::Grey, {Ramp(0xA0A0A0, 0xFFFFFF, 0.7f)}},
        {NfMeterColour::FlatRed, {Ramp(0xFF0000, 0xB00000, 1.1f), None}},
        {NfMeterColour::BlueToGreen,
         {Through({{0x0006F5, 0},
                   {0x0085F5, 140},
                   {0x8FDADB, 280},
                   {0xECF500, 390},
                   {0xDBF218, 480},
                   {0x0CFF00, 620},
                   {0x0CF500, 1000}},
                  1.2f)}},
        {NfMeterColour::MiddleLoudnessTarget, {TargetBand(kMiddle), None}},
        {NfMeterColour::BlueToRed,
         {Through({{0x0006F5, 0},
                   {0x0006F5, 166},
                   {0x0085F5, 260},
                   {0x8FDADB, 353},
                   {0xECF500, 426},
                   {0xDBF218, 486},
                   {0x0CFF00, 580},
                   {0x0CF500, 833},
                   {0xFFFF00, 900},
                   {0xFF8000, 966},
                   {0xFF0000, 1000}})}},
        {NfMeterColour::LoweredLoudness, {LoudnessRamp(kLowered, false)}},
    };
    return kKinds.at(kind);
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
        case NfMeterColour::DarkAmber:
            return plain(0x404040);
        case NfMeterColour::DarkerAmber:
            return plain(0x808080);
        case NfMeterColour::Red:
            return plain(0xC0C0C0);
        case NfMeterColour::Black:
        case NfMeterColour::RedGlow:
        case NfMeterColour::BrightRedGlow:
        case NfMeterColour::GreenGlow:
        case NfMeterColour::BrightGreenGlow:
            return plain(0xFFFFFF);
        case NfMeterColour::LoudnessTarget:
        case NfMeterColour::LoudnessWithTarget:
        case NfMeterColour::NarrowLoudnessTarget:
        case NfMeterColour::NarrowLoudnessWithTarget:
        case NfMeterColour::NarrowLoudness:
            return GetKind(kind).colours;
        case NfMeterColour::Loudness:
            return {{.quantisationLevels = 5},
                    {{0xC0C0C0, 100}, {0x808080, 400}, {0x808080, 500}, {0x404040, 600}, {0, 700}}};
        default:
            return plain(0);
    }
}

}  // namespace

void CNfFlexmeterGradients::BuildAll(bool horizontal, bool monochrome) {
    isMonochrome_ = monochrome;
    gradients_.assign(size_t{2} * NfMeterColour::Count, {});
    for (int index = 0; CFlexMeters_Gradient & gradient : gradients_) {
        const int kind = index % NfMeterColour::Count;
        const Colours& colours = GetKind(kind).colours;
        gradient.SetColours(monochrome ? Monochrome(kind) : index < NfMeterColour::Count ? colours : Greyed(colours));
        if (monochrome) gradient.stripeFactor = 1;
        gradient.horizontal = horizontal;
        ++index;
    }
}

CNfFlexmeterGradients::Look CNfFlexmeterGradients::Get(int pixelCount, int kind, bool alternate) {
    if (kind < 0 || kind >= NfMeterColour::Count) kind = NfMeterColour::Amber;
    CFlexMeters_Gradient& gradient = gradients_.at(static_cast<size_t>(alternate ? kind + NfMeterColour::Count : kind));
    if (gradient.GetCount() != pixelCount) gradient.Build(pixelCount);
    return {&gradient, isMonochrome_ ? None : GetKind(kind).bevel};
}

}  // namespace nfgui
