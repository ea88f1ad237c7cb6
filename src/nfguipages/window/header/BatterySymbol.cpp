#include "nfguipages/window/header/BatterySymbol.h"

#include <utility>

#include "nfcommonlib/text/StringHelpers.h"
#include "nfguilib/controls/pictures/BitmapControl.h"
#include "nfguilib/graphics/Pictures.h"
#include "nfguilib/windows/VirtualWindowManager.h"
#include "nfguipages/window/layout/HeaderLayout.h"
#include "platform/threads/Clock.h"

namespace nfgui {
namespace {

constexpr int kPictureCount = 9;
constexpr uint32_t kToolTipMs = 5000;

}  // namespace

CBatterySymbol::CBatterySymbol(CPageLayoutItem& item) : item_(item) {
    for (int i = 0; i < kPictureCount; ++i)
        pictures_.push_back(Premultiplied(LoadPicture("battery-" + std::to_string(i))));
    Update();
}

void CBatterySymbol::SetState(int percent, bool charging, bool onMains) {
    percent_ = percent;
    isCharging_ = charging;
    isOnMains_ = onMains;
    Update();
}

void CBatterySymbol::Update() {
    const CBitmapDC* const due = &pictures_[ChooseBatteryPicture(percent_, isCharging_, platform::TickCount())];
    if (std::exchange(item_.GetBitmapControlParams()->image, due) != due) item_.Redraw(true);
}

void CBatterySymbol::ShowToolTip() const {
    const CUiControlBase& control = *item_.GetControl();
    const Rect place = control.GetScreenRect();
    const char* const state = isCharging_ ? " Charging" : isOnMains_ ? " Full" : " Remaining";
    control.GetManager()->ShowToolTip(&control, {.text = FormatString("Battery%s: %i %%", state, percent_),
                                                 .position = {place.Right(), place.Bottom()},
                                                 .anchor = ToolTipAnchor::TopRight,
                                                 .displayTimeMs = kToolTipMs,
                                                 .closeOnMove = false});
}

}  // namespace nfgui
