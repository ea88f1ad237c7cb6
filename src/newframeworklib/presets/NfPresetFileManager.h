#pragma once

#include <atomic>
#include <map>
#include <memory>
#include <string>

#include "newframeworklib/presets/NfPresetManager.h"
#include "newframeworklib/settings/VirtualPresetManager.h"

// Presets as files of one folder, one each. A file that appears, changes or goes there is noticed within 2 seconds.
class CNfPresetFileManager : public CNfPresetManager {
public:
    enum Upload : int { Stored = 0, Failed = 1, AccessDenied = 2, IsFactory = 3 };

    CNfPresetFileManager(const CStringAbbr& title, const char* fileExtension, const char* section,
                         const char* presetFolder);
    ~CNfPresetFileManager() override;

    void SetUpFolder() override;
    bool IsFileManager() override { return true; }
    void Refresh() override;
    bool LoadPreset(const std::string& name, CNfParameterList& list) override;
    bool SavePreset(const std::string& name, bool factory, CNfParameterList& list) override;
    bool DeletePreset(const std::string& name, bool factory) override;
    void BackgroundStep() override;
    void OnPasswordChanged() override { isStale_ = true; }

    // Takes a preset that somebody sent (an Upload result). It is written anew from what was understood of it.
    int StoreUploadedPreset(CVirtualPreset_file& file, const std::string& name, bool overwriteFactory, bool& wasNew);
    // One object for each preset that there is or was. They are not read: Load one before looking into it.
    CVirtualPresetManager& GetFiles() { return *files_; }
    // Exactly, ignoring case, by equal safe name; so also by the name that a download link has.
    bool FindEntry(const std::string& name, CNfPresetEntry& out) const;

private:
    // What the folder held when it was last looked at.
    struct KnownFile {
        uint64_t size = 0;
        int64_t writeTime = 0;
        bool isReadable = false;
        CNfPresetEntry entry;
    };
    using Folder = std::map<std::string, KnownFile>;  // by file name

    std::string FileNameOf(const std::string& name) const;  // of a new preset; empty for a name that cannot be one
    bool ReadEntry(const std::string& fileName, CNfPresetEntry& out) const;
    bool Unlock(CVirtualPreset_file& file) const;  // with the password of one of the cores
    bool CanUnlock(CVirtualPreset_file& file) const;
    void NameCopies(std::vector<CNfPresetEntry>& entries) const;
    bool ReadFolder(bool isForced);
    bool WritePreset(const std::string& name, bool factory, const CNfParameterList& list,
                     const CNfCoreDescriptor& core);
    CNfCoreDescriptor* FindCoreOf(const CNfParameterList& list) const;

    std::unique_ptr<CVirtualPresetManager> files_;
    Folder known_;
    std::atomic<bool> isStale_{false};  // the next background step reads every file again
};
