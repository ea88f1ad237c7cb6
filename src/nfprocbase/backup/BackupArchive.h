#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "nfcommonlib/archive/ZipHandle.h"

// What a backup holds, and what a restore takes of it. Names are relative to the home folder, with "/".

struct BackupFile {
    std::string name, content;
};
using BackupFiles = std::vector<BackupFile>;

inline constexpr size_t kMaxBackupEntryBytes = 16 << 20, kMaxBackupBytes = 64 << 20;

enum class BackupKind { Settings, Preset, Task, Access, FrontPanel, Other };  // the last is never restored

// By name alone, so that it also works in recovery mode, which has neither trees nor preset managers.
BackupKind GetBackupKind(const std::string& name, const std::string& uniqueName);

// "Processing.ini" of "Corvex - Processing.ini": what follows the name of the engine.
std::string GetBackupFilePart(const std::string& name);

// Settings, presets, tasks and access files.
std::vector<std::string> ListBackupNames(const std::string& homeFolder, const std::string& uniqueName);

// All entries of an archive from outside, or none and the reason for the operator: "Invalid File", "Contents too
// large", "Corrupt File". No name that comes back can lead out of a folder. Files of an engine that has another name
// come back under this one's.
std::optional<BackupFiles> UnpackBackup(std::string_view archive, const std::string& uniqueName, std::string& error);

const BackupFile* FindBackupFile(const BackupFiles& files, std::string_view name);

// Adds to a backup what helps to find a fault, and is never restored.
class CNfPbRemoteBackup_ExternalZipData {
public:
    virtual ~CNfPbRemoteBackup_ExternalZipData() = default;
    virtual bool AddTo(const ZipHandle& archive) = 0;
};
