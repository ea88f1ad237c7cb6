#pragma once

#include <cstdint>
#include <deque>
#include <memory>
#include <vector>

#include "newframeworklib/vis/NfVisList.h"
#include "nfguipages/displays/VoDivDispListMgr.h"
#include "nfguipages/displays/VoDivDispObject.h"
#include "nfguipages/displays/VoDivDisplayCallback.h"

class CVirtualPreset_SectionContainer;

namespace nfgui {

// What the display area asks of its window; see CVoDivDisplay_Callback.
class CVoDivDisplayAreaHost : public CVoDivDispObjectCallback {
public:
    virtual int GetMonitorLatency() { return 0; }
    virtual int GetMonitorLatency2() { return 0; }
    virtual bool IsMonitorPlaybackActive() { return false; }
    virtual CVoDivItemCallback* GetItemCallback() { return nullptr; }
    virtual CVoDivDisplayHelp* GetOnlineHelp() { return nullptr; }
    virtual bool CanDrawNow() = 0;  // not during a layout, and not while the window is minimised
};

// Everything is borrowed until Destroy.
struct CVoDivDisplayAreaSetup {
    CNfObjectServer* client = nullptr;
    CVoDivDisplayAreaHost* host = nullptr;
    CVirtualWindowManager* window = nullptr;
    CVirtualPreset_SectionContainer* settings = nullptr;  // gets a section for each vis list
    int displayCount = 0;
    int memoryCount = 1;
    std::vector<CNfVis*> localVis;          // offered after the engine's, in every list
    std::vector<CNfAudioList*> audioLists;  // the window's own, by number; empty: the engine's
    std::string_view commandLine;           // not kept

    // --- Idle: no program switches these on ---
    bool frontPanelOnly = false;  // offers only what is meant for the front panel
};

// All the displays of a window as one member: a manager for each vis list, the current list and view memory, and the
// display objects on the screen. GUI thread only.
class CVoDivDisplayArea : public CVoDivDisplay_Callback {
public:
    static constexpr int kTickMs = 15;

    CVoDivDisplayArea();
    ~CVoDivDisplayArea() override;

    void Init(const CVoDivDisplayAreaSetup& setup);
    void Destroy();  // after the display page has gone, and before the window does

    // Whenever the rectangle has changed or the window's ground was painted anew. An empty one switches them off.
    void Layout(const Rect& area, int gap, bool present);
    void Tick();  // every kTickMs

    // These three show at the next Layout or RebuildDisplays.
    void RecallMemory(int memory);
    void SetVisListNumber(int number);  // one that names no list is ignored
    void SetOnlySlot(int slot) { list_.SetOnlySlot(slot); }

    int GetVisListNumber() const { return visListNumber_; }
    int GetVisListCount() const { return static_cast<int>(managers_.size()); }
    CVoDivDispListMgr& GetDisplayList() { return list_; }  // how many are shown; their menu entries

    // CVoDivDisplay_Callback
    void RegisterSelectionSet(CSelectorItemList& list) override;
    int GetCurrentMemory() override { return memory_; }
    CVoDivSelectorUserdataMgr& GetSelectorUserdataMgr() override { return *ties_; }
    int GetMonitorLatency() override { return setup_.host->GetMonitorLatency(); }
    int GetMonitorLatency2() override { return setup_.host->GetMonitorLatency2(); }
    bool IsMonitorPlaybackActive() override { return setup_.host->IsMonitorPlaybackActive(); }
    CNfAudioList* GetAudioList(int visListNumber) override;
    CNfVisList* GetVisList(int visListNumber) override;
    CVoDivDisplayMgr* GetDisplayMgr(int visListNumber) override;
    CVoDivItemCallback* GetItemCallback() override { return setup_.host->GetItemCallback(); }
    CVoDivDisplayHelp* GetOnlineHelp() override { return setup_.host->GetOnlineHelp(); }
    void SelectDisplay(int index) override { list_.Select(index); }
    void RefreshDisplays() override;  // for long work on the GUI thread: a tick, if one is overdue
    bool CanDrawNow() override { return setup_.host && setup_.host->CanDrawNow(); }
    CVoDivDisplayMgr* GetCurrentDisplayMgr() override { return GetDisplayMgr(visListNumber_); }
    void RebuildDisplays() override { Layout(area_, gap_, true); }

private:
    CVoDivDisplayAreaSetup setup_;
    std::deque<CNfVisList> visLists_;  // the engine's, with the local instruments
    std::vector<std::unique_ptr<CVoDivDisplayMgr>> managers_;
    std::unique_ptr<CVoDivSelectorUserdataMgr> ties_;
    CVoDivDispListMgr list_;
    int memory_ = 0;
    int visListNumber_ = 0;
    Rect area_;
    int gap_ = 0;
    uint32_t lastTick_ = 0;
};

}  // namespace nfgui
