#include "nfmenuguilib/menus/NfMenuPrio.h"

#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/tree/NfObjectServer.h"
#include "nfmenuguilib/menus/MenuRows.h"

namespace nfgui {
namespace {

constexpr int kLeastPriority = 1000;

// A panel's link is the administrator's, so the engine would not refuse what its user may not change.
bool IsShortcut(CNfMenuHost& host, const CNfParameter& parameter) {
    if (parameter.priority < kLeastPriority || !host.BelongsHere(parameter)) return false;
    return parameter.controlType == nftext || host.MayAccess(parameter);
}

}  // namespace

CNfMenuPrio::CNfMenuPrio(CNfMenuHost& host) : CNfSubMenu(MakeTitle("Shortcuts")) {
    SetShared();
    CNfObjectServer& tree = host.GetTree();
    if (tree.GetVisListCount() > 0) {
        Add<CNfMenuFullscreen>();
        Add<CNfMenuSpacer>();
    }
    for (int i = 0; i < tree.GetParameterCount(); ++i) {
        CNfParameter* const parameter = tree.GetParameter(i);
        if (!parameter || !IsShortcut(host, *parameter)) continue;
        std::unique_ptr<CNfMenuBase> item = host.MakeItem(*parameter);
        if (item) item->location = LocationOf(*parameter);
        AddChild(std::move(item));
    }
}

CNfMenuLocation LocationOf(const CNfParameter& parameter) {
    return {parameter.instance, parameter.core,
            parameter.displaySet >= 0 ? parameter.displaySet : parameter.visListIndex};
}

}  // namespace nfgui
