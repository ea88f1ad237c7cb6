#pragma once

#include <string>

// How a program that lives in a user's own folders makes itself known to that user's desktop.
namespace platform {

struct DesktopEntry {
    std::string name;
    std::string comment;
    std::string program;  // full paths
    std::string icon;
    std::string argument;           // when it is started from the menu
    std::string uninstallArgument;  // offered as an action of the entry
    std::string urlScheme;          // links of this scheme are handed to it as a further argument; empty: none
};

// Into the menu of applications, and onto the desktop where the user has one. False when the first failed.
bool AddDesktopEntry(const DesktopEntry& entry);
// Only what starts this very program is removed.
void RemoveDesktopEntry(const DesktopEntry& entry);

// With the program that the user has for its kind. False when there is no way to.
bool OpenDocument(const std::string& path);

}  // namespace platform
