#pragma once

#include <memory>
#include <vector>

#include "newframeworklib/params/NfParameterCallback.h"
#include "nfguilib/controls/selector/SelectorItemList.h"

class CNfObjectServer;
class CNfVisList;
class CVirtualPreset_SectionContainer;

namespace nfgui {

class CVoDivDisplay;
class CVoDivDisplay_Callback;

// Everything is borrowed, and outlives the manager.
struct CVoDivDisplayMgrSetup {
    int visListNumber = 0;
    int displayCount = 0;
    int memoryCount = 1;
    CNfObjectServer* client = nullptr;
    CNfVisList* visList = nullptr;
    CVoDivDisplay_Callback* callback = nullptr;
    CVirtualPreset_SectionContainer* section = nullptr;  // named by the identifier of the vis list
    bool frontPanelOnly = false;                         // offers only what is meant for the front panel
};

// What the displays show of one vis list, once for each view memory, and kept in the settings. Hold it by pointer: its
// lists are tied to the settings. GUI thread only.
//
//     manager -> CVoDivDisplay, one for each display -> CVoDivDisplaySettings, one for each instrument
class CVoDivDisplayMgr : private CNfParameterCallback {
public:
    static constexpr int kMeterDelayStepMs = 10;

    CVoDivDisplayMgr();
    ~CVoDivDisplayMgr() override;

    void Init(const CVoDivDisplayMgrSetup& setup);
    void RecallMemories();  // after the window has changed its current memory; it then lays the displays out

    const CVoDivDisplayMgrSetup& GetSetup() const { return setup_; }
    int GetDisplayCount() const { return static_cast<int>(displays_.size()); }
    CVoDivDisplay* GetDisplay(int index) const;                 // null out of range
    CSelectorItemList& GetDisplaySet() { return displaySet_; }  // which one is being set up; values are the indexes
    CVoDivDisplay* GetCurrentDisplay() const;
    CNfParameter& GetMeterDelay() const { return *meterDelay_; }  // "meter_delay", in steps; shared by all memories

    // --- Idle: no program switches these on ---
    void DestroyDisplays();  // after the display objects and the display page have gone

private:
    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    void WriteDefaultMemories() const;
    void CreateMeterDelay();

    CVoDivDisplayMgrSetup setup_;
    CSelectorItemList displaySet_;
    std::unique_ptr<CNfParameter> meterDelay_;
    std::vector<std::unique_ptr<CVoDivDisplay>> displays_;
};

}  // namespace nfgui
