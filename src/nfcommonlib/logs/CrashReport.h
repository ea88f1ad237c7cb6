#pragma once

#include <cstdint>
#include <string>

#include "platform/crash/CrashHandler.h"

// When the process crashes it leaves two files side by side, a text for people and a dump for the debugger
// (gdb PROGRAM FILE.dmp), and a line in every log. Then it is started again, as set here or from outside.

struct CrashReportSettings {
    std::string reportBase;            // folder and file name of the reports; empty: the program's path
    bool openReport = true;            // show the text, where there is a screen
    bool terminateAfterReport = true;  // else the system ends the process, and may write a dump of its own
    std::string restartProgram;        // started in place of this one; none when empty
    std::string restartCommandLine;
};

// Switches reports on, for crashes of any thread and for exceptions that end a thread's body. Call it again whenever
// something changes.
void SetCrashReportSettings(const CrashReportSettings& settings);
CrashReportSettings GetCrashReportSettings();

// Only the first crash of a process writes a report. Ends the process when set so. Safe where the crash may have left
// the heap and any lock in disorder.
void WriteCrashReport(const platform::CrashInfo& crash, const char* where, const char* fineText = nullptr);

const char* ExceptionName(uint32_t code);  // "an Access Violation"

// Keeps the newest files of each kind.
void PruneCrashFiles(int keep);

// --- Idle: no program switches these on ---

// The state of all threads now, as a crash would leave it; goes on afterwards.
[[nodiscard]] bool WriteMiniDump(const std::string& path);
