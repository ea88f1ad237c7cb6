#include "nfcommonlib/system/files/RotateFiles.h"

#include "nfcommonlib/text/StringHelpers.h"
#include "platform/files/File.h"
#include "platform/text/Format.h"

bool RotateFiles(const std::string& path, const std::string& newFile, int copies, bool purge) {
    std::string base;
    std::string extension;
    SplitExtension(path, &base, &extension);
    const auto copyName = [&base](int i) { return platform::FormatText("%s.%03i", base.c_str(), i); };
    static_cast<void>(platform::DeleteFile(copyName(copies)));
    for (int i = copies - 1; i >= 0; --i) {
        const std::string moved = copyName(i + 1);
        if (platform::RenameFile(i == 0 ? path : copyName(i), moved, true) && purge) {
            static_cast<void>(platform::DeleteFile(moved));
        }
    }
    return newFile.empty() || platform::RenameFile(newFile, path, true);
}

void RotateLargeFile(const std::string& path, uint64_t maxBytes) {
    const auto info = platform::GetFileInfo(path);
    if (info && info->size > maxBytes) RotateFiles(path, "", 1, false);
}
