#include "nfguipages/window/navigation/WindowDisplays.h"

#include <utility>

#include "newframeworklib/settings/VirtualPreset.h"
#include "nfguipages/base/VoDivPageHost.h"
#include "nfguipages/base/VoDivSelectorUserdata.h"
#include "nfguipages/displays/VoDivDisplayHelp.h"
#include "nfguipages/displays/memories/VoDivDisplayMgr.h"
#include "nfguipages/window/WindowAudio.h"
#include "nfguipages/window/WindowContext.h"

namespace nfgui {

CWindowDisplays::CWindowDisplays(CWindowContext& context, const CWindowAudio& audio, std::function<void()> onSelected)
    : context_(context), audio_(audio), onSelected_(std::move(onSelected)) {
    area_.Init({.client = &context.GetTree(),
                .host = this,
                .window = &context.GetManager(),
                .settings = context.params.settings,
                .displayCount = context.GetMaxDisplays(),
                .memoryCount = std::max(context.params.memoryCount, 1),
                .localVis = audio.GetLocalVis(),
                .audioLists = audio.GetAudioLists(),
                .commandLine = context.options.commandLine});
    area_.SetVisListNumber(std::min(CVirtualPreset_item::GetInt(GetVisListItem()), area_.GetVisListCount() - 1));
}

CWindowDisplays::~CWindowDisplays() {
    area_.Destroy();
}

CVirtualPreset_item* CWindowDisplays::GetVisListItem() const {
    return context_.GetUiSection()->FindOrAddItemWith("CurVisListIdx", 0);
}

bool CWindowDisplays::SetVisListNumber(int number) {
    const int before = area_.GetVisListNumber();
    area_.SetVisListNumber(number);
    CVirtualPreset_item::SetInt(GetVisListItem(), area_.GetVisListNumber());
    return area_.GetVisListNumber() != before;
}

void CWindowDisplays::Place() {
    const WindowRegions& regions = context_.regions;
    area_.SetOnlySlot(context_.onlyDisplay);
    area_.Layout(regions.displaysEnabled && context_.IsSeen() ? regions.displays : Rect{}, regions.gap, false);
    isPlaced_ = true;
}

int CWindowDisplays::GetMonitorLatency() {
    return audio_.GetMonitorLatency();
}

int CWindowDisplays::GetMonitorLatency2() {
    return audio_.GetMonitorLatency2();
}

bool CWindowDisplays::IsMonitorPlaybackActive() {
    return audio_.IsMonitorPlaybackActive();
}

CVoDivItemCallback* CWindowDisplays::GetItemCallback() {
    return context_.pageHost;
}

CVoDivDisplayHelp* CWindowDisplays::GetOnlineHelp() {
    return context_.displayHelp;
}

bool CWindowDisplays::CanDrawNow() {
    return isPlaced_ && context_.GetPhysicalWindow().IsShownAndRootShown();
}

void CWindowDisplays::OnDispObjectNotify(const CVoDivDispObjectNotify& notify) {
    if (notify.action == CVoDivDispObjectNotify::kHelp && context_.displayHelp) {
        context_.displayHelp->GetMetersHelp(*notify.display, notify.meter, *notify.help);
    }
    const bool isDoubleClick = notify.action == CVoDivDispObjectNotify::kOpen;
    if (!isDoubleClick && notify.action != CVoDivDispObjectNotify::kSelect) return;

    const bool followsReturn = std::exchange(hasJustReturned_, context_.viewMode != ViewMode::Pages);
    const int display = notify.display->GetPlacement().index;
    if (context_.viewMode != ViewMode::Pages) return context_.SetViewMode(ViewMode::Pages);
    if (context_.isLocked || context_.regions.density == LayoutDensity::NoPage) return;
    if (!isDoubleClick) return SelectDisplayView(display);
    if (!followsReturn) context_.SetViewMode(ViewMode::OneDisplay, display);
}

void CWindowDisplays::SelectDisplayView(int display) {
    CSelectorItemList& displays = area_.GetCurrentDisplayMgr()->GetDisplaySet();
    displays.SelectByValue(display);
    area_.GetSelectorUserdataMgr().Store(displays);
    onSelected_();
}

}  // namespace nfgui
