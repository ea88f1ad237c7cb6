#pragma once

#include <string>
#include <string_view>

// Folders end with "/".

std::string GetModuleFolder();  // of the running program

// The program's path without its extension, then the two texts: "corvex" + "_devtweak" + ".ini".
std::string GetModulePathWithSuffix(std::string_view suffix, std::string_view extension);
std::string GetIniPath();  // beside the program

// A folder for the program's data below the user's own; it is made when missing.
std::string GetAppDataFolder(std::string_view subfolder);

// A path without the extension of its file; dots in the names of folders stay.
std::string StripFileExtension(std::string_view path);

// Makes every folder of a path. Use platform::MakeFolders where a failure matters.
void CreateDirectoryPath(std::string_view path);
