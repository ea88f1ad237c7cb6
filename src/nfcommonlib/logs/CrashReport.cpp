#include "nfcommonlib/logs/CrashReport.h"

#include <algorithm>
#include <atomic>
#include <cstdarg>
#include <cstring>
#include <memory>
#include <mutex>
#include <vector>

#include "nfcommonlib/logs/EventWarnings.h"
#include "nfcommonlib/logs/LogMgr.h"
#include "nfcommonlib/system/files/FileVersion.h"
#include "nfcommonlib/system/files/ProgramFolders.h"
#include "nfcommonlib/system/files/ReadDirectory.h"
#include "nfcommonlib/system/machine/SystemFacilities.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/NeverDestroyed.h"
#include "nfcommonlib/threads/SimpleThread.h"
#include "platform/crash/CoreFile.h"
#include "platform/crash/CrashTools.h"
#include "platform/files/KnownFolders.h"
#include "platform/system/Process.h"
#include "platform/system/UserAccounts.h"
#include "platform/text/Format.h"

// A crash may leave any lock held and the heap broken. What its handler needs is therefore made beforehand, in
// Preparation; texts are formatted into fixed buffers; and the logs are written by a thread that the handler does not
// wait for long.

namespace {

constexpr int kCrashedStatus = 255;
constexpr uint32_t kLogLimitMs = 2000;
constexpr int kMostThreadReports = 8;  // a thread that is started again and again cannot fill the disk
constexpr uint32_t kCppException = 0xE06D7363;
constexpr int kProcessorType = 8664;

const CFileVersionInfo& GetProgramVersion() {
    static CNeverDestroyed<CFileVersionInfo> version([] {
        CFileVersionInfo info;
        (void)info.Open(platform::ProgramPath());
        return info;
    }());
    return version.Get();
}

struct Preparation {
    CrashReportSettings settings;
    std::string base;        // of both files, without extension
    std::string nativeBase;  // as the system has it
    std::string program, commandLine, user, systemName, systemVersion;
    std::string nativeProgram;
    const CFileVersionInfo& version = GetProgramVersion();
    int processorCount = 0;
    platform::CPreparedProgram restart;
    platform::CPreparedProgram viewer;

    explicit Preparation(const CrashReportSettings& from)
        : settings(from),
          base(StripFileExtension(from.reportBase.empty() ? platform::ProgramPath() : from.reportBase)),
          nativeBase(platform::NativePath(base)),
          program(platform::ProgramPath()),
          commandLine(JoinCommandLine(platform::CurrentArguments())),
          user(platform::CurrentUserName()),
          nativeProgram(platform::NativePath(program)),
          processorCount(platform::ProcessorCount()),
          restart(RestartArguments(from)),
          viewer(ViewerArguments(from)) {
        int32_t code = 0;
        GetWindowsVersionName(systemName, code, systemVersion);
        platform::LocalTimeNow();  // from now on the difference to UTC is known
    }

    static std::vector<std::string> RestartArguments(const CrashReportSettings& from) {
        if (from.restartProgram.empty()) return {};
        std::vector<std::string> out = SplitCommandLine(from.restartCommandLine);
        if (out.empty()) out.emplace_back();
        out[0] = from.restartProgram;
        return out;
    }

    static std::vector<std::string> ViewerArguments(const CrashReportSettings& from) {
        const std::string viewer = from.openReport && platform::HasDisplay() ? platform::FindProgram("xdg-open") : "";
        return viewer.empty() ? std::vector<std::string>() : std::vector{viewer};
    }
};

// Replaced ones stay: a crash may be reading them.
struct Preparations {
    std::mutex mutex;
    std::vector<std::unique_ptr<Preparation>> all;
};
std::atomic<Preparation*> preparation{nullptr};

Preparations& GetPreparations() {
    static CNeverDestroyed<Preparations> preparations;
    return preparations.Get();
}

// Tells all logs of a crash, on a thread of its own that waits for that.
class CCrashLogWriter {
public:
    CCrashLogWriter() {
        (void)!thread_.Start("crash log", [this] {
            request_.Wait();
            LogToAll(GetLogMgr(), kLogEmergency, "CRASH: %s", timeText_);
            if (CLogMgr* const logs = GetLogMgr()) logs->Flush();
            done_.Set();
        });
    }

    void Write(const char* timeText) {
        platform::FormatBuffer(timeText_, sizeof timeText_, "%s", timeText);
        request_.Set();
        done_.Wait(kLogLimitMs);
    }

private:
    char timeText_[32] = "";
    platform::CEvent request_, done_;
    platform::CThread thread_;
};

CCrashLogWriter& GetCrashLogWriter() {
    static CNeverDestroyed<CCrashLogWriter> writer;
    return writer.Get();
}

class CReportText {
public:
    explicit CReportText(platform::CSafeFile& file) : file_(file) {}
    ~CReportText() { Flush(); }

    void Add(const char* format, ...) __attribute__((format(printf, 2, 3))) {
        constexpr size_t kPieceBytes = 1025;
        if (sizeof text_ - used_ < kPieceBytes) Flush();
        va_list arguments;
        va_start(arguments, format);
        const int length = platform::FormatBufferV(text_ + used_, kPieceBytes, format, arguments);
        va_end(arguments);
        used_ += length >= 0 ? static_cast<size_t>(length) : kPieceBytes - 1;
    }

private:
    void Flush() {
        file_.Write(text_, used_);
        used_ = 0;
    }

    platform::CSafeFile& file_;
    char text_[8192];
    size_t used_ = 0;
};

const char* TextOrUnknown(const std::string& text) {
    return text.empty() ? "Unknown" : text.c_str();
}

void AddSystem(CReportText& report, const Preparation& prepared, const platform::SystemTime& time) {
    const platform::MemoryUse memory = platform::ReadMemoryUse();
    const auto usedPercent = memory.physical > 0 ? 100 - memory.physicalFree * 100 / memory.physical : 0;
    report.Add("Error occurred at %d/%d/%d %02d:%02d:%02d.\r\n", time.month, time.day, time.year, time.hour,
               time.minute, time.second & ~1);
    report.Add("%s, run by %s.\r\n", TextOrUnknown(prepared.program), TextOrUnknown(prepared.user));
    report.Add("Operating system:  %s (%s).\r\n", prepared.systemName.c_str(), prepared.systemVersion.c_str());
    report.Add("%d processor(s), type %d.\r\n", prepared.processorCount, kProcessorType);
    report.Add("%d%% memory in use.\r\n", static_cast<int>(usedPercent));
    const std::pair<const char*, uint64_t> sizes[] = {{"physical memory", memory.physical},
                                                      {"physical memory free", memory.physicalFree},
                                                      {"paging file", memory.swap},
                                                      {"paging file free", memory.swapFree},
                                                      {"user address space", memory.addressSpace},
                                                      {"user address space free", memory.addressSpaceFree}};
    for (const auto& [name, bytes] : sizes) {
        report.Add("%d MBytes %s.\r\n", static_cast<int>((bytes + 0xFFFFF) >> 20), name);
    }
}

void AddVersion(CReportText& report, const CFileVersionInfo& info) {
    const auto addNumbers = [&report](const char* name, const CFileVersionInfo::Version& version) {
        report.Add("   %s    %d.%d.%d.%d\r\n", name, version[0], version[1], version[2], version[3]);
    };
    report.Add("Version Information:\r\n");
    report.Add("   Company:    %s\r\n", info.companyName.c_str());
    report.Add("   Product:    %s\r\n", info.productName.c_str());
    report.Add("   FileDesc:   %s\r\n", info.fileDescription.c_str());
    addNumbers("FileVer:", info.fileVersion);
    addNumbers("ProdVer:", info.productVersion);
}

// The system's libraries have their version in their file's name, and no more to say.
void AddModules(CReportText& report, const Preparation& prepared) {
    struct Context {
        CReportText& report;
        const Preparation& prepared;
        int count = 0;
    } context{report, prepared};
    const auto add = [](const platform::LoadedModule& module, void* data) {
        auto& [report, prepared, count] = *static_cast<Context*>(data);
        const platform::MemoryRange& range = module.range;
        report.Add("\r\nModule %d\r\n%s\r\n", ++count, range.path);
        report.Add("Image Base: 0x%016llx  Image Size: 0x%08llx\r\n", static_cast<unsigned long long>(range.start),
                   static_cast<unsigned long long>(range.end - range.start));
        if (module.buildId[0] != '\0') report.Add("Build ID:   %s\r\n", module.buildId);
        if (prepared.nativeProgram == range.path) AddVersion(report, prepared.version);
    };
    platform::VisitLoadedModules(add, &context);
}

// One crash: its time and the names of its files.
struct CrashFiles {
    platform::SystemTime time = platform::LastKnownLocalTime();
    char timeText[32];
    char suffix[64];

    CrashFiles() {
        platform::FormatBuffer(timeText, sizeof timeText, "%04i/%02i/%02i %02i:%02i:%02i", time.year, time.month,
                               time.day, time.hour, time.minute, time.second);
        platform::FormatBuffer(suffix, sizeof suffix, "_crash_%04i-%02i-%02i_%02i-%02i-%02i", time.year, time.month,
                               time.day, time.hour, time.minute, time.second);
    }
    void GetNativePath(const Preparation& prepared, const char* extension, char (&path)[4096]) const {
        platform::FormatBuffer(path, sizeof path, "%s%s%s", prepared.nativeBase.c_str(), suffix, extension);
    }
};

bool WriteText(const Preparation& prepared, const CrashFiles& files, const platform::CrashInfo& crash,
               const char* where, const char* fineText) {
    char path[4096];
    files.GetNativePath(prepared, ".txt", path);
    platform::CSafeFile file;
    if (!file.Create(path)) {
        platform::WriteErrorOutput("Error creating exception report\r\n");
        return false;
    }
    platform::MemoryRange module;
    const bool isKnown = platform::FindMemoryRange(crash.address, module) && module.path[0] != '\0';
    const char* const modulePath = isKnown ? module.path : "Unknown";
    const char* const slash = std::strrchr(modulePath, '/');

    CReportText report(file);
    const char* const base = prepared.base.c_str();
    report.Add("%s\r\n\r\nPlease forward these two files to the author:\r\n", files.timeText);
    report.Add("%s%s.txt\r\n", base, files.suffix);
    report.Add("%s%s.dmp\r\n\r\n", base, files.suffix);
    report.Add("%s caused %s (0x%08x) \r\nin module %s at %04x:%016llx.\r\n\r\n", base, ExceptionName(crash.code),
               crash.code, slash ? slash + 1 : modulePath, crash.segment,
               static_cast<unsigned long long>(crash.address));
    report.Add("Exception handler called in %s.\r\n", where);
    if (fineText) report.Add("Fine debug text: %s.\r\n", fineText);
    report.Add("Command Line: %s.\r\n", prepared.commandLine.c_str());
    AddSystem(report, prepared, files.time);
    AddModules(report, prepared);
    report.Add("\r\n===== [end of %s] =====\r\n", "CRASH.TXT");
    return true;
}

void RestartAndEnd() {
    if (Preparation* const prepared = preparation) prepared->restart.Start();
    platform::EndProcess(kCrashedStatus);
}

void OnCrash(const platform::CrashInfo& crash) {
    char name[64];
    const char* activity = nullptr;
    if (const CSimpleThread* const thread = GetCurrentSimpleThread()) {
        platform::FormatBuffer(name, sizeof name, "%s", thread->GetName().c_str());
        activity = thread->GetActivityText();
    } else if (platform::CurrentThreadId() == platform::CurrentProcessId()) {
        platform::FormatBuffer(name, sizeof name, "WinMain");
    } else {
        platform::GetCurrentThreadName(name, sizeof name);
    }
    char text[512];
    if (crash.what[0] != '\0') {
        platform::FormatBuffer(text, sizeof text, "%s%s%s", activity ? activity : "", activity ? ": " : "", crash.what);
        activity = text;
    }
    WriteCrashReport(crash, name, activity);
}

// An exception has ended the body of one thread. The process is on the air and stays there: no dump, which would hold
// up all threads, and no end. The log still tells of such faults when there are no more reports.
void OnThreadFault(const char* threadName, const char* activity, const char* what) {
    const std::string fineText = std::string(activity ? activity : "") + (activity ? ": " : "") + what;
    static CNeverDestroyed<CEventWarnings> warnings;
    warnings.Get().Warn("Exception in %s: %s", threadName, fineText.c_str());
    static std::atomic<int> reports{0};
    if (reports++ >= kMostThreadReports) return;
    platform::CrashInfo fault;
    fault.code = kCppException;
    const CrashFiles files;
    if (!WriteText(*preparation, files, fault, threadName, fineText.c_str())) return;
    LogToAll(GetLogMgr(), kLogEmergency, "CRASH: %s", files.timeText);
}

}  // namespace

void SetCrashReportSettings(const CrashReportSettings& settings) {
    GetCrashLogWriter();
    Preparations& preparations = GetPreparations();
    {
        const std::lock_guard guard(preparations.mutex);
        preparations.all.push_back(std::make_unique<Preparation>(settings));
        preparation = preparations.all.back().get();
    }
    platform::SetCrashHandler(OnCrash, RestartAndEnd);
    SetThreadFaultHook(OnThreadFault);
}

CrashReportSettings GetCrashReportSettings() {
    const Preparation* const prepared = preparation;
    return prepared ? prepared->settings : CrashReportSettings();
}

void WriteCrashReport(const platform::CrashInfo& crash, const char* where, const char* fineText) {
    static std::atomic<bool> isFirst{true};
    Preparation* const prepared = preparation;
    if (!prepared || !isFirst.exchange(false)) return;
    const CrashFiles files;
    char path[4096];
    // Without a report, on a disk that fails for example, the station must be back on the air all the same.
    const bool isWritten = WriteText(*prepared, files, crash, where, fineText);
    if (isWritten) {
        files.GetNativePath(*prepared, ".dmp", path);
        platform::CSafeFile dump;
        if (dump.Create(path)) (void)!platform::WriteCoreFile(dump, &crash);
    }
    GetCrashLogWriter().Write(files.timeText);
    files.GetNativePath(*prepared, ".txt", path);
    if (isWritten) prepared->viewer.Start(path);
    if (prepared->restart.IsSet() || prepared->settings.terminateAfterReport) RestartAndEnd();
}

const char* ExceptionName(uint32_t code) {
    struct Row {
        uint32_t code;
        const char* name;
    };
    static constexpr Row kNames[] = {
        {0x40010005, "a Control-C"},
        {0x40010008, "a Control-Break"},
        {0x80000002, "a Datatype Misalignment"},
        {0x80000003, "a Breakpoint"},
        {0xC0000005, "an Access Violation"},
        {0xC0000006, "an In Page Error"},
        {0xC0000017, "a No Memory"},
        {0xC000001D, "an Illegal Instruction"},
        {0xC0000025, "a Noncontinuable Exception"},
        {0xC0000026, "an Invalid Disposition"},
        {0xC000008C, "a Array Bounds Exceeded"},
        {0xC000008D, "a Float Denormal Operand"},
        {0xC000008E, "a Float Divide by Zero"},
        {0xC000008F, "a Float Inexact Result"},
        {0xC0000090, "a Float Invalid Operation"},
        {0xC0000091, "a Float Overflow"},
        {0xC0000092, "a Float Stack Check"},
        {0xC0000093, "a Float Underflow"},
        {0xC0000094, "an Integer Divide by Zero"},
        {0xC0000095, "an Integer Overflow"},
        {0xC0000096, "a Privileged Instruction"},
        {0xC00000FD, "a Stack Overflow"},
        {0xC0000142, "a DLL Initialization Failed"},
        {kCppException, "a Microsoft C++ Exception"},
    };
    for (const Row& row : kNames) {
        if (row.code == code) return row.name;
    }
    return "an Unknown exception type";
}

bool WriteMiniDump(const std::string& path) {
    platform::CSafeFile file;
    return file.Create(platform::NativePath(path).c_str()) && platform::WriteCoreFile(file, nullptr);
}

void PruneCrashFiles(int keep) {
    const std::string reportBase = GetCrashReportSettings().reportBase;
    std::string folder, name;
    SplitPath(StripFileExtension(reportBase.empty() ? platform::ProgramPath() : reportBase), &folder, &name);
    if (name.empty()) return;
    for (const char* const extension : {".txt", ".dmp"}) {
        std::vector<DirectoryEntry> files;
        CReadDirectory list;
        list.folder = folder;
        list.patterns = {name + "_crash_*" + extension};
        list.entryVector = &files;
        list.Read();
        // The dates in the names put the newest first.
        SortFileEntries(files, files, CompareFileNameDescending);
        for (size_t i = static_cast<size_t>(std::max(keep, 0)); i < files.size(); ++i) {
            (void)!platform::DeleteFile(files[i].path);
        }
    }
}
