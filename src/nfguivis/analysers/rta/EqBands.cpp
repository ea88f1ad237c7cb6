#include "nfguivis/analysers/rta/EqBands.h"

#include <algorithm>
#include <cmath>

#include "nfcommonlib/text/StringHelpers.h"

namespace nfgui {
namespace {

// The preferred numbers of a decade (R40), one for each twelfth of an octave.
constexpr int kPreferredHundredths[] = {100, 106, 112, 118, 125, 132, 140, 150, 160, 170, 180, 190, 200, 212,
                                        224, 236, 250, 265, 280, 300, 315, 335, 355, 375, 400, 425, 450, 475,
                                        500, 530, 560, 600, 630, 670, 710, 750, 800, 850, 900, 950};
constexpr int kTwelfthsPerDecade = std::size(kPreferredHundredths);
constexpr int kFirstTwelfth = 52;  // counted from 1 Hz

}  // namespace

std::string EqBand::GetLabel(bool withSuffix) const {
    if (nominalCentre < 1000) return FormatString("%.0f", nominalCentre);
    return FormatString(nominalCentre < 10000 ? "%.01f" : "%.0f", nominalCentre / 1000) + (withSuffix ? "k" : "");
}

void CEqBands::Build(int resolution) {
    resolution = std::clamp(resolution, 0, 2);
    bandsPerOctave_ = 3 << resolution;
    const double halfBand = std::exp2(0.5 / bandsPerOctave_);
    bands_.clear();
    for (int i = 0; i < (32 << resolution) - 1; ++i) {
        const int twelfth = kFirstTwelfth + i * 12 / bandsPerOctave_;
        const double centre = std::pow(10.0, static_cast<double>(twelfth) / kTwelfthsPerDecade);
        const double decade = std::pow(10.0, twelfth / kTwelfthsPerDecade);
        bands_.push_back({centre / halfBand, centre, centre * halfBand,
                          kPreferredHundredths[twelfth % kTwelfthsPerDecade] * decade / 100});
    }
}

}  // namespace nfgui
