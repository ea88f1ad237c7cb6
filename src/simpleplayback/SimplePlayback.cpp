#include "simpleplayback/SimplePlayback.h"

#include <algorithm>
#include <utility>

#include "nfaudioout/files/PlanarSamples.h"
#include "nfcommonlib/logs/LogMgr.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "platform/files/File.h"
#include "simpleplayback/PlaybackConverter.h"

namespace {

constexpr uint32_t kPassMs = 50, kDecoderWaitMs = 10, kIdleMs = 1000, kSoonestRescanMs = 1000, kDayMs = 86'400'000;
constexpr int kCountedSongSeconds = 20;  // shorter ones earn no station ID
constexpr int kScanFreezeLimitMs = 30000;

bool IsSingle(PlaybackMode mode) {
    return mode == PlaybackMode::SingleFolder || mode == PlaybackMode::SingleFile;
}

bool StaysWithFile(PlaybackMode mode) {
    return mode == PlaybackMode::RepeatFile || mode == PlaybackMode::SingleFile;
}

}  // namespace

CSimplePlayback::CSimplePlayback(const PlaybackConfig& config, CSimplePlayback_Callback& callback)
    : config_(config),
      callback_(callback),
      paths_(config.root, config.stationIdMode),
      output_(config.channels, static_cast<int>(int64_t{config.fifoMs} * config.outputRate / 1000)),
      library_(paths_, config.maxFolders) {}

void CSimplePlayback::StartThread() {
    if (thread_.IsActive()) return;
    log_.SetLogMgr(GetLogMgr(), "Event");
    thread_.SetPriority(config_.threadPriority);
    // A network drive may hold it up for good. The station's programme goes on all the same.
    thread_.SetFreezeLimits(kScanFreezeLimitMs, kFreezeOnlyReported);
    thread_.Start();
}

std::vector<std::string> CSimplePlayback::GetHistory() const {
    const std::lock_guard guard(mailLock_);
    return {history_.begin(), history_.end()};
}

// --- Requests ---

void CSimplePlayback::Skip(int step) {
    skipStep_ += step;
    thread_.Wake();
}

void CSimplePlayback::SelectFolder(int index) {
    const int count = folderCount_;
    if (count == 0) return;
    index = (index % count + count) % count;
    folderToSelect_ = index == currentFolder_ ? kNoFolder : index;
    thread_.Wake();
}

void CSimplePlayback::SelectFile(const std::string& path) {
    const std::lock_guard guard(mailLock_);
    fileToSelect_ = BackslashesToSlashes(path);
    isFileWanted_ = !path.empty();
}

bool CSimplePlayback::IsRequestPending() const {
    return skipStep_ != 0 || folderToSelect_ != kNoFolder || isFileWanted_ || isRestartWanted_;
}

// True when one of them has chosen the song.
bool CSimplePlayback::TakeRequests() {
    if (!library_.GetCurrent()) return false;  // what the settings ask for waits until there is music
    const PlaybackMode mode = mode_;
    const int folder = folderToSelect_.exchange(kNoFolder);
    const bool isFileWanted = isFileWanted_.exchange(false), isRestart = isRestartWanted_.exchange(false);
    int step = skipStep_.exchange(0);

    if (folder != kNoFolder) library_.SelectFolder(folder);
    currentFolder_ = library_.GetCurrentIndex();
    if (mode == PlaybackMode::RandomizeFolder) {
        if (folder != kNoFolder || isRestart) library_.PickRandom();
    } else if (isRestart && step == 0 && !StaysWithFile(mode)) {
        step = 1;
    }
    if (PlaybackFolder* const current = library_.GetCurrent()) {
        const std::lock_guard guard(mailLock_);
        const int found = isFileWanted ? current->songs.Find(fileToSelect_) : -1;
        if (found >= 0) current->songs.cursor = found;
        current->songs.Step(step);
    }
    return folder != kNoFolder || isFileWanted || step != 0;
}

// --- Files that change ---

void CSimplePlayback::ReleaseFile(const std::string& path) {
    const std::lock_guard guard(decoderLock_);
    released_.Add(path);
    if (decoder_ && EqualNoCase(decoder_->GetPath(), path)) decoder_->Close();
}

void CSimplePlayback::QueueFileAdded(const std::string& path) {
    Queue({PlaybackAsyncCommand::kFileAdded, path});
}

void CSimplePlayback::QueueFileRemoved(const std::string& path) {
    ReleaseFile(path);
    Queue({PlaybackAsyncCommand::kFileRemoved, path});
}

void CSimplePlayback::QueueNameChange(const std::string& path, const std::string& secondPath) {
    Queue({PlaybackAsyncCommand::kNameChanged, path});
    Queue({PlaybackAsyncCommand::kNameChanged, secondPath});
}

// The file is free again: whole, or about to be forgotten before the next song is chosen.
void CSimplePlayback::Queue(PlaybackAsyncCommand command) {
    const std::scoped_lock guard(decoderLock_, mailLock_);
    released_.Remove(command.path);
    if (paths_.IsInside(command.path)) commands_.push_back(std::move(command));
    thread_.Wake();
}

void CSimplePlayback::ProcessAsyncCommands() {
    std::unique_lock guard(mailLock_);
    const std::vector<PlaybackAsyncCommand> commands = std::exchange(commands_, {});
    guard.unlock();
    if (commands.empty()) return;

    // One scan serves for all names that have changed.
    if (std::ranges::count(commands, PlaybackAsyncCommand::kNameChanged, &PlaybackAsyncCommand::type) > 0)
        library_.Scan();
    for (const auto& [type, path] : commands) {
        if (type == PlaybackAsyncCommand::kFileRemoved) library_.RemoveFile(path);
        if (type == PlaybackAsyncCommand::kFileAdded && CPlaybackPaths::IsPlayableName(path) &&
            platform::FileExists(path)) {
            library_.AddFile(path);
        }
    }
    TellFolders();
    if (!IsRequestPending()) TellFile(toldFile_);  // its folder may have another name now
}

void CSimplePlayback::TellFolders() {
    const std::vector<std::string> names = library_.GetFolderNames();
    currentFolder_ = library_.GetCurrentIndex();
    folderCount_ = static_cast<int>(names.size());
    const auto before = std::exchange(toldFolders_, names);
    if (before == names) return;
    if (before && names.empty()) log_.Log(kLogWarning, "Internal playback has no music any more");
    callback_.OnFolderListChanged(names);
    callback_.OnAvailabilityChanged(!names.empty());
}

void CSimplePlayback::TellFile(std::string text) {
    const PlaybackFolder* const folder = library_.GetCurrent();
    callback_.OnFolderChanged(folder ? folder->name : "");
    if (std::exchange(toldFile_, text) != text) callback_.OnFileChanged(text);
}

// --- From song to song ---

void CSimplePlayback::Scan() {
    const platform::TickMs start = platform::TickCount();
    library_.Scan();
    scannedMs_ = platform::TickCount();
    const platform::TickMs scanMs = scannedMs_ - start;
    const PlaybackFolder* const folder = library_.GetCurrent();
    if (!folder || folder->songs.paths.empty()) {  // the station may be silent until its music is there
        scanPauseMs_ = std::clamp(20 * scanMs, kSoonestRescanMs, kRescanMs);
    } else {
        const bool mayMakeGap = std::cmp_greater(scanMs, config_.fifoMs / 2);  // may outlast the sound in hand
        scanPauseMs_ = mayMakeGap ? kDayMs : kRescanMs;
    }
    TellFolders();
    if (mode_ == PlaybackMode::RandomizeFolder) library_.PickRandom();
}

// Somebody may have copied music there. A disk or network share may come later than the engine after a power cut, and
// may go and come back.
void CSimplePlayback::ScanAgain() {
    if (!thread_.IsRunning() || platform::TickCount() - scannedMs_ < scanPauseMs_) return;
    Scan();
}

void CSimplePlayback::ThreadProc(CSimpleThread& thread) {
    Scan();
    scanPauseMs_ = std::min(scanPauseMs_, kRescanMs);  // the next look finds the disk awake
    size_t failuresInRow = 0;
    // A Mac leaves a file that is no music beside each song. Many of them in a row must not make a gap.
    while (thread.WaitForStop(failuresInRow > 0 ? 0 : kPassMs)) {
        ProcessAsyncCommands();
        const bool isChosen = TakeRequests();
        PlaybackFolder* const folder = library_.GetCurrent();
        const size_t songCount = folder ? folder->songs.paths.size() : 0;
        if (songCount == 0) {
            TellFile(folder ? "Folder Empty" : "Library Empty");
            output_.Drop();
            thread.WaitForStop(kIdleMs);
            ScanAgain();
            continue;
        }
        const Entry entry = ChooseEntry(*folder, !isChosen);
        TellFile(entry.path);
        if (Play(entry)) {
            failuresInRow = 0;
        } else if (entry.isSong) {
            ++failuresInRow;
        }
        if (entry.isSong && !IsRequestPending()) Advance();
        if (IsRequestPending()) output_.Drop();
        if (failuresInRow > songCount) thread.WaitForStop(kIdleMs);
        ScanAgain();
    }
}

bool CSimplePlayback::Wait(uint32_t ms) {
    if (IsRequestPending() || !thread_.WaitForStop(ms)) return false;
    ProcessAsyncCommands();
    return !IsRequestPending();
}

CSimplePlayback::Entry CSimplePlayback::ChooseEntry(PlaybackFolder& folder, bool mayBeStationId) {
    const int frequency = stationIdFrequency_;
    const bool isDue = frequency > 0 && songsAtStationId_ < songsPlayed_ && songsPlayed_ % frequency == 0;
    if (!mayBeStationId || !isDue || folder.stationIds.paths.empty()) return {folder.songs.CurrentEntryPath(), true};
    songsAtStationId_ = songsPlayed_;
    folder.stationIds.Step(0);
    Entry entry{folder.stationIds.CurrentEntryPath(), false};
    folder.stationIds.Step(1);
    return entry;
}

void CSimplePlayback::Advance() {
    PlaybackFolder* const folder = library_.GetCurrent();
    if (!folder) return;
    const PlaybackMode mode = mode_;
    const bool isLast = folder->songs.cursor + 1 >= std::ssize(folder->songs.paths);
    if (mode == PlaybackMode::RandomizeFolder) {
        library_.PickRandom();
    } else if (!StaysWithFile(mode)) {
        folder->songs.Step(1);
    }
    if (mode == PlaybackMode::SingleFile || (mode == PlaybackMode::SingleFolder && isLast)) WaitAfterSinglePlay();
}

void CSimplePlayback::WaitAfterSinglePlay() {
    output_.SetComplete();
    while (!output_.IsDrained()) {
        if (!Wait(kPassMs) || !IsSingle(mode_)) return;
    }
    isResumed_ = false;
    callback_.OnPlayedOnce();
    if (const PlaybackFolder* const folder = library_.GetCurrent()) TellFile(folder->songs.CurrentEntryPath());
    isPausing_ = true;
    while (!isResumed_ && Wait(kPassMs)) {
    }
    isPausing_ = false;
}

// --- One file ---

// False when it gave no audio.
bool CSimplePlayback::Play(const Entry& entry) {
    const bool hasPlayed = OpenDecoder(entry.path) && Decode(entry);
    // It has had its turn. Else it would be the only song of a small folder that the random choice may still take.
    if (!hasPlayed && entry.isSong) library_.RecordPlayed(entry.path);

    const std::lock_guard guard(decoderLock_);
    if (hasPlayed && !decoder_->IsOpen()) output_.Drop();  // it was taken away, and would end with a click
    decoder_.reset();
    return hasPlayed;
}

bool CSimplePlayback::IsTrimEnabled() const {
    return config_.trimSilence && !StaysWithFile(mode_);
}

bool CSimplePlayback::OpenDecoder(const std::string& path) {
    const PlaybackDecodeRequest request{.path = path,
                                        .wideSamples = config_.wideSamples,
                                        .trimSilence = IsTrimEnabled(),
                                        .channelLimit = config_.channels};
    const std::lock_guard guard(decoderLock_);
    if (released_.Contains(path)) return false;
    decoder_ = CreateDecoderFor(request);
    if (decoder_ && decoder_->Open(request)) return true;
    if (!platform::FileExists(path)) {
        scanPauseMs_ = kSoonestRescanMs;  // somebody replaces the music, and what comes for it may still be on its way
    } else if (unplayable_.insert(path).second) {
        log_.Log(kLogWarning, "Internal playback passes over %s", path.c_str());
    }
    return false;
}

bool CSimplePlayback::Decode(const Entry& entry) {
    const int channels = decoder_->GetChannels();  // these stay when it is closed
    CPlaybackConverter converter(channels, decoder_->GetSampleRate(), config_.channels, config_.outputRate);
    const bool fadesIn = IsTrimEnabled();
    int64_t total = 0;
    bool hasBegun = false, isRecorded = !entry.isSong;
    while (const std::optional<int> frames = ReadDecoder(converter.GetInput())) {
        if (*frames == 0) continue;
        if (!std::exchange(hasBegun, true) && fadesIn) FadePlanar(converter.GetInput(), channels, *frames, false);
        const int converted = converter.Convert(*frames);
        if (!PutWhenRoom(converter.GetOutput(), converted)) break;
        total += converted;
        if (!isRecorded && total > int64_t{config_.outputRate} * kCountedSongSeconds) {
            isRecorded = true;
            RecordPlayed(entry.path);
            ++songsPlayed_;
        }
    }
    if (hasBegun && PutWhenRoom(converter.GetOutput(), converter.Finish()) && !isRecorded) RecordPlayed(entry.path);
    return hasBegun;
}

// The frames of the next block, 0 for one of the silence before the sound; none when the file is over for any reason.
std::optional<int> CSimplePlayback::ReadDecoder(int32_t* const* planes) {
    if (IsRequestPending() || !thread_.IsRunning()) return std::nullopt;
    do {
        const std::lock_guard guard(decoderLock_);
        const bool isDecoding = decoder_->IsDecoding();  // asked first: after its end nothing more arrives
        const int frames = std::min(decoder_->GetAvailable(), CPlaybackConverter::kBlockFrames);
        if (!isDecoding && frames == 0) break;
        if (!isDecoding || (frames == CPlaybackConverter::kBlockFrames && !decoder_->IsLookingAhead())) {
            decoder_->Read(planes, frames);
            return decoder_->IsPastLeadIn() ? frames : 0;
        }
    } while (Wait(kDecoderWaitMs));
    return std::nullopt;
}

bool CSimplePlayback::PutWhenRoom(const int32_t* const* rows, int frames) {
    const auto isOpen = [this] {
        const std::lock_guard guard(decoderLock_);
        return decoder_->IsOpen();
    };
    while (output_.GetRoom() < frames) {
        if (!isOpen() || !Wait(kPassMs)) return false;
    }
    output_.Put(rows, frames);
    return !IsRequestPending() && thread_.IsRunning();
}

void CSimplePlayback::RecordPlayed(const std::string& path) {
    library_.RecordPlayed(path);
    const platform::SystemTime now = platform::LocalTimeNow();
    const std::lock_guard guard(mailLock_);
    history_.push_back(FormatString("%04i-%02i-%02i %02i:%02i:%02i: %s", now.year, now.month, now.day, now.hour,
                                    now.minute, now.second, CPlaybackPaths::TitleOf(path).c_str()));
    if (history_.size() > config_.historySize) history_.pop_front();
}
