#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "newframeworklib/params/NfParameterCallback.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "nfcommonlib/threads/SimpleMutex.h"
#include "nfprocbase/NfPbProcess.h"
#include "nfprocbase/audio/NfPbConfigCallback.h"

class CVirtualPresetManager;
class CVirtualPreset_file;

// All that the process remembers, and when it is written to the disk: the settings of the engine's tree, and a second,
// small tree ("NfCfg") of what must be known before the engine is built or belongs to the computer: ports, sound
// devices, when settings are saved. That one lies in the option file, "NAME - CfgOpt.ini".
class CNfPbConfig : private CNfParameterCallback, private CNfBuilderCallback {
public:
    // The owner hears when a parameter of the configuration tree was run or changed.
    CNfPbConfig(const CNfPbProcess& process, CNfPbConfigCallback& callback, CNfParameterCallback& owner);
    ~CNfPbConfig() override;

    // --- Settings files of the home folder; this object owns them ---------------------------------------------------
    CVirtualPreset_file* OpenSettingsFile(const std::string& name, bool isConfig);  // does not read it
    // "NAME - Gui.ini", for a product with windows of its own. It lives in memory only if the product says so.
    void OpenGuiSettingsFile(const CNfProductInfo& product);
    CVirtualPreset_file* GetGuiSettingsFile() const { return guiFile_; }

    // --- The configuration tree: on the thread that starts and stops the process ------------------------------------
    bool CreateNfCfg();  // false when an option file is missing or unreadable; the tree is there all the same
    void DestroyNfCfg();
    CNfBuilder* GetBuilder() const { return builder_.get(); }
    CVirtualPreset_file* GetOptionFile() const { return optionFile_; }
    // Names of the files of both trees that were there at the start and held no settings.
    const std::vector<std::string>& GetDamagedFiles() const { return damagedFiles_; }

    // Default bodies of the product's hooks.
    bool OpenCfgOptionFile();
    bool OpenAltCfgOptionFile();
    void DeclareConfigMenu(CNfBuilder& config);

    int GetCfgInt(const char* key, int defaultValue) const;
    std::string GetCfgString(const char* key, const std::string& defaultText) const;

    // --- Saving: any thread -----------------------------------------------------------------------------------------
    void SetMainBuilder(CNfBuilder* builder);  // when its file has been read; null before it is deleted
    // For the maintenance timer: writes "flush_delay" after the first change, with force everything that was changed.
    // False when something is still not on the disk that should be.
    bool FlushConfig(bool force);
    std::optional<std::string> GetUnsavedText(const std::string& fileName) const;  // when the disk refuses that file
    bool IsSavingRefused() const;                     // by the disk, at the last attempt; waits for nothing
    void DisableStateSaving(bool isDisabled = true);  // files that were just restored must not be overwritten
    bool IsSavingDisabled() const { return savingDisabled_; }
    // Another program is writing the option files: from now on only an operator's request overwrites them.
    void BlockConfigSaving() { configSavingBlocked_ = true; }
    void BeginQuit() { isQuitting_ = true; }  // what is saved from now on is nobody's request

private:
    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CNfProcBaseCfgCbDummy"; }
    void OnBuilderNotice(CNfBuilder* builder, CNfBuilderRecord* record) override;

    bool OpenAndRead(const std::string& name, CVirtualPreset_file*& file);
    void BuildConfigTree(CNfBuilder& config);
    void DeclareAudioDevices(CNfBuilder& config);
    void DeclareAboutPage(CNfBuilder& config);
    void NoteIfDamaged(CVirtualPreset_file* file);
    static void WriteTree(CNfBuilder& tree);

    const CNfPbProcess& process_;
    CNfPbConfigCallback& callback_;
    CNfParameterCallback& owner_;
    std::unique_ptr<CVirtualPresetManager> presetFiles_, configFiles_;  // of the engine's tree, of this one
    CVirtualPreset_file *optionFile_ = nullptr, *altOptionFile_ = nullptr, *guiFile_ = nullptr;
    std::unique_ptr<CVirtualPreset_file> unsavedGuiFile_;
    std::unique_ptr<CNfBuilder> builder_;
    std::vector<std::string> damagedFiles_;

    CSimpleMutex saveLock_{"CNfProcBase::mutexAutoSaveState"};
    CNfBuilder* mainBuilder_ = nullptr;
    uint32_t lastAttempt_ = 0;
    std::atomic<bool> savingDisabled_{false}, configSavingBlocked_{false}, isQuitting_{false};
};
