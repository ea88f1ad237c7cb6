#include "nfguilib/controls/selector/Selector.h"

#include <algorithm>
#include <utility>

#include "nfcommonlib/threads/DebugPrintf.h"

namespace nfgui {
namespace {

constexpr Size kLeastSize = {33, 16};

bool LooksSame(const CSelectorItem& a, const CSelectorItem& b) {
    return a.text == b.text && a.disabled == b.disabled && a.value == b.value && a.userData == b.userData;
}

}  // namespace

void CSelector::Update(CSelectorItemList& list, bool present) {
    list_ = &list;
    if (list.GetSelectedItem()) list.GetCurrentState()->previousIndex = GetIndex();
    const bool haveItemsChanged = !std::ranges::equal(items_, list.items, LooksSame);
    if (haveItemsChanged) lastNotifiedIndex_ = -1;
    Build(haveItemsChanged);
    if (form_) form_->Select(GetIndex(), false);
    if (form_ && present) form_->Present();
    SetSelection(GetIndex(), false, CN_SELECTIONSET);
}

void CSelector::Reposition() {
    if (!list_) return;
    if (mode_ == SelectorMode::DropList) DebugPrintf("rect.top=%i\n", GetSelectorParams().rect.y);
    Update(*list_, false);
}

void CSelector::Destroy() {
    form_.reset();
    mode_ = SelectorMode::None;
    list_ = nullptr;
    CUiControlBase::Destroy();
}

int CSelector::GetIndex() const {
    return list_ && list_->GetCurrentState() ? list_->GetCurrentState()->index : -1;
}

SelectorMode CSelector::ChooseMode() {
    const CSelectorParams& params = GetSelectorParams();
    const int count = static_cast<int>(list_->items.size());
    if (!IsCreated() || params.rect.width < kLeastSize.width || params.rect.height < kLeastSize.height)
        return SelectorMode::None;
    if (const SelectorGrid grid = FitGrid(params, count); grid.fits) {
        list_->gridColumns = grid.columns;
        list_->gridRows = grid.rows;
        return SelectorMode::Buttons;
    }
    const SelectorGrid list = FitList(params, count);
    list_->listColumns = list.columns;
    list_->listRows = list.rows;
    return list.fits ? SelectorMode::List : SelectorMode::DropList;
}

void CSelector::Build(bool haveItemsChanged) {
    const CSelectorParams& params = GetSelectorParams();
    const bool hasStayed = IsCreated() && GetRect() == params.rect;
    CUiControlBaseParams own(params, ControlKind::Selector);
    own.window.visible = own.window.disabled = own.grayed = false;  // or it would take its controls' input
    Create(own);
    SetNotifyTarget(params.notifyTarget);
    Send({GM_SETRECT, 0, &params.rect});
    look_.elementId = params.frameStyle;

    const SelectorMode mode = ChooseMode();
    // Where the rectangle stays, nobody else paints over what the last form has left.
    if (hasStayed && form_ && params.visible && (mode != mode_ || items_.size() != list_->items.size())) {
        const bool wasVisible = IsVisible();
        Send({GM_SHOW, true});
        CopyToPhysical();
        Present();
        Send({GM_SHOW, wasVisible});
    }
    items_ = list_->items;
    if (std::exchange(mode_, mode) != mode) {
        form_.reset();
        form_ = CSelectorForm::Make(mode, *this);
    }
    CSelectorState state = list_->GetCurrentState() ? *list_->GetCurrentState() : CSelectorState();
    state.locked |= forceLocked || params.locked;
    state.grayed |= forceGrayed || params.grayed;
    if (form_) form_->Update({*list_, params, state, haveItemsChanged});
}

void CSelector::SetSelection(int index, bool present, NotifyKind report) {
    if (!list_) return;
    if (CSelectorState* const state = list_->GetCurrentState()) state->index = index;
    if (form_) form_->Select(index, present);
    if (std::exchange(lastNotifiedIndex_, index) == index || !list_->GetItem(index)) return;
    ReportItem(report, index);
}

void CSelector::Step(int delta, bool present) {
    if (!list_ || list_->items.empty() || (form_ && form_->Step(delta))) return;
    int index = std::clamp(GetIndex() - delta, 0, static_cast<int>(list_->items.size()) - 1);
    while (list_->GetItem(index) && list_->GetItem(index)->disabled) index += delta > 0 ? -1 : 1;
    if (list_->GetItem(index)) SetSelection(index, present);
}

bool CSelector::ReportItem(NotifyKind kind, int index, MessageData data) {
    const CSelectorItem* const item = list_->GetItem(index);
    return Notify({kind, item ? item->value : 0, index, data});
}

bool CSelector::OnControlNotify(CControlNotify& notify) {
    if (!list_ || !form_) return false;
    if (notify.kind == CN_HELP) return ReportItem(CN_HELP, form_->IndexOfHelp(notify), notify.data);
    if (notify.kindCode == ControlKind::PushButton) {
        OnButtonNotify(notify);
    } else if (notify.kind == CN_SELECTED || notify.kind == CN_ITEMSELECT) {
        SetSelection(static_cast<int>(notify.value), true);
    } else if (notify.kind == CN_ITEMCLICK) {
        ReportItem(CN_ITEMCLICK, static_cast<int>(notify.value));
    }
    return false;
}

void CSelector::OnButtonNotify(const CControlNotify& notify) {
    const int index = static_cast<int>(notify.userData);
    if (notify.kind == CN_PRESSED) {
        DebugPrintf("down %i\n", index);
        form_->Select(-1, true);
    } else if (notify.kind == CN_RELEASED) {
        DebugPrintf("select %i\n", index);
        const CSelectorItem* const item = list_->GetItem(index);
        item && !item->disabled ? SetSelection(index, true) : form_->Select(GetIndex(), true);
    } else if (notify.kind == CN_PRESSCANCEL) {
        DebugPrintf("dismissed %i\n", index);
        form_->Select(GetIndex(), true);
    }
}

// Its own window is only seen around a drop list.
bool CSelector::HelpHitTest(Point /*inControl*/, COnlineHelpContent& help) {
    if (mode_ != SelectorMode::DropList) return false;
    ReportItem(CN_HELP, GetIndex(), &help);
    return true;
}

}  // namespace nfgui
