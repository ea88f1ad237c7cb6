#include "nfguipages/items/controls/ItemControl.h"

#include <utility>

#include "nfguilib/dialogs/GlMessageBox.h"
#include "nfguilib/skins/ControlBitmapLib.h"
#include "nfguilib/skins/SkinBase.h"
#include "nfguilib/windows/VirtualWindowManager.h"
#include "nfguipages/items/ParameterTexts.h"
#include "nfguipages/items/controls/ItemControls.h"

namespace nfgui {
namespace {

struct ControlType {
    int type;
    std::unique_ptr<CItemControl> (*make)(CVoDivItem&);
};

constexpr ControlType kControlTypes[] = {
    {nfslider, MakeSliderControl},   {nftoggle, MakeToggleControl}, {nfmultistring, MakeChoiceControl},
    {nfedit, MakeEditControl},       {nftext, MakeTextControl},     {nfcommand, MakeCommandControl},
    {nfcoupler, MakeCouplerControl},
};

constexpr int kAnswerYes = 2;
constexpr int kAnswerNo = 0;

}  // namespace

std::unique_ptr<CItemControl> CItemControl::Make(CVoDivItem& item) {
    const CNfParameter* const parameter = item.GetParameter();
    if (!parameter) return item.GetParams().heading.IsEmpty() ? nullptr : MakeTextControl(item);
    for (const ControlType& row : kControlTypes) {
        if (row.type == parameter->controlType) return row.make(item);
    }
    return nullptr;
}

// --- Place and look --------------------------------------------------------------------------------------------------

const CSkinBase& CItemControl::GetSkin() const {
    return *GetParams().manager->GetSkin();
}

Rect CItemControl::GetControlRect() const {
    const Rect face = item_.GetRect();
    return face.IsEmpty() ? Rect{} : face.Grown(GetSkin().GetFrame(element_, face.GetSize()).secondInsets);
}

void CItemControl::FillParams(CUiControlParams& params) {
    params.manager = GetParams().manager;
    params.parent = GetParams().parent;
    params.rect = GetControlRect();
    params.notifyTarget = &item_;
    params.visible = GetParams().visible;
    params.drawOnCreate = false;
    params.elementId = element_;
    params.textSize = item_.GetTextSize();
    params.tooltipsEnabled = GetSettings().toolTips;
    params.popupCursor = GetSettings().cursor;
    if (!item_.GetParameter()) return;
    params.locked = isLocked_ = IsLocked();
    params.grayed = isGrayed_ = item_.IsDisabled();
    params.highlightDifferent = IsShownModified();
    params.toolTipText = ToolTipOf(GetParameter());
}

void CItemControl::Place() {
    const Rect rect = GetControlRect();
    CUiControlBase& control = GetControl();
    control.Send({GM_SETRECT, 0, &rect});
    control.Send({GM_SETTEXTSIZE, item_.GetTextSize()});
    control.Send({GM_REDRAW});
}

void CItemControl::SetVisible(bool visible) {
    GetControl().Send({GM_SHOW, visible});
}

// --- Following the parameter -----------------------------------------------------------------------------------------

bool CItemControl::IsLocked() const {
    if (GetParameter().controlType == nftext) return false;  // there is nothing to change, but a text to copy
    return !item_.IsEditable() || (item_.IsDisabled() && !TellsReason());
}

void CItemControl::UpdateState() {
    CUiControlBase& control = GetControl();
    if (std::exchange(isGrayed_, item_.IsDisabled()) != item_.IsDisabled()) control.Send({GM_SETGRAYED, isGrayed_});
    if (std::exchange(isLocked_, IsLocked()) != IsLocked()) control.Send({GM_DISABLE, isLocked_});
    control.SetToolTipText(ToolTipOf(GetParameter()));
}

void CItemControl::Update() {
    TakeValue();
    UpdateState();
    GetControl().Send({GM_REDRAW, true});
}

int32_t CItemControl::GetShownValue() const {
    return GetParameter().IsProtected() ? GetParameter().minValue.load() : GetParameter().GetValue();
}

int32_t CItemControl::GetShownReference() const {
    return GetParameter().IsProtected() ? GetParameter().minValue.load() : GetParameter().GetStoredValue();
}

bool CItemControl::IsShownModified() const {
    return !GetParameter().IsProtected() && GetParameter().IsModified();
}

// --- Input -----------------------------------------------------------------------------------------------------------

void CItemControl::ShowGrayReason() {
    if (item_.IsDisabled()) GetControl().ShowToolTip(ToolTipOf(GetParameter()), true);
}

bool CItemControl::SetValue(int32_t raw) {
    const Watched item(&item_);
    GetParameter().SetValue(item_.GetSender(), raw, NF_CLIENT);
    return item != nullptr;
}

bool CItemControl::ConfirmChange() {
    const CNfParameter& parameter = GetParameter();
    CGlMessageBoxParams box;
    box.owner = GetParams().manager->GetPhysicalWindow();
    box.caption = "Confirmation Required";
    box.text = TitleOf(parameter).GetLongestText() + "\n";
    if (!parameter.confirmText.empty()) box.text += "\n" + parameter.confirmText + "\n\n";
    box.text += "Are you sure?";
    box.buttons = {{"Yes", kAnswerYes}, {"No", kAnswerNo}};
    box.defaultButton = 1;
    box.escapeResult = kAnswerNo;
    if (parameter.confirmIcon != 0) box.pictureId = static_cast<SkinPicture>(parameter.confirmIcon.load());
    box.cursor = GetSettings().cursor;
    box.cursorHideDelayMs = GetSettings().cursorHideDelayMs;

    const Watched item(&item_);
    return RunGlMessageBox(box) == kAnswerYes && item && !item->IsDisabled();
}

void CItemControl::ExecuteCommand() {
    if (GetParameter().confirmMode == kNfConfirmAlways && !ConfirmChange()) return;
    const Watched item(&item_);
    CVoDivItemCallback* const callback = GetParams().callback;
    if (callback && !callback->OnBeforeCommand(GetParameter())) return;
    if (item) GetParameter().TriggerCommand(item_.GetSender());
}

}  // namespace nfgui
