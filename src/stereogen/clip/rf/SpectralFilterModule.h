#pragma once

#include <array>

#include "stereogen/base/buffers/AlignedFloats.h"
#include "stereogen/clip/rf/BlockPart.h"
#include "stereogen/modules/base/StGenModule.h"

struct ChainBlockRecord;
struct GeneratorClipSettings;

// How far the RF spectrum exceeds its mask, for each base-rate sample of a block: above 1 it does. A few cells before
// the first and behind the last sample may be read too.
class RfExcess {
public:
    static constexpr float kNone = 0.04f;

    float* cells() const { return memory_.data() + kGuardCells; }

private:
    static constexpr int kGuardCells = 16;

    AlignedFloats memory_{4096 + 2 * kGuardCells};
};

// Measures how far the transmitter's spectrum would exceed the occupied-bandwidth mask. It frequency-modulates a
// carrier with the composite, cuts it into short Gaussian frames as a spectrum analyser would, and weighs every bin by
// the mask.
//
// The composite has 16 samples for each base-rate sample; the carrier stands at a quarter of that rate.
class SpectralFilterModule : public StGenModule {
public:
    struct Measurement {
        BlockPart part = kWholeBlock;
        const float* composite = nullptr;  // times the weights: 4096 is 75 kHz deviation
        const float* weights = nullptr;
        int phase = 0;           // shifts the frames, so that successive passes look between each other's
        bool dense = false;      // frames closer together
        float extent = 1;        // share of the block that is measured, around its middle
        float spread = 1;        // long frames: 1 marks a frame almost to its ends, less only its centre
        bool wide_step = false;  // frames further apart
    };

    SpectralFilterModule();

    // Before the measurements, and before the halves part ways.
    void update_mask(const ChainBlockRecord& block, const GeneratorClipSettings& settings);

    // With frames of 128 and of 256 samples. Both halves may be measured at once.
    void measure_short(const Measurement& measurement, RfExcess& excess);
    void measure_long(const Measurement& measurement, RfExcess& excess);

private:
    static constexpr int kLongestFrame = 256;
    static constexpr int kSineSteps = 4096;

    struct Analyser {
        int order;
        float width_per_hz;  // of the Gaussian, in half frames, for each Hz of the carrier
        int step, dense_step;
        int phases;  // offsets that the frames can take, dense_step apart
        alignas(64) std::array<float, kLongestFrame> window{};
        alignas(64) std::array<float, kLongestFrame / 2> bin_weight{};  // on the power; 0 where there is no mask
    };

    struct Range {
        int begin, end;
    };

    void build(Analyser& analyser) const;
    Range modulate(const Measurement& measurement, int frame_size, float* carrier) const;
    template <class Mark>
    void measure(const Analyser& analyser, const Measurement& measurement, RfExcess& excess, Mark&& mark);

    float mask_far_level_ = -1, mask_reference_ = -1;
    Analyser short_{.order = 7, .width_per_hz = 2.03125e-6f, .step = 64, .dense_step = 32, .phases = 2};
    Analyser long_{.order = 8, .width_per_hz = 1.1322464e-6f, .step = 24, .dense_step = 8, .phases = 3};
    std::array<float, kSineSteps> sine_table_;
    std::array<AlignedFloats, 2> carriers_;
};
