#include "nfguipages/window/WindowPainter.h"

#include "nfguilib/skins/SkinBase.h"
#include "nfguipages/window/WindowParts.h"

namespace nfgui {
namespace {

constexpr Insets kOutlineRoom = Insets::All(2);  // the outlines of buttons lie around their cells

RegionRequest MakeRegionRequest(WindowParts& parts, const Rect& area, int gap) {
    const CWindowContext& context = parts.context;
    const CBatterySymbol* const battery = parts.header.GetBattery();
    return {.area = area,
            .gap = gap,
            .scale = context.params.cursorStretch,
            .compact = context.compactHeader,
            .memoryCount = context.params.memoryCount,
            .batteryWidth = battery ? battery->GetWidth() : 0,
            .locked = context.isLocked,
            .tabbed = parts.navigation.IsExpertMode(),
            .displayHeight = parts.memories.GetDisplayHeight(),
            .menuHeight = parts.memories.GetMenuHeight(),
            .instanceCount = static_cast<int>(parts.tree.GetHandlers().instances.size()),
            .coreCount = parts.tree.GetMostCores(),
            .pageCount = parts.tree.GetMostPages()};
}

// Lets displays and location follow the page. True when the displays are those of another vis list now.
bool FollowVisList(WindowParts& parts) {
    const int shown = parts.displays.GetArea().GetVisListNumber();
    const bool isChanged = parts.displays.SetVisListNumber(parts.tree.GetHandlers().GetCurrentDisplayIndex(shown));
    parts.parameters.UpdateLocationText(parts.displays.GetArea().GetVisListNumber());
    return isChanged;
}

CVoDivPageBuilder* ChoosePage(WindowParts& parts) {
    return parts.context.isLocked ? &parts.lock.GetPage() : parts.navigation.ChoosePage();
}

}  // namespace

void LayoutWindowRegions(WindowParts& parts, const Rect& client) {
    CWindowContext& context = parts.context;
    const CVoDivWindowParams& params = context.params;
    const Size size = context.GetManager().GetSize();
    parts.displays.Suspend();

    const bool showsPages = context.viewMode == ViewMode::Pages;
    const bool hasBezel = params.touchLayout && !params.touchSimulation && !params.frontPanel;
    const RegionSpacing spacing = ChooseSpacing(size, !showsPages, hasBezel);
    Rect free = client;
    parts.offAirBar.TakeRoom(free);
    const Rect area = free.Shrunk(Insets::All(spacing.border));
    if (!showsPages) {
        context.regions = {
            .displays = area, .gap = spacing.gap, .displaysEnabled = true, .density = LayoutDensity::NoPage};
        return;
    }

    const bool mayBeCompact = !params.frontPanel && parts.header.GetPriorityRow().GetCount() > 1;
    context.compactHeader = mayBeCompact ? ChooseCompactHeader(size, params.showBattery) : CompactHeader();
    parts.memories.SetWindowSize(size);
    context.regions = LayoutRegions(MakeRegionRequest(parts, area, spacing.gap));
    if (context.regions.density == LayoutDensity::NoPage) return;
    context.GetManager().GetSkin()->DrawElement(
        {.target = &context.GetManager().GetBackBuffer(), .rect = context.regions.page, .elementId = Element::Panel});
}

void PlaceWindowParts(WindowParts& parts) {
    CVoDivPageBuilder* const page = ChoosePage(parts);
    FollowVisList(parts);
    parts.header.Place();
    parts.memories.Place();
    if (!parts.pages.OpenCurrentPage(page) && parts.pages.GetOpenPage()) {
        parts.pages.GetOpenPage()->Move(parts.context.regions.page);
    }
    parts.navigation.Place();
    parts.displays.Place();
}

void UpdateSelectors(WindowParts& parts) {
    const WindowRegions& regions = parts.context.regions;
    if (regions.menu.IsEmpty()) return;
    const Rect area = regions.menu.Union(regions.upperMenu).Grown(kOutlineRoom);
    parts.context.RestoreGround(area);
    parts.navigation.Place();
    parts.context.GetManager().PresentRect(area);
}

void UpdateNavigation(WindowParts& parts) {
    CVoDivPageBuilder* const page = ChoosePage(parts);
    if (FollowVisList(parts)) parts.displays.GetArea().RebuildDisplays();
    if (parts.pages.OpenCurrentPage(page)) parts.context.GetManager().PresentRect(parts.context.regions.page);
    UpdateSelectors(parts);
}

}  // namespace nfgui
