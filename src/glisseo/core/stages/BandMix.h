#pragma once

#include <array>

#include "glisseo/core/stages/WidebandStage.h"
#include "glisseo/crossovers/MultibandMixer.h"

// Adds the bands of each channel up to a low and a high part, which the final section treats apart. WB2 and WB3, which
// no program switches on, can work here: on the bass bands before the mix, or on both parts after it.
class CBandMix {
public:
    CBandMix(const CCoreContext& context, CWidebandStage& wb2, CWidebandStage& wb3);

    void Configure();
    void Reset() { mixer_.Restart(); }
    void Process(const CoreBlock& block);

    int32_t* const* GetLowParts() const { return low_.Get(); }
    int32_t* const* GetHighParts() const { return high_.Get(); }

private:
    void Mix(const CoreBlock& block, int firstBand, int endBand, const CChannelRows& sums) const;
    void CompressBass(CWidebandStage& compressor, const CoreBlock& block);
    void CompressParts(CWidebandStage& compressor, const CoreBlock& block);

    const CCoreContext& context_;
    CWidebandStage& wb2_;
    CWidebandStage& wb3_;
    CMultibandMixer mixer_;
    CChannelRows low_, high_, key_;
};
