#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>

#include "glisseo/equaliser/EqSection.h"
#include "speakercomp/core/SpeakerCompSettings.h"

namespace speakercomp {

// A second-order section, or none where it would be flat. Double precision: room equalisers work at a few tens of Hz,
// where single precision is out of tune and noisy.
using SectionDesign = std::optional<EqSection<double>>;

double BandLevelDb(const PeakingBand& band);
SectionDesign DesignPeaking(const PeakingBand& band, double gainDb, int sampleRate);  // none within 0.1 dB of flat

// Runs sections one after another over integer samples, with dither. Without a section the samples stay untouched.
class CSectionBank {
public:
    CSectionBank();

    // At most kEqBands designs; each keeps its place from block to block.
    void Process(std::span<const SectionDesign> designs, std::span<int32_t> samples);

private:
    static void Run(const EqSection<double>& section, EqHistory<double>& history, std::span<double> samples);
    double NextDither();

    std::array<EqHistory<double>, kEqBands> histories_{};
    uint32_t seed_;
};

}  // namespace speakercomp
