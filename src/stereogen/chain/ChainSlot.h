#pragma once

#include "stereogen/base/FrameworkWorkerRecord.h"
#include "stereogen/chain/ProcessingChain.h"
#include "stereogen/clip/Clip.h"
#include "stereogen/clip/PeakLevelLimiter.h"
#include "stereogen/modules/filters/DiffMus.h"
#include "stereogen/modules/filters/EmphasisFilter.h"
#include "stereogen/modules/filters/PhaseRotator.h"
#include "stereogen/modules/filters/SpectralBandFilter.h"
#include "stereogen/modules/image/MultipathStereo.h"

// The modules of one slot, and the steps of the chain that need no others. They work on the slot's rows.
struct ProcessingChain::Slot {
    Slot(FrameworkBlock& framework_block, ChainMemory& chain_memory);

    void BeginBlock();

    // The steps in their order.
    void RemoveEmphasis();
    void Condition();
    void LowPass(float* incoming_copy);
    void CleanSpectrum(float* incoming_copy, float copy_gain);
    void FilterBeforeClipper();
    void ClipChannels();
    void LowPassAgain();
    void LimitPeaks();
    void Guard();
    void Finish();

    void Scale(float gain);
    void Matrix(float scale);  // sum and difference of the rows
    void FilterBand(float* target, const BandFilterSettings& band);
    void FilterEmphasis(EmphasisFilter& filter, const float* from, float* to);
    void FilterOwnEmphasis(EmphasisFilter& filter, float tau_us);
    void FilterSecondLowPass(float* target);
    void ConfigureEmphasis(EmphasisFilter& filter) const;
    void Rotate();
    void RunClipper(bool final_run);
    void RunPeakLimiter(float positive, float negative, bool composite, float frequency_hz);

    float* rows() const { return block.rows.data(); }
    int length() const { return block.record.block_total; }
    bool needs_incoming_copy() const;
    bool low_passes_directly() const { return on.lp_copy_filter_direct && !on.bass_protect_on; }
    bool uses_quadrature() const;

    FrameworkBlock& block;
    ChainMemory& memory;
    const ChainSettings& settings = block.settings.settings;
    const ChainSwitches& on = block.settings.switches;

    // Of the current block.
    float low_pass_hz = 0;
    bool low_pass_in_use = false;
    bool alternative_low_pass = false;
    bool sum_and_difference = false;  // the rows hold sum and difference while they are clipped
    bool composite_clipped = false;
    float pending_gain = 1;  // still to be applied to the output
    bool direction = false;  // which channel the modules begin with

    DiffMus listener;
    SpectralBandFilter band_filter;
    PhaseRotator rotator{settings.rotator};
    EmphasisFilter4k de_emphasis{false, settings.deemphasis};
    EmphasisFilter4k pre_emphasis{true, settings.side};
    EmphasisFilter4k power_pre_emphasis{true, settings.side}, power_de_emphasis{false, settings.output};
    const EmphasisSettings plain;
    EmphasisFilter4k clip_pre_emphasis{true, plain}, clip_de_emphasis{false, plain};
    EmphasisFilter4k clip_equaliser{false, settings.output};
    EmphasisFilter32k output_filter{false, settings.output};
    MultipathStereo image{settings.multipath, memory.alignment};
    const MultipathSettings early_settings{.phase_blend = 0, .level_spread = 0};
    MultipathStereo early_image{early_settings, memory.early_alignment};
    Clip clip{settings.clip};
    PeakLevelLimiter peak_limiter;

    // Work memory of the modules.
    AlignedFloats spectrum{2 * ScratchPool::kRowFloats};

    FrameworkWorkerRecord assistant;
};
