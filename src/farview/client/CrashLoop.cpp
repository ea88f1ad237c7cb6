#include "farview/client/CrashLoop.h"

#include <vector>

#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/text/TimeTexts.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "platform/files/File.h"

namespace farview {

bool IsCrashLoop(const std::string& reportBase) {
    constexpr size_t kCrashes = 3;
    constexpr int64_t kWithinSeconds = 30, kFileTimePerSecond = 10'000'000;
    std::string folder, prefix;
    SplitPath(reportBase + "_crash_", &folder, &prefix);

    std::vector<std::string> stamps;  // "2024-03-05_07-08-09", in local time
    for (const platform::FileInfo& file : platform::ListFolder(folder)) {
        if (WildcardMatchNoCase(prefix + "*-*-*_*-*-*.dmp", file.name)) {
            stamps.push_back(StripExtension(file.name).substr(prefix.size()));
        }
    }
    if (stamps.size() < kCrashes) return false;
    SortStringList(stamps, true);
    std::string time = stamps[kCrashes - 1];
    SearchReplace(time, "_", " ");
    SearchReplace(time, "-", ":", -1, static_cast<int>(time.find(' ')));
    const int64_t ageSeconds = (GetLocalFileTimeNow() - ParseDateTimeToFileTime(time)) / kFileTimePerSecond;
    if (ageSeconds < 0 || ageSeconds > kWithinSeconds) return false;
    DebugPrintf("*** 3 crashes within 30 seconds, ignoring saved configuration ***\n");
    return true;
}

}  // namespace farview
