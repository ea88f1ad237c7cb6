#pragma once

#include <cstdarg>
#include <string>
#include <string_view>

#include "nfcommonlib/threads/SimpleMutex.h"
#include "platform/files/File.h"

// A text file that is appended to, one piece at a time.
class CLogAppend {
public:
    virtual ~CLogAppend() = default;

    [[nodiscard]] bool Open(const std::string& path);
    void Close() { file_.Close(); }

    // Nothing when no file is open. Lines end with CR LF in the file.
    void Write(std::string_view text);
    void Printf(const char* format, ...) __attribute__((format(printf, 2, 3)));
    void PrintV(const char* format, va_list arguments);
    void WriteTimestamp();

private:
    platform::CFile file_;
};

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
