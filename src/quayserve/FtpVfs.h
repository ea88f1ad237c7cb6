#pragma once

#include <optional>
#include <string>

#include "platform/files/File.h"
#include "quayserve/FtpPaths.h"

// The files behind the virtual paths of one user. All paths must be normalised.
namespace quayserve {

using CFtpMountNode = PathNode<std::string>;  // the local folder; empty for a directory that only leads to others

void AddMount(CFtpMountNode& root, std::string_view path, std::string localFolder);
const CFtpMountNode* FindMountNode(const CFtpMountNode& root, std::string_view path);

// Below the deepest mount on the way. Empty when there is none, and for what must not be served: a link that leads out
// of the mounted folder, a pipe, a device.
std::string VfsLocalPath(const CFtpMountNode& root, std::string_view path);

bool VfsIsDirectory(const CFtpMountNode& root, std::string_view path);
bool VfsExists(const CFtpMountNode& root, std::string_view path);

[[nodiscard]] bool VfsOpenFile(const CFtpMountNode& root, std::string_view path, platform::CFile::Mode mode,
                               platform::CFile& file);
// These leave the mounted folders themselves alone.
[[nodiscard]] bool VfsCreateDirectory(const CFtpMountNode& root, std::string_view path);
[[nodiscard]] bool VfsDeleteFile(const CFtpMountNode& root, std::string_view path);
[[nodiscard]] bool VfsRemoveDirectory(const CFtpMountNode& root, std::string_view path);
[[nodiscard]] bool VfsRename(const CFtpMountNode& root, std::string_view from, std::string_view to);

// The lines for a directory, a file or a pattern with "*" and "?", in the order of their names. None when nothing is
// found. A mounted folder that is not there lists as "No Media".
std::optional<std::string> BuildListing(const CFtpMountNode& root, std::string_view path, bool namesOnly);

}  // namespace quayserve
