#pragma once

#include "stereogen/base/FrameworkWorkerRecord.h"
#include "stereogen/chain/ChainSlot.h"
#include "stereogen/idle/chain/IdleChain.h"
#include "stereogen/idle/clip/IdleClip.h"
#include "stereogen/idle/modules/DiffMus.h"
#include "stereogen/idle/modules/OutputEmphasis.h"
#include "stereogen/idle/modules/PhaseRotator.h"

// The steps of the chain with their idle parts, as the ChainSwitches say.
struct IdleSlot : ChainSlot {
    IdleSlot(FrameworkBlock& block, ChainMemory& memory, IdleChainMemory& idle_memory);

    void AddNoiseFloor() override;  // phase rotator and pre-filter
    void LowPass() override;        // power limiter, bass protection
    void PreEmphasise() override;   // second low-pass, the power limiter's second half
    void CorrectPhase() override;   // stereo image
    void ClipComposite() override;  // left and right too
    void LowPassAgain() override;
    void LimitPeaks() override;
    void LimitSpectrum() override;  // output filter

    Clip& clipper() override { return idle_clip_; }

private:
    // Stages between those of FrameworkChain. A block waits for its turn at the start of a stage that is entered; a
    // stage that is left lets the next block into the one before.
    enum Stage : int { kDynamicsStage = 24, kRegulationStage = 25, kClipStage = 26, kEndStage = 30 };

    void FilterLowPass(float* incoming_copy);
    void ProcessDynamics(float* incoming_copy);
    void FilterOutput();
    void RunClipper(bool final_run);
    void RunPeakLimiter(float positive, float negative, bool composite);

    template <class Change>
    void ChangePairs(Change&& change);  // interleaved samples of the rows
    void Scale(float gain);
    void Matrix(float scale);  // sum and difference of the rows
    void Rotate();
    void FilterSecondLowPass(float* target);
    void ConfigureEmphasis(EmphasisFilter& filter) const;
    void FilterEmphasis(EmphasisFilter& filter, const float* from, float* to);
    void FilterOwnEmphasis(EmphasisFilter& filter, float tau_us);

    bool low_pass_in_use() const;
    bool low_passes_directly() const { return settings.lowpass.second_first && !on.protect_bass; }

    IdleChainMemory& shared_;
    const ChainSwitches& on = block.settings.switches;

    // Of the current block.
    bool composite_clipped_ = false;
    float pending_gain_ = 1;  // still to be applied to the output

    IdleClip idle_clip_{settings.clip};
    DiffMus listener_;
    PhaseRotator rotator_{settings.rotator};
    EmphasisFilter4k de_emphasis_{false, settings.deemphasis};
    StereoEmphasisFilter power_pre_emphasis_{true, settings.pre_emphasis},
        power_de_emphasis_{false, settings.output_filter};
    const EmphasisSettings plain_;
    EmphasisFilter4k clip_pre_emphasis_{true, plain_}, clip_de_emphasis_{false, plain_};
    EmphasisFilter4k clip_equaliser_{false, settings.output_filter};
    EmphasisFilter32k output_filter_{false, settings.output_filter};
    MultipathStereo image_{settings.phase_correction, memory.alignment, &settings.multipath};
    const PhaseCorrectionSettings no_correction_;
    const MultipathSettings early_settings_{.phase_blend = 0, .level_spread = 0};
    MultipathStereo early_image_{no_correction_, shared_.early_image, &early_settings_};

    AlignedFloats spectrum_{2 * ScratchPool::kRowFloats};  // work memory of the modules
    FrameworkWorkerRecord assistant_;
};
