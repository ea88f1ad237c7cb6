#pragma once

#include <cstdint>
#include <string>

#include "platform/system/Process.h"

// Priority classes as settings and callers name them.
enum PriorityClass : uint32_t {
    kNormalPriorityClass = 32,
    kIdlePriorityClass = 64,
    kHighPriorityClass = 128,
    kRealtimePriorityClass = 256,
    kBelowNormalPriorityClass = 16384,
    kAboveNormalPriorityClass = 32768,
};

// One program start. The program lives on when this one ends, inherits no files or sockets and is not run by a shell.
struct CreateProcessHelperInfo {
    std::string path;           // becomes the full one when it is searched for
    std::string parameters;     // quoted by the rules of SplitCommandLine
    bool quotePath = true;      // off: the parameters are the whole command line, program name first
    std::string workingFolder;  // empty: the program's own
    bool searchPath = false;    // beside this program, then along the system's search path
    bool skipIfRunning = false;
    bool waitForExit = false;  // without limit
    bool inheritHandles = false;
    std::string errorText;       // why the start failed
    platform::CProcess process;  // that was started
    uint32_t priorityClass = kNormalPriorityClass;
    uint64_t affinityMask = 0;  // 0 = all processors
    std::string userName;       // empty: the one that runs this program
    std::string password;       // checked before anything runs under that name

protected:
    friend bool CreateProcessHelper(CreateProcessHelperInfo& info);
    bool captureOutput_ = false;
};

// Every program start of the system. False when the program was not found, runs already or could not be started.
[[nodiscard]] bool CreateProcessHelper(CreateProcessHelperInfo& info);

// A program file of this name runs, in any case of letters.
bool IsProcessRunning(const std::string& fileName);
