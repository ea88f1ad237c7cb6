#include "bassstreaming/BassStreamRecvNf.h"

#include <algorithm>
#include <utility>

#include "bassstreaming/block/StreamStatusLines.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "nfcommonlib/data/numbers/Decibels.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace bassstreaming {
namespace {

using platform::TickCount;

constexpr int kFadeFrames = 4096;
constexpr int kTimerMs = 125, kPlayingLineMs = 500, kNoFlowMs = 1000, kSettleMs = 5000, kGetReadyLogMs = 10000;
constexpr double kFullScaleSineLevel = 92670;  // of CRmsDetector
constexpr size_t kCountersLine = 2;
constexpr int kAttemptsOfProblem = 4;

}  // namespace

void CBassStreamRecvNf::BuildParameters(const StreamInputConfig& config) {
    config_ = config;
    StreamRecvSettings settings{
        .maxFillFrames = static_cast<int>(int64_t{config.sampleRate} * config.maxBufferMs / 1000),
        .blockFrames = config.readBlockFrames,
        .rateHz = config.sampleRate,
        .minFifoS = config.hasStrategy ? 30 : 3,
        .logName = config.name,
        .debug = config.debug,
        .callback = this};
    const CStringAbbr& product = config.builder->GetProductInfo().productName;
    if (!product.IsEmpty()) settings.userAgent = MakeSafeFileName(product.GetLongestText());
    if (!receiver_.Start(settings)) return;

    rows_.emplace(2, config.maxBlockFrames);
    fader_.SetStep(CSeamlessMixer::kUnity / kFadeFrames);
    parameters_.Declare(config, this);
    presets_.Load(config);
    if (config.hasStandby) ranking_.Start(settings.userAgent);
    timer_.SetName("CBassStreamRecvNf::ut");
}

void CBassStreamRecvNf::RequestStop() {
    timer_.Suspend();
    receiver_.RequestStop();
    ranking_.RequestStop();
}

void CBassStreamRecvNf::Stop() {
    timer_.Stop();
    receiver_.Stop();
    ranking_.Stop();
}

// --- The audio thread ---

bool CBassStreamRecvNf::ProcessBlock(int32_t* const* channels, int frames) {
    if (!rows_) return false;
    lastBlock_.Set(TickCount());
    CStreamPlayout& playout = receiver_.GetPlayout();
    const bool isDelivered = receiver_.ReadBlock(rows_->Get(), frames), isWanted = receiver_.HasUrlList();
    const int silentFrames = silenceLimitFrames_ > 0 ? silentFrames_ + frames : 0;
    silentFrames_ = !isWanted ? kNoStream : receiver_.HasAudio() ? 0 : std::min(silentFrames, kNoStream);
    for (int c = 0; c < 2 && !isDelivered && fader_.GetGain() > 0; ++c) std::fill_n((*rows_)[c], frames, 0);

    // What is left must last for the fade.
    if (isDelivered && playout.GetPlayFillSamples() < frames + kFadeFrames) isDraining_ = true;
    const bool isPlaying = isWanted && isDelivered && !IsSilentTooLong();
    wasPlaying_ |= isPlaying;
    fader_.SetTarget(isPlaying && !isDraining_ ? CSeamlessMixer::kUnity : 0);
    fader_.Process(channels, rows_->Get(), frames, 2);

    const bool isFadedOut = fader_.GetGain() == 0, hasDrained = isFadedOut && std::exchange(isDraining_, false);
    // A new connection may have taken over from the back buffer during the fade.
    if (hasDrained && playout.GetPlayFillSamples() < 2 * (frames + kFadeFrames)) playout.StopFlow();
    if (isFadedOut && !isWanted && std::exchange(wasPlaying_, false)) playout.RequestRestart();
    return isPlaying && !hasDrained;
}

// --- Parameters ---

void CBassStreamRecvNf::NfParameterCallback(CNfParameterCallback* /*source*/, CNfParameter* parameter, int kind,
                                            void* /*data*/) {
    if (kind == NfKind::Command) return RunCommand(parameter);
    if (kind != NfKind::Changed && kind != NfKind::ClientChanged && kind != NfKind::Loaded) return;
    if (!parameter) {
        if (kind != NfKind::Loaded) return;
        TakeOverOldBuffer();
        timer_.Start(this, kTimerMs);
        return;
    }
    FollowParameters();
    if (parameter == parameters_.mode && parameter->GetValue() == kModeOn) switchedOn_.Set(TickCount());
    if (parameter == parameters_.mode || parameter == parameters_.urls || parameter == parameters_.bind) ResetUrlTest();
}

void CBassStreamRecvNf::FollowParameters() {
    const std::lock_guard guard(mutex_);
    const StreamParameters& my = parameters_;
    receiver_.GetPlayout().SetFillBeforeStart(IsStandbyMode());
    receiver_.SetImpatient(IsStandbyMode());  // it is called when the air is silent, or about to be
    receiver_.GetPlayout().SetStartWhenFull(ValueOf(my.strategy) == 1);
    receiver_.SetDesiredFill(static_cast<int>(my.buffer->GetFloatValue() * config_.sampleRate + 0.5));
    receiver_.SetBindAddress(TextOf(my.bind));
    if (my.gain) receiver_.SetGain(static_cast<float>(my.gain->GetFloatValue()));
    if (!my.silenceSense) return;
    silenceLimitFrames_ = static_cast<int>(int64_t{config_.sampleRate} * my.silenceSense->GetValue() / 1000);
    receiver_.SetSilenceThreshold(
        static_cast<int>(kFullScaleSineLevel * DbToGain<double>(my.silenceThreshold->GetValue())));
}

void CBassStreamRecvNf::RunCommand(const CNfParameter* command) {
    if (command == parameters_.statusLines[kCountersLine]) {
        receiver_.ResetUnderrunCount();
        receiver_.ResetReconnectCount();
    }
    UsePreset(command);
}

void CBassStreamRecvNf::ResetUrlTest() {
    ranking_.Reset(TextOf(parameters_.urls), TextOf(parameters_.bind));
}

void CBassStreamRecvNf::GetReady(bool hurry) {
    if (!IsStandbyMode()) return;
    if (!lastGetReady_.IsYoungerThan(TickCount(), kGetReadyLogMs)) {
        receiver_.Log(kLogInfo, "%s has been told to get ready", config_.name.c_str());
    }
    lastGetReady_.Set(TickCount());
    if (hurry) receiver_.GetPlayout().HurryUp();
}

// --- The timer ---

void CBassStreamRecvNf::OnTimer(CUtilityTimer* /*timer*/) {
    RunPlayTask();
    GiveUpIfSlow();
    UpdateUrlList();
    const StreamStatus status = receiver_.GetStatus();
    CheckHealth(status);
    ShowStatusLines(status);
    if (config_.hasStatus) ShowStatusValues(status);
    if (config_.debug) parameters_.debugLines[0]->SetTitle(this, MakeTitle(receiver_.FormatFlowDebug().c_str()));
}

void CBassStreamRecvNf::GiveUpIfSlow() {
    const int limitS = ValueOf(parameters_.giveUp);
    if (limitS == 0 || !IsSwitchedOn() || receiver_.GetTooSlowMs() < limitS * 1000) return;
    receiver_.Log(kLogWarning, "%s connection has been slow for %i seconds, giving up permanently",
                  config_.name.c_str(), limitS);
    parameters_.mode->SetValue(nullptr, kModeOff);
}

void CBassStreamRecvNf::UpdateUrlList() {
    const bool isStandby = IsStandbyMode();
    const bool isWanted =
        isStandby ? lastGetReady_.IsYoungerThan(TickCount(), ValueOf(parameters_.persistence)) : IsSwitchedOn();
    ranking_.SetActive(isStandby && !isWanted);
    std::string list = isStandby && isWanted ? ranking_.GetRankedList() : "";
    if (isWanted && list.empty()) list = TextOf(parameters_.urls);
    if (list.empty() && receiver_.HasUrlList()) {
        if (isStandby) ResetUrlTest();
        RunTask(TextOf(parameters_.stopTask));
    }
    receiver_.SetUrlList(list);
}

void CBassStreamRecvNf::CheckHealth(StreamStatus status) {
    if (!isMonitored_ || !IsSwitchedOn() || switchedOn_.IsYoungerThan(TickCount(), kSettleMs)) return health_.Clear();
    if (!receiver_.HasAudio()) return;
    const CStreamHealth::Facts facts{.isPlaying = status == StreamStatus::Playing,
                                     .rate1sPercent = receiver_.GetRate1sPercent(),
                                     .rate5sPercent = receiver_.GetRate5sPercent(),
                                     .playFillPercent = receiver_.GetPlayout().GetPlayFillPercent()};
    for (const char* const warning : health_.Check(facts)) {
        receiver_.Log(kLogWarning, "%s %s", config_.name.c_str(), warning);
    }
}

void CBassStreamRecvNf::ShowStatusLines(StreamStatus status) {
    const platform::TickMs now = TickCount();
    std::vector<StreamStatusLine> lines =
        MakeStatusLines(receiver_, {.status = status,
                                    .sampleRate = config_.sampleRate,
                                    .isStandbyMode = IsStandbyMode(),
                                    .hasAudioFlow = lastBlock_.IsYoungerThan(now, kNoFlowMs),
                                    .showsSilence = config_.hasSilence,
                                    .isSilentTooLong = IsSilentTooLong(),
                                    .silentS = silentFrames_ / config_.sampleRate,
                                    .urlTests = ranking_.GetResults()});
    lines.resize(parameters_.statusLines.size());
    // The delay wavers in its last digit, and could not be read at the timer's pace.
    const bool isSteady = status == StreamStatus::Playing && lines[0].colour == kNfNoColour;
    const bool holdsFirst = isSteady && stateLineShown_.IsYoungerThan(now, kPlayingLineMs);
    if (!holdsFirst) isSteady ? stateLineShown_.Set(now) : stateLineShown_.Clear();
    for (size_t i = holdsFirst ? 1 : 0; i < lines.size(); ++i) {
        parameters_.statusLines[i]->SetTitle(this, lines[i].title);
        parameters_.statusLines[i]->SetColour(this, lines[i].colour);
    }
}

// --- Idle: no program switches these on ---

bool CBassStreamRecvNf::IsSilentTooLong() const {
    const int limitFrames = silenceLimitFrames_;
    return limitFrames > 0 && silentFrames_ >= limitFrames;
}

void CBassStreamRecvNf::TakeOverOldBuffer() const {
    CNfParameter* const old = parameters_.oldBuffer;
    if (!old || old->GetValue() <= old->minValue) return;
    parameters_.buffer->SetValueFloat(nullptr, old->GetDisplayValue());
    old->SetValue(nullptr, old->minValue);
}

void CBassStreamRecvNf::UsePreset(const CNfParameter* command) {
    const auto preset = std::ranges::find(parameters_.presets, command);
    if (preset == parameters_.presets.end()) return;
    const auto index = static_cast<int>(preset - parameters_.presets.begin());
    if (parameters_.presetAssign->GetValue() != 0) return presets_.Store(index, receiver_.GetConnection().stationName);
    const std::string task = presets_.Recall(index);
    const std::lock_guard guard(mutex_);
    armedTask_ = task;
}

void CBassStreamRecvNf::OnFlowStarted(CBassStreamRecv& /*receiver*/) {
    const std::lock_guard guard(mutex_);
    if (!armedTask_.empty()) dueTask_ = std::exchange(armedTask_, "");
}

void CBassStreamRecvNf::RunPlayTask() {
    std::unique_lock lock(mutex_);
    const std::string task = std::exchange(dueTask_, "");
    lock.unlock();
    RunTask(task);
}

void CBassStreamRecvNf::RunTask(const std::string& name) const {
    const bool isPlainName = !name.empty() && name.find_first_of("/\\") == std::string::npos;
    if (config_.runTask && isPlainName) config_.runTask(name);
}

void CBassStreamRecvNf::ShowStatusValues(StreamStatus status) {
    const CBassStreamRecv::Connection connection = receiver_.GetConnection();
    const CStreamPlayout& playout = receiver_.GetPlayout();
    const std::string ownName = TextOf(parameters_.presetName);
    parameters_.receivingUrl->SetValueText(this,
                                           playout.IsFlowing() || playout.IsPlayingBackBuffer() ? connection.url : "");
    parameters_.streamTitle->SetValueText(this, ownName.empty() ? connection.stationName : ownName);
    parameters_.metadata->SetValueText(this, connection.title);
    parameters_.silenceAlarm->SetValue(this, receiver_.HasUrlList() && !receiver_.HasAudio());

    const int connecting = receiver_.GetAttemptCount() < kAttemptsOfProblem ? kCodeConnecting : kCodeProblem;
    const std::pair<StreamStatus, int> codes[] = {// it stays as it is while the buffer fills
                                                  {StreamStatus::Idle, kCodeIdle},
                                                  {StreamStatus::Connecting, connecting},
                                                  {StreamStatus::WaitingToRetry, connecting},
                                                  {StreamStatus::Playing, kCodePlaying},
                                                  {StreamStatus::Stabilizing, kCodeBuffering},
                                                  {StreamStatus::Bursting, kCodeBuffering},
                                                  {StreamStatus::TooSlow, kCodeSlow}};
    for (const auto& [when, code] : codes) {
        if (when == status) parameters_.statusCode->SetValue(this, code);
    }
}

}  // namespace bassstreaming
