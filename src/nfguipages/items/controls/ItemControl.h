#pragma once

#include <memory>

#include "newframeworklib/params/NfParameter.h"
#include "nfguilib/controls/UiControlBase.h"
#include "nfguipages/base/VoDivPageHost.h"
#include "nfguipages/base/VoDivPageSettings.h"
#include "nfguipages/items/VoDivItem.h"

namespace nfgui {

// The half of an item that depends on the parameter's control type: one control of the toolkit, which it creates,
// keeps in step with the parameter, and whose input it turns into changes.
class CItemControl {
public:
    static std::unique_ptr<CItemControl> Make(CVoDivItem& item);  // null for a type that has no control
    virtual ~CItemControl() = default;

    virtual void Create() = 0;
    virtual CUiControlBase& GetControl() const = 0;
    virtual void Place();  // to the item's rectangle
    virtual void SetVisible(bool visible);
    virtual void Present() { GetControl().Present(); }
    virtual void Update();  // takes over all that the parameter says now, and shows it
    virtual bool OnNotify(CControlNotify& notify) = 0;
    virtual bool HandleWheel(int /*steps*/) { return false; }
    virtual void MoveBy(int /*change*/) {}                // raw units, by the wheel; may delete the item
    virtual bool DependsOnList() const { return false; }  // it is made anew when the choices or the range change

protected:
    CItemControl(CVoDivItem& item, Element element) : item_(item), element_(element) {}

    // For Update, which redraws afterwards.
    virtual void TakeValue() {}
    // A control that cannot be used looks grey and still takes a press, in order to tell why.
    virtual bool TellsReason() const { return false; }

    void FillParams(CUiControlParams& params);
    Rect GetControlRect() const;
    void UpdateState();
    void ShowGrayReason();

    // These may delete the item, and this with it; they return false then.
    bool SetValue(int32_t raw);
    bool ConfirmChange();  // false also when the operator says no
    void ExecuteCommand();

    CNfParameter& GetParameter() const { return *item_.GetParameter(); }
    const CVoDivItemParams& GetParams() const { return item_.GetParams(); }
    const CVoDivPageSettings& GetSettings() const { return *GetParams().settings; }
    const CSkinBase& GetSkin() const;
    // A protected parameter shows its minimum, and never as modified.
    int32_t GetShownValue() const;
    int32_t GetShownReference() const;
    bool IsShownModified() const;

    CVoDivItem& item_;

private:
    bool IsLocked() const;

    const Element element_;
    bool isLocked_ = false;  // as the control was told
    bool isGrayed_ = false;
};

}  // namespace nfgui
