#include "nfguilib/controls/buttons/RadioButtons.h"

#include "nfcommonlib/threads/DebugPrintf.h"

namespace nfgui {

void CRadioButtons::Create(const CRadioButtonsParams& params) {
    params_ = params;
    pressedIndex_ = selectedIndex_ = -1;
    CUiControlBaseParams base(params, ControlKind::RadioButtons);
    base.window.visible = false;  // so it takes no input from its buttons
    CUiControlBase::Create(base);
}

void CRadioButtons::Destroy() {
    DeleteButtons();
    CUiControlBase::Destroy();
}

CPushButton& CRadioButtons::AddButton(CPushButtonParams params) {
    params.notifyTarget = this;
    params.userData = GetCount();
    params.toggleBehaviour = ToggleBehaviour::ByOwner;
    CPushButton& button = *buttons_.emplace_back(std::make_unique<CPushButton>());
    button.Create(params);
    return button;
}

CPushButton* CRadioButtons::GetButton(int index) const {
    return index >= 0 && index < GetCount() ? buttons_[index].get() : nullptr;
}

void CRadioButtons::SetSelection(int index) {
    selectedIndex_ = index;
    UpdateButtons();
}

int CRadioButtons::GetSelection() const {
    const CPushButton* const button = GetButton(selectedIndex_);
    return button && button->GetButtonMode() == ButtonMode::Push ? -1 : selectedIndex_;
}

void CRadioButtons::UpdateButtons() {
    for (int i = 0; i < GetCount(); ++i) {
        buttons_[i]->SetToggleState(i == selectedIndex_ || i == pressedIndex_);
        buttons_[i]->Redraw(true);
    }
}

bool CRadioButtons::OnControlNotify(CControlNotify& notify) {
    if (notify.kindCode != ControlKind::PushButton) return false;
    const int index = static_cast<int>(notify.userData);
    if (notify.kind == CN_PRESSED || notify.kind == CN_PRESSCANCEL) {
        DebugPrintf(notify.kind == CN_PRESSED ? "buttondown\n" : "buttondismissed\n");
        pressedIndex_ = notify.kind == CN_PRESSED ? index : -1;
        UpdateButtons();
    } else if (notify.kind == CN_RELEASED) {
        DebugPrintf("buttonup\n");
        pressedIndex_ = -1;
        SetSelection(params_.allowDeselect && index == selectedIndex_ ? -1 : index);
        Notify({CN_CHOICE, selectedIndex_, index, GetButton(index)});
    } else if (notify.kind == CN_RCLICK) {
        Notify({CN_RCLICK, index, selectedIndex_, GetButton(index)});
    }
    return false;
}

}  // namespace nfgui
