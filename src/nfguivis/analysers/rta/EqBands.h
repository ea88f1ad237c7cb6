#pragma once

#include <string>
#include <vector>

namespace nfgui {

struct EqBand {
    double lowerEdge = 0, centre = 0, upperEdge = 0;  // Hz
    double nominalCentre = 0;                         // the preferred number that the band is called by

    std::string GetLabel(bool withSuffix) const;  // "630", "1.0k", "10k"; without the suffix "1.0", "10"
};

// The fractional-octave bands from 20 Hz on. Resolution 0 has 31 thirds, 1 has 63 sixths, 2 has 127 twelfths.
class CEqBands {
public:
    explicit CEqBands(int resolution = 0) { Build(resolution); }
    void Build(int resolution);

    int GetBandsPerOctave() const { return bandsPerOctave_; }
    int GetCount() const { return static_cast<int>(bands_.size()); }
    EqBand GetBand(int index) const { return index >= 0 && index < GetCount() ? bands_[index] : EqBand{}; }

private:
    int bandsPerOctave_ = 3;
    std::vector<EqBand> bands_;
};

}  // namespace nfgui
