#include "newframeworklib/settings/VirtualPresetManager.h"

#include <algorithm>

#include "newframeworklib/NfLog.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "platform/files/File.h"

namespace {

bool IsFileName(const std::string& name) {
    return !name.empty() && name != "." && name != ".." && name.find_first_of("/\\:") == std::string::npos;
}

std::string AsFolder(std::string folder) {
    if (!folder.empty() && !folder.ends_with('/') && !folder.ends_with('\\')) folder += '/';
    return folder;
}

}  // namespace

CVirtualPresetManager::CVirtualPresetManager(const char* folder) : folder_(AsFolder(folder ? folder : "")) {}
CVirtualPresetManager::~CVirtualPresetManager() = default;

CVirtualPresetManager::Entry* CVirtualPresetManager::Find(const std::string& name, bool withDeleted) {
    const auto found = std::find_if(entries_.rbegin(), entries_.rend(), [&](const Entry& entry) {
        return EqualNoCase(entry.name, name) && (withDeleted || !entry.isDeleted);
    });
    return found != entries_.rend() ? &*found : nullptr;
}

CVirtualPreset_file* CVirtualPresetManager::Create(const std::string& name) {
    Entry& entry = entries_.emplace_back(Entry{name, std::make_unique<CVirtualPreset_file>()});
    entry.file->ConstructFromPath((folder_ + name).c_str());
    return entry.file.get();
}

CVirtualPreset_file* CVirtualPresetManager::FindFile(const char* name) {
    const Guard guard(lock_);
    Entry* const entry = Find(name, false);
    return entry ? entry->file.get() : nullptr;
}

CVirtualPreset_file* CVirtualPresetManager::OpenFile(const char* name) {
    const Guard guard(lock_);
    if (!IsFileName(name)) return nullptr;
    if (Entry* const entry = Find(name, true)) {
        entry->isDeleted = false;
        return entry->file.get();
    }
    return Create(name);
}

CVirtualPreset_file* CVirtualPresetManager::AddFile(const char* name) {
    CVirtualPreset_file* const file = OpenFile(name);
    return file && file->Load() ? file : nullptr;
}

CVirtualPreset_file* CVirtualPresetManager::NewFile(const char* name) {
    const Guard guard(lock_);
    if (!IsFileName(name)) return nullptr;
    for (Entry& entry : entries_) {
        if (EqualNoCase(entry.name, name)) {
            entry.isDeleted = true;
            entry.name.clear();
        }
    }
    return Create(name);
}

bool CVirtualPresetManager::DeleteFile(const char* name) {
    const Guard guard(lock_);
    if (!IsFileName(name)) return false;
    if (Entry* const entry = Find(name, false)) entry->isDeleted = true;
    const std::string path = folder_ + name;
    if (!platform::FileExists(path) || platform::DeleteFile(path)) return true;
    NfLog(kLogError, "Settings file \"%s\" cannot be deleted", path.c_str());
    return false;
}

void CVirtualPresetManager::Remove(CVirtualPreset_file* file) {
    const Guard guard(lock_);
    std::erase_if(entries_, [file](const Entry& entry) { return entry.file.get() == file; });
}

void CVirtualPresetManager::Detach(CVirtualPreset_file* file) {
    const Guard guard(lock_);
    for (Entry& entry : entries_) {
        if (entry.file.get() == file) (void)entry.file.release();
    }
    std::erase_if(entries_, [](const Entry& entry) { return !entry.file; });
}

bool CVirtualPresetManager::SaveAll() {
    const Guard guard(lock_);
    bool wasWritten = false, hasFailed = false;
    for (const Entry& entry : entries_) {
        if (entry.isDeleted || !entry.file->IsDirty()) continue;
        if (entry.file->Save()) {
            wasWritten = true;
        } else {
            hasFailed = true;
            NfLog(kLogError, "Settings file \"%s%s\" cannot be written", folder_.c_str(), entry.name.c_str());
        }
    }
    hasFailed_ = hasFailed;
    return wasWritten;
}

uint32_t CVirtualPresetManager::GetChangeTime() {
    const Guard guard(lock_);
    uint32_t oldest = 0;
    for (const Entry& entry : entries_) {
        const uint32_t time = entry.isDeleted ? 0 : entry.file->GetChangeTime();
        if (time != 0 && (oldest == 0 || static_cast<int32_t>(time - oldest) < 0)) oldest = time;
    }
    return oldest;
}
