#pragma once

#include <span>
#include <vector>

#include "nfguivis/analysers/AxisLabels.h"
#include "nfguivis/analysers/rta/EqBands.h"
#include "nfguivis/meters/FlexMeters.h"

namespace nfgui {

struct RtaSettings {
    Rect rect;
    Insets margins;
    bool monochrome = false;
    int range = 66;                           // dB from the top of the scale to its bottom
    float targetLow = -33, targetHigh = -30;  // dB; highlighted, and in the middle as far as possible

    int resolution = 1;  // see CEqBands
    int sampleRate = 48000;
    int averages = 1;

    float GetScaleTop() const;
};

// The picture of a real-time analyser: a bar for each band, a scale at the left and frequencies below.
class CRtaMeters {
public:
    struct BandRange {
        int first, count;
    };
    // A narrow display leaves out the outermost sixths, so that each keeps two pixels and a gap.
    static BandRange GetShownBands(int resolution, int displayWidth);

    void Layout(const RtaSettings& settings);
    void Paint(CBitmapDC& target, std::span<const float> levelsDb);  // of all bands
    Rect GetPlot() const { return plot_.Moved(settings_.rect.Origin()); }

private:
    void AddBars();
    void Colour(CFlexMeters_BarObject& bar) const;
    void DrawScale();
    void DrawScaleLines(CBitmapDC& target) const;
    void DrawBandLabels();
    int ToThousandths(float levelDb) const;

    RtaSettings settings_;
    BandRange shown_{0, 0};
    Rect plot_;                   // of the bars, in the meter
    std::vector<int> scaleRows_;  // of the plot, from its top
    CAxisLabels labels_;
    CFlexMeters meters_;
};

}  // namespace nfgui
