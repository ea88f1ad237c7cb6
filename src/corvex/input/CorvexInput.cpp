#include "corvex/input/CorvexInput.h"

#include <algorithm>
#include <utility>

#include "corvex/StatusRows.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfCoreDescriptor.h"
#include "nfcommonlib/data/numbers/Decibels.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace {

constexpr NfChoiceRow kSources[] = {{"Input 1|In 1", kInput1},
                                    {"Input 2|In 2", kInput2},
                                    {"Sonaplex 1|SX 1", kSonaplex1},
                                    {"Sonaplex 2|SX 2", kSonaplex2},
                                    {"MPX Input 1|MPX 1", kMpxInput1},
                                    {"MPX Input 2|MPX 2", kMpxInput2},
                                    {"Off", kInputOff}};
constexpr NfChoiceRow kSilenceTimes[] = {{"Off", 0},   {"5 s", 5},   {"10 s", 10}, {"15 s", 15},
                                         {"20 s", 20}, {"30 s", 30}, {"60 s", 60}, {"120 s", 120}};
constexpr NfChoiceRow kReturnTimes[] = {{"1 s", 1}, {"2 s", 2}, {"5 s", 5}, {"10 s", 10}, {"30 s", 30}};
constexpr NfChoiceRow kStates[] = {{"Main", CSilenceRule::kMain},
                                   {"Backup", CSilenceRule::kBackup},
                                   {"Stream", CSilenceRule::kStream},
                                   {"Internal Playback|Playback", CSilenceRule::kPlayback},
                                   {"Silence", CSilenceRule::kSilent}};
constexpr const char* kLayerTitles[] = {"", "Secondary Stream", "Primary Stream", "Internal Playback", "Network"};

constexpr double kFullScale = 0x1p23;
constexpr uint32_t kStandInColour = 0xFFFFA0, kSilenceColour = 0xFFA0A0;

}  // namespace

// --- Tree ---

void CCorvexInput::Declare(CNfBuilder& tree, int sampleRate, bool hasConsole) {
    static constexpr NfRow kRows[] = {
        NfGroup("input", "Input"),
        {.key = "input_source",
         .title = "Input|In",
         .control = nfmultistring,
         .max = kInputOff,
         .field = NfField<&Values::source>,
         .choices = kSources},
        {.key = "input_source_backup",
         .title = "Backup Input|Backup",
         .control = nfmultistring,
         .max = kInputOff,
         .field = NfField<&Values::backup>,
         .choices = kSources},
        {.key = "input_silence_time",
         .title = "Silence Switch-over|Silence",
         .control = nfmultistring,
         .max = 120,
         .field = NfField<&Values::silenceS>,
         .choices = kSilenceTimes},
        {.key = "input_silence_threshold",
         .title = "Silence Threshold: %.0f dB|Sil Thr: %.0f",
         .min = -80,
         .max = -30,
         .field = NfField<&Values::thresholdDb>},
        {.key = "input_silence_return",
         .title = "Return After|Return",
         .control = nfmultistring,
         .min = 1,
         .max = 30,
         .field = NfField<&Values::returnS>,
         .choices = kReturnTimes},
    };
    sampleRate_ = sampleRate;
    notices_.Open(hasConsole);
    meter_.Init(sampleRate);
    backupFader_.SetStep(kInputFadeStep);
    values_.SetListener(this);
    values_.Declarer(tree).Declare(kRows);
    sourceList_ = tree.FindParameterInCurrentCore("input_source");
    backupList_ = tree.FindParameterInCurrentCore("input_source_backup");
    conditioner_.Declare(tree, sampleRate);
}

void CCorvexInput::DeclareStatus(CNfBuilder& tree) {
    const auto add = [&](const NfRow& row) { return tree.AddParameter(NfMakeParameter(row)); };
    tree.MarkNextColumn();
    onAirStatus_ = add(ReadoutRow("status_input", "Input: %s|%s", nfstring));
    loudnessStatus_ = add(ReadoutRow("status_input_loudness", "Loudness: %.01f LUFS|%.01f LUFS", nffloat, 10));
    stateAlarm_ = tree.AddParameter(MakeStateAlarm(AlarmRow("input_status", "Input Status|Input", kStates)));
    silenceAlarm_ = add(AlarmRow("alarm_input_silence", "Input Silence|Silence"));
    imbalanceAlarm_ = tree.AddParameter(imbalance_.CreateParameter());
}

void CCorvexInput::DeclareAutoPlay(CNfBuilder& tree) {
    values_.Declarer(tree).Declare({.key = "input_auto_internal",
                                    .title = "Play When Input Silent|Auto Play|Auto",
                                    .control = nftoggle,
                                    .field = NfField<&Values::autoPlay>});
}

void CCorvexInput::JoinStreams(CStreamOverlay& primary, CStreamOverlay& secondary) {
    overlays_.primaryStream = &primary;
    overlays_.secondaryStream = &secondary;
}

void CCorvexInput::Apply(const Values& values) {
    source_ = static_cast<InputRow>(values.source);
    backupSource_ = static_cast<InputRow>(values.backup);
    threshold_ = static_cast<int32_t>(kFullScale * DbToGain<double>(values.thresholdDb));
    returnFrames_ = values.returnS * sampleRate_;
}

void CCorvexInput::NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void*) {
    if (kind != NfKind::BeforeChange && kind != NfKind::BeforeClientChange) return;
    if (parameter->key != "input_auto_internal" && parameter->key != "input_silence_time") return;
    const bool isPreset = dynamic_cast<CNfCoreDescriptor*>(source) != nullptr;  // the core loads its presets
    (parameter->key == "input_silence_time" ? isSilenceTimeHeld_ : isAutoPlayHeld_) = isPreset;
}

// --- Audio thread ---

bool CCorvexInput::Uses(InputRow row) const {
    return row == source_ || row == backupSource_ || main_.Uses(row) || backup_.Uses(row);
}

void CCorvexInput::Select(const InputRows& rows, int32_t* const* programme, int frames) {
    main_.Watch(rows, source_, threshold_, frames);
    backup_.Watch(rows, backupSource_, threshold_, frames);
    if (std::exchange(isFirstBlock_, false)) main_.SkipFade();
    main_.Play(rows, programme, frames);
    PlayBackup(rows, programme, frames);
    PlayOverlays(programme, frames);
}

void CCorvexInput::PlayBackup(const InputRows& rows, int32_t* const* programme, int frames) {
    const bool isWanted = state_ == CSilenceRule::kBackup;
    if (backupFader_.GetGain() == 0) {
        backup_.SkipFade();
        if (!isWanted) return;
    }
    backup_.Play(rows, backupRows_.Get(), frames);
    backupFader_.SetTarget(isWanted ? CSeamlessMixer::kUnity : 0);
    backupFader_.Process(programme, backupRows_.Get(), frames, 2);
}

void CCorvexInput::PlayOverlays(int32_t* const* programme, int frames) {
    const COverlayGate::Limits limits{threshold_, silenceFrames_, returnFrames_,
                                      CSilenceRule::kLongestPauseS * sampleRate_};
    Layer top = kRows;
    const auto play = [&](Layer layer, CInputOverlay* overlay, COverlayGate& gate) {
        if (overlay && gate.Play(*overlay, limits, programme, frames)) top = layer;
    };
    // A standby stream gets ready in a pause that may yet end, and stays connected for a while when the input is back.
    const CSilenceRule::State state = state_;
    secondaryGate_.HoldBack(awaitsSilence_ && (state == CSilenceRule::kMain || state == CSilenceRule::kBackup));
    play(kSecondaryStream, overlays_.secondaryStream, secondaryGate_);
    play(kPrimaryStream, overlays_.primaryStream, primaryGate_);
    const bool isMusicOnAir = overlays_.playback && overlays_.playback->ProcessBlock(programme, frames);
    if (isMusicOnAir) top = kPlayback;
    playbackSilentFrames_ = isMusicOnAir ? 0 : std::min(playbackSilentFrames_ + frames, CInputRowFader::kSilentForEver);
    play(kNetwork, overlays_.network, networkGate_);
    layerOnAir_ = top;
}

void CCorvexInput::InputStage(int32_t* const* programme, int frames, bool willBeProcessed) {
    conditioner_.Process(programme, frames, willBeProcessed);
    meter_.Process(programme, frames);
}

// --- Maintenance timers ---

void CCorvexInput::UpdateStatus() {
    WatchStreams();  // a stream that panics has little more than a second left
    const Layer layer = layerOnAir_;
    const CSilenceRule::State state = state_;
    const CNfParameter& list = state == CSilenceRule::kBackup ? *backupList_ : *sourceList_;
    // Also while a stream or song that should stand in has nothing to play.
    const bool isSilent = layer == kRows && state != CSilenceRule::kMain && state != CSilenceRule::kBackup;
    onAirStatus_->SetValueText(nullptr,
                               layer == kRows ? list.GetCurrentMultistringItem()->Get(0) : kLayerTitles[layer]);
    onAirStatus_->SetColour(nullptr, isSilent                       ? kSilenceColour
                                     : state == CSilenceRule::kMain ? kNfNoColour
                                                                    : kStandInColour);
    meter_.ForgetLostInput();
    loudnessStatus_->SetValueFloat(nullptr, meter_.GetLoudnessLufs());
}

void CCorvexInput::OnSecond() {
    const auto [leftDb, rightDb] = meter_.TakeLevelsDb();
    imbalance_.Update(leftDb, rightDb);
    WatchSilence();
}

// The secondary stream stands by for the primary one too.
void CCorvexInput::WatchStreams() {
    CStreamOverlay *const primary = overlays_.primaryStream, *const secondary = overlays_.secondaryStream;
    if (!primary) return;
    awaitsSilence_ = secondary->IsStandbyMode() && !primary->IsSwitchedOn();
    primary->SetMonitored(secondary->IsStandbyMode());
    if (primary->IsInTrouble()) secondary->GetReady(primary->IsPanicking());
    if (primary->IsSwitchedOn() && !primaryGate_.IsFit()) secondary->GetReady(true);
}

// What covers the main input on purpose is heard in its place. So is music that somebody has switched on, for as long
// as there is any: its disk may be gone.
double CCorvexInput::GetMainSilentS() const {
    const CPlaybackOverlay* const playback = overlays_.playback;
    const bool isMusicWanted = playback && playback->IsEnabled() && !playback->IsStandIn();
    const int32_t frames =
        std::min({main_.GetSilentFrames(), primaryGate_.GetSilentFrames(), networkGate_.GetSilentFrames(),
                  isMusicWanted ? playbackSilentFrames_.load() : CInputRowFader::kSilentForEver});
    return static_cast<double>(frames) / sampleRate_;
}

void CCorvexInput::WatchSilence() {
    const Values values = values_.GetCopy();
    // An operator is obeyed at once. A preset may be loaded by a daypart at night: what it switches off while the main
    // input is silent stays on until the input is back.
    if (state_ == CSilenceRule::kMain) isSilenceTimeHeld_ = isAutoPlayHeld_ = false;
    if (values.silenceS != 0 || !isSilenceTimeHeld_) silenceLimitS_ = values.silenceS;
    silenceFrames_ = silenceLimitS_ * sampleRate_;
    if (values.autoPlay != 0 || !isAutoPlayHeld_) mayStartPlayback_ = values.autoPlay != 0;
    // An operator who chooses another source wants to hear it now. Its silence is counted from the next block on.
    const bool isNewSource = std::exchange(ruledSource_, values.source) != values.source;
    const double mainSilentS = GetMainSilentS();
    const int32_t backupSilentFrames =
        values.backup == values.source ? CInputRowFader::kSilentForEver : backup_.GetSilentFrames();
    const CSilenceRule::State state =
        rule_.OnSecond({.isMainWatched = !isNewSource && values.source != kInputOff,
                        .silenceLimitS = silenceLimitS_,
                        .returnAfterS = values.returnS,
                        .mayStartPlayback = mayStartPlayback_,
                        .mainSilentS = mainSilentS,
                        .backupSilentS = static_cast<double>(backupSilentFrames) / sampleRate_,
                        .isStandbyHeard = secondaryGate_.IsFit()});
    if (state_.exchange(state) != state) {
        stateAlarm_->SetValue(nullptr, state);
        silenceAlarm_->SetValue(nullptr, state != CSilenceRule::kMain);
    }
    if (toldState_ != state && Announce(state, static_cast<int>(mainSilentS))) toldState_ = state;
}

bool CCorvexInput::Announce(CSilenceRule::State state, int silentS) {
    if (state == CSilenceRule::kMain) return notices_.Tell(kLogInfo, "Input restored");
    const std::string standIn =
        state == CSilenceRule::kSilent ? "No Backup" : stateAlarm_->GetCurrentMultistringItem()->Get(0);
    return notices_.Tell(kLogWarning, FormatString("Input silent for %i s: %s", silentS, standIn.c_str()));
}

void CCorvexInput::SetSonaplexText(int channel, const std::string& text) {
    if (std::exchange(sonaplexTexts_.at(channel), text) == text) return;
    const std::vector<CNfParameterMultistringItem> items = ListSources();
    for (CNfParameter* const list : {sourceList_, backupList_}) list->UpdateMultiStringListTo(&items, nullptr);
}

std::vector<CNfParameterMultistringItem> CCorvexInput::ListSources() const {
    std::vector<CNfParameterMultistringItem> items;
    for (const NfChoiceRow& source : kSources) {
        const auto channel = static_cast<size_t>(source.value - kSonaplex1);
        CStringAbbr titles;
        if (channel < sonaplexTexts_.size() && !sonaplexTexts_[channel].empty()) {
            titles.Add(FormatString("Sonaplex %zu: %s", channel + 1, sonaplexTexts_[channel].c_str()));
        }
        titles += MakeTitle(source.titles);
        items.emplace_back(titles, source.value);
    }
    return items;
}
