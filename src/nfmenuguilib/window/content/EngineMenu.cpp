#include "nfmenuguilib/window/content/EngineMenu.h"

#include <algorithm>

#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/tree/NfCoreDescriptor.h"
#include "newframeworklib/tree/NfObjectServer.h"
#include "nfguipages/window/tree/LevelPages.h"
#include "nfmenuguilib/menus/presets/NfMenuLoad.h"
#include "nfmenuguilib/menus/presets/NfMenuSave.h"
#include "nfmenuguilib/tree/NfMenu.h"
#include "nfmenuguilib/window/content/CoreMenuBuilder.h"

namespace nfgui {
namespace {

// Loading a preset may change the level; whoever is trying presets stays where he is.
bool IsAboutPresets(const CNfMenuBase* menu) {
    return CNfMenu::HasClassAncestor(menu, CNfMenuLoad::kClassName) ||
           CNfMenu::HasClassAncestor(menu, CNfMenuSave::kClassName) || CNfMenu::HasNamedAncestor(menu, "about_preset");
}

}  // namespace

int CEngineMenu::CNfMenuGui_CoreHandler::GetLevel() const {
    const CNfParameter* const level = descriptor->adjustmentLevel;
    return level ? std::clamp(level->GetValue(), 0, static_cast<int>(levelItems.size()) - 1) : 0;
}

CEngineMenu::CEngineMenu(CNfMenuHost& host, CNfMenu& tree)
    : host_(host), tree_(tree), levelWatch_([this](CNfParameter& level, int kind) {
          for (const CNfMenuGui_CoreHandler& core : cores_) {
              if (IsValueChange(kind) && core.descriptor->adjustmentLevel == &level) FollowLevel(core);
          }
      }) {}

// --- Building --------------------------------------------------------------------------------------------------------

void CEngineMenu::Clear() {
    levelWatch_.Stop();
    cores_.clear();
    instances_.clear();
    root_.ClearPages();
    root_.SetFocusIndex(0);
}

void CEngineMenu::Build(CCoreMenuBuilder& builder, CNfMenuBase* lock) {
    CNfObjectServer& engine = host_.GetTree();
    root_.title = engine.GetProductInfo().productName;
    const int count = engine.GetInstanceCount();
    if (count == 1) BuildInstance(builder, root_, 0);
    for (int instance = 0; count > 1 && instance < count; ++instance) {
        auto menu = std::make_unique<CNfSubMenu>(engine.GetInstanceTitle(instance)->first);
        menu->location = {instance, 0};
        BuildInstance(builder, *menu, instance);
        if (menu->GetChildCount() == 0) continue;
        instances_[instance] = menu.get();
        root_.AddChild(std::move(menu));
    }
    if (lock) AppendLock(*lock);
}

void CEngineMenu::BuildInstance(CCoreMenuBuilder& builder, CNfSubMenu& menu, int instance) {
    std::vector<CNfCoreDescriptor*> cores;
    for (int number = 0; number < host_.GetTree().GetCoreCount(instance); ++number) {
        CNfCoreDescriptor* const core = host_.GetTree().FindCoreDescriptor(instance, number);
        if (core && core->parameters && (!core->visibility || host_.MayAccess(*core->visibility)))
            cores.push_back(core);
    }
    if (cores.size() == 1) return static_cast<void>(BuildCore(builder, menu, *cores.front(), false));
    for (CNfCoreDescriptor* const core : cores) {
        auto own = std::make_unique<CNfSubMenu>(core->title.first);
        own->location = {instance, core->GetCore(), core->displayIndex};
        if (BuildCore(builder, *own, *core, true)) menu.AddChild(std::move(own));
    }
}

// False when it shows nothing.
bool CEngineMenu::BuildCore(CCoreMenuBuilder& builder, CNfSubMenu& menu, CNfCoreDescriptor& core, bool hasOwnMenu) {
    CNfMenuGui_CoreHandler handler = {&core, &menu, hasOwnMenu};
    const int levelCount = GetHighestLevel(core.adjustmentLevel) + 1;
    menu.SetPageCount(levelCount);
    for (int level = 0; level < levelCount; ++level) {
        menu.SelectPage(level);
        handler.levelItems.push_back(builder.Build(menu, core, level));
    }
    menu.SelectPage(handler.GetLevel());
    if (menu.GetChildCount() == 0) return false;
    levelWatch_.Watch(core.adjustmentLevel);
    cores_.push_back(std::move(handler));
    return true;
}

void CEngineMenu::AppendLock(CNfMenuBase& lock) {
    const CNfMenuGui_CoreHandler* const core = HasSingleCore() ? &cores_.front() : nullptr;
    for (int page = 0; page < (core ? std::ssize(core->levelItems) : 1); ++page) {
        root_.SelectPage(page);
        root_.Add<CNfMenuSpacer>();
        root_.AddChild(lock);
    }
    root_.SelectPage(core ? core->GetLevel() : 0);
}

bool CEngineMenu::HasSingleCore() const {
    return !cores_.empty() && cores_.front().menu == &root_;
}

// --- Following the engine --------------------------------------------------------------------------------------------

// Whoever stands among the items of the old level is taken to the one item that he knows in the new.
void CEngineMenu::FollowLevel(const CNfMenuGui_CoreHandler& core) {
    core.menu->SelectPage(core.GetLevel());
    const CNfMenuBase* const current = tree_.GetCurrentMenu();
    if (!CNfMenu::IsAncestorOrSelf(core.menu, current) || IsAboutPresets(current)) return tree_.Redraw(true);
    CNfMenuBase* const levelItem = core.levelItems[core.GetLevel()];
    levelItem ? tree_.GoBack(*levelItem) : tree_.Enter(*core.menu);
}

void CEngineMenu::SetInstanceTitle(int instance, const CStringAbbr& title) {
    if (const auto found = instances_.find(instance); found != instances_.end()) found->second->title = title;
}

void CEngineMenu::SetCoreTitle(int instance, int core, const CStringAbbr& title) {
    const CNfCoreDescriptor* const descriptor = host_.GetTree().FindCoreDescriptor(instance, core);
    for (const CNfMenuGui_CoreHandler& handler : cores_) {
        if (handler.descriptor == descriptor && handler.hasOwnMenu) handler.menu->title = title;
    }
}

}  // namespace nfgui
