#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "newframeworklib/params/NfParameterCallback.h"
#include "nfcommonlib/system/machine/CpuLoad.h"

class CNfBuilder;
class CNfParameter;

// What the status block asks of the process. Any thread.
class CNfProcBaseStatus_Interface {
public:
    virtual ~CNfProcBaseStatus_Interface() = default;
    virtual int GetLoadWarningPercent() = 0;  // of the processors
    virtual int GetLoadAlarmPercent() = 0;
    virtual int GetLeastFreeMemoryMB() = 0;
    virtual int GetRemotePort() = 0;   // the one in use; 0: no remote control
    virtual int GetConfigPort() = 0;   // likewise, of the configuration
    virtual int GetRemoteCount() = 0;  // connected remote clients
    // Whether sound devices are chosen and started, and whether blocks come.
    virtual bool IsAudioExpected() = 0;
    virtual bool IsAudioRunning() = 0;
    virtual bool IsSavingRefused() = 0;       // the disk did not take the settings
    virtual std::string DescribeAudio() = 0;  // in a line
};

// The figures of the machine, as parameters that status pages, SNMP and the web page link to.
class CNfProcBaseStatus : private CNfParameterCallback {
public:
    // What the machine says; tests put their own in place.
    struct Machine {
        std::function<int()> cpuLoad;  // per cent since the last call
        std::function<int()> freeMemoryMB;
        std::function<int64_t()> freeDiskMB;  // where settings and logs lie
    };

    CNfProcBaseStatus();
    ~CNfProcBaseStatus() override;

    void Start(CNfProcBaseStatus_Interface& process, const std::string& version, const std::string& homeFolder);
    // Hands one parameter to the builder's current core, or without a key all but the system error. They are
    // invisible there; the status pages show links to them.
    void AddToTree(CNfBuilder& tree);
    void AddToTree(CNfBuilder& tree, const char* key);
    void Update(int intervalMs);  // from the maintenance timers of 500, 1000 and 5000 ms
    void Stop();                  // after the tree is gone

    CNfParameter* FindStatusParameter(const char* key) const;  // null when there is none
    CNfParameter* GetSystemError() const { return FindStatusParameter("status_system_error"); }
    void SetState(const std::string& text);  // "On", "Sleep"
    // Trouble that lasts until the next start, such as a port that could not be opened. It becomes the system error
    // while there is no worse one. Any thread.
    void AddFault(const std::string& text);
    // Why no programme goes out; empty while it does. The worst of all errors. Any thread.
    void SetOffAir(const std::string& text);

    void SetMachineForTest(const Machine& machine) { machine_ = machine; }

private:
    void NfParameterCallback(CNfParameterCallback*, CNfParameter*, int, void*) override {}
    const char* GetCallbackName() override { return "CNfProcBaseStatus"; }

    void SetText(const char* key, const std::string& text);
    void SetNumber(const char* key, int value);
    void UpdateHost();
    void UpdateLoad();
    void UpdateRemotes();
    void UpdateSystemError();
    std::string FindOffAirReason();
    std::string FindFault(int64_t freeMB, bool isSavingRefused);
    void UpdateDiskAlarm(int64_t freeMB, bool isSavingRefused);
    void TellServiceManager(const std::string& error);

    CNfProcBaseStatus_Interface* process_ = nullptr;
    Machine machine_;
    CCpuUsage cpu_;
    std::vector<int> recentLoads_;  // of the last 10 s
    int64_t startTimeUs_ = 0;
    int silentSeconds_ = 0;  // audio should run and does not
    std::string toldState_;  // what "systemctl status" shows
    std::mutex faultsLock_;
    std::string faults_, offAir_;

    std::vector<CNfParameter*> parameters_;             // all
    std::vector<std::unique_ptr<CNfParameter>> owned_;  // those that no tree has taken
};
