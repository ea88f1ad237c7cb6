#include "corvexlib/processor/GlisseoNfSupport.h"

#include <algorithm>
#include <utility>

#include "corvexlib/processor/GlisseoNfTaps.h"
#include "corvexlib/processor/basic/GlisseoNfAdjLevels.h"
#include "corvexlib/processor/parameters/CorePages.h"
#include "corvexlib/processor/parameters/CoreRows.h"
#include "corvexlib/processor/parameters/SpeechDefaults.h"
#include "glisseo/core/GlisseoGsad.h"
#include "newframeworklib/holdings/NfOnlineHelp.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "nfcommonlib/timers/BenchMark.h"
#include "platform/files/EmbeddedFile.h"

std::span<const platform::EmbeddedFile> GetProcessorHelp();  // data/help/processor.txt

namespace {

constexpr int kSeamlessTickMs = 50;

constexpr NfRow kPresetRows[] = {
    NfPresetName("Reference Settings"),
    {.key = "preset_version",
     .title = "Preset Version: %.0f",
     .max = INT16_MAX,
     .field = CoreSetting<&GlisseoSettings::presetVersion>,
     .set = NfFlag::WebHidden | NfFlag::xPreset,
     .clear = NfFlag::Visible},
};

// What the product has no parameter for.
void FixControls(const GlisseoNfInit& init, GlisseoSettings& settings, GlisseoMode& mode) {
    settings.numBands = std::min(settings.numBands, static_cast<int16_t>(init.maxBands));
    if (!init.ratioOverride) settings.infRatioAboveThresh = {};
    if (!init.wb1) settings.wb[0].enable = kWidebandOff;
    if (!init.bassClipperSection || init.bassClipperAlwaysOn) settings.bassClipperEnable = init.bassClipperSection;
    if (init.voiceOver) settings.ngRange = 0;
    if (init.multibandLimitersFixed) mode.multibandLimiters = 1;
    if (!init.HasFinalLimitersSwitch()) mode.finalLimiters = !init.finalLimitersExternal;

    if (init.latencyFixedPhaseLinear)
        mode.latencyMode = kPhaseLinear;
    else if (init.latencyFixedExtraLow)
        mode.latencyMode = kExtraLowLatency;
    else if (init.latencyFixedLow || !init.latencyPhaseLinearItem)
        mode.latencyMode = kLowLatency;
}

int LatencyCodeOf(const GlisseoSettings& settings, const GlisseoMode& mode) {
    return (mode.multibandLimiters + settings.bassClipperEnable * 512 + settings.bassClipperSlope * 2) * 128 +
           mode.latencyMode;
}

}  // namespace

CGlisseoNfSupport::CGlisseoNfSupport()
    : controls_(
          "CGlisseoNfSupport", [this](const GlisseoControls& controls) { ApplySettings(controls); }, NfApply::Together),
      meters_(init_, *this),
      metersB_(init_, *this) {
    controls_.SetListener(this);
    timerSeamless_.SetName("CGlisseoNfSupport::timerSeamless");
}

CGlisseoNfSupport::~CGlisseoNfSupport() = default;

// --- Building ---

void CGlisseoNfSupport::Init(const GlisseoNfInit& init) {
    TakeInit(init);
    init_.builder->GetOnlineHelpMgr().LoadFiles(GetProcessorHelp());
    if (!init_.externalSettings) BuildCores();
    PrepareControls();
    DeclarePresetItems();
    DeclareParameters();
    if (init_.monitorTaps) taps_ = std::make_unique<CGlisseoNfTaps>(init_);
    controls_.ApplyNow();
    DeclareMeters();
    if (cores_ && init_.twoCores) timerSeamless_.Start(this, kSeamlessTickMs);
}

void CGlisseoNfSupport::TakeInit(const GlisseoNfInit& init) {
    init_ = init;
    if (init.hooks) hooks_ = init.hooks;
    hooks_->HookInitRecord(*this, init_);
    if (init_.voiceOver)
        init_.stereoEnhancerAvailable = init_.speechDetection = init_.wb1 = init_.wb2 = init_.wb3 = false;
    init_.channels = std::clamp(init_.channels, 1, kCoreChannels);
    if (init_.processedChannels <= 0 || init_.processedChannels > init_.channels)
        init_.processedChannels = init_.channels;
    init_.maxBands = std::clamp(init_.maxBands, kFewestBands, kCoreBands);
    init_.peqBands = std::clamp(init_.peqBands, 0, kMainEqSections);
    init_.coreCallback = this;
}

void CGlisseoNfSupport::BuildCores() {
    cores_ = std::make_unique<CCoreSwitch>(
        init_, GlisseoCoreFormat{.channels = init_.processedChannels, .sampleRate = init_.sampleRate}, init_,
        [this](int32_t* const* out, int samples) { hooks_->HookPostCrossfade(*this, out, samples); });
    if (!init_.HasSpeechDetector()) return;
    SpeechDetectorConfig config{.threaded = init_.speechThreaded};
    for (const auto& core : cores_->GetCores()) config.cores.push_back(core.get());
    detector_ = std::make_unique<CGlisseoGSAD>();
    detector_->Configure(config);
}

void CGlisseoNfSupport::PrepareControls() {
    auto& [settings, mode] = controls_.GetFields();
    if (cores_) {
        settings = cores_->GetActive().GetSettings();
        mode = cores_->GetActive().GetMode();
        mode.bassEnhancement = kNoBassEnhancement;
        mode.noBypassProcessing = !init_.bypassKeepsProcessing;
    } else {
        settings = *init_.externalSettingsRecord;
        mode = *init_.externalModeRecord;
    }
    FixControls(init_, settings, mode);
    OnSettingsPrepared(settings, mode);
    hooks_->HookSettingsDefaults(settings, mode);
    OnSettingsRegistered(settings, mode);
}

void CGlisseoNfSupport::DeclarePresetItems() {
    CNfBuilder& tree = *init_.builder;
    tree.SetGroupTitle({});
    controls_.Declarer(tree).Declare(kPresetRows);
    presetName_ = tree.FindParameterInCurrentCore("presetname");
    if (init_.presetProtection) protection_.AddParameters(&tree);
    std::vector<CNfParameterMultistringItem> levels = {
        {MakeTitle("Basic"), CGlisseoNfAdjLevels::kBasic},
        {MakeTitle("Intermediate|Inter"), CGlisseoNfAdjLevels::kIntermediate},
        {MakeTitle("Expert"), CGlisseoNfAdjLevels::kExpert}};
    if (init_.basicOnly) levels.resize(1);
    tree.AddAboutPresetGroup(init_.adjustmentLevels, CGlisseoNfAdjLevels::kBasic, levels, init_.presetTags,
                             init_.tagsText.c_str());
    for (const char* key : {"preset_adjustment_level", "preset_author", "preset_tags", "preset_description"})
        if (CNfParameter* const parameter = tree.FindParameterInCurrentCore(key))
            parameter->helpId = parameter->HoldsText() ? "gl_preset_text" : "gl_preset_level";
}

void CGlisseoNfSupport::DeclareParameters() {
    CNfBuilder& tree = *init_.builder;
    const auto callHook = [this](CGlisseoNfCallback::TreeHook hook) { (hooks_->*hook)(*this); };
    tree.SetFlagWord(init_.adjustmentLevels ? 1U << CGlisseoNfAdjLevels::kBasic : 0);
    hooks_->HookAfterAboutPreset(*this);
    CCoreDeclarer declarer(init_, controls_, adjustable_, callHook);
    DeclareCorePages(declarer, controls_.GetFields().settings);
    OnParametersBuilt();
    hooks_->HookParametersBuilt(*this);

    if (init_.adjustmentLevels) levels_ = std::make_unique<CGlisseoNfAdjLevels>(init_, adjustable_, callHook);
    tree.SetGroupTitle({});
    tree.CancelBreaks();
    tree.ClearParameterFlagBits();
}

void CGlisseoNfSupport::DeclareMeters() {
    if (init_.visMeters) {
        hooks_->HookMetersReady(*this, *init_.visMeters);
        meters_.Init(*init_.visMeters, init_.metersTitle);
    }
    if (init_.twoCores && init_.visMetersB) metersB_.Init(*init_.visMetersB, MakeTitle("second core"));
}

// --- Settings ---

void CGlisseoNfSupport::NfParameterCallback(CNfParameterCallback*, CNfParameter* parameter, int kind, void*) {
    if (parameter) {
        if (kind == NfKind::ClientChanged && levels_ && !parameter->shortId.empty()) levels_->OnAdjusted(*parameter);
        return;
    }
    if (kind == NfKind::Loaded && !isStarted_.exchange(true)) {
        CNfCoreDescriptor* const descriptor =
            init_.builder->FindCoreDescriptor(presetName_->instance, presetName_->core);
        descriptor_ = descriptor;
        if (descriptor->manager) descriptor->manager->callbacks.AddCallback(this);
    }
    if (isStarted_ && !isLoadingPreset_) InitialiseSpeechTargets(adjustable_);
}

// A manager may serve other cores too.
void CGlisseoNfSupport::OnPresetManagerEvent(CNfParameterCallback* source, CNfPresetManager*, int event) {
    if (source != descriptor_) return;
    if (event == BeforeLoad) isLoadingPreset_ = true;
    if (event != Loaded) return;
    InitialiseSpeechTargets(adjustable_);
    if (cores_) cores_->RequestSwitch();
    isLoadingPreset_ = false;
    controls_.ApplyNow();
}

void CGlisseoNfSupport::ApplySettings(const GlisseoControls& controls) {
    if (isLoadingPreset_) return;
    const auto& [settings, mode] = controls;
    hooks_->HookBeforeApply(*this);
    if (cores_) {
        cores_->ApplySettings(settings, mode, !isStarted_);
        isResting_ = mode.bypass && mode.noBypassProcessing;
        const int code = LatencyCodeOf(settings, mode);
        if (std::exchange(latencyCode_, code).value_or(code) != code) hooks_->HookLatencyCode(*this, code);
    } else {
        *init_.externalSettingsRecord = settings;
        *init_.externalModeRecord = mode;
    }
    hooks_->HookAfterApply(*this);
}

void CGlisseoNfSupport::OnTimer(CUtilityTimer*) {
    cores_->OnTick();
}

// --- Audio ---

void CGlisseoNfSupport::Process(int32_t* const* in, int32_t* const* out, int samples) {
    if (!cores_) return;
    Mark("NFS Process Start");
    if (detector_ && !isResting_) detector_->Feed(in, samples);
    Mark("NFS PostGSAD");
    hooks_->HookPreProcess(*this, in, samples);
    Mark("NFS Post PreProcess");
    cores_->Process(in, out, samples);
}

void CGlisseoNfSupport::Mark(const char* label) const {
    if (init_.benchmark) init_.benchmark->Checkpoint(label);
}

void CGlisseoNfSupport::OnCoreEvent(const GlisseoCoreEvent& event, void*) {
    hooks_->HookCoreEvent(*this, event);
    if (!taps_ || event.core != &cores_->GetActive()) return;
    if (event.code == GlisseoCoreEvent::kBlockStart)
        taps_->SwitchPreviews(*event.core);
    else
        taps_->Take(event);
}

// --- Meters ---

void CGlisseoNfSupport::SetMeterDelayBlocks(int blocks) {
    meters_.SetReadDelay(blocks);
    if (cores_) cores_->SetMeterDelayBlocks(blocks);
}

bool CGlisseoNfSupport::AddCustomMeters(CGlisseoNfMeters& set, GlisseoMeterPlace place, CNfVisMeters& meters) {
    return &set == &meters_ && hooks_->HookMeterQuery(*this, place, meters);
}

void CGlisseoNfSupport::ReadMeters(CGlisseoNfMeters& set, glisseoMeterDataTag& record, int delayBlocks) {
    constexpr int kReader = 0;
    const bool isMain = &set == &meters_;
    if (cores_)
        (isMain ? cores_->GetMetered() : cores_->GetNotMetered()).ReadMeters(record, delayBlocks, kReader);
    else if (init_.meterOption)
        record = *init_.meterOption;
    if (isMain) hooks_->HookMeterNotice(*this, record);
}

std::string CGlisseoNfSupport::GetPresetName() const {
    return presetName_->GetValueText();
}
