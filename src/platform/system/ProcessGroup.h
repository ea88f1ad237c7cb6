#pragma once

#include <cstdint>
#include <vector>

#include "platform/system/Process.h"

// A program that was started with `newSession`, together with what it has started in turn: a script and its commands.
namespace platform {

std::vector<uint32_t> ListProcessGroup(const CProcess& leader);

// Nothing once the leader has ended, since its number may then be somebody else's.
void KillProcessGroup(const CProcess& leader);

// Of all programs that this process has started, also before it replaced itself by a new run.
bool HasRunningChildren();
void AskChildGroupsToEnd();

}  // namespace platform
