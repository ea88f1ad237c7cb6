#pragma once

#include <optional>
#include <string>

#include "platform/system/Process.h"
#include "sentrybox/ShellSetup.h"

// Finding, checking and starting the programs that the settings name. Failures leave a line in the debug output.
namespace sentrybox {

// The first file that matches; only its name may hold "*" and "?". Relative paths and drive letters lead into the home
// folder.
std::optional<std::string> FindProgramFile(const std::string& pattern);

// A private copy of the file, if its signature is good. The file itself could be exchanged after the check.
std::optional<std::string> TakeSignedCopy(const ShellSetup& setup, const std::string& path);

// What to start for this path: a signed copy when it leads over a medium, where anybody with a USB stick can put a
// program, else the file itself.
std::optional<std::string> TakeTrusted(const ShellSetup& setup, const std::string& path);

// In a process group of its own. It works in the folder of `foundAt`, which differs from `program` for a signed copy.
[[nodiscard]] bool StartProgram(platform::CProcess& process, const std::string& program, const std::string& parameters,
                                const std::string& foundAt);

void WaitForEnd(const ShellSetup& setup, const platform::CProcess& process);

}  // namespace sentrybox
