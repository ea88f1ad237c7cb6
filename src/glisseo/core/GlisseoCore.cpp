#include "glisseo/core/GlisseoCore.h"

#include <algorithm>

#include "glisseo/core/stages/CoreChain.h"

namespace {

constexpr int16_t kPresetVersion = 3;

}  // namespace

CGlisseoCore::CGlisseoCore(const GlisseoCoreInit& init) : chain_(std::make_unique<CCoreChain>(init, *this)) {
    const CCoreContext& context = chain_->GetContext();
    context.Raise({.code = GlisseoCoreEvent::kDefaultSettings, .settings = &wanted_.settings});
    context.Raise({.code = GlisseoCoreEvent::kDefaultMode, .mode = &wanted_.mode});
    SetFormat(context.format);
}

CGlisseoCore::~CGlisseoCore() = default;

void CGlisseoCore::SetFormat(const GlisseoCoreFormat& format) {
    chain_->SetFormat(format);
    ApplySettings(wanted_.settings, wanted_.mode);
    Reset();
}

void CGlisseoCore::ApplySettings(const GlisseoSettings& settings, const GlisseoMode& mode) {
    wanted_ = {settings, mode, wanted_.serial + 1};
    wanted_.settings.presetVersion = kPresetVersion;
    if (IGlisseoCoreCallback* const owner = GetInit().coreCallback)
        owner->OnCoreEvent({.code = GlisseoCoreEvent::kApplySettings, .settings = &wanted_.settings, .core = this},
                           GetInit().coreCallbackData);
    wanted_.settings.numBands = std::clamp<int16_t>(wanted_.settings.numBands, kFewestBands, kCoreBands);

    chain_->Prepare(wanted_.settings, wanted_.mode);
    stageLatency_ = chain_->GetStageLatency(wanted_.settings, wanted_.mode);
    chainLatency_ = chain_->GetLatency(wanted_.settings, wanted_.mode);
    handover_.Publish(wanted_);
}

const GlisseoCoreInit& CGlisseoCore::GetInit() const {
    return chain_->GetContext().init;
}

const GlisseoCoreFormat& CGlisseoCore::GetFormat() const {
    return chain_->GetContext().format;
}

int CGlisseoCore::GetLatency(int samples) const {
    return chainLatency_ + (GetInit().threadedStage2 ? samples : 0);
}

void CGlisseoCore::ReadMeters(glisseoMeterDataTag& record, int delay, int reader) {
    chain_->GetMeters().GetRing().Read(record, delay, reader);
}

void CGlisseoCore::SetPeqPreviewActive(bool on) {
    chain_->SetPeqPreview(on);
}

void CGlisseoCore::SetAgcPreview(bool on) {
    chain_->SetAgcPreview(on);
}

void CGlisseoCore::SetWidebandListen(int compressor, bool on) {
    if (compressor >= 0 && compressor < kWidebandStages) chain_->SetWidebandPreview(compressor, on);
}

void CGlisseoCore::Process(const int32_t* const* in, int32_t* const* out, int samples) {
    ForEachPiece(in, out, GetChannelCount(), samples, GetInit().maxBlock,
                 [this](auto inPiece, auto outPiece, int length) { ProcessBlock(inPiece, outPiece, length); });
}

void CGlisseoCore::ProcessBlock(const int32_t* const* in, int32_t* const* out, int samples) {
    const CCoreContext& context = chain_->GetContext();
    context.Mark("Core Process Start");
    TakeSettings(samples);
    context.Raise({.code = GlisseoCoreEvent::kBlockStart, .samples = samples});
    context.Mark("Core Post OnProcessBlock");

    const int detection = context.settings.speechDetection;
    chain_->Process(in, out, samples, detection == kSpeechForced || (detection == kSpeechAuto && speechDetected_));
    if (!noOutputMeters_) {
        MeasureOutputPeaks(out, samples);
        context.Mark("Core GetPeakOutput");
        CollectMeters(samples);
    }
    context.Mark("Core OnStoreMeterData");
    chain_->FinishBlock(samples);
    context.Mark("Core PeqPreview");
}

void CGlisseoCore::TakeSettings(int samples) {
    const Setup& setup = handover_.Take();
    if (setup.serial != takenSerial_ && chain_->TryConfigure(setup.settings, setup.mode, samples))
        takenSerial_ = setup.serial;
}

void CGlisseoCore::Reset() {
    const Setup& setup = handover_.Take();
    chain_->Restart(setup.settings, setup.mode);
    takenSerial_ = setup.serial;
}

void CGlisseoCore::CopyGainStates(CGlisseoCore& other) {
    chain_->CopyGainStates(*other.chain_);
}

void CGlisseoCore::AwaitEvents() {
    chain_->WaitForStage2();
}

void CGlisseoCore::MeasureOutputPeaks(const int32_t* const* out, int samples) {
    chain_->GetMeters().MeasureOutput(out, samples);
}

void CGlisseoCore::CollectMeters(int samples) {
    if (samples <= 0) return;
    chain_->GetContext().Raise({.code = GlisseoCoreEvent::kCollectMeters, .samples = samples});
    chain_->CollectMeters(GetLatency(samples) / samples);
}

CTwoBandLimiter& CGlisseoCore::GetTwoBandLimiter() {
    return chain_->GetLimiter();
}
