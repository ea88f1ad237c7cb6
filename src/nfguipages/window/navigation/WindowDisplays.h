#pragma once

#include <functional>

#include "nfguipages/displays/VoDivDisplayArea.h"

class CVirtualPreset_item;

namespace nfgui {

class CWindowAudio;
class CWindowContext;

// The display area in the main window: when it may draw, which vis list it shows, and what a click on a display does.
class CWindowDisplays : private CVoDivDisplayAreaHost {
public:
    // `onSelected` hears that the operator wants to set up the display that is now its manager's current one.
    CWindowDisplays(CWindowContext& context, const CWindowAudio& audio, std::function<void()> onSelected);
    ~CWindowDisplays() override;

    CVoDivDisplayArea& GetArea() { return area_; }
    bool HasDisplays() { return area_.GetDisplayList().GetShownCount() > 0; }

    bool SetVisListNumber(int number);     // true when that is another list; it is remembered
    void Suspend() { isPlaced_ = false; }  // until the next Place
    void Place();                          // in the window's present regions; presents nothing

private:
    int GetMonitorLatency() override;
    int GetMonitorLatency2() override;
    bool IsMonitorPlaybackActive() override;
    CVoDivItemCallback* GetItemCallback() override;
    CVoDivDisplayHelp* GetOnlineHelp() override;
    bool CanDrawNow() override;
    void OnDispObjectNotify(const CVoDivDispObjectNotify& notify) override;
    void SelectDisplayView(int display);
    CVirtualPreset_item* GetVisListItem() const;

    CWindowContext& context_;
    const CWindowAudio& audio_;
    const std::function<void()> onSelected_;
    CVoDivDisplayArea area_;
    bool isPlaced_ = false;
    bool hasJustReturned_ = false;  // to the pages, by the first half of a double click
};

}  // namespace nfgui
