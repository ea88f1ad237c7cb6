#pragma once

class CNfAudioList;
class CNfVisList;

namespace nfgui {

class CVoDivDisplayHelp;
class CVoDivDisplayMgr;
class CVoDivItemCallback;
class CVoDivSelectorUserdataMgr;
struct CSelectorItemList;

// What displays, their settings and the display page ask of the window that shows them. GUI thread only.
class CVoDivDisplay_Callback {
public:
    virtual ~CVoDivDisplay_Callback() = default;

    // --- View memories -----------------------------------------------------------------------------------------------
    // Gives the list one state for each memory, all on item 0, and lets its current state follow the current memory.
    virtual void RegisterSelectionSet(CSelectorItemList& list) = 0;
    virtual int GetCurrentMemory() = 0;  // from 0
    virtual CVoDivSelectorUserdataMgr& GetSelectorUserdataMgr() = 0;

    // --- What the operator hears, so that displays can wait for it ---------------------------------------------------
    virtual int GetMonitorLatency() = 0;   // ms from a block's arrival to the loudspeaker
    virtual int GetMonitorLatency2() = 0;  // the same for audio that was made inside the client
    virtual bool IsMonitorPlaybackActive() = 0;

    // --- The window's objects; null where there is none --------------------------------------------------------------
    virtual CNfAudioList* GetAudioList(int visListNumber) = 0;
    virtual CNfVisList* GetVisList(int visListNumber) = 0;
    virtual CVoDivDisplayMgr* GetDisplayMgr(int visListNumber) = 0;
    virtual CVoDivItemCallback* GetItemCallback() = 0;
    virtual CVoDivDisplayHelp* GetOnlineHelp() = 0;

    // --- The display area --------------------------------------------------------------------------------------------
    virtual void SelectDisplay(int index) = 0;  // -1: none
    virtual void RefreshDisplays() = 0;         // redraws them if that is due
    virtual bool CanDrawNow() = 0;
    // For the display page: the manager whose displays are on the screen, and placing them anew after another choice.
    virtual CVoDivDisplayMgr* GetCurrentDisplayMgr() { return nullptr; }
    virtual void RebuildDisplays() {}
};

}  // namespace nfgui
