#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "newframeworklib/groups/NfParameterList.h"
#include "newframeworklib/params/NfParameterCallback.h"
#include "newframeworklib/texts/NfTitle.h"
#include "nfcommonlib/threads/SimpleMutex.h"

class CNfCoreDescriptor;
class CNfObjectServer;
class CNfPresetManager;
class CNfPresetProtection;
class CVirtualPreset_file;
struct CNfPresetEntry;

// Hears about one core: its preset list, its tag filter, a preset that was applied.
class CNfCoreDescriptorCallback {
public:
    enum : int { PresetListChanged = 0, TagFilterChanged = 2, PresetApplied = 3 };

    virtual ~CNfCoreDescriptorCallback() = default;
    virtual void OnCoreDescriptorEvent(CNfParameterCallback* source, CNfCoreDescriptor* descriptor, int kind) = 0;
};

class CNfCoreDescriptorCallbackList {
public:
    CNfCoreDescriptorCallbackList();
    void AddCallback(CNfCoreDescriptorCallback* callback) { listeners_.Add(callback); }
    void RemoveCallback(CNfCoreDescriptorCallback* callback) { listeners_.Remove(callback); }

private:
    friend class CNfCoreDescriptor;
    CNfListenerList<CNfCoreDescriptorCallback> listeners_;
};

// One processing core as presets see it: its parameters, the preset in use and the backup preset, which are the
// settings that were in use before. Made for every core that has parameters, on the engine and on its clients. What it
// sets bears it as the sender.
class CNfCoreDescriptor : public CNfParameterCallback {
public:
    enum : uint32_t {
        TagFilter = 1,
        DisplayPage = 2,
        LocalStatus = 4,
        HasDescriptions = 8,
        DiffAllowed = 16,
        RecallsBackup = 32,  // the engine does it when a client asks; older ones leave it to the client
    };

    CNfCoreDescriptor(CNfObjectServer& tree, int instance, int core);
    ~CNfCoreDescriptor() override;

    int GetInstance() const { return instance_; }
    int GetCore() const { return core_; }
    std::string GetName() const;
    CNfObjectServer& GetTree() const { return tree_; }

    // The presets of the core.
    bool HasPresets() const { return presetName != nullptr; }
    std::vector<CNfPresetEntry> GetPresetList();  // empty without a manager
    bool FindPresetName(const std::string& name, std::string& out);
    bool LoadPreset(const std::string& name);
    bool SavePresetWithFlag(const std::string& name, bool factory);
    bool DeletePreset(const std::string& name, bool factory);
    bool WritePresetFile(const char* path, std::string& error);
    bool LoadPresetFile(const char* path, std::string& error);
    bool PresetMatchesTagFilter(const CNfPresetEntry& entry);
    void GatherPresetParameters(CNfParameterList& out) const;  // without presetname

    // The backup preset.
    bool IsBackupAvailable() const;
    void RecallBackup();  // current and backup settings change places
    void ShowDiff();

    bool IsPresetProtected() const;
    bool IsPresetLocked() const;

    void Notify(CNfParameterCallback* source, int kind);

    // For the tree.
    void FindParameters();  // when the core's list is complete
    // Before an operator changes a preset parameter. With the first change since a preset was loaded the settings in
    // use become the backup preset; answers the parameters whose stored value that changed.
    std::vector<CNfParameter*> KeepBackup();
    void NoteChange();                  // he has made it
    void MarkName();                    // and everyone was told
    std::string GetMarkedName() const;  // cut where the name leaves no room for the mark
    void OnPresetNameChanged();
    void TellNotSaved();          // in place of the name, until something changes
    std::string GetHiddenName();  // the name, meanwhile
    void BeginPresetAct();        // for CNfPresetManager::DoInOneAct
    void EndPresetAct();
    // For the preset manager: sets the parameters to the preset in its section of the file, which is not encrypted any
    // more. Secret: it was, and its values stay hidden.
    void ApplyPreset(CVirtualPreset_file& file, CNfParameterList& list, const std::string& name, bool isSecret);
    void SwapWithBackup();
    std::unique_ptr<CNfParameter> CreateTagFilter();  // clients
    void RenewTagFilter();

    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CNfCoreDescriptor"; }

    CNfCoreDescriptorCallbackList callbacks;
    CNfTitle title;
    CNfParameterList* parameters = nullptr;  // of the core, owned by the tree
    CNfParameter *presetName = nullptr, *adjustmentLevel = nullptr, *description = nullptr, *author = nullptr,
                 *tags = nullptr;                           // null when the core has none
    CNfParameter *enable = nullptr, *visibility = nullptr;  // set by the application after Finalize
    int displayIndex = -1;
    CNfPresetManager* manager = nullptr;
    CNfPresetProtection* protection = nullptr;
    uint32_t flags = DisplayPage | DiffAllowed | RecallsBackup;
    CNfParameter* tagFilter = nullptr;  // clients only

    // --- Idle: no program switches these on ---
    bool SaveCustomPreset();  // under a new name, made from the time

private:
    void RestoreName();
    // The lock goes with the values.
    void ChangePreset(const CNfParameterList& list, const std::string& name, bool isSecret,
                      const std::function<void()>& setValues);

    CNfObjectServer& tree_;
    const int instance_, core_;
    CSimpleMutex backupLock_{"CNfCoreDescriptor::backupLock"};
    bool touched_ = false;  // an operator has changed something since the preset was loaded, or since the act began
    bool isInAct_ = false;
    std::string nameInUse_;  // while its parameter tells that a preset was not saved
};

// The mark " (M)" after the name of a preset whose settings were changed.
bool PresetNameHasModifiedMark(const std::string& name);
void SetPresetNameModifiedMark(std::string& name, bool on);
