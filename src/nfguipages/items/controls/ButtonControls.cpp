#include "nfguilib/controls/buttons/PushButton.h"
#include "nfguipages/items/ParameterTexts.h"
#include "nfguipages/items/controls/ItemControl.h"
#include "nfguipages/items/controls/ItemControls.h"

namespace nfgui {
namespace {

constexpr int kLampRoomPixels = 40;

class CButtonControl : public CItemControl {
public:
    explicit CButtonControl(CVoDivItem& item)
        : CItemControl(item, item.GetParams().keyFace ? Element::Key : Element::Button) {}

    CUiControlBase& GetControl() const override { return *button_; }

    void Create() override {
        CPushButtonParams params;
        FillParams(params);
        FillButtonParams(params);
        if (GetParams().pageCallback && GetParams().tag != 0) {
            GetParams().pageCallback->OnItemControlParams(item_, GetParams().tag, params);
        }
        button_->Create(params);
    }

protected:
    virtual void FillButtonParams(CPushButtonParams& params) const = 0;
    bool TellsReason() const override { return GetParams().pressShowsReason; }

    const std::unique_ptr<CPushButton> button_ = std::make_unique<CPushButton>();
};

class CCommandControl final : public CButtonControl {
public:
    using CButtonControl::CButtonControl;

    bool OnNotify(CControlNotify& notify) override {
        if (notify.kind != CN_CLICKED) return false;
        item_.IsDisabled() ? ShowGrayReason() : ExecuteCommand();
        return true;
    }

private:
    void FillButtonParams(CPushButtonParams& params) const override {
        params.text = TitleWithValueOf(GetParameter());
        params.highlightDifferent = false;
    }

    // Its page may have given it a symbol in place of the title.
    void TakeValue() override {
        CPushButtonParams& params = button_->GetControlParams();
        if (!params.hasImage) params.text = TitleWithValueOf(GetParameter());
    }
};

class CToggleControl final : public CButtonControl {
public:
    using CButtonControl::CButtonControl;

    bool OnNotify(CControlNotify& notify) override {
        if (notify.kind != CN_RELEASED) return false;
        item_.IsDisabled() ? ShowGrayReason() : Switch(!button_->GetToggleState());
        return true;
    }

private:
    void FillButtonParams(CPushButtonParams& params) const override {
        params.buttonMode = ButtonMode::Check;  // by its face alone, a switch could not be told from a command
        params.indicatorValue = LampColour::kGreen;
        params.indicatorSize = CDPI::Scaled(kLampRoomPixels);
        params.toggleBehaviour = ToggleBehaviour::ByOwner;
        params.text = TitleOf(GetParameter());
        params.initialToggle = GetShownValue() != 0;
        params.referenceToggle = GetShownReference() != 0;
    }

    void TakeValue() override {
        button_->GetControlParams().text = TitleOf(GetParameter());
        button_->SetHighlightDifferent(IsShownModified());
        button_->SetReferenceValue(GetShownReference() != 0);
        button_->SetToggleState(GetShownValue() != 0);
    }

    void Switch(bool on) {
        const int mode = GetParameter().confirmMode;
        const bool asks = mode == kNfConfirmAlways || mode == (on ? kNfConfirmOn : kNfConfirmOff);
        if ((!asks || ConfirmChange()) && SetValue(on)) Update();
    }
};

}  // namespace

std::unique_ptr<CItemControl> MakeToggleControl(CVoDivItem& item) {
    return std::make_unique<CToggleControl>(item);
}

std::unique_ptr<CItemControl> MakeCommandControl(CVoDivItem& item) {
    return std::make_unique<CCommandControl>(item);
}

}  // namespace nfgui
