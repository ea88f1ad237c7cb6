#pragma once

#include <map>
#include <vector>

#include "nfguipages/base/GuiWatch.h"
#include "nfmenuguilib/menus/NfMenuHost.h"
#include "nfmenuguilib/tree/NfSubMenu.h"

namespace nfgui {

class CCoreMenuBuilder;
class CNfMenu;

// The root of the menu, with the engine's instances and cores below it. A step that would offer no choice (the only
// instance, an instance's only core) is left out. The menus follow the cores' adjustment levels.
class CEngineMenu {
public:
    CEngineMenu(CNfMenuHost& host, CNfMenu& tree);

    CNfSubMenu& GetRoot() { return root_; }

    void Clear();
    void Build(CCoreMenuBuilder& builder, CNfMenuBase* lock);  // on a clear root, which ends with the lock, if any
    bool HasSingleCore() const;                                // whose groups stand in the root

    // Seen at the tree's next Redraw.
    void SetInstanceTitle(int instance, const CStringAbbr& title);
    void SetCoreTitle(int instance, int core, const CStringAbbr& title);

private:
    struct CNfMenuGui_CoreHandler {
        CNfCoreDescriptor* descriptor;
        CNfSubMenu* menu;  // with a page for each level; that of its instance, or the root, where it is alone there
        bool hasOwnMenu;
        std::vector<CNfMenuBase*> levelItems;  // by level; null where it is not offered

        int GetLevel() const;
    };

    void BuildInstance(CCoreMenuBuilder& builder, CNfSubMenu& menu, int instance);
    bool BuildCore(CCoreMenuBuilder& builder, CNfSubMenu& menu, CNfCoreDescriptor& core, bool hasOwnMenu);
    void AppendLock(CNfMenuBase& lock);
    void FollowLevel(const CNfMenuGui_CoreHandler& core);

    CNfMenuHost& host_;
    CNfMenu& tree_;
    CNfSubMenu root_;
    std::map<int, CNfSubMenu*> instances_;
    std::vector<CNfMenuGui_CoreHandler> cores_;
    CGuiParameterWatch levelWatch_;
};

}  // namespace nfgui
