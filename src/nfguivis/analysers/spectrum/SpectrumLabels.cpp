#include "nfguivis/analysers/spectrum/SpectrumLabels.h"

#include <algorithm>
#include <cmath>

#include "nfcommonlib/text/StringHelpers.h"
#include "nfguivis/analysers/spectrum/SpectrumV3.h"

namespace nfgui {
namespace {

constexpr const char* kWidestLevel = "-100";

}  // namespace

void CSpectrumLabels::Prepare(int fontHeight, int levelPosition, SpectrumV3Settings& settings) {
    labels_.SetStyle(fontHeight, settings.monochrome ? 0xB0B0B0 : 0x909088);
    levelPosition_ = levelPosition;
    taken_.clear();
    settings.margins = Insets::All(3);
    settings.labelMargins = {2, GetHeight() + 7, 8, 7};
    settings.levelLabelOffset = 0;
    if (levelPosition != kLevelsOver) return;
    settings.labelMargins.right = labels_.GetWidth(kWidestLevel) + 4;
    settings.levelLabelOffset = -settings.labelMargins.right;
}

std::string CSpectrumLabels::FrequencyText(double hz, int stepHz) {
    if (stepHz < 500 && hz < 10000) return FormatString("%.0f", hz);
    const long tens = std::lround(hz / 10);
    if (tens % 100 == 0) return FormatString("%.0fk", hz / 1000);
    return FormatString(tens % 10 != 0 ? "%.02fk" : "%.01fk", hz / 1000);
}

std::string CSpectrumLabels::LevelText(double db, float stepDb) {
    const char* const sign = db > 0 ? "+" : "";
    return sign + FormatString(stepDb != std::floor(stepDb) ? "%.01f" : "%.0f", db + 0.0);
}

void CSpectrumLabels::Draw(CSpectrumV3& spectrum, const SpectrumV3Label& label) {
    CBitmapDC& grid = spectrum.GetGridBitmap();
    if (label.kind == SpectrumV3Label::kLevel) {
        if (levelPosition_ < 0) return;
        const Point centre{std::min(levelPosition_, 100) * grid.GetWidth() / 100, label.position};
        const std::string text = LevelText(label.value, spectrum.GetSettings().levelStep);
        return spectrum.KeepLegible(labels_.Draw(grid, text, centre, grid.GetRect()));
    }
    const std::string text =
        label.text.empty() ? FrequencyText(label.value, spectrum.GetSettings().freqStep) : label.text;
    const Point centre{label.position, 2 + GetHeight() / 2};
    const Rect place = labels_.Place(text, centre, grid.GetRect());
    const Rect withGap = place.Shrunk({-2, 0, -2, 0});
    const bool isFree =
        std::ranges::all_of(taken_, [&](const Rect& other) { return other.Intersection(withGap).IsEmpty(); });
    if (!isFree || !grid.GetRect().Contains(withGap)) return;
    spectrum.KeepLegible(labels_.Draw(grid, text, centre, grid.GetRect()));
    taken_.push_back(place);
}

}  // namespace nfgui
