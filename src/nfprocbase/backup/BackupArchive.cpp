#include "nfprocbase/backup/BackupArchive.h"

#include <algorithm>
#include <set>

#include "nfcommonlib/archive/ZipReader.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "platform/files/File.h"

namespace {

constexpr int kMaxEntries = 10000;

struct KindRow {
    BackupKind kind;
    const char* folder;  // patterns; an empty one is the home folder
    const char* name;
    bool followsUniqueName = false;
};
constexpr KindRow kKinds[] = {
    {BackupKind::Settings, "", "*.ini", true},
    {BackupKind::Access, "", "*_access.txt", true},
    {BackupKind::Access, "", "custom_access_levels.txt", true},
    {BackupKind::Preset, "*presets", "*.amx"},
    {BackupKind::Task, "tasks", "*.task"},
    {BackupKind::FrontPanel, "", "frontpanel*.tmp"},
};

bool IsSafeName(std::string_view name) {
    const auto isForbidden = [](char c) { return c == ':' || c == '\x7F' || static_cast<unsigned char>(c) < ' '; };
    if (name.empty() || std::ranges::any_of(name, isForbidden)) return false;
    const std::string framed = "/" + std::string(name) + (name.ends_with('/') ? "" : "/");
    return framed.find("//") == framed.npos && framed.find("/./") == framed.npos && framed.find("/../") == framed.npos;
}

constexpr std::string_view kAfterUniqueName = " - ";

// That of the engine that made the backup, which its settings files tell. Empty when they do not agree on one.
std::string FindUniqueName(const std::vector<ZipItemInfo>& items, const std::string& ownName) {
    std::set<std::string> found;
    for (const ZipItemInfo& item : items) {
        const size_t end = item.name.rfind(kAfterUniqueName);
        if (end == item.name.npos || item.name.find('/') != item.name.npos) continue;
        const std::string file = ToLowerString(GetBackupFilePart(item.name));  // not those of a remote GUI
        if (file == "processing.ini" || file == "cfgopt.ini") found.insert(ToLowerString(item.name.substr(0, end)));
    }
    if (found.contains(ToLowerString(ownName))) return ownName;
    return found.size() == 1 ? *found.begin() : "";
}

// The table of contents. Nothing is unpacked before all of it has passed.
const char* ReadItems(const ZipHandle& zip, const std::string& uniqueName, std::vector<ZipItemInfo>& items) {
    ZipItemInfo whole;
    if (!zip || ZipReaderGetItem(zip, -1, whole) != ZipResult::Ok) return "Invalid File";
    if (whole.number > kMaxEntries) return "Contents too large";
    std::set<std::string> names;
    size_t totalBytes = 0;
    for (int i = 0; i < whole.number; ++i) {
        ZipItemInfo& item = items.emplace_back();
        if (ZipReaderGetItem(zip, i, item) != ZipResult::Ok) return "Corrupt File";
        item.name = BackslashesToSlashes(item.name);
        if (!IsSafeName(item.name) || !names.insert(ToLowerString(item.name)).second) return "Invalid File";
        const size_t bytes = static_cast<uint32_t>(item.uncompressedSize);
        totalBytes += bytes;
        if (bytes > kMaxBackupEntryBytes || totalBytes > kMaxBackupBytes) return "Contents too large";
    }
    const std::string theirName = FindUniqueName(items, uniqueName);
    if (theirName.empty()) return "Invalid File";
    for (ZipItemInfo& item : items) {
        const bool isNamed = EqualNoCase(item.name.substr(0, theirName.size()), theirName) &&
                             item.name.substr(theirName.size()).starts_with(kAfterUniqueName);
        if (!isNamed || theirName == uniqueName) continue;
        item.name.replace(0, theirName.size(), uniqueName);
        if (!names.insert(ToLowerString(item.name)).second) return "Invalid File";
    }
    return nullptr;
}

}  // namespace

BackupKind GetBackupKind(const std::string& name, const std::string& uniqueName) {
    const size_t slash = name.find('/');
    const std::string folder = slash == name.npos ? "" : name.substr(0, slash), file = name.substr(slash + 1);
    if (file.find('/') != file.npos) return BackupKind::Other;
    for (const KindRow& row : kKinds) {
        const std::string start = row.followsUniqueName ? uniqueName + " - " : "";
        if (WildcardMatchNoCase(row.folder, folder) && EqualNoCase(file.substr(0, start.size()), start) &&
            WildcardMatchNoCase(row.name, file.substr(start.size()))) {
            return row.kind;
        }
    }
    return BackupKind::Other;
}

std::string GetBackupFilePart(const std::string& name) {
    const size_t end = name.find('/') == name.npos ? name.rfind(kAfterUniqueName) : name.npos;
    return end == name.npos ? name : name.substr(end + kAfterUniqueName.size());
}

std::vector<std::string> ListBackupNames(const std::string& homeFolder, const std::string& uniqueName) {
    std::vector<std::string> names;
    for (const platform::FileInfo& entry : platform::ListFolder(homeFolder)) {
        if (!entry.isFolder) {
            names.push_back(entry.name);
            continue;
        }
        for (const platform::FileInfo& file : platform::ListFolder(homeFolder + entry.name)) {
            if (!file.isFolder) names.push_back(entry.name + "/" + file.name);
        }
    }
    std::erase_if(names, [&](const std::string& name) {
        const BackupKind kind = GetBackupKind(name, uniqueName);
        return kind == BackupKind::Other || kind == BackupKind::FrontPanel || !IsSafeName(name);
    });
    return names;
}

std::optional<BackupFiles> UnpackBackup(std::string_view archive, const std::string& uniqueName, std::string& error) {
    const std::span bytes(reinterpret_cast<const uint8_t*>(archive.data()), archive.size());
    const ZipHandle zip = archive.starts_with("PK") ? ZipReaderOpen(bytes) : nullptr;
    std::vector<ZipItemInfo> items;
    if (const char* const refusal = ReadItems(zip, uniqueName, items)) {
        error = refusal;
        return std::nullopt;
    }
    BackupFiles files;
    for (const ZipItemInfo& item : items) {
        if (item.name.ends_with('/')) continue;
        std::string content(static_cast<size_t>(item.uncompressedSize), '\0');
        const std::span room(reinterpret_cast<uint8_t*>(content.data()), content.size());
        if (ZipReaderExtract(zip, item.number, room) != ZipResult::Ok) {
            error = "Corrupt File";
            return std::nullopt;
        }
        files.push_back({item.name, std::move(content)});
    }
    return files;
}

const BackupFile* FindBackupFile(const BackupFiles& files, std::string_view name) {
    const auto found =
        std::ranges::find_if(files, [&](const BackupFile& file) { return EqualNoCase(file.name, name); });
    return found != files.end() ? &*found : nullptr;
}
