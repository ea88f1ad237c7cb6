#pragma once

#include <string_view>

#include "nfguilib/graphics/Drawing.h"
#include "nfguilib/layout/SpaceEvenly.h"
#include "nfguipages/displays/VoDivDispObjectList.h"

class CNfObjectServer;

namespace nfgui {

class CDropListItemList;
class CVirtualWindowManager;
class CVoDivDispObjectCallback;
class CVoDivDisplay_Callback;

struct CVoDivDispListSetup {
    int slotCount = 0;
    CNfObjectServer* client = nullptr;
    CVoDivDisplay_Callback* displayCallback = nullptr;
    CVoDivDispObjectCallback* objectCallback = nullptr;
    CVirtualWindowManager* window = nullptr;
    std::string_view commandLine;  // for "displayratio" and "displaymaxratio"; not kept
};

// The display area of a window: it puts the displays that a display manager has chosen into a grid and keeps them
// moving. Call DestroyAll before the display managers or the window go.
class CVoDivDispListMgr {
public:
    static constexpr int kAllSlots = -1;
    static constexpr int kCommandsPerDisplay = 1024;

    void Configure(const CVoDivDispListSetup& setup);
    void SetEnabled(bool enabled) { isEnabled_ = enabled; }  // these two count from the next layout
    void SetOnlySlot(int slot) { onlySlot_ = slot; }
    bool IsEnabled() const { return isEnabled_; }

    // After a change of size, memory, vis list or choice, and whenever the window's ground was painted anew.
    void LayoutDisplays(bool redraw, int visListNumber, const Rect& area, int gap);
    void RedrawAll(bool present) { objects_.RedrawAll(present); }  // the display tick; each presents what has changed
    void Select(int slot);                                         // -1: none
    void DestroyAll();

    int GetShownCount() const { return shownCount_; }
    const CVoDivDispObjectList& GetObjects() const { return objects_; }

    // The displays' own menu entries get the commands from `firstCommand` on; the offset counts from there.
    void AddContextMenuItems(CDropListItemList& menu, int firstCommand);
    void OnContextMenuCommand(int offset);

private:
    CVoDivDispListSetup setup_;
    CLayout_SpaceEvenly_GridParams grid_;
    CVoDivDispObjectList objects_;
    int shownCount_ = 0;
    int selectedSlot_ = -1;
    int onlySlot_ = kAllSlots;
    bool isEnabled_ = false;
};

}  // namespace nfgui
