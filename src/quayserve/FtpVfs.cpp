#include "quayserve/FtpVfs.h"

#include <map>
#include <tuple>

#include "nfcommonlib/text/VirtualPaths.h"
#include "platform/files/ForeignFile.h"
#include "platform/threads/Clock.h"

namespace quayserve {
namespace {

using platform::FileInfo;

// For operations that change what a folder holds.
std::string LocalPathInside(const CFtpMountNode& root, std::string_view path) {
    return FindMountNode(root, path) ? "" : VfsLocalPath(root, path);
}

FileInfo Describe(const CFtpMountNode& node) {
    const std::optional<FileInfo> folder = node.value.empty() ? std::nullopt : platform::GetFileInfo(node.value);
    FileInfo info = folder.value_or(FileInfo{.isFolder = true, .writeTime = platform::SystemTimeToFileTime({1980})});
    info.name = node.name;
    return info;
}

// A local entry gives its line to a mount of the same name, whose files a path finds all the same.
std::map<std::string, FileInfo> Find(const CFtpMountNode& root, const std::string& directory,
                                     std::string_view pattern) {
    std::map<std::string, FileInfo> found;
    if (const CFtpMountNode* const node = FindMountNode(root, directory)) {
        for (const CFtpMountNode& child : node->children) {
            if (WildcardMatchNoCase(pattern, child.name)) found[child.name] = Describe(child);
        }
    }
    const std::string folder = VfsLocalPath(root, directory);
    if (folder.empty()) return found;
    for (FileInfo& entry : platform::ListFolder(folder)) {
        const bool fitsInALine = entry.name.find_first_of("\r\n") == std::string::npos;
        if (!fitsInALine || !WildcardMatchNoCase(pattern, entry.name)) continue;
        if (!VfsLocalPath(root, directory + "/" + entry.name).empty()) found[entry.name] = entry;
    }
    return found;
}

std::string LongLine(const FileInfo& entry, const platform::SystemTime& now) {
    static constexpr const char* kMonths[] = {"Jan", "Feb", "Mar", "Apr", "May", "Jun",
                                              "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};
    const platform::SystemTime time = platform::FileTimeToSystemTime(entry.writeTime);
    const bool isRecent = std::tuple(time.year + 1, time.month, time.day) > std::tuple(now.year, now.month, now.day);
    // Clients give their copies these modes.
    return FormatString("%s 1 ftp ftp %10llu %s %2i ", entry.isFolder ? "drwxr-xr-x" : "-rw-r--r--",
                        static_cast<unsigned long long>(entry.size), kMonths[time.month - 1], time.day) +
           (isRecent ? FormatString("%.2i:%.2i ", time.hour, time.minute) : FormatString("%5i ", time.year)) +
           entry.name;
}

}  // namespace

void AddMount(CFtpMountNode& root, std::string_view path, std::string localFolder) {
    root.Need(path).value = std::move(localFolder);
}

const CFtpMountNode* FindMountNode(const CFtpMountNode& root, std::string_view path) {
    const CFtpMountNode* node = &root;
    for (const std::string_view component : SplitComponents(path)) node = node ? node->FindChild(component) : nullptr;
    return node;
}

std::string VfsLocalPath(const CFtpMountNode& root, std::string_view path) {
    const CFtpMountNode* node = &root;
    std::string mounted = root.value, below;
    for (const std::string_view component : SplitComponents(path)) {
        node = node ? node->FindChild(component) : nullptr;
        if (node && !node->value.empty()) {
            mounted = node->value;
            below.clear();
        } else {
            below.append("/").append(component);
        }
    }
    return !mounted.empty() && platform::IsPlainEntryBelow(mounted + below, mounted) ? mounted + below : "";
}

bool VfsIsDirectory(const CFtpMountNode& root, std::string_view path) {
    const std::string local = VfsLocalPath(root, path);
    return FindMountNode(root, path) || (!local.empty() && platform::FolderExists(local));
}

bool VfsExists(const CFtpMountNode& root, std::string_view path) {
    const std::string local = VfsLocalPath(root, path);
    return FindMountNode(root, path) || (!local.empty() && platform::GetFileInfo(local));
}

bool VfsOpenFile(const CFtpMountNode& root, std::string_view path, platform::CFile::Mode mode, platform::CFile& file) {
    const std::string local = LocalPathInside(root, path);
    return !local.empty() && file.Open(local, mode);
}

bool VfsCreateDirectory(const CFtpMountNode& root, std::string_view path) {
    const std::string local = LocalPathInside(root, path);
    if (local.empty() || platform::GetFileInfo(local)) return false;
    return platform::FolderExists(local.substr(0, local.rfind('/') + 1)) && platform::MakeFolders(local);
}

bool VfsDeleteFile(const CFtpMountNode& root, std::string_view path) {
    const std::string local = LocalPathInside(root, path);
    return !local.empty() && platform::DeleteFile(local);
}

bool VfsRemoveDirectory(const CFtpMountNode& root, std::string_view path) {
    const std::string local = LocalPathInside(root, path);
    return !local.empty() && platform::RemoveFolder(local);
}

bool VfsRename(const CFtpMountNode& root, std::string_view from, std::string_view to) {
    const std::string source = LocalPathInside(root, from), target = LocalPathInside(root, to);
    return !source.empty() && !target.empty() && platform::RenameFile(source, target, false);
}

std::optional<std::string> BuildListing(const CFtpMountNode& root, std::string_view path, bool namesOnly) {
    std::map<std::string, FileInfo> entries;
    if (VfsIsDirectory(root, path)) {
        entries = Find(root, std::string(path), "*");
        const std::string folder = VfsLocalPath(root, path);
        const bool isThere = !folder.empty() && platform::FolderExists(folder);
        if (entries.empty() && !isThere && path.size() > 1) entries["No Media"] = {.name = "No Media"};
    } else {
        const size_t nameStart = path.rfind('/') + 1;
        const std::string_view pattern = path.substr(nameStart);
        entries = Find(root, std::string(path.substr(0, nameStart)), pattern == "*.*" ? "*" : pattern);
        if (entries.empty()) return std::nullopt;
    }

    const platform::SystemTime now = platform::UtcTimeNow();
    std::string lines;
    for (const auto& [name, entry] : entries) {
        lines += namesOnly ? name + (entry.isFolder ? "/" : "") : LongLine(entry, now);
        lines += "\r\n";
    }
    return lines;
}

}  // namespace quayserve
