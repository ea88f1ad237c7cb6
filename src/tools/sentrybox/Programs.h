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

// A program on a drive letter or below /media, where anybody with a USB stick can put one.
bool IsOnMedium(const std::string& path);

// A private copy of the file, if its signature is good. The file itself could be exchanged after the check.
std::optional<std::string> TakeSignedCopy(const ShellSetup& setup, const std::string& path);

// In a process group of its own. It works in the folder of `foundAt`, which differs from `program` for a signed copy.
[[nodiscard]] bool StartProgram(platform::CProcess& process, const std::string& program, const std::string& parameters,
                                const std::string& foundAt);

void WaitForEnd(const ShellSetup& setup, const platform::CProcess& process);

}  // namespace sentrybox
