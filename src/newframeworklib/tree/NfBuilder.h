#pragma once

#include <memory>
#include <string>
#include <vector>

#include "newframeworklib/choices/NfMultistring.h"
#include "newframeworklib/tree/NfObjectServer.h"

class CLogMgrClient;
class CNfBuilder;
class CNfParameterCopyPasteMgr;
class CNfTreeSettings;
class CVirtualPreset_file;
class CVirtualPreset_section;

// Where the next parameters and objects belong. Take a copy with GetContext, advance it, set it.
struct CNfBuilderContext {
    CNfTitle instanceTitle, coreTitle;
    CStringAbbr listTitle;
    int instance = -1, core = -1, audioList = -1;
};

// Saves something of its own whenever the tree saves its settings.
class CNfBuilderSaveState {
public:
    virtual ~CNfBuilderSaveState() = default;
    virtual void OnSaveState(CNfBuilder* builder) = 0;
};

struct CNfBuilderRecord {
    int32_t level = 0;
    bool flag = false;
};

class CNfBuilderCallback {
public:
    virtual ~CNfBuilderCallback() = default;
    virtual void OnBuilderNotice(CNfBuilder* builder, CNfBuilderRecord* record) = 0;
};

// Breaks long groups into columns of this many visible parameters. Add comes before CNfBuilder::AddParameter.
class CNfColumnSplitter {
public:
    void Init(int itemsPerColumn);
    void Add(CNfParameter* parameter);

private:
    int itemsPerColumn_ = 0;
    int count_ = 0;
};

// A tree that is declared in this process: the engine's, the configuration trees, the GUI's own.
//
// One thread declares everything, in the order in which it is shown; Finalize then loads the settings, tells every
// owner (Loaded) and opens the tree to all threads. Titles, breaks and the context apply to the parameters that follow.
class CNfBuilder : public CNfObjectServer {
public:
    CNfBuilder();
    ~CNfBuilder() override;

    CNfBuilderContext GetContext() const { return context_; }
    void SetContext(const CNfBuilderContext& context);

    void SetGroupTitle(const CNfTitle& title, const char* key = nullptr);  // ends the section, starts a group line
    void SetSectionTitle(const CNfTitle& title, const char* key = nullptr);
    void ClearSectionTitle();
    void MarkNextParameter();  // the next visible parameter starts a group line
    void MarkNextColumn();     // or a column
    void CancelBreaks();

    void SetParameterFlagBit(int bit, int clear);  // of the exclusion word; clear 1 clears it
    void ClearParameterFlagBits() { exclusionWord = 0; }
    uint32_t GetFlagWord() const { return exclusionWord; }
    void SetFlagWord(uint32_t word) { exclusionWord = word; }

    // Both are refused, with a log line, after Finalize and for one that stands in a tree already.
    CNfParameter* AddParameter(std::unique_ptr<CNfParameter> parameter);  // null when refused
    bool AddParameter(CNfParameter& borrowed);                            // a member of something else
    CNfParameter* FindParameterInCurrentCore(const char* key);

    // Adjustment level, author, tags and description of the preset.
    void AddAboutPresetGroup(bool levels, int initialLevel, const std::vector<CNfParameterMultistringItem>& items,
                             bool tags, const char* tagsText);
    CNfParameterCopyPasteMgr* CreateCopyPasteMgr(const CStringAbbr& title, const char* key);
    CNfPresetManager& AddPresetManager(std::unique_ptr<CNfPresetManager> manager);  // for the current core
    void AssignPresetManager(CNfPresetManager* manager);                            // for further ones
    void AssignPresetProtection(CNfPresetProtection* protection);
    void SetProductInfo(const CNfProductInfo& info);

    void Finalize();
    void StartVisProcessing();
    CNfAudioList* GetCurrentAudioList();
    using CNfModelHoldings::AddVis;
    CNfVis* AddVis(std::unique_ptr<CNfVis> vis);  // in the current list, instance and core

    // Settings. SaveState writes the values into the settings files; whoever owns those writes them to disk.
    void SaveState();
    void MarkSaved();                                       // before SaveState, so that a change made meanwhile counts
    uint32_t GetChangeTime() const { return changeTime_; }  // tick count of the first change since then, 0: none
    uint32_t GetVolatileTime() const { return volatileTime_; }  // of the first change of a volatile parameter

    void AddBuilderCallback(CNfBuilderCallback* callback);

    // The end, in this order. Each may be called twice.
    void PrimeKill();  // asks all threads of the tree to end
    void Stop();       // and waits for them
    void Destroy();
    void PrepareSleep();
    void Resume();

    // Read and written by declaring code.
    CNfTitle groupTitle, sectionTitle;
    uint32_t exclusionWord = 0;
    CVirtualPreset_file* primaryFile = nullptr;         // holds the settings
    CVirtualPreset_file* secondaryFile = nullptr;       // has precedence for what it holds already
    CVirtualPreset_section* settingsSection = nullptr;  // in place of the whole primary file
    CLogMgrClient* logClient = nullptr;
    std::atomic<bool> stillBuilding{true};
    bool usesVisualisation = true;
    std::atomic<bool> noAutoSave{false};  // SaveState does nothing: a backup is being restored
    CNfColumnSplitter splitter;

    // --- Idle: no program switches these on ---
    std::unique_ptr<CNfParameter> RemoveParameter(CNfParameter& parameter);  // before Finalize; null for a borrowed one
    void AddSaveStateClient(CNfBuilderSaveState* client);
    void NotifyBuilderCallbacks(CNfBuilderRecord* record);
    bool streamInputFlag = false;  // a stream input without presets raises it, and nobody asks

protected:
    void AfterChange(CNfParameter* parameter, CNfParameterCallback* sender, int kind) override;
    void OnMaintenance() override;

private:
    struct Declared;  // what only matters while the tree is built, and the copy and paste managers

    bool Place(CNfParameter* parameter);
    CNfTreeSettings GetSettings() const;
    std::string SettingsSectionOf(const CNfParameter& parameter) const;
    void LoadSettings();
    void DescribeCores();
    void SendLoadedNotices();

    CNfBuilderContext context_;
    bool groupBreakWanted_ = false, columnBreakWanted_ = false;
    std::unique_ptr<Declared> declared_;
    CNfShared<uint32_t> changeTime_ = 0, volatileTime_ = 0;
};
