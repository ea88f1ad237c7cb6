#include "nfmenuguilib/window/content/CoreMenuBuilder.h"

#include <algorithm>
#include <utility>

#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/tree/NfCoreDescriptor.h"
#include "newframeworklib/tree/NfObjectServer.h"
#include "nfguipages/pages/builder/SubCategoryTitle.h"
#include "nfguipages/pages/builder/VoDivPageBuilderItemList.h"
#include "nfmenuguilib/items/NfSubMenu_FwkAudio.h"
#include "nfmenuguilib/menus/NfMenuPrio.h"
#include "nfmenuguilib/menus/presets/NfMenuLoad.h"
#include "nfmenuguilib/menus/presets/NfMenuSave.h"

namespace nfgui {
namespace {

constexpr const char* kPresetPlaceholder = "page_placeholder_preset";  // where the preset menus stand, if not first

const CNfParameter& FirstOf(const CVoDivPageBuilderItemList& list) {
    return *list.GetItem(0)->parameter;
}

// Else the first sub-category's items stand in the group's own menu, above the other sub-pages.
bool StartsSubPage(const CNfParameter& first) {
    const CStringAbbr& section = first.sectionTitle.first;
    return !section.IsEmpty() && section.Get(0) != "Main" && !first.Has(NfFlag::KeepFlat);
}

}  // namespace

CNfMenuBase* CCoreMenuBuilder::Build(CNfSubMenu& menu, CNfCoreDescriptor& core, int level) {
    core_ = &core;
    levelItem_ = nullptr;
    CVoDivPageBuilderItemList group;
    const auto closeGroup = [&] {
        if (group.GetCount() > 0) menu.AddChild(MakeGroup(std::exchange(group, {})));
    };

    const CNfParameter* const presetPlace = core.parameters->FindByName(kPresetPlaceholder);
    if (!presetPlace) AddPresetMenus(menu);
    for (CNfParameter* const parameter : *core.parameters) {
        if (parameter == presetPlace) {
            closeGroup();
            AddPresetMenus(menu);
        } else if (IsOffered(*parameter, level)) {
            const std::string title = parameter->groupTitle.first.Get(0);
            if (group.GetCount() > 0 && FirstOf(group).groupTitle.first.Get(0) != title) closeGroup();
            group.Add({.parameter = parameter});
        }
    }
    closeGroup();
    if (menu.GetChildCount() > 0) AddSharedMenus(menu);
    return levelItem_;
}

bool CCoreMenuBuilder::IsOffered(const CNfParameter& parameter, int level) const {
    if (!parameter.Has(NfFlag::Visible) || parameter.Has(NfFlag::NotInMenu)) return false;
    if (parameter.groupTitle.first.IsEmpty() || (core_->adjustmentLevel && !parameter.ShownAtLevel(level)))
        return false;
    return host_.MayAccess(parameter) && host_.BelongsHere(parameter);
}

void CCoreMenuBuilder::AddPresetMenus(CNfSubMenu& menu) {
    if (!core_->HasPresets() || !host_.MayAccess(*core_->presetName)) return;
    const CNfMenuLocation location = {core_->GetInstance(), core_->GetCore(), core_->displayIndex};
    menu.Add<CNfMenuLoad>(host_, *core_).location = location;
    menu.Add<CNfMenuSave>(host_, *core_).location = location;
}

std::unique_ptr<CNfSubMenu> CCoreMenuBuilder::MakeGroup(const CVoDivPageBuilderItemList& group) {
    if (CNfParameter* const selection = group.FindParameter("fwk_audio_sel")) return MakeAudioGroup(group, *selection);

    const CNfParameter& first = FirstOf(group);
    auto menu = std::make_unique<CNfSubMenu>(first.groupTitle.first);
    const std::vector<CVoDivPageBuilderItemList> parts = group.SplitIntoSubCategories();
    const bool startsFlat = parts.size() == 1 || !StartsSubPage(first);
    if (startsFlat) AddItems(*menu, parts.front());

    bool isSpacerDue = menu->GetChildCount() > 0;
    for (int index = startsFlat ? 1 : 0; index < std::ssize(parts); ++index) {
        auto subPage = std::make_unique<CNfSubMenu>(GetSubCategoryTitle(parts[index], index + 1));
        AddItems(*subPage, parts[index]);
        subPage = Finish(std::move(subPage), FirstOf(parts[index]));
        if (subPage && std::exchange(isSpacerDue, false)) menu->Add<CNfMenuSpacer>();
        menu->AddChild(std::move(subPage));
    }
    return Finish(std::move(menu), first);
}

// Its menu brings the lines for the source and the volume.
std::unique_ptr<CNfSubMenu> CCoreMenuBuilder::MakeAudioGroup(const CVoDivPageBuilderItemList& group,
                                                             CNfParameter& selection) {
    auto menu =
        std::make_unique<CNfSubMenu_FwkAudio>(host_.GetTree(), selection, &settings_, audioMenuCount_++,
                                              [this](const CNfParameter& volume) { return host_.MayAccess(volume); });
    menu->title = selection.groupTitle.first;
    CVoDivPageBuilderItemList others;
    for (const PageBuilderItem& entry : group) {
        if (entry.parameter != &selection && entry.parameter != menu->GetVolume()) others.Add(entry);
    }
    AddItems(*menu, others);
    return Finish(std::move(menu), selection);
}

// What parts columns on a page is a spacer here.
void CCoreMenuBuilder::AddItems(CNfSubMenu& menu, const CVoDivPageBuilderItemList& part) {
    bool isSpacerDue = true;
    for (const PageBuilderItem& entry : part) {
        CNfParameter& parameter = *entry.parameter;
        isSpacerDue |= parameter.Has(NfFlag::BreakBefore) || parameter.Has(NfFlag::GroupBreak);
        if (std::unique_ptr<CNfMenuBase> item = host_.MakeItem(parameter)) {
            if (std::exchange(isSpacerDue, false) && menu.GetChildCount() > 0) menu.Add<CNfMenuSpacer>();
            item->location = LocationOf(parameter);
            if (&parameter == core_->adjustmentLevel) levelItem_ = item.get();
            menu.AddChild(std::move(item));
        }
        isSpacerDue |= parameter.Has(NfFlag::BreakAfter);
    }
}

std::unique_ptr<CNfSubMenu> CCoreMenuBuilder::Finish(std::unique_ptr<CNfSubMenu> menu,
                                                     const CNfParameter& first) const {
    if (menu->GetChildCount() == 0) return nullptr;
    menu->location = LocationOf(first);
    AddSharedMenus(*menu);
    return menu;
}

void CCoreMenuBuilder::AddSharedMenus(CNfSubMenu& menu) const {
    if (!sharedMenus_.empty()) menu.Add<CNfMenuSpacer>();
    for (CNfMenuBase* const shared : sharedMenus_) menu.AddChild(*shared);
}

}  // namespace nfgui
