#include "nfguilib/physical/input/MouseTracking.h"

#include <utility>

#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfguilib/messages/GuiSession.h"
#include "nfguilib/physical/WindowCore.h"
#include "nfguilib/physical/input/OpenMenu.h"

namespace nfgui {
namespace {

constexpr int kStepMs = 10;
// A pointer that lies still costs next to nothing: its next move, or its leaving, arrives as an event.
constexpr int kRestingStepMs = 500;
constexpr uint32_t kHoverMs = 400;

}  // namespace

void CMouseTracking::Start() {
    if (periodMs_ == 0) {
        if (core_.params.verbose) DebugPrintf("Mouse has entered PhysicalWindow %x\n", core_.Native().GetId());
        visit_ = {.buttons = GetMouseButtons()};
    }
    SetPace(kStepMs);
}

void CMouseTracking::Stop() {
    periodMs_ = 0;
    core_.KillTimer(CWindowCore::TIMER_TRACKMOUSE);
}

void CMouseTracking::Step() {
    if (periodMs_ == 0) return;
    if (!core_.input.IsCursorInside()) return Leave();
    const Point cursor = GetCursorPos();
    const bool hasMoved = std::exchange(visit_.position, cursor) != cursor;
    if (hasMoved) ReportPosition(cursor);
    if (!visit_.hasEntered && !OpenMenu::IsOpen() && !core_.input.IsBlocked()) {
        visit_.hasEntered = true;
        visit_.restingSince = platform::TickCount();
        NotifyAbout(GM_MOUSEENTER, nullptr);
    }
    CheckHover();
    if (periodMs_ != 0) SetPace(hasMoved || visit_.restingSince ? kStepMs : kRestingStepMs);
}

void CMouseTracking::Leave() {
    Stop();
    SetTarget(nullptr);
    NotifyAbout(GM_MOUSELEAVE, nullptr);
}

void CMouseTracking::ReportPosition(Point cursor) {
    if (visit_.restingSince) visit_.restingSince = platform::TickCount();
    HoverTarget target = {visit_.target};
    core_.Notify(GM_MOUSEPOS, PackPoint(cursor - core_.params.rect.Origin()), &target);
    SetTarget(target.object);
}

void CMouseTracking::SetTarget(const void* object) {
    const void* const before = std::exchange(visit_.target, object);
    if (before == object) return;
    visit_.restingSince = platform::TickCount();
    if (before) NotifyAbout(GM_MOUSELEAVE, before);
    if (object) NotifyAbout(GM_MOUSEENTER, object);
}

void CMouseTracking::CheckHover() {
    const unsigned buttons = GetMouseButtons();
    if (std::exchange(visit_.buttons, buttons) != buttons) visit_.restingSince.reset();
    if (!visit_.restingSince || platform::TickCount() - *visit_.restingSince <= kHoverMs) return;
    visit_.restingSince.reset();
    if (sendsHover) NotifyAbout(GM_MOUSEHOVER, visit_.target);
}

void CMouseTracking::NotifyAbout(WindowCode code, const void* object) {
    HoverTarget target = {object};
    core_.Notify(code, 0, object ? &target : nullptr);
}

void CMouseTracking::SetPace(int periodMs) {
    if (std::exchange(periodMs_, periodMs) != periodMs) core_.SetTimer(CWindowCore::TIMER_TRACKMOUSE, periodMs);
}

}  // namespace nfgui
