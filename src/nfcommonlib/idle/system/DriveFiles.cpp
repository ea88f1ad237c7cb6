#include "nfcommonlib/idle/system/DriveFiles.h"

#include <string>

#include "nfcommonlib/text/StringHelpers.h"
#include "platform/files/File.h"

bool FlushVolume(std::string_view drive) {
    const bool isLetter = drive.size() == 1 || (drive.size() == 2 && drive[1] == ':');
    if (isLetter) return platform::FlushDisk(std::string(1, drive[0]) + ":\\");
    return drive.starts_with('/') && platform::FlushDisk(drive);
}

int64_t GetFileSize64(std::string_view path) {
    platform::CFile file;
    return file.Open(path, platform::CFile::Mode::Read) ? static_cast<int64_t>(file.GetSize()) : -1;
}

int64_t GetFileWriteTime(std::string_view pathOrPattern) {
    std::string folder, pattern;
    SplitPath(pathOrPattern, &folder, &pattern);
    if (pattern.find_first_of("*?") == std::string::npos) {
        const auto info = platform::GetFileInfo(pathOrPattern);
        return info ? info->writeTime : 0;
    }
    for (const platform::FileInfo& info : platform::ListFolder(folder)) {
        if (WildcardMatchNoCase(pattern, info.name)) return info.writeTime;
    }
    return 0;
}
