#include "nfcommonlib/idle/logs/Logging.h"

#include "nfcommonlib/threads/DebugPrintf.h"
#include "platform/files/File.h"
#include "platform/text/Console.h"
#include "platform/text/Format.h"

void CLogging::DeleteFile() {
    if (!path_.empty()) (void)!platform::DeleteFile(path_);
}

void CLogging::Echo(const char* format, va_list arguments) const {
    if (!echoStdout && !echoDebug) return;
    const std::string line = platform::FormatTextV(format, arguments) + "\n";
    if (echoStdout) platform::WriteConsole(line, platform::ConsoleStream::Output);
    if (echoDebug) DebugPrintf("%s", line.c_str());
}

void CLogging::LogLine(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    WriteV(true, format, arguments);
    va_end(arguments);
}

void CLogging::Write(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    WriteV(false, format, arguments);
    va_end(arguments);
}

void CLogging::WriteV(bool isLine, const char* format, va_list arguments) {
    va_list forEcho;
    va_copy(forEcho, arguments);
    Echo(format, forEcho);
    va_end(forEcho);
    if (path_.empty()) return;
    const CGrabSimpleMutex guard(&mutex_, "WriteV");
    if (!appender_.Open(path_)) return;
    if (isLine) {
        appender_.WriteTimestamp();
        appender_.Printf(" ");
    }
    appender_.PrintV(format, arguments);
    if (isLine) appender_.Printf("\n");
    appender_.Close();
}
