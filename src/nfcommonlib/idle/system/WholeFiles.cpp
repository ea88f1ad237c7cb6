#include "nfcommonlib/idle/system/WholeFiles.h"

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
    std::vector<std::string> folders = SplitString(searchPath ? searchPath : "", ':');
    folders.insert(folders.begin(), GetModuleFolder());
    for (const std::string& folder : folders) {
        const std::string path = folder + (folder.ends_with('/') ? "" : "/") + name;
        if (!name.empty() && platform::FileExists(path)) return path;
    }
    return "";
}
