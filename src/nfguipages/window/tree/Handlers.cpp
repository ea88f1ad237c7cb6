#include "nfguipages/window/tree/Handlers.h"

#include <algorithm>
#include <utility>

#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/tree/NfCoreDescriptor.h"

namespace nfgui {
namespace {

template <class Container>
auto* At(Container& container, int index) {
    return index >= 0 && index < std::ssize(container) ? &container[index] : nullptr;
}

int GetDisplayIndex(const CVoDivPageBuilder& page) {
    if (page.GetDisplaySetHint() >= 0) return page.GetDisplaySetHint();
    for (const PageBuilderItem& entry : page) {
        if (entry.parameter && entry.parameter->visListIndex >= 0) return entry.parameter->visListIndex;
    }
    return -1;
}

}  // namespace

int GetSelection(const CSelectorItemList& list) {
    return list.GetSelectedItem() ? list.GetCurrentState()->index : -1;
}

void SetSelection(CSelectorItemList& list, int index) {
    list.GetCurrentState()->index = index;
}

void AddSelectorItem(CSelectorItemList& list, const CStringAbbr& title) {
    list.items.push_back({.text = title, .value = static_cast<int>(list.items.size())});
}

CVoDivPageBuilder* CVoDiv_corehandler_adjustmentlevel::GetPage(int index) const {
    return At(pages, index) ? pages[index].get() : nullptr;
}

CVoDivPageBuilder* CVoDiv_corehandler_adjustmentlevel::GetCurrentPage() const {
    return GetPage(GetSelection(pageList));
}

int CVoDiv_corehandler_adjustmentlevel::FindPage(PageKind kind) const {
    const auto found = std::ranges::find_if(pages, [kind](const auto& page) { return page->GetKind() == kind; });
    return found == pages.end() ? -1 : static_cast<int>(found - pages.begin());
}

CVoDiv_corehandler_adjustmentlevel* CVoDiv_corehandler::GetAdjustmentLevel(int index) {
    return At(levels, index);
}

CVoDiv_corehandler_adjustmentlevel* CVoDiv_corehandler::GetCurrentAdjustmentLevel() {
    const bool hasChoice = levels.size() > 1 && descriptor->adjustmentLevel;
    return GetAdjustmentLevel(hasChoice ? descriptor->adjustmentLevel->GetValue() : 0);
}

void CVoDiv_corehandler::ReselectPageAfterLevelChange() {
    CVoDiv_corehandler_adjustmentlevel* const level = GetCurrentAdjustmentLevel();
    if (!level) return;
    const CVoDiv_corehandler_adjustmentlevel* const last = std::exchange(lastLevel, level);
    if (!last || last == level) return;

    const CSelectorItem* const shown = last->pageList.GetSelectedItem();
    if (!shown) {
        SetSelection(level->pageList, -1);  // the operator is in the menu of pages
    } else if (!level->pageList.SelectByKey(shown->text.GetIdentifier())) {
        SetSelection(level->pageList, std::max(level->firstPage, 0));
    }
}

CVoDiv_corehandler* CVoDiv_instancehandler::GetCore(int index) {
    return At(cores, index);
}

CVoDiv_corehandler* CVoDiv_instancehandler::GetCurrentCore() {
    return GetCore(GetSelection(coreList));
}

CVoDiv_instancehandler* CVoDiv_instancehandlerlist::GetInstance(int index) {
    return At(instances, index);
}

CVoDiv_instancehandler* CVoDiv_instancehandlerlist::GetCurrentInstance() {
    return GetInstance(GetSelection(instanceList));
}

CVoDiv_corehandler* CVoDiv_instancehandlerlist::GetCurrentCore() {
    CVoDiv_instancehandler* const instance = GetCurrentInstance();
    return instance ? instance->GetCurrentCore() : nullptr;
}

CVoDiv_corehandler_adjustmentlevel* CVoDiv_instancehandlerlist::GetCurrentAdjustmentLevel() {
    CVoDiv_corehandler* const core = GetCurrentCore();
    return core ? core->GetCurrentAdjustmentLevel() : nullptr;
}

CVoDivPageBuilder* CVoDiv_instancehandlerlist::GetCurrentPage() {
    const CVoDiv_corehandler_adjustmentlevel* const level = GetCurrentAdjustmentLevel();
    return level ? level->GetCurrentPage() : nullptr;
}

int CVoDiv_instancehandlerlist::GetCurrentDisplayIndex(int remembered) {
    CVoDiv_instancehandler* const instance = GetCurrentInstance();
    const CVoDiv_corehandler* const core = GetCurrentCore();
    if (!instance || instance->isLocal || (core && core->isLocal)) return remembered;

    const CVoDivPageBuilder* const page = GetCurrentPage();
    if (page && GetDisplayIndex(*page) >= 0) return GetDisplayIndex(*page);
    if (core && core->descriptor->displayIndex >= 0) return core->descriptor->displayIndex;

    int first = -1;
    for (const CVoDiv_corehandler& other : instance->cores) {
        if (other.descriptor->displayIndex == remembered) return remembered;
        if (first < 0) first = other.descriptor->displayIndex;
    }
    return first >= 0 ? first : remembered;
}

}  // namespace nfgui
