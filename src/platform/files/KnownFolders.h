#pragma once

#include <string>

namespace platform {

// Folders that scripts and dialogs know by what they are for. Without "/" at the end.
struct KnownFolders {
    std::string localData, roamingData;  // of this user
    std::string commonData;              // of all users
    std::string programs, system, systemPrograms;
    std::string documents, desktop;
};
KnownFolders GetKnownFolders();

// Whether this process can show windows, its own or those of a program that it starts.
bool HasDisplay();

}  // namespace platform
