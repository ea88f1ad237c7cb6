#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// What a path means in the music library. Case never counts.
//
//     ROOT/a.mp3                    a song of the folder "Root"
//     ROOT/Jazz/live/b.mp3          a song of the folder "Jazz"
//     ROOT/Jazz/Station IDs/c.mp3   a station ID of the folder "Jazz", in station-ID mode
class CPlaybackPaths {
public:
    CPlaybackPaths(std::string_view root, bool stationIdMode);

    static const std::vector<std::string>& GetPatterns();
    static bool IsPlayableName(std::string_view path);
    static std::string TitleOf(std::string_view path);  // the name without folder and extension

    const std::string& GetRoot() const { return root_; }  // ends with "/"
    bool IsInside(std::string_view path) const { return ParseLibraryPath(path).has_value(); }
    std::string FolderNameOf(std::string_view path) const;
    std::string FolderPathOf(std::string_view path) const;  // empty for "Root"
    bool IsStationIdPath(std::string_view path) const;

    bool AllowCreateFolder(std::string_view path) const;
    void OnFolderCreated(std::string_view path) const;  // a top folder gets its place for station IDs

private:
    // The names below the root; none for a path outside it.
    std::optional<std::vector<std::string>> ParseLibraryPath(std::string_view path) const;

    std::string root_;
    bool stationIdMode_;
};
