#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "platform/system/UserAccounts.h"
#include "platform/threads/Event.h"

namespace platform {

struct ProcessStart {
    std::vector<std::string> arguments = {};    // the first is the program; no shell is involved
    std::string workingFolder = {};             // empty: this program's
    std::vector<std::string> environment = {};  // "NAME=value", added to this program's own
    int priority = 0;                           // thread level -15 to 15
    uint64_t affinityMask = 0;                  // 0 = none
    bool captureOutput = false;                 // stdout and stderr together, for ReadOutput; idle
    bool inheritHandles = false;
    bool newSession = false;  // lives on when this program ends

    // Run by this user, with that user's environment instead of the one above. Whether the user may run the program
    // shows only in its exit status (126, 127).
    std::optional<UserAccount> account = {};
};

// A program that was started. It is reaped when it ends, whether or not this object still exists.
class CProcess {
public:
    CProcess();
    ~CProcess();
    CProcess(CProcess&&) noexcept;
    CProcess& operator=(CProcess&&) noexcept;

    [[nodiscard]] bool Start(const ProcessStart& start);  // false leaves the number in LastError
    uint32_t GetId() const;
    bool IsRunning() const;
    std::optional<int> Wait(uint32_t timeoutMs = kForever);  // exit status; 128 + signal when killed
    void Terminate(bool force);

    // --- Idle: no program switches these on ---
    // With captureOutput: what has arrived, waiting at most this long for more; false when the program has closed it.
    bool ReadOutput(std::string& out, uint32_t timeoutMs);

private:
    struct State;
    std::shared_ptr<State> state_;
};

struct ProcessInfo {
    uint32_t id;
    uint32_t parentId;
    std::string name;  // of the program file, whole
};
std::vector<ProcessInfo> ListProcesses();

// Full path of a program along the search path; empty when there is none.
std::string FindProgram(const std::string& name);

uint32_t CurrentProcessId();
std::vector<std::string> CurrentArguments();  // of this process, its program first
bool IsProcessRunning(uint32_t id);

// Replaces this process by a new run of its program, with the same id and arguments, less those that begin with one
// of these texts. Returns only when that fails.
void StartThisProgramAgain(const std::vector<std::string>& leftOut = {});

// Ends this process at once with this status, without running destructors.
[[noreturn]] void EndProcess(int status);

}  // namespace platform
