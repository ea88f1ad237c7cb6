#pragma once

#include "nfguivis/analysers/AxisLabels.h"
#include "nfguivis/analysers/spectrum/SpectrumV3Settings.h"

namespace nfgui {

// Labels a spectrum's grid: frequencies along the top, first come, first served, and levels in a column. The owner of
// the spectrum passes its OnLabel on to Draw.
class CSpectrumLabels {
public:
    // Where the levels stand: in percent of the width, nowhere, or beside the trace at the right.
    static constexpr int kLevelsOff = -1, kLevelsOver = 101;

    // Before each Configure; gives the settings the margins that the labels need.
    void Prepare(int fontHeight, int levelPosition, SpectrumV3Settings& settings);
    void Draw(CSpectrumV3& spectrum, const SpectrumV3Label& label);
    int GetHeight() const { return labels_.GetHeight(); }

    static std::string FrequencyText(double hz, int stepHz);
    static std::string LevelText(double db, float stepDb);

private:
    CAxisLabels labels_;
    int levelPosition_ = 100;
    std::vector<Rect> taken_;  // by frequencies
};

}  // namespace nfgui
