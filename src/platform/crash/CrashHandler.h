#pragma once

#include <cstdint>

struct ucontext_t;  // the registers of a thread that a signal has stopped

// Faults that would end the process: bad memory accesses, illegal instructions, aborts, exceptions that nobody catches.
namespace platform {

struct CrashInfo {
    uint32_t code = 0;      // as Windows numbers exceptions: 0xC0000005 is an access violation
    uint64_t address = 0;   // of the instruction
    uint32_t segment = 0;   // its code segment
    const char* what = "";  // of an exception
    int signal = 0;
    const void* signalInfo = nullptr;  // both for the dump
    const void* registers = nullptr;
};

// Called on the faulting thread, for the first fault only. Heap and locks may be in any state, so it uses nothing but
// platform/CrashTools.h and its like. When it returns, the fault takes its usual way and the system ends the process.
// When it faults itself, or hangs for a minute, the process ends too, after a call of atEnd.
using CrashHandler = void (*)(const CrashInfo& crash);
void SetCrashHandler(CrashHandler handler, void (*atEnd)());

uint64_t StackPointerOf(const ucontext_t& registers);

// Room for the handler on the calling thread, so that it can run after a stack overflow. Threads of this layer have
// one.
class CCrashStack {
public:
    CCrashStack();
    ~CCrashStack();
    CCrashStack(const CCrashStack&) = delete;
    CCrashStack& operator=(const CCrashStack&) = delete;

private:
    void* memory_ = nullptr;
};

}  // namespace platform
