#pragma once

#include <cstdarg>
#include <string>

#include "nfcommonlib/logs/LogAppend.h"
#include "nfcommonlib/threads/SimpleMutex.h"

// Idle; PreinitLog (logs/PreinitLog.h) is what runs.
// Writes one file that is no daily log, such as the record of a start-up. Any thread may write; a file that cannot be
// opened loses the text.
class CLogging {
public:
    virtual ~CLogging() = default;

    void SetPath(const std::string& path) { path_ = path; }  // empty: only the echoes
    void DeleteFile();

    void LogLine(const char* format, ...) __attribute__((format(printf, 2, 3)));  // with time and line end
    void Write(const char* format, ...) __attribute__((format(printf, 2, 3)));    // the text alone

    // Also to the standard output, and to DebugPrintf.
    bool echoStdout = false;
    bool echoDebug = false;

private:
    void Echo(const char* format, va_list arguments) const;
    void WriteV(bool isLine, const char* format, va_list arguments);

    CLogAppend appender_;
    std::string path_;
    CSimpleMutex mutex_{"CLogging::mutex"};
};
