#include "nfprocbase/backup/NfPbAutoBackup.h"

#include <algorithm>
#include <vector>

#include "nfcommonlib/logs/LogMgrClient.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/text/TimeTexts.h"
#include "nfprocbase/NfPbProcess.h"
#include "nfprocbase/NfProcBaseInitStruct.h"
#include "nfprocbase/backup/NfPbBackupStore.h"
#include "platform/files/File.h"

namespace {

struct Milestone {
    int64_t seconds;
    const char* label;
};
constexpr Milestone kMilestones[] = {{3600, "1 hour"}, {86400, "1 day"}, {604800, "1 week"}, {2592000, "1 month"}};
constexpr Milestone kTestMilestones[] = {{30, "30 secs"}, {60, "60 secs"}, {90, "90 secs"}, {120, "2 mins"}};
constexpr size_t kOlderBackupsKept = 11;
constexpr char kOwnNames[] = "0000-00-00_000000.zip";  // with any digits

// By the local time; a second later when two fall into one.
std::string FindFreeName(const std::string& folder) {
    constexpr int64_t kSecond = 10'000'000;
    for (int64_t time = GetLocalFileTimeNow();; time += kSecond) {
        char text[32];
        FormatSystemTimeCompact(text, sizeof text, platform::FileTimeToSystemTime(time));
        std::string name = std::string(text) + ".zip";
        if (!platform::FileExists(folder + name)) return name;
    }
}

// The newest stays also when the clock was put back, and so does whatever somebody else has put there.
void Prune(const std::string& folder, const std::string& newest) {
    std::vector<std::string> older;
    for (const platform::FileInfo& file : platform::ListFolder(folder)) {
        std::string shape = file.name;
        std::ranges::replace_if(shape, IsDigit, '0');
        if (shape == kOwnNames && file.name != newest) older.push_back(file.name);
    }
    SortStringList(older, true);
    for (size_t i = kOlderBackupsKept; i < older.size(); ++i) (void)platform::DeleteFile(folder + older[i]);
}

}  // namespace

std::string CNfPbAutoBackup::GetFolder(const CNfPbProcess& process) {
    return process.setup->recoveryFolder + "auto_backup/";
}

void CNfPbAutoBackup::AutoBackupTick(int64_t uptimeSeconds) {
    for (const auto& [seconds, label] : process_.setup->autoBackupOption ? kTestMilestones : kMilestones) {
        if (lastBackupCheck_ < seconds && seconds <= uptimeSeconds) TakeBackup(label);
    }
    lastBackupCheck_ = uptimeSeconds;
}

void CNfPbAutoBackup::TakeBackup(const char* label) {
    process_.log->Log(kLogInfo, "Auto Backup: %s", label);
    const std::string folder = GetFolder(process_), name = FindFreeName(folder);
    const std::optional<std::string> archive = store_.CreateBackup(label, "");
    if (archive && platform::MakeFolders(folder) && platform::WriteWholeFile(folder + name, *archive)) {
        Prune(folder, name);
    } else {
        process_.log->Log(kLogWarning, "Auto Backup: %s%s cannot be written", folder.c_str(), name.c_str());
    }
}
