#include "nfaudioout/recorder/RecordingFiles.h"

#include <utility>

#include "nfcommonlib/text/StringHelpers.h"
#include "platform/files/File.h"
#include "platform/files/FileRights.h"

RecordingNames MakeFileNames(std::string folder, std::string name, const platform::SystemTime& time) {
    if (!folder.empty() && !folder.ends_with('/') && !folder.ends_with('\\')) folder += '/';
    TrimSpaces(name);
    std::string safeName = MakeSafeFileName(name);
    for (size_t i = 0; i < safeName.size(); ++i) {
        if (name[i] == ' ') safeName[i] = ' ';
    }
    const std::string day = FormatString("%04i-%02i-%02i", time.year, time.month, time.day);
    return {folder + day + "/", FormatString("%s %02i.%02i.%02i %s", day.c_str(), time.hour, time.minute, time.second,
                                             safeName.empty() ? "untitled" : safeName.c_str())};
}

std::optional<uint64_t> GetFreeBytesForFolder(const std::string& folder) {
    std::string existing = folder;
    while (!existing.empty() && !platform::FolderExists(existing)) {
        existing.pop_back();
        existing.erase(existing.find_last_of("/\\") + 1);
    }
    if (existing.empty()) existing = ".";
    if (existing != folder && !platform::MayCreateFilesIn(existing)) return std::nullopt;
    const auto space = platform::GetDiskSpace(existing);
    return space ? std::optional(space->freeBytes) : std::nullopt;
}

void CSplitSchedule::Start(int setting, const platform::SystemTime& now) {
    setting_ = setting;
    period_ = GetPeriodOfDay(now);
}

bool CSplitSchedule::IsDue(int64_t secondsInFile, const platform::SystemTime& now) {
    if (setting_ > 0) return secondsInFile >= setting_;
    const int period = GetPeriodOfDay(now);
    return std::exchange(period_, period) != period;
}

int CSplitSchedule::GetPeriodOfDay(const platform::SystemTime& time) const {
    switch (setting_) {
        case kOnTheHour:
            return time.hour;
        case kOnTheHalfHour:
            return time.hour * 2 + time.minute / 30;
        case kOnTheQuarter:
            return time.hour * 4 + time.minute / 15;
        default:
            return 0;
    }
}
