#include "simpleplayback/library/PlaybackLibrary.h"

#include <algorithm>

#include "nfcommonlib/system/files/ReadDirectory.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace {

constexpr ptrdiff_t kRecentNames = 20;
constexpr int kMostRandomMoves = 51;

bool IsBefore(const std::string& a, const std::string& b) {
    return CompareNoCase(a, b) < 0;
}

int Wrap(int index, size_t count) {
    const auto n = static_cast<int>(count);
    return n == 0 ? 0 : (index % n + n) % n;
}

}  // namespace

int PlaybackList::Find(const std::string& path) const {
    const auto found = std::ranges::find_if(paths, [&](const std::string& own) { return EqualNoCase(own, path); });
    return found == paths.end() ? -1 : static_cast<int>(found - paths.begin());
}

void PlaybackList::Remove(const std::string& path) {
    const int index = Find(path);
    if (index < 0) return;
    paths.erase(paths.begin() + index);
    if (cursor >= index) --cursor;
}

void PlaybackList::Step(int by) {
    cursor = Wrap(cursor + by, paths.size());
}

std::string PlaybackList::CurrentEntryPath() const {
    return cursor >= 0 && cursor < std::ssize(paths) ? paths[static_cast<size_t>(cursor)] : "";
}

int CPlaybackLibrary::FindFolder(const std::string& folderPath) const {
    const auto found =
        std::ranges::find_if(folders_, [&](const auto& own) { return EqualNoCase(own.path, folderPath); });
    return found == folders_.end() ? -1 : static_cast<int>(found - folders_.begin());
}

PlaybackFolder* CPlaybackLibrary::FindOrMakeFolderOf(const std::string& path) {
    const std::string folderPath = paths_.FolderPathOf(path);
    if (const int index = FindFolder(folderPath); index >= 0) return &folders_[static_cast<size_t>(index)];
    if (std::ssize(folders_) >= maxFolders_) return nullptr;
    paths_.OnFolderCreated(folderPath);
    return &folders_.emplace_back(PlaybackFolder{paths_.FolderNameOf(path), folderPath, {}, {}});
}

void CPlaybackLibrary::Scan() {
    std::vector<std::string> files;
    CReadDirectory directory;
    directory.folder = paths_.GetRoot();
    directory.patterns = CPlaybackPaths::GetPatterns();
    directory.paths = &files;
    directory.Read();

    const std::optional<PlaybackFolder> before = GetCurrent() ? std::optional(*GetCurrent()) : std::nullopt;
    folders_.clear();
    for (std::string& path : files) {
        PlaybackFolder* const folder = FindOrMakeFolderOf(path);
        if (folder)
            (paths_.IsStationIdPath(path) ? folder->stationIds : folder->songs).paths.push_back(std::move(path));
    }
    for (PlaybackFolder& folder : folders_) std::ranges::sort(folder.songs.paths, IsBefore);

    const int found = before ? FindFolder(before->path) : -1;
    current_ = std::max(found, 0);
    if (found < 0) return;
    GetCurrent()->songs.cursor = GetCurrent()->songs.Find(before->songs.CurrentEntryPath());
    GetCurrent()->stationIds.cursor = before->stationIds.cursor;
}

void CPlaybackLibrary::AddFile(const std::string& path) {
    PlaybackFolder* const folder = FindOrMakeFolderOf(path);
    if (!folder || folder->songs.Find(path) >= 0 || folder->stationIds.Find(path) >= 0) return;
    if (paths_.IsStationIdPath(path)) return folder->stationIds.paths.push_back(path);
    PlaybackList& songs = folder->songs;
    const auto place = std::ranges::lower_bound(songs.paths, path, IsBefore);
    if (!songs.paths.empty() && songs.cursor >= place - songs.paths.begin()) ++songs.cursor;
    songs.paths.insert(place, path);
}

void CPlaybackLibrary::RemoveFile(const std::string& path) {
    const int index = FindFolder(paths_.FolderPathOf(path));
    if (index < 0) return;
    PlaybackFolder& folder = folders_[static_cast<size_t>(index)];
    folder.songs.Remove(path);
    folder.stationIds.Remove(path);
    if (!folder.songs.paths.empty() || !folder.stationIds.paths.empty()) return;
    folders_.erase(folders_.begin() + index);
    if (index < current_) {
        --current_;
    } else if (index == current_) {
        SelectFolder(index);
    }
}

std::vector<std::string> CPlaybackLibrary::GetFolderNames() const {
    std::vector<std::string> names;
    for (const PlaybackFolder& folder : folders_) names.push_back(folder.name);
    return names;
}

void CPlaybackLibrary::SelectFolder(int index) {
    current_ = Wrap(index, folders_.size());
    if (GetCurrent()) GetCurrent()->songs.cursor = 0;
}

void CPlaybackLibrary::PickRandom() {
    if (!GetCurrent() || GetCurrent()->songs.paths.size() < 2) return;
    PlaybackList& songs = GetCurrent()->songs;
    songs.cursor = static_cast<int>(random_() % songs.paths.size());
    const auto end = recentNames_.begin() + std::min(std::ssize(recentNames_), std::ssize(songs.paths) - 1);
    for (int moves = 0; moves < kMostRandomMoves; ++moves, songs.Step(1)) {
        if (std::find(recentNames_.begin(), end, CPlaybackPaths::TitleOf(songs.CurrentEntryPath())) == end) break;
    }
}

void CPlaybackLibrary::RecordPlayed(const std::string& path) {
    recentNames_.push_front(CPlaybackPaths::TitleOf(path));
    if (std::ssize(recentNames_) > kRecentNames) recentNames_.pop_back();
}
