#pragma once

#include "nfguipages/displays/VoDivDisplayArea.h"

class CVirtualPreset_item;

namespace nfgui {

// The meters and analysers beside the menu. They take no clicks.
class CMenuDisplays : private CVoDivDisplayAreaHost {
public:
    explicit CMenuDisplays(CVoDivDisplayAreaSetup setup);  // it is the host, and starts with the remembered memory
    ~CMenuDisplays() override { area_.Destroy(); }

    CVoDivDisplayArea& GetArea() { return area_; }
    bool HasDisplays() const { return area_.GetVisListCount() > 0; }
    int GetMemoryCount() const { return memoryCount_; }

    void Place(const Rect& area, int gap);  // presents nothing; an empty one switches them off
    void ApplyDisplay();                    // after a change to what they show
    void SelectDisplayMemory(int memory);
    void SelectVisList(int number);  // a negative one changes nothing

private:
    bool CanDrawNow() override;
    void OnDispObjectNotify(const CVoDivDispObjectNotify&) override {}

    CVirtualWindowManager& window_;
    const int memoryCount_;
    CVirtualPreset_item* const rememberedMemory_;
    CVoDivDisplayArea area_;
    bool isPlaced_ = false;
};

}  // namespace nfgui
