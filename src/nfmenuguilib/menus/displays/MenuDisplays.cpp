#include "nfmenuguilib/menus/displays/MenuDisplays.h"

#include "newframeworklib/settings/VirtualPreset.h"
#include "nfguilib/physical/PhysicalWindow.h"
#include "nfguilib/windows/VirtualWindowManager.h"

namespace nfgui {

CMenuDisplays::CMenuDisplays(CVoDivDisplayAreaSetup setup)
    : window_(*setup.window),
      memoryCount_(setup.memoryCount),
      rememberedMemory_(setup.settings->FindOrAddSection("State")->FindOrAddItemWith("Memory", 0)) {
    setup.host = this;
    area_.Init(setup);
    area_.RecallMemory(CVirtualPreset_item::GetInt(rememberedMemory_));
}

void CMenuDisplays::Place(const Rect& area, int gap) {
    isPlaced_ = false;
    area_.Layout(area, gap, false);
    isPlaced_ = true;
}

void CMenuDisplays::ApplyDisplay() {
    if (isPlaced_) area_.RebuildDisplays();
}

void CMenuDisplays::SelectDisplayMemory(int memory) {
    area_.RecallMemory(memory);
    CVirtualPreset_item::SetInt(rememberedMemory_, area_.GetCurrentMemory());
    ApplyDisplay();
}

void CMenuDisplays::SelectVisList(int number) {
    const int before = area_.GetVisListNumber();
    area_.SetVisListNumber(number);
    if (area_.GetVisListNumber() != before) ApplyDisplay();
}

bool CMenuDisplays::CanDrawNow() {
    const CPhysicalWindow* const window = window_.GetPhysicalWindow();
    return isPlaced_ && window && window->IsShownAndRootShown();
}

}  // namespace nfgui
