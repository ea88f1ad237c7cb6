#include "corvex/LocalProcessor.h"

#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/vis/meters/NfVisMeters.h"

namespace {

constexpr int32_t kFadeStep = 512;  // a fade of 0.7 s
constexpr int kLongestLatencyFrames = 1024;

GlisseoNfInit DescribeProcessor() {
    GlisseoNfInit init;
    init.channels = 2;
    init.samples24 = true;
    init.maxBands = init.peqBands = 4;
    init.latencyFixedLow = true;
    init.wb2 = init.wb3 = init.wb1SidechainDelay = false;
    init.multibandCompressors = init.ratioOverride = false;
    init.multibandLimitersFixed = true;
    init.bassClipperAlwaysOn = true;
    init.bassClipperSlope = init.basicBassClipper = false;
    init.finalLimiterOption = init.outputLevelSection = false;
    init.finalLimitersExternal = true;
    init.finalDriveTitles = MakeTitle(
        "Final Clip Drive: %+.02f dB|Clip Drive: %+.02f dB|Clip Drv: %+.01f dB|Clp Drv: %+.01f", "final_clip_drive");
    init.presetProtection = true;
    init.metersTitle = MakeTitle("Local Processor|Local Proc");
    return init;
}

}  // namespace

void CLocalProcessor::DeclareSwitch(CNfBuilder& tree) {
    static constexpr NfChoiceRow kModes[] = {{"Off", kOff}, {"On", kOn}, {"Auto", kAuto}};
    values_.Declarer(tree).Declare({.key = "local_input_mode",
                                    .title = "Local Processor|Local Proc",
                                    .control = nfmultistring,
                                    .max = kAuto,
                                    .field = NfField<&Values::mode>,
                                    .choices = kModes,
                                    .helpId = "local_input_mode"});
}

void CLocalProcessor::Declare(CNfBuilder& tree, int sampleRate) {
    auto meters = std::make_unique<CNfVisMeters>(MakeTitle("Local Processor|Local Proc", "local_processor"));
    meters->categoryTitle = MakeTitle("Meters", "meters");
    GlisseoNfInit init = DescribeProcessor();
    init.builder = &tree;
    init.visMeters = meters.get();
    init.sampleRate = sampleRate;
    init.maxBlock = kMaxBlockFrames;
    processor_.Init(init);
    tree.AddVis(std::move(meters));
    dryDelay_.SetSize(kLongestLatencyFrames, 2);
}

void CLocalProcessor::DeclareStatus(CNfBuilder& tree) {
    NfRow status = NfLabel("status_local_processor", "Local Processor: %s|Local: %s");
    status.type = nfstring;
    status.helpId = "local_input_mode";
    tree.SetGroupTitle(MakeTitle("Status"), "status");
    status_ = tree.AddParameter(NfMakeParameter(status));
    bypass_ = tree.FindParameterInCurrentCore("bypass");
}

bool CLocalProcessor::IsInUse() const {
    return mode_ == kOn || (mode_ == kAuto && !isOnMainInput_);
}

void CLocalProcessor::UpdateStatus(int framesToListener) {
    status_->SetValueText(nullptr, IsInUse() && bypass_->GetValue() == 0 ? "In Use" : "Bypassed");
    if (const int block = blockFrames_; block > 0)
        processor_.SetMeterDelayBlocks((GetLatencyFrames() + framesToListener + block - 1) / block);
}

void CLocalProcessor::Process(int32_t* const* programme, int frames) {
    const bool isFirstBlock = blockFrames_.exchange(frames) == 0;
    processor_.Process(programme, processed_.Get(), frames);
    dryDelay_.SetDelay(GetLatencyFrames());
    dryDelay_.ProcessInPlace(programme, frames);
    fader_.SetStep(isFirstBlock ? CSeamlessMixer::kUnity : kFadeStep);
    fader_.SetTarget(IsInUse() ? CSeamlessMixer::kUnity : 0);
    fader_.Process(programme, processed_.Get(), frames, 2);
}
