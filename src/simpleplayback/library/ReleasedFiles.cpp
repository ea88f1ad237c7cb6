#include "simpleplayback/library/ReleasedFiles.h"

#include "nfcommonlib/text/StringHelpers.h"
#include "platform/files/File.h"

namespace {

uint64_t SizeOf(const std::string& path) {
    const auto info = platform::GetFileInfo(path);
    return info ? info->size : 0;
}

}  // namespace

void CReleasedFiles::Add(const std::string& path) {
    marks_[ToLowerString(path)] = {platform::TickCount(), SizeOf(path)};
}

void CReleasedFiles::Remove(const std::string& path) {
    marks_.erase(ToLowerString(path));
}

bool CReleasedFiles::Contains(const std::string& path) {
    const platform::TickMs now = platform::TickCount();
    for (auto& [marked, mark] : marks_) {
        if (const uint64_t size = SizeOf(marked); size != mark.size) mark = {now, size};
    }
    std::erase_if(marks_, [&](const auto& entry) { return now - entry.second.since >= kRestMs; });
    return marks_.contains(ToLowerString(path));
}
