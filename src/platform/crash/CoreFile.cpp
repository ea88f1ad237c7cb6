#include "platform/crash/CoreFile.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cstdlib>
#include <cstring>

#include <dirent.h>
#include <elf.h>
#include <errno.h>
#include <fcntl.h>
#include <link.h>
#include <pthread.h>
#include <signal.h>
#include <sys/auxv.h>
#include <sys/procfs.h>
#include <sys/syscall.h>
#include <ucontext.h>
#include <unistd.h>

#include "platform/threads/Clock.h"
#include "platform/threads/Thread.h"

namespace platform {

#if defined(__x86_64__) || defined(__aarch64__)
namespace {

constexpr size_t kMostThreads = 1000;
constexpr size_t kMostSegments = 4000;
constexpr uint64_t kMostStackBytes = 1 << 20;  // of each thread, from where it stands
constexpr uint64_t kRedZoneBytes = 128;        // below the stack pointer, in use all the same
constexpr int64_t kStopLimitNs = 500'000'000;  // threads that block all signals never answer

int StopSignal() {
    return SIGRTMIN + 7;
}

struct StoppedThread {
    uint32_t id;
    uint64_t threadPointer;
    std::atomic<const ucontext_t*> registers;
};

struct Segment {
    uint64_t address;
    uint64_t bytes;
};

// Too large for the stack of a crash handler.
std::atomic<bool> isBusy{false};
std::atomic<bool> isStopping{false};
std::atomic<size_t> stoppedCount{0};
std::array<StoppedThread, kMostThreads> stoppedThreads;
std::array<const StoppedThread*, kMostThreads> shownThreads;
size_t shownCount = 0;
std::array<Segment, kMostSegments> segments;
size_t segmentCount = 0;

void OnStop(int, siginfo_t*, void* context) {
    if (!isStopping) return;  // too late
    const int savedErrno = errno;
    const size_t index = stoppedCount++;
    if (index < kMostThreads) {
        StoppedThread& thread = stoppedThreads[index];
        thread.id = CurrentThreadId();
        thread.threadPointer = pthread_self();
        thread.registers = static_cast<const ucontext_t*>(context);
    }
    while (isStopping) usleep(1000);
    errno = savedErrno;
}

template <class Visitor>
void ForEachOtherThread(Visitor visit) {
    const int folder = open("/proc/self/task", O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    alignas(dirent64) char buffer[4096];
    for (;;) {
        const long got = syscall(SYS_getdents64, folder, buffer, sizeof buffer);
        if (got <= 0) break;
        for (long at = 0; at < got;) {
            const auto* const entry = reinterpret_cast<const dirent64*>(buffer + at);
            const auto id = static_cast<uint32_t>(std::atoi(entry->d_name));
            if (id != 0 && id != CurrentThreadId()) visit(id);
            at += entry->d_reclen;
        }
    }
    close(folder);
}

// Holds all other threads where they are.
class CStopOtherThreads {
public:
    CStopOtherThreads() {
        struct sigaction action = {};
        action.sa_sigaction = OnStop;
        action.sa_flags = SA_SIGINFO | SA_ONSTACK | SA_RESTART;
        sigfillset(&action.sa_mask);
        sigaction(StopSignal(), &action, nullptr);
        for (StoppedThread& thread : stoppedThreads) thread.registers = nullptr;
        stoppedCount = 0;
        isStopping = true;
        size_t asked = 0;
        ForEachOtherThread([&asked](uint32_t id) {
            if (syscall(SYS_tgkill, getpid(), id, StopSignal()) == 0) ++asked;
        });
        const int64_t until = MonotonicNs() + kStopLimitNs;
        while (CountStopped() < std::min(asked, kMostThreads) && MonotonicNs() < until) usleep(200);
        // Latecomers stand still too, but the file's layout is settled now.
        shownCount = 0;
        for (const StoppedThread& thread : stoppedThreads) {
            if (thread.registers) shownThreads[shownCount++] = &thread;
        }
    }
    ~CStopOtherThreads() { isStopping = false; }
    CStopOtherThreads(const CStopOtherThreads&) = delete;
    CStopOtherThreads& operator=(const CStopOtherThreads&) = delete;

private:
    static size_t CountStopped() {
        return static_cast<size_t>(std::count_if(stoppedThreads.begin(), stoppedThreads.end(),
                                                 [](const StoppedThread& thread) { return thread.registers.load(); }));
    }
};

void AddSegment(uint64_t address, uint64_t bytes) {
    if (segmentCount < kMostSegments && bytes > 0) segments[segmentCount++] = {address, bytes};
}

void AddObject(const void* object, size_t bytes) {
    AddSegment(reinterpret_cast<uint64_t>(object), bytes);
}

void AddStack(const ucontext_t& registers) {
    const uint64_t top = StackPointerOf(registers) - kRedZoneBytes;
    MemoryRange range;
    if (FindMemoryRange(top + kRedZoneBytes, range)) AddSegment(top, std::min(range.end - top, kMostStackBytes));
}

// By these a debugger finds where the program and its libraries were loaded; the code itself it reads from their files.
void AddLoaderData() {
    AddSegment(getauxval(AT_PHDR), getauxval(AT_PHNUM) * sizeof(ElfW(Phdr)));
    size_t dynamicCount = 1;
    while (_DYNAMIC[dynamicCount - 1].d_tag != DT_NULL) ++dynamicCount;
    AddObject(_DYNAMIC, dynamicCount * sizeof(ElfW(Dyn)));
    AddObject(&_r_debug, sizeof _r_debug);
    for (const link_map* library = _r_debug.r_map; library; library = library->l_next) {
        AddObject(library, sizeof *library);
        AddObject(library->l_name, std::strlen(library->l_name) + 1);
    }
    MemoryRange systemCalls;
    if (FindMemoryRange(getauxval(AT_SYSINFO_EHDR), systemCalls)) {
        AddSegment(systemCalls.start, systemCalls.end - systemCalls.start);
    }
}

// The notes are written twice: once to learn their length.
class CNoteWriter {
public:
    explicit CNoteWriter(CSafeFile* file) : file_(file) {}

    template <class Content>
    void Add(uint32_t type, const Content& content) {
        Add(type, &content, sizeof content);
    }
    void Add(uint32_t type, const void* content, size_t bytes) {
        constexpr char kOwner[8] = "CORE";
        const ElfW(Nhdr) header = {.n_namesz = 5, .n_descsz = static_cast<uint32_t>(bytes), .n_type = type};
        constexpr char kPadding[4] = {};
        Put(&header, sizeof header);
        Put(kOwner, sizeof kOwner);
        Put(content, bytes);
        Put(kPadding, (4 - bytes % 4) % 4);
    }
    uint64_t GetLength() const { return length_; }

private:
    void Put(const void* data, size_t bytes) {
        if (file_) file_->Write(data, bytes);
        length_ += bytes;
    }

    CSafeFile* const file_;
    uint64_t length_ = 0;
};

void AddStatus(CNoteWriter& notes, uint32_t id, int signal, const user_regs_struct& registers) {
    elf_prstatus status = {};
    status.pr_pid = static_cast<pid_t>(id);
    status.pr_cursig = static_cast<short>(signal);
    static_assert(sizeof status.pr_reg == sizeof registers);
    std::memcpy(&status.pr_reg, &registers, sizeof registers);
    notes.Add(NT_PRSTATUS, status);
}

#if defined(__x86_64__)
constexpr ElfW(Half) kMachine = EM_X86_64;

void AddThread(CNoteWriter& notes, uint32_t id, int signal, uint64_t threadPointer, const ucontext_t& registers) {
    const auto& general = registers.uc_mcontext.gregs;
    user_regs_struct user = {};
    const std::pair<unsigned long long*, int> fields[] = {
        {&user.r15, REG_R15}, {&user.r14, REG_R14},    {&user.r13, REG_R13}, {&user.r12, REG_R12}, {&user.rbp, REG_RBP},
        {&user.rbx, REG_RBX}, {&user.r11, REG_R11},    {&user.r10, REG_R10}, {&user.r9, REG_R9},   {&user.r8, REG_R8},
        {&user.rax, REG_RAX}, {&user.rcx, REG_RCX},    {&user.rdx, REG_RDX}, {&user.rsi, REG_RSI}, {&user.rdi, REG_RDI},
        {&user.rip, REG_RIP}, {&user.eflags, REG_EFL}, {&user.rsp, REG_RSP}};
    for (const auto& [field, index] : fields) *field = static_cast<unsigned long long>(general[index]);
    user.orig_rax = ~0ULL;  // in no system call that would be repeated
    user.cs = general[REG_CSGSFS] & 0xFFFF;
    user.ss = general[REG_CSGSFS] >> 48 & 0xFFFF;
    user.fs_base = threadPointer;
    AddStatus(notes, id, signal, user);
    if (registers.uc_mcontext.fpregs) notes.Add(NT_FPREGSET, registers.uc_mcontext.fpregs, sizeof(elf_fpregset_t));
}
#else
constexpr ElfW(Half) kMachine = EM_AARCH64;

void AddThread(CNoteWriter& notes, uint32_t id, int signal, uint64_t, const ucontext_t& registers) {
    user_regs_struct user;
    std::memcpy(&user, &registers.uc_mcontext.regs, sizeof user);  // sp, pc and pstate follow in both
    AddStatus(notes, id, signal, user);
}
#endif

void AddNotes(CNoteWriter& notes, const CrashInfo* crash, const ucontext_t& own) {
    AddThread(notes, CurrentThreadId(), crash ? crash->signal : 0, pthread_self(), own);
    if (crash && crash->signalInfo) notes.Add(NT_SIGINFO, crash->signalInfo, sizeof(siginfo_t));
    elf_prpsinfo process = {};
    process.pr_pid = getpid();
    std::strncpy(process.pr_fname, program_invocation_short_name, sizeof process.pr_fname - 1);
    std::strncpy(process.pr_psargs, program_invocation_name, sizeof process.pr_psargs - 1);
    notes.Add(NT_PRPSINFO, process);

    char vector[1024];
    const int fd = open("/proc/self/auxv", O_RDONLY | O_CLOEXEC);
    const ssize_t bytes = read(fd, vector, sizeof vector);
    close(fd);
    if (bytes > 0) notes.Add(NT_AUXV, vector, static_cast<size_t>(bytes));

    for (size_t i = 0; i < shownCount; ++i) {
        const StoppedThread& thread = *shownThreads[i];
        AddThread(notes, thread.id, 0, thread.threadPointer, *thread.registers);
    }
}

bool WriteHeaders(CSafeFile& file, uint64_t notesBytes) {
    const uint64_t notesAt = sizeof(ElfW(Ehdr)) + (segmentCount + 1) * sizeof(ElfW(Phdr));
    ElfW(Ehdr) header = {};
    std::memcpy(header.e_ident, ELFMAG, SELFMAG);
    header.e_ident[EI_CLASS] = ELFCLASS64;
    header.e_ident[EI_DATA] = ELFDATA2LSB;
    header.e_ident[EI_VERSION] = EV_CURRENT;
    header.e_type = ET_CORE;
    header.e_machine = kMachine;
    header.e_version = EV_CURRENT;
    header.e_phoff = sizeof header;
    header.e_ehsize = sizeof header;
    header.e_phentsize = sizeof(ElfW(Phdr));
    header.e_phnum = static_cast<ElfW(Half)>(segmentCount + 1);
    ElfW(Phdr) part = {.p_type = PT_NOTE, .p_offset = notesAt, .p_filesz = notesBytes, .p_align = 4};
    bool isWritten = file.Write(&header, sizeof header) && file.Write(&part, sizeof part);
    uint64_t at = notesAt + notesBytes;
    for (size_t i = 0; i < segmentCount; ++i) {
        const auto& [address, bytes] = segments[i];
        part = {.p_type = PT_LOAD,
                .p_flags = PF_R | PF_W,
                .p_offset = at,
                .p_vaddr = address,
                .p_filesz = bytes,
                .p_memsz = bytes,
                .p_align = 1};
        isWritten = isWritten && file.Write(&part, sizeof part);
        at += bytes;
    }
    return isWritten;
}

}  // namespace

bool WriteCoreFile(CSafeFile& file, const CrashInfo* crash) {
    if (isBusy.exchange(true)) return false;
    ucontext_t here;
    getcontext(&here);
    const ucontext_t& own = crash ? *static_cast<const ucontext_t*>(crash->registers) : here;
    bool isWritten = false;
    {
        const CStopOtherThreads stop;
        segmentCount = 0;
        AddStack(own);
        for (size_t i = 0; i < shownCount; ++i) AddStack(*shownThreads[i]->registers);
        AddLoaderData();

        CNoteWriter length(nullptr);
        AddNotes(length, crash, own);
        isWritten = WriteHeaders(file, length.GetLength());
        CNoteWriter notes(&file);
        AddNotes(notes, crash, own);
        uint64_t at = sizeof(ElfW(Ehdr)) + (segmentCount + 1) * sizeof(ElfW(Phdr)) + length.GetLength();
        for (size_t i = 0; i < segmentCount; ++i) {
            file.Seek(at);  // the piece before may have been unreadable in part
            file.Write(reinterpret_cast<const void*>(segments[i].address), segments[i].bytes);
            at += segments[i].bytes;
        }
    }
    isBusy = false;
    return isWritten;
}

#else

bool WriteCoreFile(CSafeFile&, const CrashInfo*) {
    return false;
}

#endif

}  // namespace platform
