#pragma once

#include <atomic>
#include <memory>
#include <string>
#include <vector>

#include "newframeworklib/settings/VirtualPreset.h"

// The settings files of one folder, which it owns. Names ignore case; one with a path separator is refused (null).
class CVirtualPresetManager {
public:
    explicit CVirtualPresetManager(const char* folder);
    ~CVirtualPresetManager();

    CVirtualPreset_file* OpenFile(const char* name);  // finds or makes the object; does not read it
    CVirtualPreset_file* NewFile(const char* name);   // always an empty one, which takes the old one's name
    CVirtualPreset_file* FindFile(const char* name);  // among those that are open
    bool DeleteFile(const char* name);                // from the disk; the object stays until the end

    bool SaveAll();                                // true when a file was written
    bool HasFailed() const { return hasFailed_; }  // the last SaveAll, with at least one file
    uint32_t GetChangeTime();                      // tick count of the oldest change that is not saved, 0: none
    const std::string& GetFolder() const { return folder_; }

    // --- Idle: no program switches these on ---
    CVirtualPreset_file* AddFile(const char* name);  // opens and reads, null when it cannot be read
    void Remove(CVirtualPreset_file* file);
    void Detach(CVirtualPreset_file* file);  // the caller owns it then

private:
    struct Entry {
        std::string name;
        std::unique_ptr<CVirtualPreset_file> file;
        bool isDeleted = false;  // or its name was taken by a newer one
    };
    struct Guard : CGrabSimpleMutex {
        explicit Guard(CSimpleMutex& lock) : CGrabSimpleMutex(&lock, "CVirtualPresetManager") {}
    };

    Entry* Find(const std::string& name, bool withDeleted);
    CVirtualPreset_file* Create(const std::string& name);

    const std::string folder_;  // ends with a separator, unless empty
    CSimpleMutex lock_{"CVirtualPresetManager::lock"};
    std::vector<Entry> entries_;
    std::atomic<bool> hasFailed_{false};
};
