#pragma once

#include <cstdint>
#include <exception>
#include <string>

// The stereo generator's error record, one for the process: the latest error text and two flags that say that something
// failed since they were cleared. No program asks for them; a fault also stands in the log. The FFT set-up, the check
// routine and the thread guards write it; any thread may.

// The text must be a literal. Safe on audio threads.
void StGenSetLastError(const char* literal);
std::string StGenLastError();  // empty when nothing has failed yet

void StGenNoteThreadFault();  // one that the generator gets over: sets the first flag, and counts
void StGenFaultFlags();       // sets both flags
void StGenClearFaultFlags();

struct StGenFault {
    static constexpr uint32_t kAccessViolation = 0xC0000005;
    static constexpr uint32_t kProgramException = 0xE06D7363;  // a C++ exception; has no address

    uint32_t code = kProgramException;
    uint64_t address = 0;
    int64_t access = 0;  // 0 read, 1 write, 8 execute; only with an access violation, like the location
    uint64_t location = 0;
};

// Makes the fault of a thread the last error, with what the exception that is being handled tells. Returns 1: the guard
// handles it.
int StGenFaultFilter(const char* threadName, const StGenFault& fault);

// Runs the body of a generator thread. An exception ends that thread only: it is reported and false is returned. The
// caller must then release whoever waits for the thread. Memory faults are not caught; they end the process.
template <class Body>
[[nodiscard]] bool StGenGuardThread(const char* threadName, Body&& body) {
    try {
        body();
        return true;
    } catch (...) {
        StGenFaultFilter(threadName, StGenFault{});
        StGenFaultFlags();
        return false;
    }
}

// --- Idle: no program switches these on ---
bool StGenHasFault();   // the first flag
bool StGenHasFailed();  // the second
int StGenThreadFaultCount();
int StGenFaultAddress(const StGenFault& fault, uint64_t& destination);
