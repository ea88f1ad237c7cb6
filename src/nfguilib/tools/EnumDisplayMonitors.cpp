#include "nfguilib/tools/EnumDisplayMonitors.h"

#include "desktop/Desktop.h"
#include "nfguilib/messages/GuiSession.h"

namespace nfgui {

bool CEnumDisplayMonitors::Enumerate(std::optional<Rect> clip, int lastIndex) {
    monitors.clear();
    for (const platform::Monitor& monitor : Desktop().GetMonitors()) {
        if (clip && clip->Intersection(monitor.area).IsEmpty()) continue;
        monitors.push_back(monitor.area);
        if (std::ssize(monitors) > lastIndex) break;
    }
    return !monitors.empty();
}

}  // namespace nfgui
