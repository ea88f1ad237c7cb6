#include "platform/files/ForeignFile.h"

#include <algorithm>
#include <filesystem>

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

// The file is given by its real path. A drive that is a link may lead to a folder that holds the home folder.
bool LiesOnDrive(const fs::path& file) {
    std::error_code error;
    const fs::path home = fs::canonical(NativePath(HomeFolder()), error);
    if (error) return false;
    for (char letter = 'a'; letter <= 'z'; ++letter) {
        const fs::path drive = fs::canonical(home / (std::string("drive_") + letter), error);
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

}  // namespace platform
