#include "platform/system/ProcessGroup.h"

#include <csignal>

#include <unistd.h>

namespace platform {

std::vector<uint32_t> ListProcessGroup(const CProcess& leader) {
    std::vector<uint32_t> members;
    for (const ProcessInfo& process : ListProcesses()) {
        if (getpgid(static_cast<pid_t>(process.id)) == static_cast<pid_t>(leader.GetId()))
            members.push_back(process.id);
    }
    return members;
}

void TerminateProcessGroup(const CProcess& leader, bool force) {
    if (leader.IsRunning()) killpg(static_cast<pid_t>(leader.GetId()), force ? SIGKILL : SIGTERM);
}

}  // namespace platform
