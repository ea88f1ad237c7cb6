#pragma once

#include <memory>
#include <vector>

#include "nfguilib/controls/buttons/PushButton.h"

namespace nfgui {

struct CRadioButtonsParams : CUiControlParams {
    bool allowDeselect = false;  // a click on the selected button leaves none selected
};

// Idle. Owns push buttons of which at most one is selected; it draws nothing and takes no room itself.
//
// Reports CN_CHOICE (value: the selection; second value: the button that was clicked) and CN_RCLICK (the other way
// round), with the CPushButton as data.
class CRadioButtons : public CUiControlBase {
public:
    void Create(const CRadioButtonsParams& params);
    void Destroy() override;

    CPushButton& AddButton(CPushButtonParams params);
    void DeleteButtons() { buttons_.clear(); }
    CPushButton* GetButton(int index) const;  // null when out of range
    int GetCount() const { return static_cast<int>(buttons_.size()); }

    void SetSelection(int index);
    int GetSelection() const;  // -1 also for a plain push button
    CRadioButtonsParams& GetControlParams() { return params_; }

    bool OnControlNotify(CControlNotify& notify) override;

private:
    void UpdateButtons();

    CRadioButtonsParams params_;
    std::vector<std::unique_ptr<CPushButton>> buttons_;
    int pressedIndex_ = -1;
    int selectedIndex_ = -1;
};

}  // namespace nfgui
