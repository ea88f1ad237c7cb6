#include "nfaudioout/monitor/NfAudioOut.h"

#include <algorithm>

#include "newframeworklib/audio/NfAudioList.h"
#include "newframeworklib/audio/NfRoutingLock.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nfcommonlib/audio/samples/SampleBuffers.h"
#include "speakercomp/SpeakerCompNf.h"

namespace {

constexpr int kEnableId = 8530235;
constexpr int kStatusMs = 500;
constexpr int kUnityVolume = 4096;
constexpr int k16To24BitsQ12 = 256 * 4096;
constexpr size_t kLongestSourceName = 64;

struct TitleEndings {
    const char *longer, *shorter, *shortest, *letters;
};

// The longer half of the title's forms gets the longer ending; the shortest form comes twice more.
void DeriveTitle(CStringAbbr& derived, const CStringAbbr& title, const TitleEndings& endings) {
    if (!derived.IsEmpty()) return;
    derived.Clear();
    const size_t count = title.Variants.size();
    for (size_t i = 0; i < count; ++i)
        derived.Add(title.Variants[i] + (2 * i < count ? endings.longer : endings.shorter));
    derived.Add(title.GetShortest() + endings.shortest);
    derived.Add(title.GetShortest() + endings.letters);
}

void AddPlaceholder(CNfBuilder& tree, const char* key) {
    tree.AddParameter(NfMakeParameter(NfLabel(key, "", NfFlag::WebHidden)));
}

}  // namespace

CNfAudioOut::CNfAudioOut() = default;

CNfAudioOut::~CNfAudioOut() {
    Shutdown();
}

// --- Set-up and end ---

void CNfAudioOut::Init(const CVoDivAudioInitStruct& config) {
    config_ = config;
    CNfBuilder& tree = *config.tree;
    DeriveTitles();
    if (!config.patchPointTitle.IsEmpty()) tree.SetPatchPointTitle(config.patchPointTitle);
    const bool hasSurroundSources = config.hasMonitorSets && CreateMonitorSets();
    if (config.hasEnableParameter) DeclareEnable();
    selector_.Declare(*this);

    const std::string section = "fwk_audio_" + config.outputKey;
    CVoDivAudio::Init(
        {.section = config.settingsFile ? config.settingsFile->FindOrAddSection(section.c_str()) : nullptr,
         .title = config.volumeTitle,
         .isMultichannelDefault = true,
         .sources = &tree});
    if (hasSurroundSources) PublishDownmix();
    if (config.hasNoAudioPlaceholder) AddPlaceholder(tree, "page_placeholder_noaudiopage");
    if (config.ownerHook) config.ownerHook->OnBeforeSpeakerPages(*this);
    if (config.hasLocalProcessing) DeclareSpeakers();

    gathered_.emplace(kMaxChannels, config.maxBlockFrames);
    transfer_.Init({.name = "NfAudioOutFifo",
                    .channels = config.channelCount,
                    .rate = config.rate,
                    .maxBlockFrames = config.maxBlockFrames,
                    .fifoFrames = config.rate / 2,
                    .hasOneClock = config.fifoAcrossThreads,
                    .isComposite = config.mpxSourcesOnly,
                    .resamplerLatency = config.resamplerLatency});
    rateMeter_.Start(config.rate, config.rate);
    statusTimer_.SetName("CNfAudioOut::status");
    isRunning_ = true;
}

void CNfAudioOut::DeriveTitles() {
    title_ = config_.tree->groupTitle.first;
    DeriveTitle(config_.sourceTitle, title_, {" (source)", " (src)", " (s)", "S"});
    DeriveTitle(config_.postCrossoverTitle, title_, {" (post xo)", " (xo)", " (xo)", "XO"});
    DeriveTitle(config_.outputTitle, title_, {" (output)", " (out)", " (o)", "O"});
}

// The first list that takes them gets the two sets, the others links to them.
bool CNfAudioOut::CreateMonitorSets() {
    const int channels = config_.channelCount;
    bool hasSurround = false;
    for (int i = 0; i < config_.tree->GetAudioListCount(); ++i) {
        CNfAudioList& list = *config_.tree->GetAudioList(i);
        if (!list.createSets) continue;
        hasSurround = hasSurround || list.HasKind(eNfAudioSet_5_1) || list.HasKind(eNfAudioSet_7_1);
        if (sourceSet_ && !config_.hasMonitorSetsInAllLists) continue;
        const auto create = [&](CNfAudioSet*& first, const CStringAbbr& title, const char* role) {
            CNfAudioSet* const set = list.CreateAudioSet(
                {.title = title,
                 .groupTitle = MakeTitle("Monitor Out|Mon Out|Mon", "mon"),
                 .key = title_.GetIdentifierSafeName() + role + list.GetTitle().GetIdentifierSafeName(),
                 .type = channels == 8   ? eNfAudioSet_7_1
                         : channels == 6 ? eNfAudioSet_5_1
                                         : eNfAudioSet_Stereo,
                 .sampleRate = config_.rate,
                 .sampleWidth = 1,
                 .setValue = config_.monitorSetValue,
                 .linkedTo = first});
            set->helpId = "monitor_out_set";
            if (!first) first = set;
        };
        create(sourceSet_, config_.sourceTitle, "_src_");
        create(outputSet_, config_.outputTitle, "_out_");
    }
    return hasSurround;
}

void CNfAudioOut::DeclareEnable() {
    isEnabled_ = !config_.startsDisabled;
    enable_ = config_.tree->AddParameter(NfMakeParameter({.key = "fwk_audio_enable",
                                                          .title = "Enable",
                                                          .control = nftoggle,
                                                          .value = isEnabled_,
                                                          .clear = NfFlag::Visible,
                                                          .id = kEnableId},
                                                         this));
}

void CNfAudioOut::PublishDownmix() {
    std::unique_ptr<CNfParameter> downmix = TakeOwnParameter(GetDownmixParameter());
    downmix->key = "fwk_audio_downmix";
    downmix->Set(NfFlag::NoSave | NfFlag::NoLoad, false);
    config_.tree->AddParameter(std::move(downmix));
    config_.tree->AddParameter(TakeOwnParameter(GetAllowDownmixParameter()));
}

void CNfAudioOut::DeclareSpeakers() {
    CNfBuilder& tree = *config_.tree;
    AddPlaceholder(tree, "page_placeholder_preset");
    speakercomp::SpeakerCompInit init = config_.speakers;
    init.tree = &tree;
    init.maxBlockFrames = config_.maxBlockFrames;
    init.channelCount = config_.channelCount;
    init.sampleRate = config_.rate;
    init.wideSamples = true;
    init.silenceAtZeroVolume = true;
    init.eqBandCounts.fill(config_.eqBandCount);
    init.volume = config_.volume;
    init.external = config_.externalSpeakers;
    init.callback = this;
    if (!Supports51()) init.UseStereoNames();
    if (config_.ownerHook) config_.ownerHook->AdjustSpeakerInit(*this, init);
    speakers_ = std::make_unique<speakercomp::CSpeakerCompNf>();
    speakers_->Init(init);

    CNfParameter* const lock = tree.FindParameterInCurrentCore("lock_settings");
    for (CNfParameter* const locked :
         {selector_.GetParameter(), tree.FindParameterInCurrentCore("fwk_audio_downmix")}) {
        if (lock && locked) locked->AddAutoGrayCondition(NfGray::NotEqual, lock, 0);
    }
}

void CNfAudioOut::CreateStatusItems(CNfBuilder& tree, const CNfAudioOutStatusOptions& options) {
    status_.Declare(tree, config_.outputKey, title_, options, config_.hasStatusItem5);
}

CNfParameter* CNfAudioOut::GetVolumeParameter() const {
    return config_.volume || !speakers_ ? config_.volume : speakers_->GetVolumeParameter();
}

void CNfAudioOut::Stop() {
    isRunning_ = false;
    statusTimer_.Suspend();
}

void CNfAudioOut::Shutdown() {
    Stop();
    statusTimer_.Stop();
    CVoDivAudio::Shutdown();
    if (speakers_) speakers_->Shutdown();
}

// --- The source ---

void CNfAudioOut::RefreshSources() {
    if (isRunning_) selector_.RefreshSources();
}

void CNfAudioOut::SetConnected(bool isConnected) {
    isConnected_ = isConnected;
    ChooseRest();
}

void CNfAudioOut::ChooseRest() {
    const speakercomp::CSpeakerCompCore* const core = speakers_ ? speakers_->GetCore() : nullptr;
    const bool isHeard = isConnected_ && !(core && core->IsAtRest());
    const bool rests = !isHeard && !(sourceSet_ && (sourceSet_->IsInUse() || outputSet_->IsInUse()));
    if (isRunning_ && isResting_.exchange(rests) != rests) ApplySelection();
}

void CNfAudioOut::NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) {
    if (!parameter) {
        if (kind != NfKind::Loaded) return;
        if (!selector_.GetChosenSet()) selector_.SelectDefaultSource();
        ApplySelection();
        if (isRunning_) statusTimer_.Start(this, kStatusMs);
    } else if (parameter == selector_.GetParameter() || parameter == enable_) {
        if (kind == NfKind::Changed || kind == NfKind::ClientChanged) ApplySelection();
    } else if (parameter == GetDownmixParameter()) {
        CVoDivAudio::NfParameterCallback(source, parameter, kind, data);
    }
}

void CNfAudioOut::ApplySelection() {
    const CNfRoutingGuard guard("CNfAudioOut::ApplySelection");
    if (!isRunning_) return;
    isEnabled_ = !enable_ || enable_->GetValue() != 0;
    CNfAudioSet* const set = selector_.GetChosenSet();
    hasFixedLevel_ = set && (set->flags & kNfAudioFixedLevel);
    ApplyFixedLevel();
    SetAudioSet(isEnabled_ && !isResting_ ? set : nullptr);
    if (!GetAudioSet()) {
        transfer_.Forget();
        TellExternalSource();
    }
    if (config_.processingHook) config_.processingHook->OnSelectionApplied(*this);
}

// A test signal always follows the volume control.
void CNfAudioOut::ApplyFixedLevel() {
    if (speakercomp::CSpeakerCompCore* const core = speakers_ ? speakers_->GetCore() : nullptr) {
        core->SetVolumeOverride(hasFixedLevel_ && !speakers_->IsTestSignalActive(), kUnityVolume);
    }
}

void CNfAudioOut::OnAttached() {
    CVoDivAudio::OnAttached();
    TellExternalSource();
}

void CNfAudioOut::TellExternalSource() {
    if (!config_.externalSpeakers) return;
    const CNfAudioSet* const set = GetAudioSet();
    const std::lock_guard guard(config_.externalSpeakers->lock);
    config_.externalSpeakers->sourceName = set ? set->key.substr(0, kLongestSourceName) : "";
}

void CNfAudioOut::OpenDevice(const std::string& /*name*/, CNfAudioSet& /*set*/) {
    if (const int rate = GetSourceRate(); rate > 0) transfer_.Restart(rate);
}

void CNfAudioOut::OnSpeakerCompNotice(speakercomp::CSpeakerCompNf& block, speakercomp::SpeakerNotice notice,
                                      speakercomp::SpeakerCompHook* hook) {
    if (config_.speakerHook) config_.speakerHook->OnSpeakerCompNotice(block, notice, hook);
    if (notice == speakercomp::SpeakerNotice::VolumeChanged) ChooseRest();
    if (notice != speakercomp::SpeakerNotice::SettingsChanged) return;
    ApplyFixedLevel();
    if (config_.externalSpeakers) config_.externalSpeakers->hasChanged = true;
}

void CNfAudioOut::OnTimer(CUtilityTimer* /*timer*/) {
    status_.Show(GetSourceTitle(), transfer_, rateMeter_.GetRate());
}

// --- Audio threads ---

void CNfAudioOut::PushAudio(const int32_t* const* buffers, int channels, int frames) {
    const CNfAudioSet* const set = GetAudioSet();
    if (!set || channels == 0) return;
    frames = std::min(frames, config_.maxBlockFrames);
    const bool isMono = set->type == eNfAudioSet_Mono || set->type == eNfAudioSet_NRSC;
    const int rows = IsDownmixActive() ? kMaxChannels : config_.channelCount;
    for (int row = 0; row < rows; ++row) {
        const int32_t* const from = isMono ? (row < 2 ? buffers[0] : nullptr) : row < channels ? buffers[row] : nullptr;
        int32_t* const to = (*gathered_)[row];
        if (from) {
            std::copy_n(from, frames, to);
        } else {
            std::fill_n(to, frames, 0);
        }
    }
    ApplyChannelConfiguration(gathered_->Get(), frames);
    if (!set->Is24Bit()) ScaleChannelsQ12(gathered_->Get(), config_.channelCount, frames, k16To24BitsQ12);
    transfer_.Put(gathered_->Get(), frames);
}

void CNfAudioOut::GetBlock(int32_t* const* buffers, int bufferCount, int frames) {
    const bool plays = isRunning_ && !isResting_ && bufferCount == GetChannelCount();
    if (isRunning_) rateMeter_.AddSamples(frames);
    if (!isEnabled_) return;
    for (int i = plays ? config_.channelCount : 0; i < bufferCount; ++i) std::fill_n(buffers[i], frames, 0);
    if (!plays) return;
    transfer_.Get(buffers, frames);
    if (speakers_ && speakers_->GetCore()) RunSpeakers(buffers, frames);
}

void CNfAudioOut::RunSpeakers(int32_t* const* buffers, int frames) {
    CNfAudioOutProcessingHook* const hook = config_.processingHook;
    if (sourceSet_) sourceSet_->ApplyDelay(buffers, frames);
    if (hook) hook->OnBeforeSpeakers(*this, buffers, frames);
    speakers_->GetCore()->Process(buffers, buffers, frames);
    if (hook) hook->OnAfterSpeakers(*this, buffers, frames);
    if (outputSet_) outputSet_->ApplyDelay(buffers, frames);
}
