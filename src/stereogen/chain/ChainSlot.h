#pragma once

#include "stereogen/chain/ChainMemory.h"
#include "stereogen/chain/FrameworkBlock.h"
#include "stereogen/clip/Clip.h"
#include "stereogen/clip/PeakLevelLimiter.h"
#include "stereogen/modules/filters/EmphasisFilter.h"
#include "stereogen/modules/filters/SpectralBandFilter.h"
#include "stereogen/modules/image/MultipathStereo.h"

// The steps of the chain, and the modules of one slot that do the work. They work on the slot's rows.
struct ChainSlot {
    ChainSlot(FrameworkBlock& framework_block, ChainMemory& chain_memory);
    virtual ~ChainSlot() = default;

    // In their order. IdleSlot adds to them what no program switches on.
    virtual void AddNoiseFloor();
    virtual void LowPass();  // and the high-pass
    virtual void PreEmphasise();
    virtual void CorrectPhase();
    virtual void ClipComposite();
    virtual void LowPassAgain();
    virtual void LimitPeaks();
    void Guard();
    virtual void LimitSpectrum();

    void FilterBand(float* target, const BandFilterSettings& band);
    bool uses_quadrature() const;
    virtual Clip& clipper() { return clip; }  // whose meters are shown
    float* rows() const { return block.rows.data(); }
    int length() const { return block.record.block_total; }

    FrameworkBlock& block;
    ChainMemory& memory;
    const ChainSettings& settings = block.settings.settings;

    SpectralBandFilter band_filter;
    EmphasisFilter4k pre_emphasis{true, settings.pre_emphasis};
    MultipathStereo phase_correction{settings.phase_correction, memory.alignment};
    Clip clip{settings.clip};
    PeakLevelLimiter peak_limiter;
    bool direction = false;  // which channel the modules begin with
};
