#pragma once

#include "stereogen/modules/base/StGenModule.h"
#include "stereogen/modules/image/BlockClipper.h"
#include "stereogen/modules/image/ChannelAligner.h"
#include "stereogen/modules/image/ImageShaper.h"

struct ChainBlockRecord;

// Repairs and shapes the stereo image before the final clipper: delay between the channels, phases, levels, width.
class MultipathStereo : public StGenModule {
public:
    // Whether the block clipper takes out what the changes have smeared into other frequencies, and in which mode.
    enum class CleanUp { none, plain, strong };

    MultipathStereo(const MultipathSettings& settings, Remembered<AlignmentMemory>& memory);

    // Clears the measures and histories; the correction stays. Only while no block is under way.
    void Reset() override;

    void set_search_mode(ChannelAligner::SearchMode mode) { aligner_.search_mode = mode; }

    // Two planar channels, ScratchPool::kRowFloats apart, in place.
    void process(const ChainBlockRecord& block, float* channels, CleanUp clean_up);

    const ImageMeasures& measures() const { return measures_; }  // of the last block

private:
    void change_spectra(const ChainBlockRecord& block, float* channels);

    const MultipathSettings& settings_;
    Remembered<AlignmentMemory>& memory_;
    ChannelAligner aligner_;
    BlockClipper block_clipper_;
    ImageMeasures measures_;
};
