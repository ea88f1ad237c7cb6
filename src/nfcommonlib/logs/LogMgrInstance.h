#pragma once

#include <atomic>
#include <cstdarg>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "nfcommonlib/data/buffers/Fifo.h"
#include "nfcommonlib/logs/LogMgr.h"
#include "nfcommonlib/threads/SimpleMutex.h"
#include "platform/files/File.h"
#include "platform/threads/Clock.h"

class CLogThrottle;
class CTcpConsole;

inline constexpr int64_t kBytesPerMiB = 1 << 20;

// One log: a series of daily text files in a folder of its own. Any thread may log; the manager's thread writes.
class CLogMgrInstance {
public:
    CLogMgrInstance(CLogMgr& manager, const CLogMgrSettings& settings);
    virtual ~CLogMgrInstance();

    void Logf(int level, const char* format, ...) __attribute__((format(printf, 3, 4)));
    void Logv(int level, const char* format, va_list arguments, bool activate = true);

    // Without activate the message waits until the log is used for the first time.
    void Put(int level, std::string_view text, bool activate);

    // From now on every message also goes to a console of this log, on the first free port from this one on.
    void StartEchoConsole(int port);
    void WakeEchoConsole();

    // Lines are written by whoever logs them, for a process that is about to end.
    void SetSynchronous(bool on);
    bool IsActive() const { return active_; }

    // For the manager's thread.
    int WriteOut();  // bytes written
    bool TakeUrgent() { return urgent_.exchange(false); }
    bool IsSynchronous() const { return synchronous_; }
    void Unsquelch();

    struct FoundFile {
        std::string path;
        std::string datePart;  // "2024-03-07_#02.log.txt"
        uint64_t size;

        bool IsOlderThan(const FoundFile& other) const;
    };
    // Deletes what is too old or too much by this log's own limits and returns the files that are left.
    std::vector<FoundFile> ScanFiles(const platform::SystemTime& today);
    bool DeleteOldFile(const FoundFile& file);  // never the first and the last of this run

    const std::string& GetName() const { return settings_.name; }

private:
    friend class CLogThrottle;
    friend class CLogMgrClient;

    void ParsePiece(std::string_view piece);
    void SetDay(int year, int month, int day);
    void AppendText(std::string_view text);
    bool OpenFile();
    void ReleaseThrottles();
    std::string FolderPath() const;

    CLogMgr& manager_;
    const CLogMgrSettings settings_;
    const std::string filePrefix_;
    const std::string startupLine_;

    CSimpleCritSec bufferMutex_{"CLogMgrInstance::critsecBufferWrite"};
    CFifo fifo_;
    std::unique_ptr<CTcpConsole> echo_;
    bool firstMessage_ = true;
    int lostMessages_ = 0;
    std::atomic<bool> active_{false};
    std::atomic<bool> synchronous_{false};
    std::atomic<bool> urgent_{false};

    // State of the thread that writes the files; under the writer lock.
    CSimpleCritSec writerMutex_{"CLogMgrInstance::writer"};
    std::string record_;                      // as much of a day record as has been read
    platform::SystemTime day_ = {.year = 0};  // of the text that follows
    int rollIndex_ = 0;
    platform::CFile file_;
    std::string firstPath_, filePath_;  // the first file written, and the last
    int writtenBytes_ = 0;

    std::vector<CLogThrottle*> squelched_;
};
