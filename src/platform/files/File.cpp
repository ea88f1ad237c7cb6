#include "platform/files/File.h"

#include <algorithm>
#include <array>
#include <cctype>
#include <cerrno>
#include <climits>
#include <cstdlib>
#include <filesystem>
#include <mutex>
#include <utility>

#include <dirent.h>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <unistd.h>

#include "platform/text/ErrorNumbers.h"
#include "platform/text/TextCodec.h"

namespace platform {
namespace {

namespace fs = std::filesystem;

// Files of this layer's own: new contents on their way into place, and locks. Listings leave them out.
constexpr std::string_view kOwnPrefix = ".~";
constexpr std::string_view kNewFilePrefix = ".~new-";
constexpr std::string_view kLockFilePrefix = ".~lock-";

std::mutex homeMutex;
std::string homeFolder;  // UTF-8
bool isHomeForDrivesAlone = false;

bool Fail(int errnoValue) {
    SetLastError(ErrorFromErrno(errnoValue));
    return false;
}

bool Succeeded(int result) {
    return result == 0 || Fail(errno);
}

// Upper case as folder entries are compared and sorted: all letters of Windows-1252.
unsigned char UpperLetter(unsigned char c) {
    const bool isPlain = c >= 'a' && c <= 'z';
    const bool isLatin = c >= 0xE0 && c <= 0xFE && c != 0xF7;
    if (isPlain || isLatin) return static_cast<unsigned char>(c - 0x20);
    if (c == 0x9A || c == 0x9C || c == 0x9E) return static_cast<unsigned char>(c - 0x10);
    return c == 0xFF ? 0x9F : c;
}

int CompareNames(std::string_view a, std::string_view b) {
    for (size_t i = 0; i < std::min(a.size(), b.size()); ++i) {
        const char32_t left = UnicodeOfTextByte(UpperLetter(static_cast<unsigned char>(a[i])));
        const char32_t right = UnicodeOfTextByte(UpperLetter(static_cast<unsigned char>(b[i])));
        if (left != right) return left < right ? -1 : 1;
    }
    return a.size() == b.size() ? 0 : a.size() < b.size() ? -1 : 1;
}

struct DirCloser {
    void operator()(DIR* folder) const { closedir(folder); }
};

// Calls visit(native name) for every entry until it returns false.
template <class Visitor>
bool ForEachEntry(const std::string& nativeFolder, Visitor visit) {
    const std::unique_ptr<DIR, DirCloser> folder(opendir(nativeFolder.empty() ? "." : nativeFolder.c_str()));
    if (!folder) return Fail(errno);
    while (const dirent* entry = readdir(folder.get())) {
        const std::string_view name = entry->d_name;
        if (name != "." && name != ".." && !visit(std::string(name))) break;
    }
    return true;
}

// The entry of the folder that the text names without regard to case, also when its name is no UTF-8. With several
// candidates the first in name order counts.
std::string FindEntry(const std::string& nativeFolder, std::string_view name) {
    std::string found;
    ForEachEntry(nativeFolder, [&](const std::string& entry) {
        const bool fits = CompareNames(TextFromName(entry), name) == 0 || CompareNames(entry, name) == 0;
        if (fits && (found.empty() || entry < found)) found = entry;
        return true;
    });
    return found;
}

std::string NativeHome(bool isForDrive = true) {
    const std::scoped_lock lock(homeMutex);
    if (!homeFolder.empty() && (isForDrive || !isHomeForDrivesAlone)) return homeFolder;
    std::error_code error;
    return fs::current_path(error).native();
}

// Splits "d:\x" and the like into the native folder where the search begins and the text that is left.
std::pair<std::string, std::string> SplitStart(std::string_view path) {
    std::string text(path);
    std::replace(text.begin(), text.end(), '\\', '/');
    while (text.size() > 1 && text.ends_with('/')) text.pop_back();
    if (text.starts_with('/')) return {"/", text.substr(std::min(text.find_first_not_of('/'), text.size()))};
    const bool hasDrive = text.size() >= 2 && text[1] == ':' && std::isalpha(static_cast<unsigned char>(text[0]));
    if (hasDrive) text = std::string("drive_") + static_cast<char>(text[0] | 0x20) + '/' + text.substr(2);
    return {NativeHome(hasDrive) + "/", text};
}

bool Exists(const std::string& nativePath) {
    struct stat info;
    return lstat(nativePath.c_str(), &info) == 0;
}

// Finds existing entries level by level; what does not exist stays as the path has it.
std::string Resolve(std::string_view path) {
    if (path.find('\0') != path.npos) return "";  // the system would open what stands before the zero
    auto [native, text] = SplitStart(path);
    const std::string direct = native + Utf8FromText(text);
    if (Exists(direct)) return direct;

    bool isFound = true;
    for (size_t start = 0; start < text.size();) {
        const size_t end = std::min(text.find('/', start), text.size());
        const std::string_view part = std::string_view(text).substr(start, end - start);
        start = end + 1;
        if (part.empty()) continue;
        std::string entry = Utf8FromText(part);
        if (isFound && !Exists(native + entry)) {
            const std::string other = FindEntry(native, part);
            isFound = !other.empty();
            if (isFound) entry = other;
        }
        native += entry;
        if (end < text.size()) native += '/';
    }
    return native;
}

std::pair<std::string, std::string> SplitNative(const std::string& nativePath) {
    const size_t nameStart = nativePath.rfind('/') + 1;
    return {nativePath.substr(0, nameStart), nativePath.substr(nameStart)};
}

constexpr int64_t FileTimeFrom(int64_t seconds, uint32_t nanoseconds) {
    constexpr int64_t kSecondsFrom1601To1970 = 11644473600;
    return (seconds + kSecondsFrom1601To1970) * 10'000'000 + nanoseconds / 100;
}

timespec TimespecFrom(int64_t fileTime) {
    constexpr int64_t kUnixEpoch = FileTimeFrom(0, 0);
    const int64_t sinceEpoch = std::max<int64_t>(fileTime - kUnixEpoch, 0);
    return {.tv_sec = sinceEpoch / 10'000'000, .tv_nsec = sinceEpoch % 10'000'000 * 100};
}

// Of a file's name, or with an empty one of the descriptor.
std::optional<FileInfo> InfoOf(const std::string& nativePath, int fd = AT_FDCWD) {
    struct statx info;
    const int flags = nativePath.empty() ? AT_EMPTY_PATH : 0;
    if (statx(fd, nativePath.c_str(), flags, STATX_BASIC_STATS | STATX_BTIME, &info) != 0) {
        Fail(errno);
        return {};
    }
    const auto timeOf = [](const statx_timestamp& time) { return FileTimeFrom(time.tv_sec, time.tv_nsec); };
    FileInfo out;
    out.name = TextFromName(SplitNative(nativePath).second);
    out.isFolder = S_ISDIR(info.stx_mode);
    out.isReadOnly = (info.stx_mode & (S_IWUSR | S_IWGRP | S_IWOTH)) == 0;
    out.size = out.isFolder ? 0 : info.stx_size;
    out.writeTime = timeOf(info.stx_mtime);
    out.accessTime = timeOf(info.stx_atime);
    out.createTime = timeOf((info.stx_mask & STATX_BTIME) != 0 ? info.stx_btime : info.stx_mtime);
    return out;
}

bool WriteAll(int fd, const uint8_t* data, size_t size) {
    while (size > 0) {
        const ssize_t written = write(fd, data, size);
        if (written < 0 && errno == EINTR) continue;
        if (written < 0) return Fail(errno);
        data += written;
        size -= static_cast<size_t>(written);
    }
    return true;
}

// Fewer bytes than asked mean the end of the file, and nothing else: a copy that a failing disk has cut short must not
// pass for a whole one.
int64_t ReadUpTo(int fd, std::span<uint8_t> buffer) {
    size_t got = 0;
    while (got < buffer.size()) {
        const ssize_t count = read(fd, buffer.data() + got, buffer.size() - got);
        if (count < 0 && errno == EINTR) continue;
        if (count < 0) {
            Fail(errno);
            return -1;
        }
        if (count == 0) break;
        got += static_cast<size_t>(count);
    }
    return static_cast<int64_t>(got);
}

void FlushFolder(const std::string& nativeFolder) {
    const int fd = open(nativeFolder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (fd < 0) return;
    fsync(fd);
    close(fd);
}

bool IsSameFile(int fd, const std::string& nativePath) {
    struct stat open, named;
    return fstat(fd, &open) == 0 && lstat(nativePath.c_str(), &named) == 0 && open.st_ino == named.st_ino &&
           open.st_dev == named.st_dev;
}

// Opens a file of this layer's own for one holder at a time, made when missing; -1 on failure. The name may be taken
// away or replaced while another holder has it, hence the second look.
int OpenExclusive(const std::string& nativePath, mode_t mode = 0666) {
    for (;;) {
        const int fd = open(nativePath.c_str(), O_RDWR | O_CREAT | O_NOFOLLOW | O_CLOEXEC, mode);
        if (fd < 0) {
            Fail(errno);
            return -1;
        }
        while (flock(fd, LOCK_EX) != 0 && errno == EINTR) {
        }
        if (IsSameFile(fd, nativePath)) return fd;
        close(fd);
    }
}

// New contents of a file, which take its place whole or not at all. One left over by a power cut is used again by the
// next writer, so none pile up.
class CReplacement {
public:
    explicit CReplacement(const std::string& nativePath) {
        std::error_code error;
        const fs::path real = fs::canonical(nativePath, error);  // a link stays, its target is replaced
        target_ = error ? nativePath : real.native();
        const auto [folder, name] = SplitNative(target_);
        folder_ = folder;
        newPath_ = folder + std::string(kNewFilePrefix) + name;
        // Until it has the rights of the old file, which may hold secrets, only its owner may read it.
        fd_ = OpenExclusive(newPath_, Exists(target_) ? 0600 : 0666);
        if (fd_ >= 0 && ftruncate(fd_, 0) != 0) Fail(errno);
    }
    ~CReplacement() {
        if (fd_ < 0) return;
        if (!isDone_) unlink(newPath_.c_str());
        close(fd_);
    }
    CReplacement(const CReplacement&) = delete;
    CReplacement& operator=(const CReplacement&) = delete;

    int GetFd() const { return fd_; }

    bool Commit() {
        KeepRights();
        if (!Succeeded(fsync(fd_)) || !Succeeded(rename(newPath_.c_str(), target_.c_str()))) return false;
        isDone_ = true;
        FlushFolder(folder_);
        return true;
    }

private:
    void KeepRights() {
        struct stat old;
        if (stat(target_.c_str(), &old) != 0) return;
        const bool isOwnerKept = fchown(fd_, old.st_uid, old.st_gid) == 0;
        fchmod(fd_, old.st_mode & (isOwnerKept ? 07777 : 0777));
    }

    std::string target_, folder_, newPath_;
    int fd_ = -1;
    bool isDone_ = false;
};

using FileId = std::pair<dev_t, ino_t>;

// All folders on the way down to this one.
std::vector<FileId> IdsOfLevels(const std::string& nativeFolder) {
    std::vector<FileId> ids;
    for (size_t end = nativeFolder.find('/');; end = nativeFolder.find('/', end + 1)) {
        struct stat info;
        const std::string level = end == std::string::npos ? nativeFolder : nativeFolder.substr(0, end + 1);
        if (!level.empty() && stat(level.c_str(), &info) == 0) ids.emplace_back(info.st_dev, info.st_ino);
        if (end == std::string::npos) return ids;
    }
}

// A file or a folder, but no link back to one of the levels. Pipes and devices could hold up their reader for ever.
bool IsListed(const std::string& nativePath, const std::vector<FileId>& levels) {
    struct stat info;
    if (lstat(nativePath.c_str(), &info) != 0) return false;
    if (S_ISLNK(info.st_mode)) {
        if (stat(nativePath.c_str(), &info) != 0) return false;
        if (std::find(levels.begin(), levels.end(), FileId(info.st_dev, info.st_ino)) != levels.end()) return false;
    }
    return S_ISREG(info.st_mode) || S_ISDIR(info.st_mode);
}

bool MoveToOtherDisk(std::string_view from, std::string_view to, const std::string& nativeFrom) {
    struct stat info;
    if (stat(nativeFrom.c_str(), &info) != 0 || !S_ISREG(info.st_mode)) return Fail(EXDEV);
    return CopyFile(from, to) && Succeeded(unlink(nativeFrom.c_str()));
}

}  // namespace

void SetHomeFolder(const std::string& folder, bool isForDrivesAlone) {
    const std::string native = folder.empty() ? folder : Resolve(folder);
    const std::scoped_lock lock(homeMutex);
    isHomeForDrivesAlone = isForDrivesAlone;
    homeFolder = native;
    while (homeFolder.size() > 1 && homeFolder.ends_with('/')) homeFolder.pop_back();
}

std::string HomeFolder() {
    return TextFromName(NativeHome());
}

std::string NativePath(std::string_view path) {
    return Resolve(path);
}

CFile::CFile(CFile&& other) noexcept : fd_(std::exchange(other.fd_, -1)) {}

CFile& CFile::operator=(CFile&& other) noexcept {
    std::swap(fd_, other.fd_);
    return *this;
}

bool CFile::Open(std::string_view path, Mode mode) {
    Close();
    constexpr std::array<int, 4> kFlags = {O_RDONLY, O_WRONLY | O_CREAT | O_TRUNC, O_WRONLY | O_CREAT | O_APPEND,
                                           O_RDWR | O_CREAT};
    fd_ = open(Resolve(path).c_str(), kFlags[static_cast<size_t>(mode)] | O_CLOEXEC, 0666);
    if (fd_ < 0) return Fail(errno);
    struct stat info;
    if (fstat(fd_, &info) == 0 && !S_ISDIR(info.st_mode)) return true;
    Close();
    return Fail(EISDIR);
}

void CFile::Close() {
    if (fd_ >= 0) close(std::exchange(fd_, -1));
}

int64_t CFile::Read(std::span<uint8_t> buffer) {
    return ReadUpTo(fd_, buffer);
}

bool CFile::Write(std::span<const uint8_t> data) {
    return WriteAll(fd_, data.data(), data.size());
}

bool CFile::Write(std::string_view text) {
    return WriteAll(fd_, reinterpret_cast<const uint8_t*>(text.data()), text.size());
}

bool CFile::Seek(uint64_t position) {
    return lseek(fd_, static_cast<off_t>(position), SEEK_SET) >= 0 || Fail(errno);
}

uint64_t CFile::GetPosition() const {
    return static_cast<uint64_t>(std::max<off_t>(lseek(fd_, 0, SEEK_CUR), 0));
}

uint64_t CFile::GetSize() const {
    struct stat info;
    return fstat(fd_, &info) == 0 ? static_cast<uint64_t>(info.st_size) : 0;
}

std::optional<FileInfo> CFile::GetInfo() const {
    struct stat info;
    if (fd_ < 0 || fstat(fd_, &info) != 0 || !S_ISREG(info.st_mode)) return {};
    return InfoOf("", fd_);
}

bool CFile::Truncate(uint64_t size) {
    return Succeeded(ftruncate(fd_, static_cast<off_t>(size)));
}

bool CFile::Flush() {
    return Succeeded(fsync(fd_));
}

std::optional<std::string> ReadWholeFile(std::string_view path, uint64_t maxBytes) {
    CFile file;
    if (!file.Open(path, CFile::Mode::Read)) return {};
    // The size is only a hint: the system's own status files have none.
    constexpr size_t kSmallestPiece = 4096;
    std::string out;
    size_t used = 0;
    size_t piece = static_cast<size_t>(std::min(file.GetSize(), maxBytes)) + kSmallestPiece;
    for (;;) {
        out.resize(used + piece);
        const int64_t got = file.Read({reinterpret_cast<uint8_t*>(out.data()) + used, piece});
        if (got < 0) return {};
        used += static_cast<size_t>(got);
        if (used > maxBytes) {
            Fail(EFBIG);
            return {};
        }
        if (static_cast<size_t>(got) < piece) break;
        piece = used;
    }
    out.resize(used);
    return out;
}

bool WriteWholeFile(std::string_view path, std::string_view content) {
    CReplacement file(Resolve(path));
    return file.GetFd() >= 0 &&
           WriteAll(file.GetFd(), reinterpret_cast<const uint8_t*>(content.data()), content.size()) && file.Commit();
}

std::optional<FileInfo> GetFileInfo(std::string_view path) {
    return InfoOf(Resolve(path));
}

bool FileExists(std::string_view path) {
    const auto info = GetFileInfo(path);
    return info && !info->isFolder;
}

bool FolderExists(std::string_view path) {
    const auto info = GetFileInfo(path);
    return info && info->isFolder;
}

std::vector<FileInfo> ListFolder(std::string_view path) {
    std::string folder = Resolve(path);
    if (folder.empty()) return {};
    if (!folder.ends_with('/')) folder += '/';
    const std::vector<FileId> levels = IdsOfLevels(folder);
    std::vector<FileInfo> out;
    ForEachEntry(folder, [&](const std::string& entry) {
        if (entry.starts_with(kOwnPrefix) || !IsListed(folder + entry, levels)) return true;
        if (auto info = InfoOf(folder + entry)) out.push_back(std::move(*info));
        return true;
    });
    std::sort(out.begin(), out.end(), [](const FileInfo& a, const FileInfo& b) {
        const int order = CompareNames(a.name, b.name);
        return order != 0 ? order < 0 : a.name < b.name;
    });
    return out;
}

bool MakeFolders(std::string_view path) {
    std::error_code error;
    const std::string native = Resolve(path);
    fs::create_directories(native, error);
    std::error_code ignored;
    return !error || fs::is_directory(native, ignored) || Fail(error.value());
}

bool RenameFile(std::string_view from, std::string_view to, bool replace) {
    const std::string source = Resolve(from);
    std::string target = Resolve(to);
    if (source == target) {  // only the case of letters changes
        std::string name(to.substr(to.find_last_of("\\/") + 1));
        target = SplitNative(target).first + Utf8FromText(name);
    }
    const unsigned flags = replace ? 0 : RENAME_NOREPLACE;
    if (renameat2(AT_FDCWD, source.c_str(), AT_FDCWD, target.c_str(), flags) == 0) return true;
    const int error = errno;
    const bool isTaken = !replace && Exists(target);
    if (isTaken) return Fail(EEXIST);
    if (error == EXDEV) return MoveToOtherDisk(from, to, source);
    // File systems of removable media may not know the flag.
    return error == EINVAL && !replace ? Succeeded(rename(source.c_str(), target.c_str())) : Fail(error);
}

bool CopyFile(std::string_view from, std::string_view to) {
    CFile source;
    if (!source.Open(from, CFile::Mode::Read)) return false;
    const auto info = GetFileInfo(from);
    const std::string target = Resolve(to);
    if (target == Resolve(from)) return Fail(EBUSY);
    CReplacement copy(target);
    if (copy.GetFd() < 0) return false;
    std::vector<uint8_t> buffer(1 << 18);
    for (;;) {
        const int64_t got = source.Read(buffer);
        if (got < 0 || !WriteAll(copy.GetFd(), buffer.data(), static_cast<size_t>(got))) return false;
        if (static_cast<size_t>(got) < buffer.size()) break;
    }
    return copy.Commit() && (!info || SetFileTimes(to, info->writeTime));
}

bool DeleteFile(std::string_view path) {
    return Succeeded(unlink(Resolve(path).c_str()));
}

// One that looks empty may still hold the locks of files that were in it.
bool RemoveFolder(std::string_view path) {
    const std::string native = Resolve(path);
    if (rmdir(native.c_str()) == 0) return true;
    if (errno != ENOTEMPTY && errno != EEXIST) return Fail(errno);
    std::error_code error;
    std::vector<fs::path> locks;
    for (fs::directory_iterator entry(native, error), end; !error && entry != end; entry.increment(error)) {
        if (!entry->path().filename().native().starts_with(kLockFilePrefix)) return Fail(ENOTEMPTY);
        locks.push_back(entry->path());
    }
    for (const fs::path& lock : locks) fs::remove(lock, error);
    return Succeeded(rmdir(native.c_str()));
}

bool RemoveFolderTree(std::string_view path) {
    const std::string native = Resolve(path);
    std::error_code error;
    const bool isRoot = fs::equivalent(native, "/", error) || fs::equivalent(native, NativeHome(), error);
    if (path.empty() || isRoot) return Fail(EINVAL);  // an empty name must not cost the home folder
    fs::remove_all(native, error);
    return !error || Fail(error.value());
}

bool SetFileTimes(std::string_view path, int64_t writeTime) {
    const std::array<timespec, 2> times = {timespec{.tv_sec = 0, .tv_nsec = UTIME_OMIT}, TimespecFrom(writeTime)};
    return Succeeded(utimensat(AT_FDCWD, Resolve(path).c_str(), times.data(), 0));
}

std::optional<DiskSpace> GetDiskSpace(std::string_view path) {
    struct statvfs info;
    if (!Succeeded(statvfs(Resolve(path).c_str(), &info))) return {};
    return DiskSpace{uint64_t{info.f_bavail} * info.f_frsize, uint64_t{info.f_blocks} * info.f_frsize};
}

bool FlushDisk(std::string_view path) {
    const int fd = open(Resolve(path).c_str(), O_RDONLY | O_CLOEXEC);
    if (fd < 0) return Fail(errno);
    const bool isFlushed = Succeeded(syncfs(fd));
    close(fd);
    return isFlushed;
}

std::string ProgramPath() {
    std::error_code error;
    std::string path = fs::read_symlink("/proc/self/exe", error).native();
    constexpr std::string_view kReplacedMark = " (deleted)";  // after an update while the program runs
    if (path.ends_with(kReplacedMark)) path.resize(path.size() - kReplacedMark.size());
    return TextFromName(path);
}

std::string TempFolder() {
    std::error_code error;
    std::string path = fs::temp_directory_path(error).native();
    while (path.size() > 1 && path.ends_with('/')) path.pop_back();
    return path.empty() ? "/tmp" : TextFromName(path);
}

std::string UserDataFolder() {
    const auto valueOf = [](const char* name) {
        const char* value = std::getenv(name);
        return std::string(value ? value : "");
    };
    const std::string state = valueOf("STATE_DIRECTORY");  // of a service; several are separated by colons
    if (!state.empty()) return TextFromName(state.substr(0, state.find(':')));
    const std::string data = valueOf("XDG_DATA_HOME");
    return TextFromName(data.starts_with('/') ? data : valueOf("HOME") + "/.local/share");
}

CFileLock::CFileLock(std::string_view path) {
    const auto [folder, name] = SplitNative(Resolve(path));
    fd_ = OpenExclusive(folder + std::string(kLockFilePrefix) + name);
}

CFileLock::~CFileLock() {
    if (fd_ >= 0) close(fd_);
}

}  // namespace platform
