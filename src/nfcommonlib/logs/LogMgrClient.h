#pragma once

#include <cstdarg>
#include <string>

class CLogMgr;
class CLogMgrInstance;
class CLogThrottle;

// Levels of log lines, most urgent first. There is no filter: every line of every level is written.
enum LogLevel : int {
    kLogEmergency = 0,
    kLogAlert = 1,
    kLogCritical = 2,
    kLogError = 3,
    kLogWarning = 4,
    kLogNotice = 5,
    kLogInfo = 6,
    kLogDebug = 7,
    kLogTrace = 8,
    kLogContinuation = 9,  // blanks in place of time and level
};

// What an object needs to write into one of the process's logs, by the log's name ("Event", "ASIO" ...). Lines go
// nowhere until it is bound. Log formats on the caller's stack and copies into a buffer; it never waits for the disk.
// Audio threads report through counters instead.
class CLogMgrClient {
public:
    void SetLogMgr(CLogMgr* manager, const std::string& logName);

    void Log(int level, const char* format, ...) __attribute__((format(printf, 3, 4)));
    void Logv(int level, const char* format, va_list arguments);

    // Lets only the first lines of a burst through.
    void LogThrottled(CLogThrottle& throttle, int level, const char* format, ...) __attribute__((format(printf, 4, 5)));

private:
    CLogMgr* manager_ = nullptr;
    CLogMgrInstance* log_ = nullptr;
};
