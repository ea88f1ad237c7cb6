#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// The only place that opens, lists or renames files. Paths are text (Windows-1252) with "/" between their parts; "\" is
// taken as "/", "d:\" is the folder drive_d in the home folder, and an existing entry is found without regard to case.
// Failures leave their number in LastError.
namespace platform {

// Where relative paths and drive letters lead; the program sets it once at start. A command that works on its user's
// files sets it for drive letters alone, and relative paths lead to the current folder.
void SetHomeFolder(const std::string& folder, bool isForDrivesAlone = false);
std::string HomeFolder();

// The path as this system's own programs know it, in UTF-8; for libraries that open files themselves.
std::string NativePath(std::string_view path);

struct FileInfo {
    std::string name;  // without its folder
    bool isFolder = false;
    bool isReadOnly = false;
    uint64_t size = 0;
    int64_t writeTime = 0;  // 100 ns units since 1601, UTC
    int64_t accessTime = 0;
    int64_t createTime = 0;
};

class CFile {
public:
    enum class Mode {
        Read,
        Write,      // made new or emptied
        Append,     // made when missing; all writes go to the end
        ReadWrite,  // made when missing
    };

    CFile() = default;
    ~CFile() { Close(); }
    CFile(CFile&& other) noexcept;
    CFile& operator=(CFile&& other) noexcept;

    [[nodiscard]] bool Open(std::string_view path, Mode mode);
    bool IsOpen() const { return fd_ >= 0; }
    void Close();

    int64_t Read(std::span<uint8_t> buffer);  // bytes read, 0 at the end, -1 on failure
    [[nodiscard]] bool Write(std::span<const uint8_t> data);
    [[nodiscard]] bool Write(std::string_view text);
    bool Seek(uint64_t position);
    uint64_t GetPosition() const;
    uint64_t GetSize() const;
    std::optional<FileInfo> GetInfo() const;  // without name; none for pipes and devices
    bool Truncate(uint64_t size);
    [[nodiscard]] bool Flush();  // to the medium

private:
    int fd_ = -1;
};

std::optional<std::string> ReadWholeFile(std::string_view path, uint64_t maxBytes = 256u << 20);

// The file holds either the old or the new content, also when the machine loses power meanwhile.
[[nodiscard]] bool WriteWholeFile(std::string_view path, std::string_view content);

std::optional<FileInfo> GetFileInfo(std::string_view path);
bool FileExists(std::string_view path);  // not a folder
bool FolderExists(std::string_view path);

// Sorted by name as Windows lists them, without "." and "..". Links that lead back up are not followed.
std::vector<FileInfo> ListFolder(std::string_view path);

[[nodiscard]] bool MakeFolders(std::string_view path);  // with all missing levels; true when it exists
[[nodiscard]] bool RenameFile(std::string_view from, std::string_view to, bool replace);
[[nodiscard]] bool CopyFile(std::string_view from, std::string_view to);
[[nodiscard]] bool DeleteFile(std::string_view path);
[[nodiscard]] bool RemoveFolder(std::string_view path);      // only an empty one
[[nodiscard]] bool RemoveFolderTree(std::string_view path);  // with everything below; links are removed, not followed
[[nodiscard]] bool SetFileTimes(std::string_view path, int64_t writeTime);

struct DiskSpace {
    uint64_t freeBytes = 0;
    uint64_t totalBytes = 0;
};
std::optional<DiskSpace> GetDiskSpace(std::string_view path);

// Everything that waits to be written to the file system that holds this path.
[[nodiscard]] bool FlushDisk(std::string_view path);

std::string ProgramPath();     // of the running program
std::string TempFolder();      // of this user, ends without "/"
std::string UserDataFolder();  // settings and state of this user (of the service when run as one)

// Excludes other processes and other holders in this one while a file is changed in several steps.
class CFileLock {
public:
    explicit CFileLock(std::string_view path);  // waits
    ~CFileLock();
    CFileLock(const CFileLock&) = delete;
    CFileLock& operator=(const CFileLock&) = delete;

private:
    int fd_ = -1;
};

}  // namespace platform
