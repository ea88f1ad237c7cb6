#include "simpleplayback/library/PlaybackPaths.h"

#include <algorithm>

#include "nfcommonlib/text/StringHelpers.h"
#include "platform/files/File.h"

namespace {

constexpr char kStationIdFolder[] = "Station IDs";

}  // namespace

CPlaybackPaths::CPlaybackPaths(std::string_view root, bool stationIdMode)
    : root_(BackslashesToSlashes(root)), stationIdMode_(stationIdMode) {
    if (!root_.ends_with('/')) root_ += '/';
}

const std::vector<std::string>& CPlaybackPaths::GetPatterns() {
    static const std::vector<std::string> patterns = {"*.mp2", "*.mp3", "*.fla", "*.flac", "*.wav", "*.wave"};
    return patterns;
}

bool CPlaybackPaths::IsPlayableName(std::string_view path) {
    return std::ranges::any_of(GetPatterns(), [&](const auto& pattern) { return WildcardMatchNoCase(pattern, path); });
}

std::string CPlaybackPaths::TitleOf(std::string_view path) {
    return StripExtension(GetFileNamePart(path));
}

std::optional<std::vector<std::string>> CPlaybackPaths::ParseLibraryPath(std::string_view path) const {
    if (!EqualNoCase(path.substr(0, root_.size()), root_)) return std::nullopt;
    std::vector<std::string> names;
    for (size_t start = root_.size(); start < path.size();) {
        const size_t end = std::min(path.find('/', start), path.size());
        if (end > start) names.emplace_back(path.substr(start, end - start));
        start = end + 1;
    }
    if (names.empty()) return std::nullopt;
    return names;
}

std::string CPlaybackPaths::FolderNameOf(std::string_view path) const {
    const auto names = ParseLibraryPath(path);
    return names && names->size() > 1 ? names->front() : "Root";
}

std::string CPlaybackPaths::FolderPathOf(std::string_view path) const {
    const size_t end = path.find('/', root_.size());
    return end == std::string_view::npos ? "" : std::string(path.substr(0, end + 1));
}

bool CPlaybackPaths::IsStationIdPath(std::string_view path) const {
    const auto names = ParseLibraryPath(path);
    return stationIdMode_ && names && names->size() > 2 && EqualNoCase((*names)[1], kStationIdFolder);
}

bool CPlaybackPaths::AllowCreateFolder(std::string_view path) const {
    const auto names = ParseLibraryPath(path);
    return !stationIdMode_ || (names && (names->size() == 2 || !EqualNoCase(names->back(), kStationIdFolder)));
}

void CPlaybackPaths::OnFolderCreated(std::string_view path) const {
    const auto names = ParseLibraryPath(path);
    if (stationIdMode_ && names && names->size() == 1) {
        (void)platform::MakeFolders(root_ + names->front() + '/' + kStationIdFolder);  // the library may be read-only
    }
}
