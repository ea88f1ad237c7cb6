#include "platform/crash/CrashHandler.h"

#include <array>
#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <exception>

#include <signal.h>
#include <sys/mman.h>
#include <ucontext.h>
#include <unistd.h>

#include "platform/threads/Thread.h"

namespace platform {
namespace {

constexpr std::array kFaultSignals = {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT, SIGTRAP, SIGSYS};
constexpr unsigned kHandlerLimitSeconds = 60;
constexpr int kCrashStatus = 255;
constexpr size_t kStackBytes = 128 * 1024;
constexpr uint64_t kStackOverflowDistance = 64 * 1024;  // from the stack pointer to the address that failed

std::atomic<CrashHandler> crashHandler{nullptr};
std::atomic<void (*)()> endHandler{nullptr};
std::atomic<uint32_t> faultingThread{0};
std::atomic<bool> isHandled{false};  // the handler has returned
std::array<struct sigaction, kFaultSignals.size()> earlierActions;
char uncaughtText[256];

void ReadPlace(const ucontext_t& context, CrashInfo& crash) {
#if defined(__x86_64__)
    crash.address = static_cast<uint64_t>(context.uc_mcontext.gregs[REG_RIP]);
    crash.segment = context.uc_mcontext.gregs[REG_CSGSFS] & 0xFFFF;
#elif defined(__aarch64__)
    crash.address = context.uc_mcontext.pc;
#endif
}

uint32_t CodeOf(int signal, const siginfo_t& info, const ucontext_t& context) {
    struct Row {
        int signal, reason;
        uint32_t code;
    };
    constexpr int kAnyReason = -1;
    constexpr Row kCodes[] = {
        {SIGFPE, FPE_INTDIV, 0xC0000094}, {SIGFPE, FPE_INTOVF, 0xC0000095}, {SIGFPE, FPE_FLTDIV, 0xC000008E},
        {SIGFPE, FPE_FLTOVF, 0xC0000091}, {SIGFPE, FPE_FLTUND, 0xC0000093}, {SIGFPE, FPE_FLTRES, 0xC000008F},
        {SIGFPE, FPE_FLTSUB, 0xC000008C}, {SIGFPE, kAnyReason, 0xC0000090}, {SIGILL, ILL_PRVOPC, 0xC0000096},
        {SIGILL, kAnyReason, 0xC000001D}, {SIGBUS, BUS_ADRALN, 0x80000002}, {SIGBUS, kAnyReason, 0xC0000006},
        {SIGTRAP, kAnyReason, 0x80000003}};
    if (signal == SIGSEGV) {
        const uint64_t distance = StackPointerOf(context) - reinterpret_cast<uint64_t>(info.si_addr);
        const bool isNearStack = distance + kStackOverflowDistance < 2 * kStackOverflowDistance;
        return isNearStack ? 0xC00000FD : 0xC0000005;
    }
    if (signal == SIGABRT) return uncaughtText[0] != '\0' ? 0xE06D7363 : 0xC0000409;
    for (const Row& row : kCodes) {
        if (row.signal == signal && (row.reason == info.si_code || row.reason == kAnyReason)) return row.code;
    }
    return 0xC0000409;
}

[[noreturn]] void EndNow() {
    if (const auto atEnd = endHandler.exchange(nullptr)) atEnd();
    _exit(kCrashStatus);
}

void OnFault(int signal, siginfo_t* info, void* context) {
    const uint32_t self = CurrentThreadId();
    uint32_t first = 0;
    if (!faultingThread.compare_exchange_strong(first, self)) {
        if (first == self && !isHandled) EndNow();
        while (!isHandled) usleep(1000);  // usually the first one ends the process
    } else {
        struct sigaction onTimeout = {};
        onTimeout.sa_handler = [](int) { EndNow(); };
        sigaction(SIGALRM, &onTimeout, nullptr);
        alarm(kHandlerLimitSeconds);

        const ucontext_t& state = *static_cast<const ucontext_t*>(context);
        CrashInfo crash;
        crash.code = CodeOf(signal, *info, state);
        ReadPlace(state, crash);
        crash.what = uncaughtText;
        crash.signal = signal;
        crash.signalInfo = info;
        crash.registers = context;
        if (const CrashHandler handler = crashHandler) handler(crash);
        isHandled = true;
    }
    // A faulty instruction runs again after the return, and then meets the earlier action.
    for (size_t i = 0; i < kFaultSignals.size(); ++i) sigaction(kFaultSignals[i], &earlierActions[i], nullptr);
    const bool wasSent = info->si_code <= 0;
    if (wasSent) raise(signal);
}

// An exception left a thread, or was thrown where none may be. The stack still shows where.
[[noreturn]] void OnUncaughtException() {
    const auto keep = [](const char* text) { std::snprintf(uncaughtText, sizeof uncaughtText, "%s", text); };
    if (std::current_exception()) {
        try {
            throw;
        } catch (const std::exception& exception) {
            keep(exception.what());
        } catch (...) {
        }
        if (uncaughtText[0] == '\0') keep("unknown exception");
    }
    std::abort();
}

}  // namespace

uint64_t StackPointerOf(const ucontext_t& context) {
#if defined(__x86_64__)
    return static_cast<uint64_t>(context.uc_mcontext.gregs[REG_RSP]);
#elif defined(__aarch64__)
    return context.uc_mcontext.sp;
#endif
}

void SetCrashHandler(CrashHandler handler, void (*atEnd)()) {
    endHandler = atEnd;
    if (crashHandler.exchange(handler)) return;
    static std::atomic<const CCrashStack*> stackOfThisThread;  // for its whole life
    stackOfThisThread = new CCrashStack;
    std::set_terminate(OnUncaughtException);
    for (size_t i = 0; i < kFaultSignals.size(); ++i) {
        struct sigaction action = {};
        action.sa_sigaction = OnFault;
        action.sa_flags = SA_SIGINFO | SA_ONSTACK | SA_NODEFER;  // to notice a fault inside the handler
        sigaction(kFaultSignals[i], &action, &earlierActions[i]);
    }
}

CCrashStack::CCrashStack() {
    stack_t current;
    const bool hasOne = sigaltstack(nullptr, &current) == 0 && (current.ss_flags & SS_DISABLE) == 0;
    if (hasOne) return;  // of a sanitizer
    void* const memory = mmap(nullptr, kStackBytes, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (memory == MAP_FAILED) return;
    memory_ = memory;
    const stack_t stack = {.ss_sp = memory_, .ss_flags = 0, .ss_size = kStackBytes};
    sigaltstack(&stack, nullptr);
}

CCrashStack::~CCrashStack() {
    if (!memory_) return;
    const stack_t none = {.ss_sp = nullptr, .ss_flags = SS_DISABLE, .ss_size = 0};
    sigaltstack(&none, nullptr);
    munmap(memory_, kStackBytes);
}

}  // namespace platform
