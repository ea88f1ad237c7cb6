#include "nfguilib/physical/input/EasyMove.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "nfguilib/messages/GuiSession.h"
#include "nfguilib/physical/WindowCore.h"

namespace nfgui {
namespace {

constexpr int kUndockDistancePixels = 50;

}  // namespace

void CEasyMove::Begin() {
    if (!core_.IsOpen() || !core_.params.movable || std::exchange(isDragging_, true)) return;
    start_ = GetCursorPos();
    grabOffset_ = start_ - core_.params.rect.Origin();
    // Without a button (BringHere) the window follows the pointer that is over it.
    if (GetMouseButtons() != 0) core_.Native().SetCapture(true);
    core_.Notify(GM_ENTERSIZEMOVE);
}

void CEasyMove::Move() {
    if (!isDragging_ || core_.IsChild()) return;
    CPlacement& placement = core_.placement;
    if (core_.docking.IsDocked() && GetDragDistance() > kUndockDistancePixels) {
        const Size size = placement.GetRestoreRect().GetSize();
        grabOffset_ = {size.width / 2, size.height / 2};
        placement.SetRestoreRect(Rect::At(GetCursorPos() - grabOffset_, size));
        core_.docking.Undock();
    }
    if (placement.IsNormal()) placement.MoveTo(GetCursorPos() - grabOffset_);
}

void CEasyMove::End() {
    if (!std::exchange(isDragging_, false)) return;
    core_.Native().SetCapture(false);
    core_.Notify(GM_EXITSIZEMOVE);
}

int CEasyMove::GetDragDistance() const {
    const Point way = GetCursorPos() - start_;
    return isDragging_ ? std::max(std::abs(way.x), std::abs(way.y)) : 0;
}

}  // namespace nfgui
