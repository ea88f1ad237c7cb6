#include "nfcommonlib/system/files/WholeFiles.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <limits>
#include <optional>
#include <utility>
#include <vector>

#include "nfcommonlib/data/buffers/MemoryBuffer.h"
#include "nfcommonlib/system/files/ProgramFolders.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "platform/files/File.h"
#include "platform/text/Format.h"

bool ReadFileToString(const std::string& path, uint64_t maxBytes, std::string& out) {
    std::optional<std::string> content = platform::ReadWholeFile(path, maxBytes);
    out = content ? std::move(*content) : "";
    return content.has_value();
}

bool ReadFileToBuffer(const std::string& path, uint64_t maxBytes, CMemoryBuffer& out) {
    out.Free();
    std::string content;
    constexpr uint64_t kMaxBuffer = std::numeric_limits<int>::max();
    if (!ReadFileToString(path, std::min(maxBytes, kMaxBuffer), content)) return false;
    if (content.empty()) return true;
    uint8_t* const data = out.Alloc(static_cast<int>(content.size()));
    if (data) std::memcpy(data, content.data(), content.size());
    return data != nullptr;
}

bool WriteBufferToFileEx(const std::string& path, std::span<const uint8_t> data, bool flushed) {
    platform::CFile file;
    return file.Open(path, platform::CFile::Mode::Write) && file.Write(data) && (!flushed || file.Flush());
}

std::string SearchPathString(const std::string& name) {
    const char* const searchPath = std::getenv("PATH");
    std::vector<std::string> folders = {GetModuleFolder()};
    if (searchPath) SplitString(searchPath, folders, ':', false, false);
    for (const std::string& folder : folders) {
        const std::string path = folder + (folder.ends_with('/') ? "" : "/") + name;
        if (!name.empty() && platform::FileExists(path)) return path;
    }
    return "";
}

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
