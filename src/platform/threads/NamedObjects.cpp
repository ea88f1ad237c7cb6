#include "platform/threads/NamedObjects.h"

#include <atomic>
#include <cctype>
#include <climits>

#include <dirent.h>
#include <errno.h>
#include <fcntl.h>
#include <linux/futex.h>
#include <pthread.h>
#include <sys/file.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <time.h>
#include <unistd.h>

#include "platform/files/File.h"
#include "platform/system/Installation.h"
#include "platform/text/ErrorNumbers.h"
#include "platform/threads/Clock.h"
#include "platform/threads/Thread.h"

// Every object is a file in memory. Whoever uses it holds a lock on the open file, which the system drops when the
// process ends in any way: a file that nobody has locked is dead and counts as absent.
namespace platform {
namespace {

constexpr char kGuardName[] = ".guard";
constexpr char kMemoryPrefix[] = "memory-", kUniquePrefix[] = "unique-";  // of the objects' file names
constexpr mode_t kFileMode = 0660;  // the service's group may use what the administrator made

std::string GetFolder() {
    return NativePath(RuntimeFolder());
}

bool FailWithErrno() {
    SetLastError(ErrorFromErrno(errno));
    return false;
}

// Opens the file or makes it. Two steps, since the system refuses to "open or make" files of other users here.
int OpenOrMake(const std::string& path, mode_t mode) {
    for (;;) {
        int fd = open(path.c_str(), O_RDWR | O_CLOEXEC | O_NOFOLLOW);
        if (fd >= 0 || errno != ENOENT) return fd;
        fd = open(path.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC | O_NOFOLLOW, mode);
        if (fd >= 0) fchmod(fd, mode);
        if (fd >= 0 || errno != EEXIST) return fd;  // else another program has just made it
    }
}

bool LockFile(int fd, int operation) {
    int result;
    do {
        result = flock(fd, operation);
    } while (result != 0 && errno == EINTR);
    return result == 0;
}

// Everything that makes, opens or drops an object happens under this lock.
class CGuard {
public:
    CGuard() {
        fd_ = OpenOrMake(GetFolder() + "/" + kGuardName, kFileMode);
        if (fd_ >= 0) LockFile(fd_, LOCK_EX);
    }
    ~CGuard() {
        if (fd_ >= 0) close(fd_);
    }
    CGuard(const CGuard&) = delete;
    CGuard& operator=(const CGuard&) = delete;

private:
    int fd_;
};

// Frees the object's memory at once, even where its file belongs to another user and stays.
void DropFile(int fd, const std::string& path) {
    if (ftruncate(fd, 0) != 0) FailWithErrno();
    unlink(path.c_str());
}

// Under the guard: gives up this holder's share, and the object with it when it was the last.
void CloseShare(int fd, const std::string& path) {
    if (LockFile(fd, LOCK_EX | LOCK_NB)) DropFile(fd, path);
    close(fd);
}

// Under the guard: what crashed programs have left behind. Other files lie here too, such as requests to root.
void DropDeadObjects() {
    const std::string folder = GetFolder();
    const std::unique_ptr<DIR, int (*)(DIR*)> entries(opendir(folder.c_str()), closedir);
    while (const dirent* const entry = entries ? readdir(entries.get()) : nullptr) {
        const std::string_view name = entry->d_name;
        if (!name.starts_with(kMemoryPrefix) && !name.starts_with(kUniquePrefix)) continue;
        const std::string path = folder + "/" + entry->d_name;
        const int fd = open(path.c_str(), O_RDWR | O_CLOEXEC | O_NOFOLLOW);
        if (fd >= 0) CloseShare(fd, path);
    }
}

// Names may hold any character ("Global\SharedMemory_x").
std::string ObjectPath(const char* prefix, const std::string& name) {
    constexpr char kDigits[] = "0123456789ABCDEF";
    std::string path = GetFolder() + "/" + prefix;
    for (const char character : name) {
        const auto byte = static_cast<unsigned char>(character);
        if (std::isalnum(byte) || character == '_' || character == '-' || character == '.') {
            path += character;
        } else {
            path += {'%', kDigits[byte >> 4], kDigits[byte & 15]};
        }
    }
    return path;
}

}  // namespace

bool CSharedSection::Create(const std::string& name, size_t bytes,
                            const std::function<void(uint8_t* data)>& initialise) {
    Close();
    const CGuard guard;
    DropDeadObjects();
    path_ = ObjectPath(kMemoryPrefix, name);
    fd_ = OpenOrMake(path_, kFileMode);
    if (fd_ < 0) return FailWithErrno();
    created_ = LockFile(fd_, LOCK_EX | LOCK_NB);
    if (created_) {
        // Reserves the memory now; a full machine would otherwise end the process at the first write.
        const int error = ftruncate(fd_, 0) == 0 ? posix_fallocate(fd_, 0, static_cast<off_t>(bytes)) : errno;
        if (error != 0) {
            SetLastError(ErrorFromErrno(error));
            CloseShare(fd_, path_);
            fd_ = -1;
            return false;
        }
    }
    if (!Map()) return false;
    if (created_ && initialise) initialise(data_);
    return true;
}

bool CSharedSection::Open(const std::string& name) {
    Close();
    const CGuard guard;
    path_ = ObjectPath(kMemoryPrefix, name);
    fd_ = open(path_.c_str(), O_RDWR | O_CLOEXEC | O_NOFOLLOW);
    if (fd_ < 0) return FailWithErrno();
    if (LockFile(fd_, LOCK_EX | LOCK_NB)) {
        CloseShare(fd_, path_);
        fd_ = -1;
        SetLastError(kErrorFileNotFound);
        return false;
    }
    created_ = false;
    return Map();
}

// Under the guard.
bool CSharedSection::Map() {
    LockFile(fd_, LOCK_SH);
    struct stat status = {};
    fstat(fd_, &status);
    size_ = static_cast<size_t>(status.st_size);
    void* const address = mmap(nullptr, size_, PROT_READ | PROT_WRITE, MAP_SHARED, fd_, 0);
    if (address != MAP_FAILED) {
        data_ = static_cast<uint8_t*>(address);
        return true;
    }
    FailWithErrno();
    CloseShare(fd_, path_);
    fd_ = -1;
    size_ = 0;
    return false;
}

void CSharedSection::Close() {
    if (fd_ < 0) return;
    const CGuard guard;
    munmap(data_, size_);
    CloseShare(fd_, path_);
    data_ = nullptr;
    size_ = 0;
    fd_ = -1;
    created_ = false;
}

struct CNamedMutex::State {
    CSharedSection section;
    // Of this process's holder; written only while the lock is held.
    std::atomic<uint32_t> ownerThread{0};
    int depth = 0;

    pthread_mutex_t* Get() const { return reinterpret_cast<pthread_mutex_t*>(section.GetData()); }
};

CNamedMutex::CNamedMutex() = default;

CNamedMutex::~CNamedMutex() {
    Close();
}

bool CNamedMutex::Create(const std::string& name) {
    Close();
    auto state = std::make_unique<State>();
    const auto initialise = [](uint8_t* data) {
        pthread_mutexattr_t attributes;
        pthread_mutexattr_init(&attributes);
        pthread_mutexattr_setpshared(&attributes, PTHREAD_PROCESS_SHARED);
        pthread_mutexattr_setrobust(&attributes, PTHREAD_MUTEX_ROBUST);
        pthread_mutexattr_settype(&attributes, PTHREAD_MUTEX_RECURSIVE);
        pthread_mutex_init(reinterpret_cast<pthread_mutex_t*>(data), &attributes);
        pthread_mutexattr_destroy(&attributes);
    };
    if (!state->section.Create("mutex-" + name, sizeof(pthread_mutex_t), initialise)) return false;
    if (state->section.GetSize() < sizeof(pthread_mutex_t)) return false;
    state_ = std::move(state);
    return true;
}

void CNamedMutex::Close() {
    // The system keeps a list of held locks that runs through their memory.
    while (state_ && state_->ownerThread == CurrentThreadId()) Unlock();
    state_.reset();
}

bool CNamedMutex::IsOpen() const {
    return state_ != nullptr;
}

bool CNamedMutex::Lock(uint32_t timeoutMs) {
    if (!state_) return false;
    pthread_mutex_t* const mutex = state_->Get();
    int result;
    if (timeoutMs == kForever) {
        result = pthread_mutex_lock(mutex);
    } else {
        timespec until;
        clock_gettime(CLOCK_REALTIME, &until);
        const int64_t ns = until.tv_nsec + timeoutMs % 1000 * int64_t{1'000'000};
        until.tv_sec += timeoutMs / 1000 + ns / 1'000'000'000;
        until.tv_nsec = ns % 1'000'000'000;
        result = pthread_mutex_timedlock(mutex, &until);
    }
    if (result == EOWNERDEAD) result = pthread_mutex_consistent(mutex);
    if (result != 0) return false;
    state_->ownerThread = CurrentThreadId();
    ++state_->depth;
    return true;
}

void CNamedMutex::Unlock() {
    if (!state_ || state_->ownerThread != CurrentThreadId()) return;
    if (--state_->depth == 0) state_->ownerThread = 0;
    pthread_mutex_unlock(state_->Get());
}

struct CNamedEvent::State {
    struct Shared {
        std::atomic<uint32_t> signalled;
        uint32_t isManual;
    };
    static_assert(std::atomic<uint32_t>::is_always_lock_free);

    CSharedSection section;

    Shared& Get() const { return *reinterpret_cast<Shared*>(section.GetData()); }

    bool TryTake() const {
        uint32_t expected = 1;
        if (Get().isManual) return Get().signalled == 1;
        return Get().signalled.compare_exchange_strong(expected, 0);
    }
};

CNamedEvent::CNamedEvent() = default;

CNamedEvent::~CNamedEvent() {
    Close();
}

bool CNamedEvent::Create(const std::string& name, ResetMode mode) {
    Close();
    auto state = std::make_unique<State>();
    const auto initialise = [mode](uint8_t* data) {
        reinterpret_cast<State::Shared*>(data)->isManual = mode == ResetMode::Manual;
    };
    if (!state->section.Create("event-" + name, sizeof(State::Shared), initialise)) return false;
    if (state->section.GetSize() < sizeof(State::Shared)) return false;
    state_ = std::move(state);
    return true;
}

void CNamedEvent::Close() {
    state_.reset();
}

bool CNamedEvent::IsOpen() const {
    return state_ != nullptr;
}

void CNamedEvent::Set() {
    if (!state_) return;
    // All waiters look, since the one that were woken alone might be killed before it does.
    if (state_->Get().signalled.exchange(1) == 0) {
        syscall(SYS_futex, &state_->Get().signalled, FUTEX_WAKE, INT_MAX, nullptr, nullptr, 0);
    }
}

void CNamedEvent::Reset() {
    if (state_) state_->Get().signalled = 0;
}

bool CNamedEvent::Wait(uint32_t timeoutMs) {
    if (!state_) return false;
    const int64_t endNs = MonotonicNs() + timeoutMs * int64_t{1'000'000};
    while (!state_->TryTake()) {
        const int64_t leftNs = endNs - MonotonicNs();
        if (timeoutMs != kForever && leftNs <= 0) return false;
        const timespec left = {leftNs / 1'000'000'000, leftNs % 1'000'000'000};
        syscall(SYS_futex, &state_->Get().signalled, FUTEX_WAIT, 0, timeoutMs == kForever ? nullptr : &left, nullptr,
                0);
    }
    return true;
}

bool CUniqueName::Acquire(const std::string& name) {
    Release();
    const CGuard guard;
    path_ = ObjectPath(kUniquePrefix, name);
    const int fd = OpenOrMake(path_, kFileMode);
    if (fd < 0) return FailWithErrno();
    if (!LockFile(fd, LOCK_EX | LOCK_NB)) {
        SetLastError(kErrorAlreadyExists);
        close(fd);
        return false;
    }
    fd_ = fd;
    return true;
}

void CUniqueName::Release() {
    if (fd_ < 0) return;
    const CGuard guard;
    DropFile(fd_, path_);
    close(fd_);
    fd_ = -1;
}

}  // namespace platform
