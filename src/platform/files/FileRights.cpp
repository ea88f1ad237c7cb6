#include "platform/files/FileRights.h"

#include <filesystem>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include "platform/files/File.h"

namespace platform {

namespace fs = std::filesystem;

bool MakePrivateFile(std::string_view path) {
    const int fd = open(NativePath(path).c_str(), O_WRONLY | O_CREAT | O_CLOEXEC, 0600);
    if (fd < 0) return false;
    close(fd);
    return true;
}

bool MakeFolderPrivate(std::string_view path) {
    return MakeFolders(path) && chmod(NativePath(path).c_str(), S_IRWXU) == 0;
}

bool MakeExecutable(std::string_view path) {
    std::error_code error;
    fs::permissions(NativePath(path), fs::perms::owner_exec, fs::perm_options::add, error);
    return !error;
}

bool MayCreateFilesIn(std::string_view folder) {
    return access(NativePath(folder).c_str(), W_OK | X_OK) == 0;
}

bool IsWritableByOthers(std::string_view path) {
    struct stat info = {};
    if (stat(NativePath(path).c_str(), &info) != 0) return true;
    const bool isOurs = info.st_uid == geteuid() || info.st_uid == 0;
    return !isOurs || (info.st_mode & (S_IWGRP | S_IWOTH)) != 0;
}

bool LiesBelow(std::string_view path, std::string_view folder) {
    std::error_code error;
    const fs::path real = fs::weakly_canonical(NativePath(path), error);
    const fs::path realFolder = fs::canonical(NativePath(folder), error);
    if (error) return false;
    const fs::path relative = real.lexically_relative(realFolder);
    return !relative.empty() && *relative.begin() != ".." && relative != ".";
}

// --- Idle: no program switches these on ---

bool MakeReadOnly(std::string_view path) {
    std::error_code error;
    constexpr fs::perms kWriters = fs::perms::owner_write | fs::perms::group_write | fs::perms::others_write;
    fs::permissions(NativePath(path), kWriters, fs::perm_options::remove, error);
    return !error;
}

}  // namespace platform
