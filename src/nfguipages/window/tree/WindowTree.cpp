#include "nfguipages/window/tree/WindowTree.h"

#include <algorithm>

#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "newframeworklib/tree/NfCoreDescriptor.h"
#include "newframeworklib/tree/NfObjectServer.h"
#include "nfguipages/window/WindowContext.h"
#include "nfguipages/window/tree/CombinedTree.h"
#include "nfguipages/window/tree/LevelPages.h"

namespace nfgui {
namespace {

void SelectFirstIfNone(CSelectorItemList& list) {
    if (GetSelection(list) < 0) SetSelection(list, 0);
}

// "Client Audio Output" is "Remote Output EQ" to a window at the other end of a link.
CStringAbbr TitleHere(const CNfTitle& title, bool isLocal) {
    if (isLocal || title.second.IsEmpty()) return title.first;
    CStringAbbr remote = title.second;
    remote.Identifier = title.first.GetIdentifier();
    return remote;
}

}  // namespace

CWindowTree::CWindowTree(CWindowContext& context, CPlaceholders& placeholders)
    : context_(context), watch_([this](CNfParameter& parameter, int kind) {
          if (IsValueChange(kind) || kind == NfKind::Loaded) OnParameterChanged(parameter);
      }) {
    CCombinedTree tree(context.GetTree(), context.localTree);
    for (int number = 0; number < tree.GetInstanceCount(); ++number) AddInstance(tree, number, placeholders);
    SelectFirstWhereNone();
    BindSelections();
    CreateSelectorPages();
}

bool CWindowTree::HasAnythingToShow(const CNfCoreDescriptor& core) const {
    if (!core.parameters || (core.visibility && !context_.MayAccess(*core.visibility))) return false;
    return std::ranges::any_of(*core.parameters, [&](const CNfParameter* parameter) {
        return context_.MayAccess(*parameter) && (parameter->Has(NfFlag::Visible) || parameter == core.presetName);
    });
}

void CWindowTree::AddInstance(CCombinedTree& tree, int number, CPlaceholders& placeholders) {
    CVoDiv_instancehandler& instance = handlers_.instances.emplace_back();
    for (int i = 0; i < tree.GetCoreCount(number); ++i) {
        CNfCoreDescriptor* const descriptor = tree.FindCoreDescriptor(number, i);
        if (!descriptor || !HasAnythingToShow(*descriptor)) continue;

        CVoDiv_corehandler& core = instance.cores.emplace_back();
        core.descriptor = descriptor;
        core.isLocal = tree.IsLocalCore(number, i);
        core.isAccessDenied = descriptor->presetName && !context_.MayAccess(*descriptor->presetName);
        WatchCore(*descriptor);
        BuildCorePages(context_, placeholders, core);
        AddSelectorItem(instance.coreList, TitleHere(descriptor->title, core.isLocal));
        for (const auto& level : core.levels) mostPages_ = std::max(mostPages_, static_cast<int>(level.pages.size()));
    }
    if (instance.cores.empty()) return handlers_.instances.pop_back();

    instance.number = number;
    instance.title = tree.GetInstanceTitle(number)->first;
    instance.isLocal = tree.IsLocalInstance(number);
    AddSelectorItem(handlers_.instanceList, instance.title);
    mostCores_ = std::max(mostCores_, static_cast<int>(instance.cores.size()));
}

CVirtualPreset_item* CWindowTree::GetTagFilterItem(const CNfCoreDescriptor& core) const {
    return context_.GetSection("LoadPresetTags")
        ->FindOrAddItemWith(core.GetName().c_str(), core.tagFilter->GetValueText().c_str());
}

void CWindowTree::WatchCore(CNfCoreDescriptor& core) {
    watch_.Watch(core.adjustmentLevel);
    if (!core.tagFilter) return;
    watch_.Watch(core.tagFilter);
    core.tagFilter->SetValueText(&watch_, CVirtualPreset_item::GetValueText(GetTagFilterItem(core)));
}

void CWindowTree::OnParameterChanged(CNfParameter& parameter) {
    handlers_.ForEachCore([&](CVoDiv_instancehandler&, CVoDiv_corehandler& core) {
        if (&parameter == core.descriptor->tagFilter) {
            CVirtualPreset_item::SetValue(GetTagFilterItem(*core.descriptor), parameter.GetValueText());
        } else if (&parameter == core.descriptor->adjustmentLevel) {
            core.ReselectPageAfterLevelChange();
            if (&core == handlers_.GetCurrentCore()) context_.Request(CWindowContext::Update::Navigation);
        }
    });
}

void CWindowTree::BindSelections() {
    CVirtualPreset_SectionContainer* const section = context_.GetSection("Selectors");
    ties_.Bind(handlers_.instanceList, "sssInstance", section);
    for (CVoDiv_instancehandler& instance : handlers_.instances) {
        ties_.Bind(instance.coreList, "sssCore_" + instance.title.GetIdentifier(), section);
    }
    handlers_.ForEachCore([&](CVoDiv_instancehandler& instance, CVoDiv_corehandler& core) {
        const std::string key =
            "sssPage_" + instance.title.GetIdentifier() + "_" + core.descriptor->title.first.GetIdentifier();
        for (size_t i = 0; i < core.levels.size(); ++i) {
            ties_.Bind(core.levels[i].pageList, i == 0 ? key : key + "_adj" + std::to_string(i), section);
        }
    });
}

std::unique_ptr<CVoDivPageBuilder> CWindowTree::CreateSelectorPage(CVoDivMenu::Level level,
                                                                   CSelectorItemList& list) const {
    list.title = level == CVoDivMenu::Level::Instances ? MakeTitle("Select Instance", "select_instance")
                 : level == CVoDivMenu::Level::Cores   ? MakeTitle("Select Core", "select_core")
                                                       : MakeTitle("Select Page", "select_page");
    return std::make_unique<CVoDivPageBuilder>(CVoDivPageBuilderParams{.title = list.title,
                                                                       .kind = PageKind::Menu,
                                                                       .settings = &context_.pageSettings,
                                                                       .host = context_.pageHost,
                                                                       .menu = {level, &list}});
}

void CWindowTree::CreateSelectorPages() {
    handlers_.selectorPage = CreateSelectorPage(CVoDivMenu::Level::Instances, handlers_.instanceList);
    for (CVoDiv_instancehandler& instance : handlers_.instances) {
        instance.selectorPage = CreateSelectorPage(CVoDivMenu::Level::Cores, instance.coreList);
    }
    handlers_.ForEachCore([this](CVoDiv_instancehandler&, CVoDiv_corehandler& core) {
        for (auto& level : core.levels)
            level.selectorPage = CreateSelectorPage(CVoDivMenu::Level::Pages, level.pageList);
    });
}

void CWindowTree::SelectFirstWhereNone() {
    SelectFirstIfNone(handlers_.instanceList);
    handlers_.ForEachCore([](CVoDiv_instancehandler& instance, CVoDiv_corehandler& core) {
        SelectFirstIfNone(instance.coreList);
        for (auto& level : core.levels) SelectFirstIfNone(level.pageList);
    });
}

void CWindowTree::ClearFirstChoice() {
    CVoDiv_instancehandler* const instance = handlers_.GetCurrentInstance();
    CVoDiv_corehandler_adjustmentlevel* const level = handlers_.GetCurrentAdjustmentLevel();
    for (CSelectorItemList* const list :
         {&handlers_.instanceList, instance ? &instance->coreList : nullptr, level ? &level->pageList : nullptr}) {
        if (list && list->items.size() > 1) return SetSelection(*list, -1);
    }
}

void CWindowTree::SetInstanceTitle(int instance, const CStringAbbr& title) {
    for (size_t i = 0; i < handlers_.instances.size(); ++i) {
        if (handlers_.instances[i].number != instance) continue;
        handlers_.instanceList.items[i].text = handlers_.instances[i].title = title;
    }
    context_.Request(CWindowContext::Update::Selectors);
}

void CWindowTree::SetCoreTitle(int instance, int core, const CNfTitle& title) {
    const CNfCoreDescriptor* const descriptor = context_.GetTree().FindCoreDescriptor(instance, core);
    for (CVoDiv_instancehandler& handler : handlers_.instances) {
        for (size_t i = 0; i < handler.cores.size(); ++i) {
            if (handler.cores[i].descriptor == descriptor) handler.coreList.items[i].text = TitleHere(title, false);
        }
    }
    context_.Request(CWindowContext::Update::Selectors);
}

}  // namespace nfgui
