#include "corvex/input/CorvexInput.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "corvex/StatusRows.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "nfcommonlib/data/numbers/Decibels.h"
#include "nfcommonlib/logs/LogMgr.h"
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
    for (CSourceMeter& meter : rowMeters_) meter.Init(sampleRate);
    for (CSourceMeter& meter : rowMeters_) meter.BeginAnew();
    airMeter_.BeginAnew();
    for (COverlayGate& gate : gates_) gate.Init(sampleRate);
    airMeter_.Init(sampleRate);
    values_.SetListener(this);
    values_.Declarer(tree).Declare(kRows);
    sourceList_ = tree.FindParameterInCurrentCore("input_source");
    backupList_ = tree.FindParameterInCurrentCore("input_source_backup");
    silenceTime_ = tree.FindParameterInCurrentCore("input_silence_time");
    conditioner_.Declare(tree, sampleRate);
}

void CCorvexInput::DeclareStatus(CNfBuilder& tree) {
    const auto add = [&](const NfRow& row) { return tree.AddParameter(NfMakeParameter(row)); };
    tree.MarkNextColumn();
    onAirStatus_ = add(ReadoutRow("status_input", "Input: %s|%s", nfstring));
    loudnessStatus_ = add(ReadoutRow("status_input_loudness", "Loudness: %.01f LUFS|%.01f LUFS", nffloat, 10));
    stateAlarm_ = tree.AddParameter(MakeStateAlarm(AlarmRow("input_status", "Input Status|Input", kStates)));
    stateAlarm_->Set(NfFlag::KeepWithSettings);  // for the next start
    silenceAlarm_ = add(AlarmRow("alarm_input_silence", "Input Silence|Silence"));
    imbalanceAlarm_ = tree.AddParameter(imbalance_.CreateParameter());
}

void CCorvexInput::DeclareAutoPlay(CNfBuilder& tree) {
    values_.Declarer(tree).Declare({.key = "input_auto_internal",
                                    .title = "Play When Input Silent|Auto Play|Auto",
                                    .control = nftoggle,
                                    .field = NfField<&Values::autoPlay>});
    autoPlay_ = tree.FindParameterInCurrentCore("input_auto_internal");
}

void CCorvexInput::JoinPlayback(CPlaybackOverlay& playback) {
    overlays_.playback = &playback;
    WatchSwitch(playback.GetSwitch(), kMusic);
}

void CCorvexInput::JoinStreams(CStreamOverlay& primary, CStreamOverlay& secondary) {
    overlays_.primaryStream = &primary;
    overlays_.secondaryStream = &secondary;
    WatchSwitch(primary.GetSwitch(), kPrimaryStream);
    WatchSwitch(secondary.GetSwitch(), kSecondaryStream);
}

void CCorvexInput::Start() {
    state_ = static_cast<CSilenceRule::State>(stateAlarm_->GetValue());
    toldState_ = state_;
    loggedSource_ = source_.load();
    if (IsMain()) return;
    silenceAlarm_->SetValue(nullptr, 1);
    // Music that stands in doesn't save its switch, so this is an older value.
    if (state_ == CSilenceRule::kPlayback && switches_[kMusic]) switches_[kMusic]->SetValue(nullptr, 0);
    rule_.GoOn(GetSettings().silenceLimitS);
}

void CCorvexInput::WatchSwitch(CNfParameter* parameter, InputLayer layer) {
    switches_[layer] = parameter;
    if (parameter) parameter->AddCallback(this);
}

void CCorvexInput::Apply(const Values& values) {
    source_ = static_cast<InputRow>(values.source);
    backupSource_ = static_cast<InputRow>(values.backup);
    threshold_ = static_cast<int32_t>(kFullScale * DbToGain<double>(values.thresholdDb));
}

// The rule is told what the operator changes himself, and not a preset or script.
void CCorvexInput::NfParameterCallback(CNfParameterCallback*, CNfParameter* parameter, int kind, void* script) {
    if (!parameter || (kind != NfKind::Changed && kind != NfKind::ClientChanged)) return;
    if (parameter == sourceList_) LogSource();

    const auto layer = std::ranges::find(switches_, parameter) - switches_.begin();
    const bool isByHand = kind == NfKind::ClientChanged && !script;
    const std::lock_guard guard(handsLock_);
    if (layer < kInputLayerCount) hands_.overlays[layer] = isByHand;
    if (parameter == backupList_ || parameter == silenceTime_ || parameter == autoPlay_) hands_.standIn = isByHand;
    if (parameter != sourceList_) return;
    hands_.main = isByHand;
    if (isByHand) rowOnAir_ = kMainRow;  // he hears it at once
}

// A preset that is loaded again may tell of the same input.
void CCorvexInput::LogSource() {
    const InputRow source = source_;
    if (loggedSource_.exchange(source) == source) return;
    CStringAbbr title;
    sourceList_->GetTitleWithValue(title);
    CLogMgrClient log;
    log.SetLogMgr(GetLogMgr(), "Event");
    log.Log(kLogInfo, "%s", title.GetLongestText().c_str());
}

// --- Audio thread ---

bool CCorvexInput::Uses(InputRow row) const {
    return row == source_ || row == backupSource_ || rowFader_.Uses(row);
}

void CCorvexInput::Select(const InputRows& rows, int32_t* const* programme, int frames) {
    hasRun_ = true;
    const int32_t threshold = threshold_;
    const ChannelMix& mix = conditioner_.GetMix();
    for (int row = 0; row < kInputRowCount; ++row) {
        rowMeters_[row].Process(true, rows[row] && HasSound(rows[row], mix, frames, threshold), frames);
    }
    const InputRow row = rowOnAir_;
    rowFader_.Play(rows, row == kMainRow ? source_.load() : row, programme, frames);
    PlayOverlays(mix, programme, frames);
    airMeter_.Process(true, HasSound(programme, mix, frames, threshold), frames);
}

void CCorvexInput::PlayOverlays(const ChannelMix& mix, int32_t* const* programme, int frames) {
    const std::array<CInputOverlay*, kInputLayerCount> overlays{
        nullptr, overlays_.secondaryStream, overlays_.primaryStream, overlays_.playback, overlays_.network};
    InputLayer top = kRowLayer;
    for (int layer = kRowLayer + 1; layer < kInputLayerCount; ++layer) {
        const bool isOnAir =
            overlays[layer] && gates_[layer].Play(*overlays[layer], mix, threshold_, programme, frames);
        if (isOnAir) top = static_cast<InputLayer>(layer);
    }
    layerOnAir_ = top;
}

void CCorvexInput::InputStage(int32_t* const* programme, int frames, bool willBeProcessed) {
    conditioner_.Process(programme, frames, willBeProcessed);
    meter_.Process(programme, frames);
}

// --- Maintenance timers ---

void CCorvexInput::UpdateStatus() {
    CStreamOverlay *const primary = overlays_.primaryStream, *const secondary = overlays_.secondaryStream;
    if (primary && primary->IsPanicking()) secondary->GetReady(true);  // it has little more than a second left
    const InputLayer layer = layerOnAir_;
    const CSilenceRule::State state = state_;
    const InputRow rowOnAir = rowOnAir_;  // read once, since the operator may choose another one meanwhile
    const InputRow row = rowOnAir == kMainRow ? source_.load() : rowOnAir;
    // Also while a stream or song that should stand in has nothing to play.
    const bool isSilent = layer == kRowLayer && state != CSilenceRule::kMain && state != CSilenceRule::kBackup;
    const auto rowItem = sourceList_->GetMultistringItem(sourceList_->FindMultistringIndex(row));
    onAirStatus_->SetValueText(nullptr, layer == kRowLayer ? rowItem->Get(0) : kLayerTitles[layer]);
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

CSilenceRule::Settings CCorvexInput::GetSettings() const {
    const Values values = values_.GetCopy();
    CSilenceRule::Settings settings{.main = static_cast<InputRow>(values.source),
                                    .backup = static_cast<InputRow>(values.backup),
                                    .silenceLimitS = values.silenceS,
                                    .returnAfterS = values.returnS,
                                    .mayStartMusic = values.autoPlay != 0};
    if (overlays_.primaryStream) {
        const CStreamOverlay& secondary = *overlays_.secondaryStream;
        settings.isPrimaryOn = overlays_.primaryStream->IsSwitchedOn();
        settings.isStandby = secondary.IsStandbyMode();
        settings.isSecondaryOn = secondary.IsSwitchedOn() && !settings.isStandby;
    }
    settings.isMusicOn = overlays_.playback && overlays_.playback->IsEnabled();
    return settings;
}

CSilenceRule::Facts CCorvexInput::GetFacts() const {
    CSilenceRule::Facts facts;
    for (int row = 0; row < kInputRowCount; ++row) facts.rows[row] = rowMeters_[row].Get();
    for (int layer = 0; layer < kInputLayerCount; ++layer) facts.layers[layer] = gates_[layer].GetSound();
    facts.air = airMeter_.Get();
    facts.isPrimaryInTrouble = overlays_.primaryStream && overlays_.primaryStream->IsInTrouble();
    return facts;
}

void CCorvexInput::WatchSilence() {
    if (!hasRun_.exchange(false)) return;  // the sound device stands still, and so do the meters
    std::unique_lock lock(handsLock_);
    const CSilenceRule::Hands hands = std::exchange(hands_, {});
    lock.unlock();
    const CSilenceRule::Decision decision = rule_.OnSecond(GetSettings(), hands, GetFacts());
    CarryOut(decision);
    const CSilenceRule::State state = decision.state, before = state_.exchange(state);
    if (before != state) {
        stateAlarm_->SetValue(nullptr, state);
        silenceAlarm_->SetValue(nullptr, state != CSilenceRule::kMain);
    }
    // The alarm outlasts the silence by "Return After".
    const bool isHeardAgain = state == CSilenceRule::kSilent && airMeter_.Get().IsHeard();
    // Nothing is restored when the operator tries another input, but the next rescue has its own line.
    const bool isMainTried = state == CSilenceRule::kMain && !decision.isProgrammeBack;
    if (isMainTried && toldState_ != CSilenceRule::kMain) toldState_.reset();
    if (toldState_ == state || isHeardAgain || isMainTried) return;
    if (Announce(state, static_cast<int>(std::lround(decision.silentS)))) toldState_ = state;
}

void CCorvexInput::CarryOut(const CSilenceRule::Decision& decision) {
    rowOnAir_ = decision.state == CSilenceRule::kMain ? kMainRow : decision.row;
    for (int layer = 0; layer < kInputLayerCount; ++layer) gates_[layer].KeepOff(decision.isKeptOff[layer]);
    if (CPlaybackOverlay* const playback = overlays_.playback) {
        playback->SetStandIn(decision.playsMusic);
        if (decision.skipsTitle) playback->PlayNext();
    }
    CStreamOverlay *const primary = overlays_.primaryStream, *const secondary = overlays_.secondaryStream;
    if (!primary) return;
    primary->SetMonitored(secondary->IsStandbyMode());
    if (decision.call != CSilenceRule::kNoCall) secondary->GetReady(decision.call == CSilenceRule::kHurry);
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
