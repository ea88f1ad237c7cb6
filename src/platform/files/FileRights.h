#pragma once

#include <string_view>

namespace platform {

// Makes the file when it is missing, for its owner's eyes only. One that exists keeps its rights, also through
// WriteWholeFile.
[[nodiscard]] bool MakePrivateFile(std::string_view path);

// Makes the folder when it is missing, and closes it to everybody but its owner.
[[nodiscard]] bool MakeFolderPrivate(std::string_view path);

[[nodiscard]] bool MakeExecutable(std::string_view path);  // for its owner

bool MayCreateFilesIn(std::string_view folder);  // for this program's user

// Someone who is neither this program's user nor the administrator may change the file. True when it cannot be read.
bool IsWritableByOthers(std::string_view path);

// Whether the path, with all links followed, lies below the folder. It need not exist yet.
bool LiesBelow(std::string_view path, std::string_view folder);

// --- Idle: no program switches these on ---

// Takes the right to write from everybody, as the attribute of that name does. The administrator can write all the
// same.
[[nodiscard]] bool MakeReadOnly(std::string_view path);

}  // namespace platform
