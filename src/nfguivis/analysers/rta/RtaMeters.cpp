#include "nfguivis/analysers/rta/RtaMeters.h"

#include <algorithm>
#include <cmath>

#include "nfcommonlib/data/numbers/Colours.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace nfgui {
namespace {

constexpr int kFull = CFlexMeters_BarObject::kFullScale;
constexpr int kLeastHeightForAScale = 51;
constexpr float kLowestLevelDb = -96;

struct Ramp {
    Pixel bottom, top;
    Pixel target, targetEdge;  // 0: the ramp's own colour there
    float brightness = 1;
};
struct Look {
    Pixel text, scaleLine;
    Ramp bar, background;
};
constexpr Look kInColour{
    0x7D899C, 0xA04020, {0xCCA600, 0xFFCA00, 0xFFFF80, 0, 1.2f}, {0x200000, 0x400000, 0, 0x900000}};
constexpr Look kMonochrome{0xFFFFFF, 0xFFFFFF, {0xFFFFFF, 0xFFFFFF, 0xC0C0C0, 0}, {0, 0, 0, 0x404040}};

const Look& LookOf(const RtaSettings& settings) {
    return settings.monochrome ? kMonochrome : kInColour;
}

// The target as a band with a line at either edge. Positions are thousandths.
void SetRamp(CFlexMeters_Gradient& gradient, const Ramp& ramp, int low, int high) {
    gradient.brightness = ramp.brightness;
    gradient.stops = {{ramp.bottom, 0}};
    if (low > 0 && low < high && high < kFull) {
        const Pixel own = BlendColours(ramp.top, ramp.bottom, static_cast<float>(low + high) / (2 * kFull));
        const Pixel edge = ramp.targetEdge ? ramp.targetEdge : own, inside = ramp.target ? ramp.target : own;
        gradient.stops.insert(gradient.stops.end(),
                              {{own, low}, {edge, low}, {inside, low}, {inside, high}, {edge, high}, {own, high}});
    }
    gradient.stops.push_back({ramp.top, kFull});
}

// Every so many bands get a label.
int ChooseLabelStep(int resolution, int width) {
    const auto isWider = [width](int pixels) { return width > CDPI::Scaled(pixels); };
    if (resolution == 0) return isWider(900) ? 1 : isWider(500) ? 2 : isWider(219) ? 3 : 4;
    if (resolution == 1) return isWider(1500) ? 1 : isWider(1200) ? 2 : isWider(650) ? 3 : 6;
    return isWider(1500) ? 2 : isWider(1200) ? 3 : isWider(650) ? 6 : 12;
}

}  // namespace

float RtaSettings::GetScaleTop() const {
    const auto span = static_cast<float>(range);
    return std::max(std::min((targetLow + targetHigh + span) / 2, 0.0f), kLowestLevelDb + span);
}

CRtaMeters::BandRange CRtaMeters::GetShownBands(int resolution, int displayWidth) {
    if (resolution != 1) return {0, resolution == 0 ? 31 : 123};
    constexpr std::pair<int, BandRange> kUpToWidth[] = {{184, {4, 56}}, {187, {3, 57}}, {190, {3, 58}}, {193, {2, 59}},
                                                        {196, {2, 60}}, {199, {1, 61}}, {202, {0, 62}}};
    for (const auto& [width, bands] : kUpToWidth) {
        if (displayWidth <= width) return bands;
    }
    return {0, 63};
}

int CRtaMeters::ToThousandths(float levelDb) const {
    return static_cast<int>(
        std::lround(((levelDb - settings_.GetScaleTop()) / static_cast<float>(settings_.range) + 1) * kFull));
}

void CRtaMeters::Layout(const RtaSettings& settings) {
    settings_ = settings;
    scaleRows_.clear();
    const Rect all = Rect::Of(settings.rect.GetSize());
    shown_ = GetShownBands(settings.resolution, all.width);
    const bool isLarge = all.height > CDPI::Scaled(150) && all.width > CDPI::Scaled(260);
    labels_.SetStyle(isLarge ? 13 : 10, LookOf(settings).text);

    Insets margins = settings.margins;
    const int scaleWidth = labels_.GetWidth("-96") + CDPI::Scaled(isLarge ? 8 : 4);
    const bool hasScale =
        all.height >= kLeastHeightForAScale && all.Shrunk(margins).width - scaleWidth >= 2 * shown_.count;
    if (hasScale) margins.left += scaleWidth;
    margins.bottom = std::max(margins.bottom, labels_.GetHeight() + margins.bottom / 2 + 1);
    plot_ = all.Shrunk(margins);

    CFlexMetersSettings layout = meters_.Reset();
    layout.rect = settings.rect;
    layout.margins = margins;
    layout.groupFrameMargins = {};
    layout.spacing = plot_.width >= 2 * shown_.count ? 1 + plot_.width / shown_.count / 12 : 0;
    layout.minObjectSize = 0;
    layout.flat = settings.monochrome || plot_.width < 6 * shown_.count;
    meters_.SetSettings(layout);
    if (!plot_.IsEmpty()) AddBars();
    meters_.Layout();
    if (plot_.IsEmpty()) return;
    if (hasScale) DrawScale();
    DrawBandLabels();
    meters_.SaveBackground();
}

// Their widths differ by a pixel, so that they fill the plot.
void CRtaMeters::AddBars() {
    const int spacing = meters_.GetSettings().spacing;
    const auto edgeOf = [&](int bar) { return bar * (plot_.width + spacing) / shown_.count; };
    for (int i = 0; i < shown_.count; ++i) {
        CFlexMeters_BarObject& bar = meters_.AddBar();
        bar.fixedSize = edgeOf(i + 1) - edgeOf(i) - spacing;
        bar.sizeShare = 0;
        Colour(bar);
    }
}

void CRtaMeters::Colour(CFlexMeters_BarObject& bar) const {
    const int low = ToThousandths(settings_.targetLow), high = ToThousandths(settings_.targetHigh);
    SetRamp(bar.normal.gradients[0], LookOf(settings_).bar, low, high);
    SetRamp(bar.normal.background, LookOf(settings_).background, low, high);
    bar.normal.background.stripeFactor = 1;
    if (settings_.monochrome) bar.normal.gradients[0].stripeFactor = 1;
    bar.levels[0].gradientIndex = 0;
    bar.levels[0].bevel = Bevel::Faint;
}

void CRtaMeters::DrawScale() {
    const int range = settings_.range;
    int step = range >= 55 ? 12 : range > 20 ? 6 : range > 10 ? 3 : 2;
    while (plot_.height * step < labels_.GetHeight() * range) step *= 2;
    CBitmapDC& bitmap = meters_.GetBitmap();
    const Rect column{0, 0, plot_.x - CDPI::Scaled(3), plot_.Bottom()};
    for (int level = static_cast<int>(std::floor(settings_.GetScaleTop() / static_cast<float>(step))) * step;
         ToThousandths(static_cast<float>(level)) > 0; level -= step) {
        const int row = plot_.y + (kFull - ToThousandths(static_cast<float>(level))) * plot_.height / kFull;
        bitmap.DrawHLine(column.Right(), plot_.x, row, LookOf(settings_).scaleLine | nfdraw::kAlphaMask);
        scaleRows_.push_back(row - plot_.y);
        labels_.Draw(bitmap, FormatString("%i", level), {column.Right(), row}, column);
    }
}

void CRtaMeters::DrawBandLabels() {
    const CEqBands bands(settings_.resolution);
    const int width = settings_.rect.width, step = ChooseLabelStep(settings_.resolution, width);
    const bool withSuffix =
        settings_.resolution == 0 ? width >= CDPI::Scaled(255) : plot_.width * step >= CDPI::Scaled(24) * shown_.count;
    const Rect row{2, plot_.Bottom() + 1, width - 4, labels_.GetHeight()};
    int lastEnd = 0;
    for (int i = 0; i < shown_.count; ++i) {
        if ((shown_.first + i) % step != 0) continue;
        const std::string text = bands.GetBand(shown_.first + i).GetLabel(withSuffix);
        const Point centre{meters_.GetObject(i)->GetRect().Centre().x, row.Centre().y};
        const Rect place = labels_.Place(text, centre, row);
        if (place.x < lastEnd) continue;
        labels_.Draw(meters_.GetBitmap(), text, centre, row);
        lastEnd = place.Right();
    }
}

void CRtaMeters::Paint(CBitmapDC& target, std::span<const float> levelsDb) {
    for (int i = 0; i < meters_.GetObjectCount(); ++i) {
        const size_t band = shown_.first + i;
        meters_.GetBar(i)->levels[0].value =
            band < levelsDb.size() ? std::clamp(ToThousandths(levelsDb[band]), 0, kFull) : 0;
    }
    meters_.Draw(target);
    if (!settings_.monochrome) DrawScaleLines(target);
}

// Faintly, and behind the bars.
void CRtaMeters::DrawScaleLines(CBitmapDC& target) const {
    const auto tint = [](Pixel ground) { return nfdraw::Mixed(kInColour.scaleLine, ground, 80); };
    for (int i = 0; i < meters_.GetObjectCount(); ++i) {
        const CFlexMeters_BarObject& bar = *meters_.GetBar(i);
        for (const int row : scaleRows_) {
            if (row >= bar.LevelToPixel(bar.levels[0].value)) break;
            target.Transform(bar.GetPart(row, row + 1).Moved(settings_.rect.Origin()), tint);
        }
    }
}

}  // namespace nfgui
