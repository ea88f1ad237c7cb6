#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

namespace platform {

// The first bytes of a text file that a text from outside names, such as a now-playing text, without a byte-order mark
// (TextCodec.h). Only regular files count, so nobody waits for a pipe; and only those on the drives of the home folder
// ("d:\now.txt"), wherever links inside them may lead. An operator opens another folder by making a drive a link to it.
std::optional<std::string> ReadForeignFile(std::string_view path, size_t maxBytes);
// One more folder that counts like a drive: one that the configuration names, and that is open to others.
void OpenFolderToForeignTexts(std::string_view folder);
// One file on a drive that is the engine's own and holds secrets: no text from outside gets its contents.
void CloseFileToForeignTexts(std::string_view file);
// Whether somebody with access to this folder could reach that file, or move it to where he can.
bool LeadsToClosedFile(std::string_view folder);

// Whether a folder that a setting names may be served to others or written for them. It lies on a drive of the home
// folder, or in a folder that the home folder's owner or root has linked into a drive. It need not exist yet.
bool IsOpenToOthers(std::string_view folder);

// Whether whoever plugs in a medium or writes to a drive of the home folder may decide what this path names: it leads
// over such a place, or a link on its way does.
bool LeadsOverMedium(std::string_view path);

// For serving a folder to others. True when the path, with all links followed, stays in the folder and names a regular
// file, a folder, or nothing yet.
bool IsPlainEntryBelow(std::string_view path, std::string_view folder);

}  // namespace platform
