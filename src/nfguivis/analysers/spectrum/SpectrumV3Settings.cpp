#include "nfguivis/analysers/spectrum/SpectrumV3Settings.h"

#include <algorithm>

namespace nfgui {

void SpectrumV3Settings::SetSpan(double centre, double width, double highest) {
    freqMin = std::max(std::min(centre - width / 2, highest - width), 0.0);
    freqMax = freqMin + width;
}

void SpectrumV3Settings::SetLevels(int centre, int range) {
    levelTop = centre + range / 2;
    levelBottom = centre - range / 2;
}

void SpectrumV3Settings::ChooseGridSteps(double leastLevelSpacing) {
    constexpr int kWidestStep = 100'000'000;
    const Size plot = GetPlotSize();
    freqStep = 100;
    while (plot.width * double(freqStep) < CDPI::Scaled(25) * (freqMax - freqMin) && freqStep < kWidestStep) {
        freqStep = freqStep == 200 || freqStep == 2000 ? freqStep * 5 / 2 : freqStep * 2;
    }
    levelStep = 24;
    const double pixelsPerDb = plot.height / std::max<double>(levelTop - levelBottom, 1);
    while (pixelsPerDb * levelStep / 2 > std::max(leastLevelSpacing, 1.0))
        levelStep = levelStep == 1.5f ? 1 : levelStep / 2;
}

}  // namespace nfgui
