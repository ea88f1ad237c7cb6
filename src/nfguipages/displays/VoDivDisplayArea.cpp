#include "nfguipages/displays/VoDivDisplayArea.h"

#include <algorithm>

#include "newframeworklib/settings/VirtualPreset.h"
#include "newframeworklib/tree/NfObjectServer.h"
#include "nfguipages/base/VoDivSelectorUserdata.h"
#include "nfguipages/displays/memories/VoDivDisplayMgr.h"
#include "platform/threads/Clock.h"

namespace nfgui {
namespace {

template <class List>
bool HasIndex(const List& list, int index) {
    return index >= 0 && static_cast<size_t>(index) < list.size();
}

}  // namespace

CVoDivDisplayArea::CVoDivDisplayArea() : ties_(std::make_unique<CVoDivSelectorUserdataMgr>()) {}

CVoDivDisplayArea::~CVoDivDisplayArea() {
    Destroy();
}

void CVoDivDisplayArea::Init(const CVoDivDisplayAreaSetup& setup) {
    Destroy();
    setup_ = setup;
    setup_.commandLine = {};
    setup_.memoryCount = std::max(setup.memoryCount, 1);
    list_.Configure({setup.displayCount, setup.client, this, setup.host, setup.window, setup.commandLine});
    for (int number = 0; number < setup.client->GetVisListCount(); ++number) {
        CNfVisList& visList = visLists_.emplace_back(*setup.client->GetVisList(number));
        for (CNfVis* vis : setup.localVis) visList.AddVis(vis);
        managers_.push_back(std::make_unique<CVoDivDisplayMgr>());
        managers_.back()->Init({.visListNumber = number,
                                .displayCount = setup.displayCount,
                                .memoryCount = setup_.memoryCount,
                                .client = setup.client,
                                .visList = &visList,
                                .callback = this,
                                .section = setup.settings->FindOrAddSection(visList.GetTitle().GetIdentifier().c_str()),
                                .frontPanelOnly = setup.frontPanelOnly});
    }
}

void CVoDivDisplayArea::Destroy() {
    list_.DestroyAll();
    *ties_ = {};
    managers_.clear();
    visLists_.clear();
    setup_ = {};
    memory_ = visListNumber_ = 0;
}

void CVoDivDisplayArea::Layout(const Rect& area, int gap, bool present) {
    area_ = area;
    gap_ = gap;
    list_.SetEnabled(!area.IsEmpty() && !managers_.empty());
    list_.LayoutDisplays(present, visListNumber_, area, gap);
}

void CVoDivDisplayArea::Tick() {
    lastTick_ = platform::TickCount();
    if (CanDrawNow()) list_.RedrawAll(false);
}

void CVoDivDisplayArea::RefreshDisplays() {
    if (platform::TickCount() - lastTick_ > 2 * kTickMs) Tick();
}

void CVoDivDisplayArea::RecallMemory(int memory) {
    memory_ = std::clamp(memory, 0, setup_.memoryCount - 1);
    for (const auto& manager : managers_) manager->RecallMemories();
}

void CVoDivDisplayArea::SetVisListNumber(int number) {
    if (HasIndex(managers_, number)) visListNumber_ = number;
}

void CVoDivDisplayArea::RegisterSelectionSet(CSelectorItemList& list) {
    list.states.resize(static_cast<size_t>(setup_.memoryCount));
    list.ResetStates(0);
    list.currentState = &memory_;
}

CNfAudioList* CVoDivDisplayArea::GetAudioList(int visListNumber) {
    if (setup_.audioLists.empty()) return setup_.client->GetAudioList(visListNumber);
    return HasIndex(setup_.audioLists, visListNumber) ? setup_.audioLists[static_cast<size_t>(visListNumber)] : nullptr;
}

CNfVisList* CVoDivDisplayArea::GetVisList(int visListNumber) {
    return HasIndex(visLists_, visListNumber) ? &visLists_[static_cast<size_t>(visListNumber)] : nullptr;
}

CVoDivDisplayMgr* CVoDivDisplayArea::GetDisplayMgr(int visListNumber) {
    return HasIndex(managers_, visListNumber) ? managers_[static_cast<size_t>(visListNumber)].get() : nullptr;
}

}  // namespace nfgui
