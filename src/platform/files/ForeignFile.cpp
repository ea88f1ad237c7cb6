#include "platform/files/ForeignFile.h"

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

bool IsProgramsOwn(const fs::path& file) {
    std::error_code error;
    const fs::path home = fs::canonical(NativePath(HomeFolder()), error);
    if (error) return false;
    const std::string relative = file.lexically_relative(home).native();
    return !relative.empty() && !relative.starts_with("..") && !relative.starts_with("drive_");
}

}  // namespace

std::optional<std::string> ReadForeignFile(std::string_view path, size_t maxBytes) {
    const CDescriptor file(open(NativePath(path).c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC));
    struct stat info;
    if (file.Get() < 0 || fstat(file.Get(), &info) != 0 || !S_ISREG(info.st_mode)) return std::nullopt;

    // Where the opened file really lies, whatever links led to it.
    std::error_code error;
    const fs::path realPath = fs::read_symlink("/proc/self/fd/" + std::to_string(file.Get()), error);
    if (error || IsProgramsOwn(realPath)) return std::nullopt;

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
