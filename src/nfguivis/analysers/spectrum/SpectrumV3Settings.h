#pragma once

#include <string>
#include <vector>

#include "nfguivis/analysers/spectrum/SpectrumV3Draw.h"

namespace nfgui {

class CSpectrumV3;

// A grid line that may get a label.
struct SpectrumV3Label {
    enum Kind { kFrequency = 0, kLevel = 1 };

    Kind kind = kFrequency;
    int position = 0;  // column or row of the plot
    double value = 0;  // Hz or dB
    std::string text;  // empty: the value's own
};

// Called inside CSpectrumV3::Configure, while the grid is drawn.
class CSpectrumV3_Callback {
public:
    virtual ~CSpectrumV3_Callback() = default;
    // For a grid kind other than 0. True when it has drawn the frequency lines, with AddFrequencyLine.
    virtual bool OnGrid(CSpectrumV3& spectrum, int gridKind) = 0;
    virtual void OnLabel(CSpectrumV3& spectrum, const SpectrumV3Label& label) = 0;  // see CSpectrumLabels
};

// Frequencies with colours of their own.
struct SpectrumV3Region {
    double freqFrom = 0, freqTo = 0;
    SpectrumColours colours;
};

// Frequencies are Hz, levels dB, sizes pixels.
struct SpectrumV3Settings {
    static constexpr int kInstantDecay = 1000000;

    Rect rect;  // in the bitmap that it is painted into
    Insets margins = Insets::All(8);
    Insets labelMargins = Insets::All(2);  // no grid line lies nearer to an edge of the plot
    int levelLabelOffset = 0;              // negative: the trace leaves so many columns at the right to the labels
    int overlayTop = 0, overlayHeight = 0;
    bool monochrome = false;

    double freqMin = 0, freqMax = 20000;
    int levelTop = 0, levelBottom = -96;
    int freqStep = 2000;
    float levelStep = 12;
    int gridKind = 0;
    CSpectrumV3_Callback* callback = nullptr;

    int decay = 2000;  // of the trace in each frame, in thousandths of a dB
    bool peakHold = true;
    SpectrumColours defaultColours;
    std::vector<SpectrumV3Region> regions;  // later ones cover earlier ones

    // For an analyser. A bin is about 47 Hz wide at resolution 0, and half that with each step.
    int sampleRate = 0;
    int resolution = 0;
    bool overlap = false;
    float powerScale = 1;

    // For ready-made values.
    double binWidth = 0;
    int binCount = 0;

    Size GetPlotSize() const { return rect.Shrunk(margins).GetSize(); }

    // So wide around the centre, but moved to lie between 0 and the highest frequency that there is.
    void SetSpan(double centre, double width, double highest);
    void SetLevels(int centre, int range);
    // Round steps that leave room for the labels; after rectangle, margins, span and levels.
    void ChooseGridSteps(double leastLevelSpacing);
};

}  // namespace nfgui
