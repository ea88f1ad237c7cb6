#pragma once

#include <atomic>
#include <cstdint>
#include <deque>
#include <memory>
#include <mutex>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "nfcommonlib/logs/LogMgrClient.h"
#include "nfcommonlib/threads/SimpleThread.h"
#include "platform/threads/Clock.h"
#include "simpleplayback/PlaybackOutput.h"
#include "simpleplayback/decoders/SimplePlaybackDecoder.h"
#include "simpleplayback/library/PlaybackLibrary.h"
#include "simpleplayback/library/ReleasedFiles.h"

// Called on the player's thread, without a lock held.
class CSimplePlayback_Callback {
public:
    virtual void OnFolderChanged(const std::string& name) = 0;
    virtual void OnFileChanged(const std::string& text) = 0;  // a path, "Library Empty" or "Folder Empty"
    virtual void OnPlayedOnce() = 0;                          // a single file or folder has been heard to its end
    virtual void OnFolderListChanged(const std::vector<std::string>& names) = 0;
    virtual void OnAvailabilityChanged(bool available) = 0;

protected:
    ~CSimplePlayback_Callback() = default;
};

struct PlaybackConfig {
    std::string root;
    int outputRate = 48000;
    bool trimSilence = true;  // in the modes that go from song to song
    int fifoMs = 3000;
    bool wideSamples = false;  // a full scale of 24 bits, not 16
    int channels = 2;
    bool stationIdMode = false;
    // Idle: no program sets these.
    int threadPriority = 0;
    int maxFolders = 100;
    size_t historySize = 100;
};

enum class PlaybackMode : int { RandomizeFolder, RepeatFolder, RepeatFile, SingleFolder, SingleFile };

// Plays a library of music. Its thread alone reads the disk and owns the library; everybody else leaves requests.
// It always has the next seconds ready: playback pauses by nobody taking them.
class CSimplePlayback : private CSimpleThreadHandler {
public:
    CSimplePlayback(const PlaybackConfig& config, CSimplePlayback_Callback& callback);
    ~CSimplePlayback() override { Stop(); }

    void StartThread();  // it begins by scanning the library
    void RequestStop() { thread_.RequestStop(); }
    void Stop() { thread_.Stop(); }

    // --- Any thread ---
    bool HasFolders() const { return folderCount_ > 0; }
    std::vector<std::string> GetHistory() const;  // oldest first
    void SetMode(PlaybackMode mode) { mode_ = mode; }
    void SetStationIdFrequency(int songs) { stationIdFrequency_ = songs; }  // 0: none
    void Skip(int step);
    void SelectFolder(int index);
    void SelectFile(const std::string& path);  // of the current folder

    // --- The audio thread ---
    bool ReadBlock(int32_t* const* planes, int frames) { return output_.Read(planes, frames); }
    void Rest() { output_.Rest(); }                                   // in the blocks in which it does not read
    bool IsReady() const { return isPausing_ || output_.IsReady(); }  // would sound at once, or after a Resume
    void Resume() { isResumed_ = true; }                              // ends the pause after a single play
    void RestartFromBeginning() { isRestartWanted_ = true; }          // of this song, or of the next where songs change

    // --- Whoever changes files; paths with "/" ---
    const CPlaybackPaths& GetPaths() const { return paths_; }
    void ReleaseFile(const std::string& path);  // not read any more when this returns, until one of the others is told
    void QueueFileAdded(const std::string& path);
    void QueueFileRemoved(const std::string& path);
    void QueueNameChange(const std::string& path, const std::string& secondPath);

private:
    struct PlaybackAsyncCommand {
        enum Type { kFileAdded, kFileRemoved, kNameChanged } type;
        std::string path;
    };
    struct Entry {
        std::string path;
        bool isSong = true;
    };
    static constexpr int kNoFolder = -1;
    static constexpr platform::TickMs kRescanMs = 60000;

    void Queue(PlaybackAsyncCommand command);
    void ProcessAsyncCommands();
    void Scan();
    void ScanAgain();  // after each song; at most once a minute, but soon while there are none
    void TellFolders();
    void TellFile(std::string text);  // a copy, since it may be the last one again

    void ThreadProc(CSimpleThread& thread) override;
    bool IsRequestPending() const;
    bool Wait(uint32_t ms);  // false when it shall stop, or something else is asked for
    bool TakeRequests();
    Entry ChooseEntry(PlaybackFolder& folder, bool mayBeStationId);
    bool Play(const Entry& entry);
    bool OpenDecoder(const std::string& path);
    bool IsTrimEnabled() const;
    bool Decode(const Entry& entry);
    std::optional<int> ReadDecoder(int32_t* const* planes);
    bool PutWhenRoom(const int32_t* const* rows, int frames);
    void RecordPlayed(const std::string& path);
    void Advance();
    void WaitAfterSinglePlay();

    const PlaybackConfig config_;
    CSimplePlayback_Callback& callback_;
    const CPlaybackPaths paths_;
    CPlaybackOutput output_;

    // Of its thread.
    CPlaybackLibrary library_;
    platform::TickMs scannedMs_ = 0, scanPauseMs_ = kRescanMs;
    std::optional<std::vector<std::string>> toldFolders_;
    std::string toldFile_;
    std::set<std::string> unplayable_;  // and in the log
    CLogMgrClient log_;
    int64_t songsPlayed_ = 0, songsAtStationId_ = 0;

    std::atomic<int> folderCount_{0}, currentFolder_{0};
    std::atomic<PlaybackMode> mode_{PlaybackMode::RepeatFolder};
    std::atomic<int> stationIdFrequency_{0};
    std::atomic<int> skipStep_{0}, folderToSelect_{kNoFolder};
    std::atomic<bool> isFileWanted_{false}, isRestartWanted_{false}, isResumed_{false};
    std::atomic<bool> isPausing_{false};  // after a single play

    mutable std::mutex mailLock_;
    std::string fileToSelect_;
    std::vector<PlaybackAsyncCommand> commands_;
    std::deque<std::string> history_;

    std::mutex decoderLock_;  // held for every use of the decoder, so that it can be closed from outside
    std::unique_ptr<CSimplePlaybackDecoder> decoder_;
    CReleasedFiles released_;

    CSimpleThread thread_{"CSimplePlayback::thread", this};
};
