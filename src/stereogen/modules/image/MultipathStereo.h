#pragma once

#include "stereogen/modules/base/StGenModule.h"
#include "stereogen/modules/image/BlockClipper.h"
#include "stereogen/modules/image/ChannelAligner.h"
#include "stereogen/modules/image/ImageShaper.h"

struct ChainBlockRecord;

// Phase Correction: takes a delay between left and right out of the programme before the final clipper.
class MultipathStereo : public StGenModule {
public:
    // Whether the block clipper takes out what the changes have smeared into other frequencies, and in which mode.
    enum class CleanUp { none, plain, strong };

    // The shape of the image is idle: with its settings, phases, levels and width are changed too.
    MultipathStereo(const PhaseCorrectionSettings& settings, Remembered<AlignmentMemory>& memory,
                    const MultipathSettings* shape = nullptr);

    // Two planar channels, ScratchPool::kRowFloats apart, in place.
    void process(const ChainBlockRecord& block, float* channels, CleanUp clean_up = CleanUp::strong);

    // --- Idle: no program switches these on ---
    void set_search_mode(ChannelAligner::SearchMode mode) { aligner_.search_mode = mode; }

    // Clears the measures and histories; the correction stays. Only while no block is under way.
    void Reset() override;

    const ImageMeasures& measures() const { return measures_; }  // of the last block that was shaped

private:
    void change_spectra(const ChainBlockRecord& block, float* channels);

    const PhaseCorrectionSettings& settings_;
    Remembered<AlignmentMemory>& memory_;
    const MultipathSettings* const shape_;
    ChannelAligner aligner_;
    BlockClipper block_clipper_;
    ImageMeasures measures_;
};
