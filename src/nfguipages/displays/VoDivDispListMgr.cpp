#include "nfguipages/displays/VoDivDispListMgr.h"

#include <algorithm>
#include <cstdlib>

#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfguilib/skins/SkinBase.h"
#include "nfguilib/windows/VirtualWindowManager.h"
#include "nfguipages/displays/RestoreGround.h"
#include "nfguipages/displays/VoDivDispObject.h"
#include "nfguipages/displays/VoDivDisplayCallback.h"
#include "nfguipages/displays/memories/VoDivDisplay.h"
#include "nfguipages/displays/memories/VoDivDisplayMgr.h"

namespace nfgui {
namespace {

float ReadAspect(std::string_view commandLine, std::string_view option, float usual) {
    const float given = std::strtof(GetOptionString(commandLine, option).c_str(), nullptr);
    return given > 0 ? std::clamp(given, 0.5f, 12.0f) : usual;
}

}  // namespace

void CVoDivDispListMgr::Configure(const CVoDivDispListSetup& setup) {
    setup_ = setup;
    setup_.commandLine = {};
    grid_.aspect = ReadAspect(setup.commandLine, "displayratio", 2.5f);
    grid_.maxAspect = ReadAspect(setup.commandLine, "displaymaxratio", 5);
    objects_.Resize(setup.slotCount);
}

void CVoDivDispListMgr::LayoutDisplays(bool redraw, int visListNumber, const Rect& area, int gap) {
    if (!isEnabled_) return DestroyAll();
    const CVoDivDisplayMgr* const manager = setup_.displayCallback->GetDisplayMgr(visListNumber);
    if (!manager || !setup_.window->GetSkin()) return;

    std::vector<CVoDivDisplay*> shown;
    for (int slot = 0; slot < objects_.GetCount(); ++slot) {
        CVoDivDisplay* const display =
            onlySlot_ == kAllSlots || onlySlot_ == slot ? manager->GetDisplay(slot) : nullptr;
        if (objects_.SetAt(slot, display ? display->GetCurrentVis() : nullptr)) shown.push_back(display);
    }
    shownCount_ = static_cast<int>(shown.size());

    RestoreGround(*setup_.window, area);
    CLayout_SpaceEvenly_Grid cells;
    grid_.gapAcross = grid_.gapDown = gap;
    if (!shown.empty()) cells.Arrange(area, shownCount_, grid_);
    for (CVoDivDisplay* display : shown) {
        objects_.GetAt(display->GetIndex())
            ->Attach({.settings = display->GetCurrentSettings(),
                      .displayCallback = setup_.displayCallback,
                      .window = setup_.window,
                      .vis = display->GetCurrentVis(),
                      .client = setup_.client,
                      .help = setup_.displayCallback->GetOnlineHelp(),
                      .owner = setup_.objectCallback,
                      .rect = cells.NextCell(),
                      .selected = display->GetIndex() == selectedSlot_,
                      .index = display->GetIndex(),
                      .force = true,
                      .mono = setup_.window->GetSkin()->IsMono()});
    }
    if (redraw) setup_.window->PresentRect(area);
}

void CVoDivDispListMgr::Select(int slot) {
    selectedSlot_ = slot;
    for (int i = 0; i < objects_.GetCount(); ++i) {
        if (CVoDivDispObject* object = objects_.GetAt(i))
            object->SetSelected(i == slot, setup_.displayCallback->CanDrawNow());
    }
}

void CVoDivDispListMgr::DestroyAll() {
    objects_.DestroyAll();
    shownCount_ = 0;
}

void CVoDivDispListMgr::AddContextMenuItems(CDropListItemList& menu, int firstCommand) {
    for (int slot = 0; slot < objects_.GetCount(); ++slot) {
        CVoDivDispObject* const object = objects_.GetAt(slot);
        if (object) object->AddContextMenuItems(menu, firstCommand + slot * kCommandsPerDisplay);
    }
}

void CVoDivDispListMgr::OnContextMenuCommand(int offset) {
    CVoDivDispObject* const object = offset >= 0 ? objects_.GetAt(offset / kCommandsPerDisplay) : nullptr;
    if (object) object->OnContextMenuCommand(offset % kCommandsPerDisplay);
}

}  // namespace nfgui
