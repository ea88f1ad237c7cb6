#include "platform/system/ProcessGroup.h"

#include <csignal>

#include <unistd.h>

namespace platform {
namespace {

std::vector<ProcessInfo> ListRunningChildren() {
    std::vector<ProcessInfo> processes = ListProcesses();
    std::erase_if(processes, [](const ProcessInfo& process) {
        return process.parentId != CurrentProcessId() || !IsProcessRunning(process.id);
    });
    return processes;
}

}  // namespace

std::vector<uint32_t> ListProcessGroup(const CProcess& leader) {
    std::vector<uint32_t> members;
    for (const ProcessInfo& process : ListProcesses()) {
        if (getpgid(static_cast<pid_t>(process.id)) == static_cast<pid_t>(leader.GetId()))
            members.push_back(process.id);
    }
    return members;
}

void KillProcessGroup(const CProcess& leader) {
    if (leader.IsRunning()) killpg(static_cast<pid_t>(leader.GetId()), SIGKILL);
}

bool HasRunningChildren() {
    return !ListRunningChildren().empty();
}

void AskChildGroupsToEnd() {
    for (const ProcessInfo& child : ListRunningChildren()) killpg(static_cast<pid_t>(child.id), SIGTERM);
}

}  // namespace platform
