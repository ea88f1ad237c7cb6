#pragma once

#include <atomic>
#include <cstdarg>
#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "nfcommonlib/logs/LogMgrClient.h"
#include "nfcommonlib/threads/SimpleMutex.h"
#include "nfcommonlib/threads/SimpleThread.h"
#include "nfcommonlib/timers/DraggedTimestamp.h"

class CLogMgrInstance;

struct CLogMgrSettings {
    int keepDays = 60;          // on which something was logged
    int maxTotalMiB = 10;       // of this log's files
    int maxFileBytes = 500000;  // then the day goes on in a new file
    int fifoBytes = 65536;
    bool raw = false;  // messages are written as they are, without time, level and line handling
    std::string name;
    std::string extension = ".log.txt";
    bool customHeader = false;
    std::string headerText;  // first line of a new file, with customHeader
};

struct CLogMgrConfig {
    std::vector<CLogMgrSettings> logs;
    std::string programName;  // in the first line of every file
    std::string folder;       // of all logs; when given, Configure starts the writer
    std::string suffix;       // of every log's folder and file names
    int periodMs = 60000;     // between full flushes
    int cleanupIntervalMs = 1800000;
    int cleanupAfterMiB = 2;      // written since start: from then on every flush cleans up
    int maxTotalMiB = 20;         // of all logs together
    int minFreeMiB = 512;         // with less free space on the disk ...
    int maxTotalLowDiskMiB = 10;  // ... all logs together may keep only this
};

// The process's logs. Producers copy their lines into a buffer; one idle thread writes the files, begins a new one each
// day and when one grows too long, and deletes the oldest, so that an engine left alone for years cannot fill its disk.
class CLogMgr : public CSimpleThreadHandler {
public:
    CLogMgr();
    ~CLogMgr() override;

    // Adds the logs that do not exist yet; existing ones keep their settings. The writer runs afterwards only when a
    // folder is given. Not while others log to all.
    void Configure(const CLogMgrConfig& config);
    void StartThread(const std::string& folder);
    void StopThread();  // after a last flush
    void Shutdown();    // removes all logs; clients bound to them must not log any more

    CLogMgrInstance* GetInstance(const std::string& name);  // in any case of letters; null when there is none
    void Flush();
    void Wake() { thread_.Wake(); }
    void WakeAll();  // with the echo consoles

    // Gives every log a TCP console that shows its lines as they come, one port after the other.
    void StartEchoConsoles(int basePort);
    void SetSynchronous(bool on);

    // For the writer of a log line that concerns everybody. A log that nothing was written to yet keeps a queued line
    // until it is used.
    void LogvToAll(int level, const char* format, va_list arguments, bool queueOnInactive);

    const CLogMgrConfig& GetConfig() const { return config_; }

private:
    void ThreadProc(CSimpleThread& thread) override;
    int FlushAll();
    void Cleanup();

    CSimpleThread thread_;
    CSimpleCritSec mutex_;
    CLogMgrConfig config_;
    // By upper-case name. They stay the same while the thread runs.
    std::map<std::string, std::shared_ptr<CLogMgrInstance>> logs_;
    CDraggedTimestamp lastCleanup_;
    std::atomic<int64_t> bytesWritten_{0};  // since start
};

// The process-wide manager, null until the process host sets it.
void SetGlobalLogMgr(CLogMgr* manager);
CLogMgr* GetLogMgr();

// These accept a null manager and then do nothing.
void SetLogSynchronous(CLogMgr* manager, bool on);
void WakeLogMgr(CLogMgr* manager);
void LogToAll(CLogMgr* manager, int level, const char* format, ...) __attribute__((format(printf, 3, 4)));
void LogToAllQueued(CLogMgr* manager, int level, const char* format, ...) __attribute__((format(printf, 3, 4)));
