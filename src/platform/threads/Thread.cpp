#include "platform/threads/Thread.h"

#include <algorithm>
#include <atomic>
#include <charconv>
#include <fstream>
#include <memory>

#include <dirent.h>
#include <pthread.h>
#include <sched.h>
#include <semaphore.h>
#include <sys/mman.h>
#include <sys/resource.h>
#include <sys/syscall.h>
#include <unistd.h>

#if defined(__x86_64__)
#include <immintrin.h>
#endif

#include "platform/crash/CrashHandler.h"

namespace platform {
namespace {

constexpr int kRealtimeLevel = 15;
constexpr int kNicePerLevel = -5;
constexpr int kLowestNice = 19;
constexpr int kHighestNice = -20;
constexpr size_t kShownNameLength = 15;

std::atomic<bool> priorityRefused{false};

int NiceOfLevel(int level) {
    return std::clamp(level * kNicePerLevel, kHighestNice, kLowestNice);
}

int GetNice(uint32_t threadId) {
    return getpriority(PRIO_PROCESS, threadId);
}

bool SetNice(uint32_t threadId, int nice) {
    return setpriority(PRIO_PROCESS, threadId, nice) == 0;
}

bool SetScheduler(uint32_t threadId, int policy, int priority) {
    const sched_param parameters = {.sched_priority = priority};
    return sched_setscheduler(static_cast<pid_t>(threadId), policy, &parameters) == 0;
}

int GetPolicy(uint32_t threadId) {
    return sched_getscheduler(static_cast<pid_t>(threadId)) & ~SCHED_RESET_ON_FORK;
}

bool IsRealtimePolicy(int policy) {
    return policy == SCHED_RR || policy == SCHED_FIFO;
}

// The system lets everybody lower a thread, but only some raise it again. Tried on a thread that is thrown away.
bool MayRaisePriorities() {
    static const bool allowed = [] {
        bool result = false;
        CThread probe;
        const bool started = probe.Start("priority probe", [&result] {
            const uint32_t id = CurrentThreadId();
            const int nice = GetNice(id);
            result = SetNice(id, std::min(nice + 1, kLowestNice)) && SetNice(id, nice);
        });
        probe.Join();
        return started && result;
    }();
    return allowed;
}

bool SetLevel(uint32_t threadId, int level, int realtimePriority) {
    if (level >= kRealtimeLevel) {
        // Programs and threads that such a thread starts begin as ordinary ones.
        return SetScheduler(threadId, SCHED_RR | SCHED_RESET_ON_FORK, std::clamp(realtimePriority, 1, 99));
    }
    if (IsRealtimePolicy(GetPolicy(threadId)) && !SetScheduler(threadId, SCHED_OTHER, 0)) return false;
    const int nice = NiceOfLevel(level);
    const int currentNice = GetNice(threadId);
    if (nice == currentNice) return true;
    return (nice < currentNice || MayRaisePriorities()) && SetNice(threadId, nice);
}

struct StartRecord {
    std::string name;
    std::function<void()> body;
    uint32_t id = 0;
    sem_t running;
};

// New threads inherit from the one that started them, which may be an idle worker or pinned to one processor.
void TakeProcessDefaults() {
    const pid_t process = getpid();
    const int nice = GetNice(process);
    if (GetNice(0) != nice) SetNice(0, nice);
    cpu_set_t processors;
    if (sched_getaffinity(process, sizeof processors, &processors) == 0) {
        sched_setaffinity(0, sizeof processors, &processors);
    }
}

void* RunThread(void* argument) {
    const auto* const record = static_cast<std::shared_ptr<StartRecord>*>(argument);
    const std::shared_ptr<StartRecord> start = *record;
    delete record;
    const std::function<void()> body = std::move(start->body);
    pthread_setname_np(pthread_self(), start->name.substr(0, kShownNameLength).c_str());
    TakeProcessDefaults();
    const CCrashStack crashStack;
    start->id = CurrentThreadId();
    sem_post(&start->running);
    body();
    return nullptr;
}

}  // namespace

bool CThread::Start(const std::string& name, std::function<void()> body, size_t stackBytes) {
    Join();
    pthread_attr_t attributes;
    pthread_attr_init(&attributes);
    if (stackBytes > 0) {
        const size_t page = static_cast<size_t>(sysconf(_SC_PAGESIZE));
        const size_t smallest = static_cast<size_t>(sysconf(_SC_THREAD_STACK_MIN));
        pthread_attr_setstacksize(&attributes, (std::max(stackBytes, smallest) + page - 1) / page * page);
    }
    const auto start = std::make_shared<StartRecord>();
    start->name = name;
    start->body = std::move(body);
    sem_init(&start->running, 0, 0);
    auto record = std::make_unique<std::shared_ptr<StartRecord>>(start);
    pthread_t handle;
    started_ = pthread_create(&handle, &attributes, RunThread, record.get()) == 0;
    pthread_attr_destroy(&attributes);
    if (!started_) return false;
    record.release();
    while (sem_wait(&start->running) != 0) {
    }
    handle_ = handle;
    id_ = start->id;
    return true;
}

void CThread::Join() {
    if (!started_) return;
    pthread_join(handle_, nullptr);
    started_ = false;
}

void CThread::Detach() {
    if (!started_) return;
    pthread_detach(handle_);
    started_ = false;
}

uint32_t CurrentThreadId() {
    thread_local const uint32_t id = static_cast<uint32_t>(syscall(SYS_gettid));
    return id;
}

bool SetThreadPriority(uint32_t threadId, int level, int realtimePriority) {
    const bool done = SetLevel(threadId, level, realtimePriority);
    if (!done) priorityRefused = true;
    return done;
}

int GetThreadPriority(uint32_t threadId) {
    if (IsRealtimePolicy(GetPolicy(threadId))) return kRealtimeLevel;
    const int nice = GetNice(threadId);
    return nice >= kLowestNice ? -kRealtimeLevel : nice / kNicePerLevel;
}

bool WasPriorityRefused() {
    return priorityRefused;
}

bool IsRealtimeProcess() {
    return IsRealtimePolicy(GetPolicy(static_cast<uint32_t>(getpid())));
}

bool SetThreadAffinity(uint32_t threadId, uint64_t mask) {
    cpu_set_t processors;
    CPU_ZERO(&processors);
    for (int i = 0; i < 64; ++i) {
        if (mask >> i & 1) CPU_SET(i, &processors);
    }
    return sched_setaffinity(static_cast<pid_t>(threadId), sizeof processors, &processors) == 0;
}

uint64_t GetThreadAffinity(uint32_t threadId) {
    cpu_set_t processors;
    if (sched_getaffinity(static_cast<pid_t>(threadId), sizeof processors, &processors) != 0) return 0;
    uint64_t mask = 0;
    for (int i = 0; i < 64; ++i) {
        if (CPU_ISSET(i, &processors)) mask |= uint64_t{1} << i;
    }
    return mask;
}

int ProcessorCount() {
    return std::max(1, static_cast<int>(sysconf(_SC_NPROCESSORS_ONLN)));
}

std::vector<ThreadInfo> ListProcessThreads(uint32_t processId) {
    const std::string folder = "/proc/" + (processId ? std::to_string(processId) : "self") + "/task/";
    std::vector<ThreadInfo> threads;
    const std::unique_ptr<DIR, int (*)(DIR*)> entries(opendir(folder.c_str()), closedir);
    while (const dirent* const entry = entries ? readdir(entries.get()) : nullptr) {
        const std::string idText = entry->d_name;
        ThreadInfo thread = {};
        const auto [end, error] = std::from_chars(idText.data(), idText.data() + idText.size(), thread.id);
        if (error != std::errc() || end != idText.data() + idText.size()) continue;
        std::ifstream nameFile(folder + idText + "/comm");
        if (!std::getline(nameFile, thread.name)) continue;  // has ended meanwhile
        thread.priority = GetThreadPriority(thread.id);
        threads.push_back(std::move(thread));
    }
    std::sort(threads.begin(), threads.end(), [](const auto& a, const auto& b) { return a.id < b.id; });
    return threads;
}

bool IsHeldUpByDevice() {
    const std::unique_ptr<DIR, int (*)(DIR*)> entries(opendir("/proc/self/task"), closedir);
    while (const dirent* const entry = entries ? readdir(entries.get()) : nullptr) {
        std::ifstream file("/proc/self/task/" + std::string(entry->d_name) + "/stat");
        std::string line;
        std::getline(file, line);
        const size_t nameEnd = line.rfind(')');  // a name may hold anything
        if (nameEnd != line.npos && line.compare(nameEnd, 3, ") D") == 0) return true;
    }
    return false;
}

void SetFlushToZero() {
#if defined(__x86_64__)
    constexpr unsigned kFlushToZero = 0x8000;
    constexpr unsigned kDenormalsAreZero = 0x0040;
    _mm_setcsr(_mm_getcsr() | kFlushToZero | kDenormalsAreZero);
#elif defined(__aarch64__)
    constexpr uint64_t kFlushToZero = uint64_t{1} << 24;
    uint64_t control;
    asm volatile("mrs %0, fpcr" : "=r"(control));
    asm volatile("msr fpcr, %0" ::"r"(control | kFlushToZero));
#endif
}

bool LockProcessMemory() {
    // With a limit in force, later allocations would fail instead.
    rlimit limit;
    const bool unlimited = getrlimit(RLIMIT_MEMLOCK, &limit) == 0 && limit.rlim_cur == RLIM_INFINITY;
    return (unlimited || geteuid() == 0) && mlockall(MCL_CURRENT | MCL_FUTURE | MCL_ONFAULT) == 0;
}

}  // namespace platform
