#pragma once

#include <atomic>

// Idle. Tells a system that has such a switch to put off its scans for wireless networks while audio streams. Where
// there is none, as on Linux, every operation answers false. Any thread.
class CSetSocketMediaStreamingMode {
public:
    using EntryPoint = int (*)(int on);  // answers 0 for success

    explicit CSetSocketMediaStreamingMode(EntryPoint entryPoint = nullptr) : entryPoint_(entryPoint) {}

    bool Set(bool on);
    // For several streams: only the first to ask and the last to leave reach the system, and only they get true.
    bool SetCounted(bool on);

private:
    const EntryPoint entryPoint_;
    std::atomic<int> requests_{0};
};

// The same for the whole process.
void SetSocketMediaStreamingModeGlobal(bool on);
void SetSocketMediaStreamingModeCounted(bool on);
