#pragma once

#include <optional>
#include <string>
#include <string_view>

// Folders end with "/".

std::string GetModuleFolder();  // of the running program

// The program's path without its extension, then the two texts: "corvex" + "_devtweak" + ".ini".
std::string GetModulePathWithSuffix(std::string_view suffix, std::string_view extension);
std::string GetIniPath();                                                                 // beside the program
std::string GetModuleIniPath(std::string_view modulePath, std::string_view suffix = "");  // beside that one

// A folder for the program's data below the user's own; it is made when missing.
std::string GetAppDataFolder(std::string_view subfolder);

// The path of the first file of that name, which may hold "*" and "?".
std::optional<std::string> FindExistingFile(std::string_view folder, std::string_view name, bool requireNonEmpty);

// A path without the extension of its file; dots in the names of folders stay.
std::string StripFileExtension(std::string_view path);

// Makes every folder of a path. Use platform::MakeFolders where a failure matters.
void CreateDirectoryPath(std::string_view path);

// --- Idle: no program switches these on ---

// The one that is named like a program or library, or like the running program.
std::string GetModuleAppDataFolder(std::string_view modulePath);
std::string GetProgramAppDataFolder();
// A bare name is taken to lie in the home folder; a path stays as it is.
std::string MakeFullPathFromName(std::string_view name);
