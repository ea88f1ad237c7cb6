#pragma once

#include <deque>
#include <random>
#include <string>
#include <vector>

#include "simpleplayback/library/PlaybackPaths.h"

// Files, and a place among them that stays with its file while others come and go.
struct PlaybackList {
    int Find(const std::string& path) const;  // -1 when it is not there
    void Remove(const std::string& path);
    void Step(int by);                     // round the ends
    std::string CurrentEntryPath() const;  // empty when the cursor is outside

    std::vector<std::string> paths;
    int cursor = 0;
};

struct PlaybackFolder {
    std::string name;
    std::string path;         // empty for the files in the root
    PlaybackList songs;       // sorted
    PlaybackList stationIds;  // as they were found
};

// The playable files on the disk, by their top folders. While it has any, one of them is current. For one thread.
class CPlaybackLibrary {
public:
    CPlaybackLibrary(const CPlaybackPaths& paths, int maxFolders) : paths_(paths), maxFolders_(maxFolders) {}

    // The current folder and song stay, if they are still there.
    void Scan();
    void AddFile(const std::string& path);
    void RemoveFile(const std::string& path);

    std::vector<std::string> GetFolderNames() const;
    int GetCurrentIndex() const { return current_; }
    PlaybackFolder* GetCurrent() { return folders_.empty() ? nullptr : &folders_[static_cast<size_t>(current_)]; }
    void SelectFolder(int index);  // at its first song

    void PickRandom();  // a song of the current folder that has not been played lately
    void RecordPlayed(const std::string& path);

private:
    int FindFolder(const std::string& folderPath) const;
    PlaybackFolder* FindOrMakeFolderOf(const std::string& path);  // null when there are too many

    const CPlaybackPaths& paths_;
    const int maxFolders_;
    std::vector<PlaybackFolder> folders_;
    int current_ = 0;
    std::deque<std::string> recentNames_;  // newest first
    std::minstd_rand random_{std::random_device()()};
};
