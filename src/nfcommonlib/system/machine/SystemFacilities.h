#pragma once

#include <cstdint>
#include <string>

#include "nfcommonlib/text/StringAbbr.h"
#include "platform/system/SystemControl.h"

// Facts about the system and this program for logs and pages, and the way to switch the computer off.

// True, with all three texts, when the system tells its version. The code is of an old table and 0 for all systems of
// today.
bool GetWindowsVersionName(std::string& name, int32_t& code, std::string& version);

int32_t GetFreeMemoryMB();
int64_t GetTotalMemoryMB();

// Restarts the computer or switches it off. Non-zero when the system has accepted it. Does nothing in programs that are
// not installed: see platform/system/SystemControl.h.
int32_t ShutdownWindows(const platform::ShutdownRequest& request);

// When this program was built, in UTC: with seconds, without them, the date alone.
CStringAbbr GetBuildTimeText();

// --- Idle: no program switches these on ---

bool IsProcessAlive(uint32_t processId);
bool IsTestBuild();
std::string GetTestBuildText();  // its label
