#pragma once

#include <array>

#include "stereogen/base/buffers/AlignedFloats.h"
#include "stereogen/clip/rf/MaskSchedule.h"
#include "stereogen/clip/rf/SlewLimiter.h"
#include "stereogen/clip/rf/SpectralFilterModule.h"

class StereoEncoder;
struct ChainBlockRecord;
struct GeneratorClipSettings;

// The step of a composite pass that keeps the RF spectrum inside its mask: measures the freshly clipped composite, and
// slows it down where it is too wide.
class RfMaskStep {
public:
    struct Iteration {
        MaskSchedule schedule;
        int number = 1;
        bool reduced = false;  // idle: less effort
    };

    // For each pass, before its halves part ways.
    void prepare(const Iteration& iteration, const ChainBlockRecord& block, const GeneratorClipSettings& settings,
                 const StereoEncoder& encoder, bool halves);

    // The composite is windowed and at 16 times the base rate; limits are by base-rate sample.
    void run(BlockPart part, float* composite, const float* limits);

private:
    void update_deviation_curve(const float* unwindow, int size);

    SpectralFilterModule spectrum_mask_;
    SlewLimiter slew_limiter_;
    std::array<RfExcess, 2> over_limit_ratio_;  // one for each thread

    // Of the pass.
    bool active_ = false;
    bool short_frames_ = true;
    SpectralFilterModule::Measurement measurement_;
    SlewLimiter::Lowering lowering_ = SlewLimiter::Lowering::early;

    // The inverse of the window at the composite's rate, and one of the values that it was made from.
    AlignedFloats deviation_curve_{65536};
    float deviation_key_ = -1;
};
