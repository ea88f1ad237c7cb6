#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "nfprocbase/service/ConsoleColour.h"
#include "platform/threads/Event.h"

namespace platform {
class CProcess;
}

struct ServiceDescription {
    std::string name, displayName, version;
};

namespace ServiceStatus {
// The unit file and the supervisor start the program again when it ends with this status.
inline constexpr int kRestart = 75;
}  // namespace ServiceStatus

// The program as a service of the system: start, wait, stop and restart, registration, and the same from a console.
//
//     Corvex servicerun    as the system starts it      Corvex run    in a console, until Ctrl+C
//     Corvex -i [-run]     registers (and starts) it    Corvex -u     removes it
//
// One in a process. The virtual operations are the program's side.
class CServiceMgr : public CConsoleColour {
public:
    CServiceMgr();
    ~CServiceMgr() override;
    CServiceMgr(const CServiceMgr&) = delete;
    CServiceMgr& operator=(const CServiceMgr&) = delete;
    static CServiceMgr* Get();  // null outside its life

    // The program's entry; the arguments begin with the program. Gives the exit status.
    virtual int ServiceCmdLineMain(const std::vector<std::string>& arguments) { return Dispatch(arguments); }
    virtual bool CanInstallService() { return true; }
    virtual bool CanRunService() { return true; }
    virtual int EntryPoint() = 0;  // starts everything and returns; 0 when it runs
    virtual void ServiceQuit() = 0;
    // ServiceQuit hangs, and the process ends in a second. On another thread.
    virtual void OnStopOverdue() {}
    // What then ends it, asked before ServiceQuit. It may run when all else is gone.
    virtual std::function<void()> GetForcedEnd(int exitStatus);
    virtual int OnServicePowerEvent(int /*event*/) { return 0; }

    void SetDescription(const ServiceDescription& description) { description_ = description; }
    int Dispatch(const std::vector<std::string>& arguments);
    bool IsCommandLineTest() const { return isCommandLineTest_; }  // started with "run"

    // From EntryPoint, which has made a window: the waiting thread answers its messages.
    void ServeWindowsWhileWaiting() { servesWindows_ = true; }

    // From any thread. They end the wait; nothing happens while the program is no service.
    void RequestStop();
    void RestartService();
    void HaltWhileProcess(uint32_t processId);  // restarts when that one has ended

    bool IsStopRequested() const { return stop_; }

    [[nodiscard]] bool DeleteService();  // true when it is gone

private:
    int RunService(const std::vector<std::string>& arguments, bool isCommandLineTest);
    int Supervise(const std::vector<std::string>& arguments);
    int AwaitEnd(platform::CProcess& child) const;
    int Wait();
    int Install(bool start);
    int Uninstall();
    int ControlComputer(bool restart);
    int ReportFailure(const std::string& text);  // gives the exit status

    ServiceDescription description_;
    bool servesWindows_ = false;
    std::atomic<bool> isCommandLineTest_{false};
    std::atomic<bool> isService_{false};
    std::atomic<bool> stop_{false}, restart_{false};
    std::atomic<uint32_t> haltProcessId_{0};
    uint32_t stopLimitMs_ = 0;
    platform::CEvent wake_;
};
