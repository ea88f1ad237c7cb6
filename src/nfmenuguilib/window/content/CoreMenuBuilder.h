#pragma once

#include <memory>
#include <vector>

#include "nfmenuguilib/menus/NfMenuHost.h"

class CNfCoreDescriptor;
class CVirtualPreset_SectionContainer;

namespace nfgui {

class CNfSubMenu;
class CVoDivPageBuilderItemList;

// Turns the parameters of cores into menus, much as the main window turns them into pages:
//
//     core -> presets, groups -> items; or sub-pages -> items, where a group has sub-categories
//
// Whatever would stay empty is left out. One builder makes one whole tree.
class CCoreMenuBuilder {
public:
    // Every menu ends with the shared ones, which must outlive it.
    CCoreMenuBuilder(CNfMenuHost& host, CVirtualPreset_SectionContainer& settings,
                     std::vector<CNfMenuBase*> sharedMenus)
        : host_(host), settings_(settings), sharedMenus_(std::move(sharedMenus)) {}

    // Fills the menu's selected page with what the core shows at that adjustment level. Returns the item by which the
    // level is chosen, if there is one.
    CNfMenuBase* Build(CNfSubMenu& menu, CNfCoreDescriptor& core, int level);

private:
    bool IsOffered(const CNfParameter& parameter, int level) const;
    void AddPresetMenus(CNfSubMenu& menu);
    std::unique_ptr<CNfSubMenu> MakeGroup(const CVoDivPageBuilderItemList& group);
    std::unique_ptr<CNfSubMenu> MakeAudioGroup(const CVoDivPageBuilderItemList& group, CNfParameter& selection);
    void AddItems(CNfSubMenu& menu, const CVoDivPageBuilderItemList& part);
    std::unique_ptr<CNfSubMenu> Finish(std::unique_ptr<CNfSubMenu> menu, const CNfParameter& first) const;
    void AddSharedMenus(CNfSubMenu& menu) const;

    CNfMenuHost& host_;
    CVirtualPreset_SectionContainer& settings_;
    const std::vector<CNfMenuBase*> sharedMenus_;
    int audioMenuCount_ = 0;

    // During Build.
    CNfCoreDescriptor* core_ = nullptr;
    CNfMenuBase* levelItem_ = nullptr;
};

}  // namespace nfgui
