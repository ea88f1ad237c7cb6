#include "nfcommonlib/logs/PreinitLog.h"

#include <cstdarg>

#include "nfcommonlib/logs/LogAppend.h"
#include "nfcommonlib/system/files/ProgramFolders.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/NeverDestroyed.h"
#include "platform/system/Process.h"

namespace {

PreinitLogRecord& GetRecord() {
    static CNeverDestroyed<PreinitLogRecord> record(PreinitLogRecord{platform::LocalTimeNow(), ""});
    return record.Get();
}

// The time is that of the process, not of the first question.
[[maybe_unused]] const PreinitLogRecord& recordFromStart = GetRecord();

}  // namespace

void StartPreinitLog(const std::string& path) {
    std::string folder;
    SplitPath(path, &folder, nullptr);
    CreateDirectoryPath(folder);
    GetRecord().path = path;
    CLogAppend file;
    if (!file.Open(path)) return;
    file.Printf("\n");
    file.Close();
    PreinitLog("************************** Starting **************************\n");
    PreinitLog("Command line is: %s\n", JoinCommandLine(platform::CurrentArguments()).c_str());
}

void PreinitLog(const char* format, ...) {
    CLogAppend file;
    if (GetRecord().path.empty() || !file.Open(GetRecord().path)) return;
    file.WriteTimestamp();
    va_list arguments;
    va_start(arguments, format);
    file.Printf(" ");
    file.PrintV(format, arguments);
    va_end(arguments);
}

const PreinitLogRecord& GetPreinitLog() {
    return GetRecord();
}
