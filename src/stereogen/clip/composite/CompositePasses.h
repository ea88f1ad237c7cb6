#pragma once

#include <array>
#include <optional>

#include "stereogen/clip/composite/CompositeContext.h"
#include "stereogen/clip/rf/RfMaskStep.h"

// One clip of the composite: left and right are raised to 4 times the rate and encoded, the composite is clipped at 4
// or 16 times the rate and decoded again, and the channels return to the base rate through a low-pass below the pilot.
// That low-pass and the decoding bring a part of the peaks back, so a pass is one of many.
class CompositePasses {
public:
    struct Pass {
        ChannelPair channels;
        float level = kClipFullScale;   // of left = right at the limit
        std::optional<float> fraction;  // of each overshoot; else the next two say how deep it is cut
        int round = 1;                  // the first clips hard; later ones compensate for what grew back
        float progress = 0;             // 0 to 1; later rounds may compensate more
        bool use_quadrature = false;    // the quadrature component takes part
        bool spectra_wanted = false;    // the caller can use spectra in place of samples

        // --- Idle: no program switches these on ---
        const float* limits = nullptr;       // by base-rate sample; null stands for the block's window
        const float* half_limits = nullptr;  // for halves of the block
    };

    explicit CompositePasses(const CompositeContext& context) : context_(context) {}
    virtual ~CompositePasses() = default;

    // These return true when they have left spectra in the channels.
    bool clip_pass_x4(const Pass& pass);
    bool clip_pass_x16(const Pass& pass, const RfMaskStep::Iteration* rf);  // null: no regard for the RF mask

    void clip_pass_x4_rows4(const Pass& pass);  // a plain clamp

    // At 8 times the rate. Only the encoder's quadrature component is changed.
    void warm_up_quadrature(const Pass& pass);

protected:
    struct Form {
        int factor;  // of the rate
        bool plain_clamp = false;
        bool quadrature_only = false;
        const RfMaskStep::Iteration* rf = nullptr;
    };

    // IdlePasses lets two threads do it, and clips the channels too.
    virtual bool run(const Pass& pass, const Form& form);
    virtual void clip_channels(BlockPart /*part*/, const Pass& /*pass*/, const float* /*limits*/) {}

    void run_part(BlockPart part, const Pass& pass, const Form& form, const float* limits, bool return_spectra);
    float* band_limited_spectrum(const PartRange& range, int channel);

    const CompositeContext& context_;
    std::array<OversampledArray, 2> upsampled_;  // the channels; the first becomes the composite

private:
    void resample(const PartRange& range, const float* source, int from_factor, float* destination, int to_factor);
    void clip(const PartRange& range, float* composite, const Pass& pass, const Form& form, const float* limits);
    void return_to_base(const PartRange& range, const ChannelPair& channels, bool return_spectra);

    RfMaskStep rf_mask_;
    FloatArray<16 * BlockFormat::kMaxSize> composite_hi_, clip_side_;
    std::array<OversampledArray, 2> spectra_;  // one for each thread
};
