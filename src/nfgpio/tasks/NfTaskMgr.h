#pragma once

#include <atomic>
#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <string>

#include "newframeworklib/params/NfListenerList.h"
#include "nfcommonlib/logs/LogMgrClient.h"
#include "nfcommonlib/logs/LogRation.h"
#include "nfcommonlib/threads/RWLock.h"
#include "nfcommonlib/threads/SimpleThread.h"
#include "nfcommonlib/timers/UtilityTimer.h"
#include "nfgpio/tasks/TaskStore.h"
#include "nftcpweb/NfHttpRequest.h"

class CNfBuilder;

namespace nfgpio {

class CTaskPage;

struct TaskMgrNotice {
    static constexpr int kListRebuilt = 312312;
    int code = kListRebuilt;
};

class CNfTaskMgrClient {
public:
    virtual void OnTaskMgrNotice(const TaskMgrNotice& notice) = 0;  // on any thread

protected:
    ~CNfTaskMgrClient() = default;
};

// Named scripts (TaskRun.h) that contacts, dayparts and web users run. Those that are queued run one after the other on
// a thread of their own. After Init any thread but an audio thread may call everything.
class CNfTaskMgr : private CSimpleThreadHandler, private CUtilityTimerCallback {
public:
    struct Setup {
        CNfBuilder* builder = nullptr;
        CNfHttp* http = nullptr;  // may be absent
        std::string folder;       // ends with a separator
        std::string webPath = "/task_scripts";
        int maxFileSize = 65536;
        CLogMgrClient* log = nullptr;  // absent: "Event"
    };

    CNfTaskMgr();
    ~CNfTaskMgr() override;

    void Init(const Setup& setup);
    void SuspendTimer();  // also ends a script that waits; waits for nothing
    void Shutdown();

    int GetTaskCount() const { return static_cast<int>(store_->GetNames().size()); }
    std::string GetTaskName(int index) const;  // empty outside the list
    // False when there is no such task, when the queue is full, or when a run on this thread meets a faulty step.
    bool DoTaskByName(const char* name, std::string& result, bool isQueued);
    std::string GetLastRun(const std::string& name) const;  // time and outcome; empty before the first

    void AddClient(CNfTaskMgrClient* client) { clients_.Add(client); }
    void RemoveClient(CNfTaskMgrClient* client) { clients_.Remove(client); }

    CTaskStore& GetStore() { return *store_; }
    void RefreshList();  // the timer does it every second

    // --- Idle: no program switches these on ---
    CVirtualPresetManager* GetFiles() { return &store_->GetFiles(); }

private:
    void OnTimer(CUtilityTimer*) override { RefreshList(); }
    void ThreadProc(CSimpleThread& thread) override;
    bool Enqueue(const std::string& name, std::string& result);
    std::optional<std::string> TakeQueued();
    bool Run(const std::string& name, const std::function<bool()>& keepsRunning, std::string& result);
    void NoteRun(const std::string& name, const std::string& state);
    void Warn(const std::string& name, const std::string& fault);

    Setup setup_;
    CLogMgrClient eventLog_;
    std::unique_ptr<CTaskStore> store_;
    std::unique_ptr<CTaskPage> page_;
    CRWLock clientsLock_{"CNfTaskMgr::mutexClients"};
    CNfListenerList<CNfTaskMgrClient> clients_{clientsLock_};
    std::atomic<bool> isStopping_{false};

    mutable std::mutex mutex_;  // of the next three
    std::deque<std::string> queue_;
    std::map<std::string, std::string> lastRuns_;
    CLogRation warnings_;  // a contact that chatters must not fill the disk

    CUtilityTimer timer_;
    CSimpleThread thread_{"CNfTaskMgr::thread", this};
    CNfHttpRegistration registration_;  // of page_
};

}  // namespace nfgpio
