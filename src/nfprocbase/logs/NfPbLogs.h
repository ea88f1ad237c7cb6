#pragma once

#include <memory>

#include "nfcommonlib/logs/LogMgrClient.h"
#include "nfcommonlib/net/TcpConsole.h"
#include "platform/threads/Clock.h"

class CLogMgr;
struct CNfPbProcess;

// The logs of the process and the consoles that show them. Lines go nowhere before Configure, and wait in memory until
// OpenFolder. One in a process.
class CNfPbLogs {
public:
    explicit CNfPbLogs(const CNfPbProcess& process);
    ~CNfPbLogs();

    // --- In this order, on the thread that starts the process --------------------------------------------------------
    void Configure();
    void LogBanner();
    void OpenFolder();  // once the home folder is known; later calls do nothing
    void CreateGlobalTcpConsole();
    void OpenConsoleWindow() const;

    // --- Any thread --------------------------------------------------------------------------------------------------
    void LogStep(const char* text);  // before a step of the start is taken: the last line tells where a start has hung
    void Flush();                    // waits for the disk
    CLogMgr* GetManager() const { return manager_.get(); }  // null when the registry has switched logging off

    CLogMgrClient startup, event, debug;

private:
    const CNfPbProcess& process_;
    const platform::SystemTime constructed_ = platform::LocalTimeNow();
    CTcpConsoleGlobal console_;
    std::unique_ptr<CLogMgr> manager_;
    bool isFolderOpen_ = false;
};
