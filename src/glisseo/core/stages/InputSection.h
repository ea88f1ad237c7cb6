#pragma once

#include <array>
#include <atomic>
#include <vector>

#include "glisseo/core/records/GlisseoMeterData.h"
#include "glisseo/core/stages/WidebandStage.h"
#include "glisseo/dynamics/LevelGate.h"
#include "glisseo/dynamics/NewAgc.h"
#include "glisseo/noise/NoiseMaker.h"

// Gain riding: the slow input AGC, and the wideband compressors that catch what is too fast for it.
class CInputSection {
public:
    CInputSection(const CCoreContext& context, CWidebandStage& wb1, CWidebandStage& wb2);

    void Configure();
    void ResetGains();
    void CopyGainStates(const CInputSection& other);
    void SetPreview(bool on) { previewWanted_ = on; }  // any thread

    // Returns the levelled programme, and tells the block how the gates and the AGC stand. When a side chain is
    // listened to, the block's route says so.
    int32_t* const* Process(const int32_t* const* in, CoreBlock& block);

    void FillMeters(glisseoMeterDataTag& record) const;  // after the compressors' own records

private:
    using SideChainEq = std::array<CParametricEQ, kSideChainEqSections + 1>;  // the last is no setting

    void Design(SideChainEq& equaliser) const;
    void RunPreview(int count);
    void MakeSideChain(const int32_t* const* source, int channels, int count);
    void RideGain(int count);
    void Duck(int count);
    void Compress(CWidebandStage& compressor, CoreBlock& block);

    const CCoreContext& context_;
    CWidebandStage& wb1_;
    CWidebandStage& wb2_;
    CChannelRows programme_, sideChain_;
    CNoiseMaker noiseMaker_;
    CLevelGate agcGate_, multibandGate_;
    std::vector<SideChainEq> equalisers_;  // one for each channel
    CNewAgc agc_;
    CAgc voiceOverAgc_;

    std::atomic<bool> previewWanted_{false};
    PinkNoiseGenerator previewNoise_;
    SideChainEq previewEqualiser_;
};
