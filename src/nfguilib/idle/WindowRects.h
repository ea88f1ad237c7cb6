#pragma once

#include <string>

#include "nfcommonlib/system/settings/SettingsFile.h"

// Idle. For small programs that remember nothing of a window but where it was. Without a file it is the program's own
// settings file; a window that does not exist is neither saved nor moved.
namespace nfgui {

class CPhysicalWindow;

void SaveWindowRect(const CPhysicalWindow& window, const char* section, const std::string& file = GetIniFile());
void RestoreWindowRect(CPhysicalWindow& window, const char* section, const std::string& file = GetIniFile());
void RestoreWindowPosition(CPhysicalWindow& window, const char* section, const std::string& file = GetIniFile());

}  // namespace nfgui
