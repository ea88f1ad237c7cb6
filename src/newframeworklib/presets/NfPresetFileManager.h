#pragma once

#include <atomic>
#include <memory>
#include <set>
#include <string>

#include "newframeworklib/presets/NfPresetManager.h"
#include "newframeworklib/settings/VirtualPresetManager.h"

// Presets as files of one folder, one each. A file that appears, changes or goes there is noticed within 2 seconds.
class CNfPresetFileManager : public CNfPresetManager {
public:
    enum class Upload : int { Stored = 0, Failed = 1, AccessDenied = 2, IsFactory = 3 };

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

    // Takes a preset that somebody sent. It is written anew from what was understood of it.
    int StoreUploadedPreset(CVirtualPreset_file& file, const std::string& name, bool overwriteFactory, bool& wasNew);
    CVirtualPresetManager& GetFiles() { return *files_; }
    bool FindEntry(const std::string& name, CNfPresetEntry& out) const;  // exactly, ignoring case, by equal safe name

private:
    struct Watch;

    std::string FileNameOf(const std::string& name) const;  // empty for a name that cannot be one
    bool ReadEntry(CVirtualPreset_file& file, const std::string& fileName, CNfPresetEntry& out) const;
    CNfCoreDescriptor* FindCoreOf(const CNfParameterList& list) const;
    void RefreshLocked(bool always);

    std::unique_ptr<CVirtualPresetManager> files_;
    std::unique_ptr<Watch> watch_;
    std::set<std::string> reportedUnreadable_;
};
