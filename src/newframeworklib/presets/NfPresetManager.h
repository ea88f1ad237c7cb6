#pragma once

#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "newframeworklib/params/NfParameterCallback.h"
#include "nfcommonlib/text/StringAbbr.h"

class CNfCoreDescriptor;
class CNfObjectServer;
class CNfParameterList;
class CNfPresetManager;
class CSimpleMutex;

// Stands in place of the preset's name after a save that failed.
inline constexpr const char* kNfPresetNotSaved = "ERROR - Preset not saved";

// Why one is not loaded whose entry says accessDenied.
inline constexpr const char* kNfPresetDenied =
    "It is protected with another password than the present \"Preset Password\".";

struct CNfPresetEntry {
    std::string name, fileName;  // the file without its extension
    std::string tags, author, description;
    bool isFactory = false;
    bool isProtected = false;   // by a password, and readable here
    bool accessDenied = false;  // by a password that is not known here
    bool operator==(const CNfPresetEntry&) const = default;
};

class CNfPresetManagerCallback {
public:
    enum : int {
        ListChanged = 0,  // after every save, delete and refresh; clients are told
        Deleted = 1,
        BeforeLoad = 2,
        ListRead = 3,  // again from the folder
        Loaded = 4,    // into the parameters
    };

    virtual ~CNfPresetManagerCallback() = default;
    virtual void OnPresetManagerEvent(CNfParameterCallback* source, CNfPresetManager* manager, int event) = 0;
};

class CNfPresetManagerCallbackList {
public:
    CNfPresetManagerCallbackList();
    void AddCallback(CNfPresetManagerCallback* callback) { listeners_.Add(callback); }
    void RemoveCallback(CNfPresetManagerCallback* callback) { listeners_.Remove(callback); }

private:
    friend class CNfPresetManager;
    CNfListenerList<CNfPresetManagerCallback> listeners_;
};

// The presets of one kind of core. On the engine they are files (CNfPresetFileManager), on a client a list that the
// engine sends, whose operations ask the engine. One manager may serve several cores.
//
// Load, recall, save, delete and refresh run one after the other; what is called back during a load must not wait for
// another thread that uses the same manager.
class CNfPresetManager {
public:
    explicit CNfPresetManager(const CStringAbbr& title = {});
    virtual ~CNfPresetManager();

    virtual void SetUpFolder() {}
    virtual bool IsFileManager() { return false; }
    virtual void Refresh() {}
    virtual bool LoadPreset(const std::string& /*name*/, CNfParameterList&) { return false; }
    // The factory flag allows to write and delete factory presets, and makes one.
    virtual bool SavePreset(const std::string& /*name*/, bool /*factory*/, CNfParameterList&) { return false; }
    virtual bool DeletePreset(const std::string& /*name*/, bool /*factory*/) { return false; }
    virtual void RecallBackup(CNfCoreDescriptor& core);
    // Loading, recalling and saving are one act each: another one waits, and what somebody changes meanwhile gives the
    // preset that is in use afterwards its mark. False when something threw, which is reported.
    bool DoInOneAct(CNfCoreDescriptor& core, const std::function<void()>& act);
    virtual void BackgroundStep() {}     // every 2 s, on the tree's thread
    virtual void OnPasswordChanged() {}  // other protected presets may be readable now

    std::string GetName() const { return title.GetIdentifier(); }
    using Entries = std::vector<CNfPresetEntry>;
    Entries GetEntries() const;
    std::shared_ptr<const Entries> ShareEntries() const;  // without a copy; keep the pointer while you read
    std::vector<CNfCoreDescriptor*> GetCores() const;

    // False when the list was the same. Whoever replaces it tells the others.
    bool SetEntries(std::vector<CNfPresetEntry> entries);
    void Notify(CNfParameterCallback* source, int event);

    CNfPresetManagerCallbackList callbacks;
    CStringAbbr title;
    int id = -1;  // position in the tree's list
    std::string extension, sectionName, folder;
    CNfObjectServer* tree = nullptr;

protected:
    const std::unique_ptr<CSimpleMutex> lock_;  // recursive, held through each operation

private:
    mutable std::mutex entriesLock_;  // readers do not wait for a load
    std::shared_ptr<const Entries> entries_ = std::make_shared<const Entries>();
};
