#include "nfguilib/physical/frame/StateKeeper.h"

#include "nfguilib/physical/WindowCore.h"

namespace nfgui {
namespace {

using Placement = PhysicalWindowState::Placement;

constexpr uint32_t kSettledMs = 10000;

}  // namespace

std::optional<PhysicalWindowState> CStateKeeper::Read() {
    if (!IsOn()) return {};
    wasRead_ = true;
    saved_.reset();
    std::optional<PhysicalWindowState> state = PhysicalWindowState::Load(core_.params);
    if (!state) return {};
    core_.Notify(GM_SIZING, static_cast<intptr_t>(SizingBorder::None), &state->rect);
    if (const auto monitor = GetMonitorRects(state->rect)) CGuiUtil::FitRect(state->rect, monitor->workArea);
    if (Apply(*state)) saved_ = state;
    return saved_;
}

void CStateKeeper::ReadOnce() {
    if (!wasRead_) Read();
}

std::optional<Rect> CStateKeeper::GetSavedRect() const {
    if (!saved_ || saved_->placement != Placement::Normal || core_.IsChild()) return {};
    return WithAllowedSize(saved_->rect);
}

void CStateKeeper::ApplyAtOpening() {
    if (!saved_) return;
    core_.placement.SetMode(MaximiseMode::None);  // it has been read, but not applied
    PhysicalWindowState state = *saved_;
    state.rect = WithAllowedSize(state.rect);
    Apply(state);
}

bool CStateKeeper::Apply(const PhysicalWindowState& state) {
    if (!state.IsValid()) return false;
    userValues_ = state.userValues;
    if (!core_.params.child) {
        core_.params.dockedSize = state.dockedSize;
        core_.params.topmostWhenDocked = state.topmostWhenDocked;
        core_.placement.SetTaskbarButtonSaved(state.wantsTaskbarButton || core_.params.forceTaskbarOnRestore);
        core_.placement.SetTopmostLevel(state.topmostLevel);
        if (core_.IsOpen()) {
            ApplyPlacement(state);
        } else if (state.placement == Placement::Maximised) {
            core_.placement.SetMode(state.mode);
        }
    }
    changeTick_.reset();
    return true;
}

void CStateKeeper::ApplyPlacement(const PhysicalWindowState& state) {
    CPlacement& placement = core_.placement;
    if (!placement.IsNormal()) placement.Restore();
    if (state.placement == Placement::Maximised) {
        placement.Maximize(state.mode, state.rect);
    } else {
        core_.docking.Dock(state.GetDockEdge(), state.rect);
    }
    // Also for a window that may not be maximised or docked any more.
    if (placement.IsNormal()) placement.SetRect(state.rect);
    if (state.placement == Placement::Minimised) {
        core_.Paint();
        placement.Minimize();
        placement.SetMode(state.mode);
    }
    if (state.isMouseBlocked && core_.params.restoreMouseBlocked) core_.params.mouseBlocked = true;
    if (state.isHidden) core_.Show(false);
}

PhysicalWindowState CStateKeeper::Build() const {
    const CPlacement& placement = core_.placement;
    PhysicalWindowState state = {
        .rect = placement.IsNormal() ? core_.params.rect : placement.GetRestoreRect(),
        .dockedSize = core_.params.dockedSize,
        .placement = core_.Native().IsMinimised() ? Placement::Minimised
                     : placement.IsMaximised()    ? Placement::Maximised
                                                  : Placement::Normal,
        .isHidden = !core_.Native().IsShown(),
        .isMouseBlocked = core_.params.mouseBlocked,
        .topmostWhenDocked = core_.params.topmostWhenDocked,
        .wantsTaskbarButton = placement.IsTaskbarButtonWanted(),
        .mode = placement.GetMode(),
        .topmostLevel = core_.params.topmostLevel,
        .userValues = userValues_,
    };
    state.SetDockEdge(core_.docking.GetEdge());
    return state;
}

void CStateKeeper::Save() {
    if (!IsOn() || !core_.IsOpen()) return;
    changeTick_.reset();
    Build().Store(core_.params);
}

void CStateKeeper::SaveWhenSettled() {
    if (core_.params.saveStatePeriodically && changeTick_ && platform::TickCount() - *changeTick_ > kSettledMs) Save();
}

void CStateKeeper::SetDirty() {
    if (IsOn()) changeTick_ = platform::TickCount();
}

void CStateKeeper::SetUserValue(size_t index, int32_t value) {
    userValues_[index] = value;
    SetDirty();
}

bool CStateKeeper::IsOn() const {
    return core_.params.saveState || core_.params.saveStatePeriodically;
}

// A window that the user cannot size keeps the size that its program gives it.
Rect CStateKeeper::WithAllowedSize(const Rect& saved) const {
    return core_.params.borderSizing ? saved : Rect::At(saved.Origin(), core_.params.rect.GetSize());
}

}  // namespace nfgui
