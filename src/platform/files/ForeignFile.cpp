#include "platform/files/ForeignFile.h"

#include <algorithm>
#include <deque>
#include <filesystem>
#include <iterator>
#include <mutex>
#include <utility>
#include <vector>

#include <fcntl.h>
#include <fnmatch.h>
#include <sys/stat.h>
#include <unistd.h>

#include "platform/files/File.h"
#include "platform/text/TextCodec.h"

namespace platform {
namespace {

namespace fs = std::filesystem;

class CDescriptor {
public:
    explicit CDescriptor(int fd) : fd_(fd) {}
    ~CDescriptor() {
        if (fd_ >= 0) close(fd_);
    }
    CDescriptor(const CDescriptor&) = delete;
    CDescriptor& operator=(const CDescriptor&) = delete;
    int Get() const { return fd_; }

private:
    const int fd_;
};

bool IsBelow(const fs::path& file, const fs::path& folder) {
    return !folder.empty() && std::ranges::mismatch(folder, file).in1 == folder.end();
}

std::mutex namedPathsLock;  // never held while a disk is asked, since that may hang
std::string furtherFolder, closedFile;

void Name(std::string& place, std::string_view path) {
    std::string native = NativePath(path);
    const std::lock_guard guard(namedPathsLock);
    place = std::move(native);
}

std::string CopyOf(const std::string& place) {
    const std::lock_guard guard(namedPathsLock);
    return place;
}

std::optional<fs::path> RealHomeFolder() {
    std::error_code error;
    const fs::path home = fs::canonical(NativePath(HomeFolder()), error);
    return error ? std::nullopt : std::optional(home);
}

std::vector<fs::path> ListDrives(const fs::path& home) {
    std::vector<fs::path> drives;
    for (char letter = 'a'; letter <= 'z'; ++letter) drives.push_back(home / (std::string("drive_") + letter));
    // A copy over another system may have changed the case of their names.
    std::error_code error;
    for (fs::directory_iterator entry(home, error), end; !error && entry != end; entry.increment(error)) {
        if (fnmatch("drive_[a-z]", entry->path().filename().c_str(), FNM_CASEFOLD) == 0) drives.push_back(*entry);
    }
    return drives;
}

// Where a drive or link leads. It may be to a folder that holds the home folder, whose other parts stay closed then.
// The path is a real one.
bool IsOpenedBy(const fs::path& opening, const fs::path& path, const fs::path& home) {
    std::error_code error;
    const fs::path folder = fs::weakly_canonical(opening, error);  // a drive is made when it is first used
    return IsBelow(path, folder) && !(IsBelow(home, folder) && IsBelow(path, home));
}

// The file is given by its real path.
bool IsOpenFile(const fs::path& file) {
    const std::optional<fs::path> home = RealHomeFolder();
    if (!home) return false;
    std::vector<fs::path> drives = ListDrives(*home);
    std::error_code error;
    const std::string closed = CopyOf(closedFile);
    if (!closed.empty() && file == fs::weakly_canonical(closed, error)) return false;
    drives.push_back(CopyOf(furtherFolder));
    return std::ranges::any_of(drives, [&](const fs::path& drive) { return IsOpenedBy(drive, file, *home); });
}

// Others may be able to write where a drive leads, so a link counts only with its maker.
bool IsLinkOf(const fs::path& entry, uid_t owner) {
    struct stat info;
    return lstat(entry.c_str(), &info) == 0 && S_ISLNK(info.st_mode) && (info.st_uid == owner || info.st_uid == 0);
}

}  // namespace

std::optional<std::string> ReadForeignFile(std::string_view path, size_t maxBytes) {
    // Before it is opened, since opening a device can set it going.
    std::error_code error;
    const fs::path wanted = fs::canonical(NativePath(path), error);
    if (error || !IsOpenFile(wanted)) return std::nullopt;
    const CDescriptor file(open(wanted.c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC));
    struct stat info;
    if (file.Get() < 0 || fstat(file.Get(), &info) != 0 || !S_ISREG(info.st_mode)) return std::nullopt;

    // And after, since a folder on the way may have been replaced by a link meanwhile.
    const fs::path opened = fs::read_symlink("/proc/self/fd/" + std::to_string(file.Get()), error);
    if (error || !IsOpenFile(opened)) return std::nullopt;

    std::string text(maxBytes, '\0');
    size_t length = 0;
    while (length < maxBytes) {
        const ssize_t got = read(file.Get(), text.data() + length, maxBytes - length);
        if (got < 0) return std::nullopt;
        if (got == 0) break;
        length += static_cast<size_t>(got);
    }
    text.resize(length);
    if (length == maxBytes) DropCutCharacter(text);
    return DropByteOrderMark(text);
}

void OpenFolderToForeignTexts(std::string_view folder) {
    Name(furtherFolder, folder);
}

void CloseFileToForeignTexts(std::string_view file) {
    Name(closedFile, file);
}

bool LeadsToClosedFile(std::string_view folder) {
    std::error_code error;
    const std::string closed = CopyOf(closedFile);
    if (closed.empty()) return false;
    const fs::path file = fs::weakly_canonical(closed, error), wanted = fs::weakly_canonical(NativePath(folder), error);
    return error || IsBelow(file, wanted) || IsBelow(wanted, file.parent_path());
}

bool IsOpenToOthers(std::string_view folder) {
    const std::optional<fs::path> home = RealHomeFolder();
    std::error_code error;
    const fs::path wanted = fs::weakly_canonical(NativePath(folder), error);
    struct stat info;
    if (!home || error || IsBelow(*home, wanted) || stat(home->c_str(), &info) != 0) return false;
    for (const fs::path& drive : ListDrives(*home)) {
        if (IsOpenedBy(drive, wanted, *home)) return true;
        for (fs::directory_iterator entry(drive, error), end; !error && entry != end; entry.increment(error)) {
            if (IsLinkOf(entry->path(), info.st_uid) && IsOpenedBy(entry->path(), wanted, *home)) return true;
        }
    }
    return false;
}

// Step by step as the system does it, since a link may lead on to a medium, and one on a medium away from it.
bool LeadsOverMedium(std::string_view path) {
    constexpr int kMostLinks = 40;  // the system follows no more
    std::vector<fs::path> media = {"/media", "/run/media"};
    if (const std::optional<fs::path> home = RealHomeFolder())
        std::ranges::copy(ListDrives(*home), std::back_inserter(media));

    const fs::path wanted = NativePath(path);
    std::deque<fs::path> ahead(wanted.begin(), wanted.end());
    fs::path place;
    for (int links = 0; !ahead.empty() && links <= kMostLinks;) {
        const fs::path part = ahead.front();
        ahead.pop_front();
        if (part == "..") {
            place = place.parent_path();
            continue;
        }
        if (part.empty() || part == ".") continue;
        const fs::path entry = place / part;  // "/" starts anew
        if (std::ranges::any_of(media, [&](const fs::path& folder) { return IsBelow(entry, folder); })) return true;
        std::error_code error;
        const fs::path target = fs::read_symlink(entry, error);
        if (error) {
            place = entry;
        } else {
            ahead.insert(ahead.begin(), target.begin(), target.end());
            ++links;
        }
    }
    return false;
}

bool IsPlainEntryBelow(std::string_view path, std::string_view folder) {
    std::error_code error;
    const fs::path top = fs::weakly_canonical(NativePath(folder), error);
    if (error) return false;
    const fs::path entry = fs::weakly_canonical(NativePath(path), error);
    if (error || !IsBelow(entry, top)) return false;
    // A link that is left leads nowhere yet, and writing to it would make its target.
    const fs::file_type type = fs::symlink_status(entry, error).type();
    return type == fs::file_type::regular || type == fs::file_type::directory || type == fs::file_type::not_found;
}

}  // namespace platform
