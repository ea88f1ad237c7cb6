#include "nfmenuguilib/menus/displays/NfMenuVisSel.h"

#include "newframeworklib/tree/NfParameterTable.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfguipages/displays/memories/VoDivDisplayMgr.h"
#include "nfmenuguilib/menus/displays/MenuDisplays.h"
#include "nfmenuguilib/menus/displays/NfMenuVisSubItem.h"

namespace nfgui {
namespace {

std::unique_ptr<CNfParameter> MakeMemorySelector(CMenuDisplays& displays) {
    auto selector = NfMakeParameter({.key = "vis_sel",
                                     .title = "Memory Selector|Memory Sel|Memory|Mem",
                                     .control = nfmultistring,
                                     .max = displays.GetMemoryCount() - 1,
                                     .value = displays.GetArea().GetCurrentMemory()});
    for (int slot = 1; slot <= displays.GetMemoryCount(); ++slot) {
        const std::string titles = FormatString("Memory Slot %i|Mem Slot %i|Slot %i", slot, slot, slot);
        selector->AddMultistringItem(MakeTitle(titles.c_str()), slot - 1);
    }
    selector->Finalize();
    return selector;
}

}  // namespace

CNfMenuVisSel::CNfMenuVisSel(CNfMenuHost& host, CMenuDisplays& displays, CNfParameterList menuOptions)
    : CNfMenuFolder(MakeTitle("Display Options|Display Opt|Disp Opt|Disp")),
      host_(host),
      displays_(displays),
      menuOptions_(std::move(menuOptions)),
      memory_(MakeMemorySelector(displays)),
      memoryWatch_([this](CNfParameter&, int kind) {
          if (IsValueChange(kind)) OnMemoryChosen();
      }) {
    SetShared();
    memoryWatch_.Watch(memory_.get());
}

void CNfMenuVisSel::OnEnter() {
    AddChild(host_.MakeItem(*memory_));
    Add<CNfMenuFullscreen>();
    AddLabel();
    const CVoDivDisplayMgr* const manager = displays_.GetArea().GetCurrentDisplayMgr();
    for (int i = 0; manager && i < manager->GetDisplayCount(); ++i) {
        Add<CNfMenuVisSubItem>(host_, displays_, *manager->GetDisplay(i));
    }
    AddLabel();
    AddMenuOptions();
}

void CNfMenuVisSel::AddMenuOptions() {
    CNfSubMenu& menu = Add<CNfSubMenu>(MakeTitle("Menu Options|Menu Opt"));
    bool followsBreak = false;
    for (CNfParameter* const option : menuOptions_) {
        if (!option->Has(NfFlag::Visible)) continue;
        if (followsBreak || option->Has(NfFlag::BreakBefore)) menu.Add<CNfMenuSpacer>();
        menu.AddChild(host_.MakeItem(*option));
        followsBreak = option->Has(NfFlag::BreakAfter);
    }
}

void CNfMenuVisSel::OnMemoryChosen() {
    displays_.SelectDisplayMemory(memory_->GetValue());
    RefreshChildren();
}

}  // namespace nfgui
