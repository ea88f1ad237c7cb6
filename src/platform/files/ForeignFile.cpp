#include "platform/files/ForeignFile.h"

#include <algorithm>
#include <filesystem>
#include <mutex>
#include <vector>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include "platform/files/File.h"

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

std::mutex furtherFolderLock;
std::string furtherFolder;

// The file is given by its real path. A drive that is a link may lead to a folder that holds the home folder.
bool LiesOnDrive(const fs::path& file) {
    std::error_code error;
    const fs::path home = fs::canonical(NativePath(HomeFolder()), error);
    if (error) return false;
    std::vector<fs::path> drives;
    for (char letter = 'a'; letter <= 'z'; ++letter) drives.push_back(home / (std::string("drive_") + letter));
    const std::lock_guard guard(furtherFolderLock);
    drives.push_back(furtherFolder);
    for (const fs::path& given : drives) {
        const fs::path drive = fs::canonical(given, error);
        if (IsBelow(file, drive) && !(IsBelow(home, drive) && IsBelow(file, home))) return true;
    }
    return false;
}

}  // namespace

std::optional<std::string> ReadForeignFile(std::string_view path, size_t maxBytes) {
    // Before it is opened, since opening a device can set it going.
    std::error_code error;
    const fs::path wanted = fs::canonical(NativePath(path), error);
    if (error || !LiesOnDrive(wanted)) return std::nullopt;
    const CDescriptor file(open(wanted.c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC));
    struct stat info;
    if (file.Get() < 0 || fstat(file.Get(), &info) != 0 || !S_ISREG(info.st_mode)) return std::nullopt;

    // And after, since a folder on the way may have been replaced by a link meanwhile.
    const fs::path opened = fs::read_symlink("/proc/self/fd/" + std::to_string(file.Get()), error);
    if (error || !LiesOnDrive(opened)) return std::nullopt;

    std::string text(maxBytes, '\0');
    size_t length = 0;
    while (length < maxBytes) {
        const ssize_t got = read(file.Get(), text.data() + length, maxBytes - length);
        if (got < 0) return std::nullopt;
        if (got == 0) break;
        length += static_cast<size_t>(got);
    }
    text.resize(length);
    if (text.starts_with("\xEF\xBB\xBF")) text.erase(0, 3);
    return text;
}

void OpenFolderToForeignTexts(std::string_view folder) {
    const std::lock_guard guard(furtherFolderLock);
    furtherFolder = NativePath(folder);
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
