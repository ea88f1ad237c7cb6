#pragma once

#include "nfcommonlib/system/programs/ProcessLaunch.h"

// Idle; CreateProcessHelper is what runs. A program whose output is of interest.
class CreateProcess_CaptureOutput : public CreateProcessHelperInfo {
public:
    CreateProcess_CaptureOutput() { searchPath = true; }
    virtual ~CreateProcess_CaptureOutput() = default;

    // True when the program wrote anything before its end or the time-out. One that runs longer is left running,
    // without a reader for what it writes later.
    [[nodiscard]] bool Run();

    int32_t timeoutMs = 10000;
    std::string output;            // standard output and errors together
    int32_t maxOutput = 16777216;  // bytes; the rest is not read

private:
    bool IsFull() const;
    bool Collect(uint32_t waitMs);  // false when the output has ended
};
