#include "nfaudioout/recorder/NfAudioRecInstance.h"

#include <algorithm>
#include <utility>

#include "newframeworklib/audio/NfAudioList.h"
#include "nfaudioout/recorder/writers/NfAudioRecDumps.h"
#include "nfaudioout/recorder/writers/NfAudioRecMP3.h"
#include "nfcommonlib/system/files/ProgramFolders.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "platform/text/TextCodec.h"

namespace {

constexpr int kIdlePriority = -15;
constexpr uint32_t kPassMs = 500, kStatusMs = 250;
constexpr uint32_t kFirstRetryMs = 250, kLongestRetryMs = 30000;
constexpr float kCompositeHeadroomDb = 3.01f;
constexpr uint32_t kTroubleColour = 0xFFA0A0;

std::unique_ptr<CNfAudioRecCommon> MakeWriter(RecordingFormat format, CNfAudioRecStartParams& params) {
    const auto wave = [&params](CWaveDump::Format waveFormat) {
        params.waveFormat = waveFormat;
        return std::make_unique<CNfAudioRecWave>();
    };
    const auto mp3 = [&params](int kbps) {
        params.mp3Kbps = kbps;
        return std::make_unique<CNfAudioRecMP3>();
    };
    switch (format) {
        case RecordingFormat::Wave32:
            return wave(CWaveDump::Format::Float32);
        case RecordingFormat::Wave24:
            return wave(CWaveDump::Format::Pcm24);
        case RecordingFormat::Wave16:
            return wave(CWaveDump::Format::Pcm16);
        case RecordingFormat::Mp3High:
            return mp3(320);
        case RecordingFormat::Mp3Medium:
            return mp3(128);
        case RecordingFormat::Mp3Low:
            return mp3(32);
        default:
            params.reduced = format == RecordingFormat::FlacReduced;
            return std::make_unique<CNfAudioRecFlac>();
    }
}

CStringAbbr MakeRecordTitle(uint64_t freeBytes) {
    const double gigabytes = static_cast<double>(freeBytes) / (1 << 30);
    CStringAbbr title = MakeTitle(
        "Record (# GB free)|Record\n(# GB free)|Rec (# GB free)|Rec\n(# GB free)|Rec (# GB)|Rec\n(# GB)|Rec\n(~ GB)|"
        "Rec (#)|Rec\n(~GB)|Rec\n(~)|Rec (#)");
    title.SearchReplace("#", FormatString("%.01f", gigabytes).c_str());
    title.SearchReplace("~", FormatString("%.0f", gigabytes).c_str());
    return title;
}

}  // namespace

CNfAudioRecInstance::CNfAudioRecInstance(const CNfAudioRecInstanceSettings& settings)
    : settings_(settings), watcher_(settings.watcher ? *settings.watcher : ownWatcher_.emplace()) {
    if (ownWatcher_) {
        ownWatcher_->Init({.builder = settings.builder,
                           .path = settings.folder,
                           .fullBelowKiB = settings.minimumFreeKiB,
                           .index = settings.index,
                           .keySuffix = settings.keyPrefix,
                           .getFreeBytes = GetFreeBytesForFolder});
    }
    parameters_ = RecorderParameters::Declare(settings, this);
    parameters_.status->title = GetIdleText();
    thread_.SetPriority(kIdlePriority);
    thread_.SetStallCheckExempt(true);  // a disk may hold it up for long, which the queue is there for
}

CNfAudioRecInstance::~CNfAudioRecInstance() {
    Shutdown();
}

void CNfAudioRecInstance::Shutdown() {
    thread_.Stop();
    StopRecording();
    if (ownWatcher_) ownWatcher_->Stop();
}

void CNfAudioRecInstance::NfParameterCallback(CNfParameterCallback*, CNfParameter* parameter, int kind, void*) {
    const bool isChange = kind == NfKind::Changed || kind == NfKind::ClientChanged;
    if (!parameter) {
        if (kind == NfKind::Loaded && !std::exchange(threadStarted_, true)) thread_.Start();
    } else if (parameter == parameters_.browse && kind == NfKind::Command) {
        if (settings_.browseForFolder) settings_.browseForFolder(*parameters_.folder);
    } else if (parameter == parameters_.record && isChange) {
        const bool on = parameter->GetValue() != 0;
        if (!on) switchedOff_ = true;
        settings_.owner->OnRecordSwitched(*this, settings_.index, on);
        thread_.Wake();
    } else if (parameter == parameters_.folder && isChange) {
        folderChanged_ = true;
        thread_.Wake();
    }
}

std::string CNfAudioRecInstance::GetFolder() const {
    const std::string chosen = parameters_.folder ? TrimmedCopy(parameters_.folder->GetValueText()) : "";
    return chosen.empty() ? settings_.folder : chosen;
}

// --- The thread ------------------------------------------------------------------------------------------------------

void CNfAudioRecInstance::ThreadProc(CSimpleThread& thread) {
    platform::TickMs statusTick = platform::TickCount() - kStatusMs;
    do {
        const CNfAudioRecCommon* const writerBefore = writer_.get();
        if (writer_) Record();
        FollowOperator();
        if (writer_.get() != writerBefore || platform::TickCount() - statusTick >= kStatusMs) {
            statusTick = platform::TickCount();
            UpdateStatus();
        }
    } while (thread.WaitForStop(kPassMs));
}

void CNfAudioRecInstance::FollowOperator() {
    if (folderChanged_.exchange(false) && ownWatcher_) ownWatcher_->SetPath(GetFolder());
    if (switchedOff_.exchange(false)) {
        StopRecording();
        retryPauseMs_ = 0;
    }
    if (watcher_.IsMediaFull()) return StopRecording();
    const bool mayTry = watcher_.IsMediaPresent() && platform::TickCount() - failureTick_ >= retryPauseMs_;
    if (!writer_ && mayTry && parameters_.record->GetValue() != 0) StartRecording();
}

void CNfAudioRecInstance::Record() {
    CNfAudioRecStartParams& params = writer_->GetParams();
    const bool isDue = schedule_.IsDue(writer_->GetFramesWritten() / params.sampleRate, platform::LocalTimeNow());
    if (isDue || writer_->IsFileFull()) writer_->NewFile(PrepareNextFile());
    params.voxDelayMs = parameters_.voxDelay->GetValue();
    writer_->Process();
    if (writer_->IsStopped()) PlanRetry();
}

void CNfAudioRecInstance::StartRecording() {
    CNfAudioRecStartParams params{.thread = &thread_,
                                  .gainDb = static_cast<float>(parameters_.gain->GetFloatValue()),
                                  .voxDelayMs = parameters_.voxDelay->GetValue(),
                                  .bufferMs = settings_.bufferMs};
    if (!ChooseSource(params)) return;
    DebugPrintf("Starting Recording\n");
    if (params.source && params.source->type == eNfAudioSet_MPX) params.gainDb -= kCompositeHeadroomDb;
    params.path = PrepareNextFile();
    schedule_.Start(parameters_.split->GetValue(), platform::LocalTimeNow());
    startTick_ = platform::TickCount();
    writer_ = MakeWriter(static_cast<RecordingFormat>(parameters_.format->GetValue()), params);
    if (!writer_->Start(params)) PlanRetry();
}

bool CNfAudioRecInstance::ChooseSource(CNfAudioRecStartParams& params) {
    if (!parameters_.source) {
        settings_.owner->RequestSource(*this, params);
        return params.source || params.sampleRate > 0;
    }
    const CNfMultistringItemPtr chosen = parameters_.source->GetCurrentMultistringItem();
    params.source = chosen ? settings_.audioList->GetAudioSet(chosen->Value1) : nullptr;
    if (!params.source) parameters_.record->SetValue(this, 0);
    return params.source != nullptr;
}

void CNfAudioRecInstance::StopRecording() {
    if (!writer_) return;
    DebugPrintf("Stopping Recording\n");
    writer_->Stop();
    writer_.reset();
}

// The pause grows while recordings keep failing soon after their start, or each would leave its scrap of a file.
void CNfAudioRecInstance::PlanRetry() {
    failureText_ = writer_->GetStatusText();
    StopRecording();
    failureTick_ = platform::TickCount();
    const bool hasLasted = failureTick_ - startTick_ > kLongestRetryMs;
    retryPauseMs_ = std::clamp(hasLasted ? 0 : 2 * retryPauseMs_, kFirstRetryMs, kLongestRetryMs);
    watcher_.Poll();
}

std::string CNfAudioRecInstance::PrepareNextFile() const {
    const std::string name = platform::TextInWindows1252(parameters_.name->GetValueText());
    const RecordingNames names = MakeFileNames(GetFolder(), name, platform::LocalTimeNow());
    CreateDirectoryPath(names.folder);
    return names.folder + names.file;
}

void CNfAudioRecInstance::UpdateStatus() {
    if (!watcher_.HasPolled()) return;
    const bool isPresent = watcher_.IsMediaPresent();
    parameters_.record->SetTitle(this, isPresent ? MakeRecordTitle(watcher_.GetFreeBytes()) : MakeTitle("No Media"));

    const auto show = [this](const CStringAbbr& text, uint32_t colour) {
        parameters_.status->SetTitle(this, text);
        parameters_.status->SetColour(this, colour);
    };
    if (watcher_.IsMediaFull() && !writer_) return show(MakeTitle("Disk Full"), kTroubleColour);
    if (!isPresent) return show(MakeTitle("No Media"), kTroubleColour);
    if (writer_) return show(writer_->GetStatusText(), kNfNoColour);
    if (retryPauseMs_ > 0) return show(failureText_, kTroubleColour);
    show(GetIdleText(), kNfNoColour);
}

// Tells how the audio travels here from the engine, since a recording can be no better.
CStringAbbr CNfAudioRecInstance::GetIdleText() const {
    constexpr const char* kTexts[] = {"Idle", "Source: PCM|PCM", "Source: Nicam|Nicam", "Source: Vorbis|Vorbis"};
    const CNfAudioSet* const first = settings_.audioList ? settings_.audioList->GetAudioSet(0) : nullptr;
    const int format = first ? static_cast<int>(first->streamFormat) : 0;
    return MakeTitle(kTexts[format > 0 && format < std::ssize(kTexts) ? format : 0]);
}
