#include "nfgpio/tasks/NfTaskMgr.h"

#include "newframeworklib/tree/NfBuilder.h"
#include "nfcommonlib/logs/LogMgr.h"
#include "nfcommonlib/text/TimeTexts.h"
#include "nfgpio/tasks/TaskPage.h"
#include "nfgpio/tasks/TaskRun.h"
#include "nftcpweb/NfHttp.h"

namespace nfgpio {
namespace {

constexpr int kFolderCheckMs = 1000;
constexpr uint32_t kIdleMs = 1000;
constexpr size_t kMostQueued = 64;

}  // namespace

CNfTaskMgr::CNfTaskMgr() = default;

CNfTaskMgr::~CNfTaskMgr() {
    SuspendTimer();
    timer_.Stop();
    thread_.Stop();
}

void CNfTaskMgr::Init(const Setup& setup) {
    setup_ = setup;
    eventLog_.SetLogMgr(GetLogMgr(), "Event");
    if (!setup_.log) setup_.log = &eventLog_;
    store_ = std::make_unique<CTaskStore>(setup.folder, setup.maxFileSize);
    page_ = std::make_unique<CTaskPage>(*this, setup.webPath);
    registration_.Enter(setup.http, *page_);
    timer_.SetName("CNfTaskMgr::timer");
    timer_.Start(this, kFolderCheckMs);
    thread_.Start();
}

void CNfTaskMgr::SuspendTimer() {
    isStopping_ = true;
    timer_.Suspend();
    thread_.RequestStop();
}

void CNfTaskMgr::Shutdown() {
    SuspendTimer();
    registration_.Leave();
    timer_.Stop();
    thread_.Stop();
}

void CNfTaskMgr::RefreshList() {
    if (store_->Refresh()) clients_.ForEach([](CNfTaskMgrClient* client) { client->OnTaskMgrNotice({}); });
}

std::string CNfTaskMgr::GetTaskName(int index) const {
    const std::vector<std::string> names = store_->GetNames();
    return index >= 0 && index < std::ssize(names) ? names[index] : "";
}

bool CNfTaskMgr::DoTaskByName(const char* name, std::string& result, bool isQueued) {
    const std::optional<std::string> known = store_->Find(name);
    if (!known) {
        result = "No such task";
        return false;
    }
    if (isQueued) return Enqueue(*known, result);
    const auto keepsRunning = [this] { return !isStopping_; };
    return Run(*known, keepsRunning, result);
}

bool CNfTaskMgr::Enqueue(const std::string& name, std::string& result) {
    std::unique_lock lock(mutex_);
    if (queue_.size() == kMostQueued) {
        lock.unlock();
        result = "Too many tasks are waiting";
        Warn(name, result);
        return false;
    }
    queue_.push_back(name);
    thread_.Wake();
    result = "Started";
    return true;
}

std::optional<std::string> CNfTaskMgr::TakeQueued() {
    const std::scoped_lock lock(mutex_);
    if (queue_.empty()) return std::nullopt;
    std::string name = std::move(queue_.front());
    queue_.pop_front();
    return name;
}

void CNfTaskMgr::ThreadProc(CSimpleThread& thread) {
    const auto keepsRunning = [&thread] { return thread.IsRunning(); };
    while (thread.IsRunning()) {
        std::string result;
        if (const std::optional<std::string> name = TakeQueued()) {
            RunGuarded([&] { Run(*name, keepsRunning, result); });
        } else {
            thread.WaitForStop(kIdleMs);
        }
    }
}

bool CNfTaskMgr::Run(const std::string& name, const std::function<bool()>& keepsRunning, std::string& result) {
    NoteRun(name, "Running");
    const auto readScript = [this](const std::string& wanted) { return store_->Read(wanted); };
    const CTaskRun::Fault fault = CTaskRun({*setup_.builder, *setup_.log, readScript, keepsRunning}).Run(name);
    result = fault.value_or("OK");
    if (fault) Warn(name, *fault);
    NoteRun(name, result);
    return !fault;
}

void CNfTaskMgr::NoteRun(const std::string& name, const std::string& state) {
    const std::scoped_lock lock(mutex_);
    lastRuns_[name] = GetLocalTimeString() + " " + state;
}

std::string CNfTaskMgr::GetLastRun(const std::string& name) const {
    const std::scoped_lock lock(mutex_);
    const auto found = lastRuns_.find(name);
    return found != lastRuns_.end() ? found->second : "";
}

void CNfTaskMgr::Warn(const std::string& name, const std::string& fault) {
    const std::scoped_lock lock(mutex_);
    if (warnings_.Admit(platform::MonotonicUs())) {
        setup_.log->Log(kLogWarning, "Task \"%s\": %s", name.c_str(), fault.c_str());
    }
}

}  // namespace nfgpio
