#include "nfcommonlib/data/numbers/Colours.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfguilib/controls/edit/EditBox.h"
#include "nfguilib/controls/pictures/StaticTextControl.h"
#include "nfguilib/messages/GuiSession.h"
#include "nfguilib/skins/SkinBase.h"
#include "nfguipages/items/ParameterTexts.h"
#include "nfguipages/items/controls/ItemControl.h"
#include "nfguipages/items/controls/ItemControls.h"

namespace nfgui {
namespace {

constexpr int kLongTextDelayMs = 10000;  // a long text is not sent while somebody thinks about its next word
constexpr int kLargeFixedPitch = 31;

const CTypeFace* TypeFaceOf(const CVoDivItem& item, const CSkinBase& skin, int usualKind) {
    const CNfParameter* const parameter = item.GetParameter();
    int kind = usualKind;
    if (parameter && parameter->Has(NfFlag::Monospace)) {
        kind = parameter->Has(NfFlag::Monospace2) ? TypeFaceKind::kFixedPitch : kLargeFixedPitch;
    }
    return skin.GetTypeFace(kind, item.GetTextSize());
}

// A heading, a text of the engine, or on a touch screen a text that is typed on another page.
class CTextControl final : public CItemControl {
public:
    CTextControl(CVoDivItem& item, Element element) : CItemControl(item, element) {}

    CUiControlBase& GetControl() const override { return *text_; }

    void Create() override {
        TakeValue();
        CStaticTextControlParams params = text_->GetControlParams();
        FillParams(params);
        params.textBuffer.typeFace = GetTypeFace();
        params.textBuffer.lines = TextLines::Wrapped;
        params.textBuffer.fit = TextFit::ShrinkThenShorten;
        params.onButton = true;  // pages and the header are dark panels
        text_->Create(params);
    }

    void Place() override {
        text_->Send({GM_SETTYPEFACE, 0, GetTypeFace()});
        CItemControl::Place();
    }

    bool OnNotify(CControlNotify& notify) override {
        if (!item_.GetParameter()) return false;
        if (notify.kind == CN_RELEASED) OnTap();
        if (notify.kind == CN_DBLCLICK && !IsEntry() && item_.IsEditable() && !item_.IsDisabled()) ExecuteCommand();
        return true;
    }

private:
    bool TellsReason() const override { return true; }
    bool IsEntry() const { return GetParameter().controlType == nfedit; }
    const CTypeFace* GetTypeFace() const { return TypeFaceOf(item_, GetSkin(), TypeFaceKind::kCaption); }

    void TakeValue() override {
        CStaticTextControlParams& params = text_->GetControlParams();
        if (!item_.GetParameter()) {
            params.textBuffer.text = GetParams().heading;
            return;
        }
        params.textBuffer.text = TitleWithValueOf(GetParameter());
        if (GetParameter().Has(NfFlag::OneLine)) {
            for (std::string& variant : params.textBuffer.text.Variants) CutAtLineEnd(variant);
        }
        const uint32_t colour = GetParameter().GetColour();
        params.ownColours = colour != kNfNoColour && !item_.IsDisabled();
        params.textBuffer.textColour = SwapRedBlue(colour);
        params.textBuffer.shadowColour = 0;
    }

    void OnTap() {
        if (item_.IsDisabled()) return ShowGrayReason();
        CVoDivItemCallback* const callback = GetParams().callback;
        if (!IsEntry() || !callback) return;
        callback->SetEditTitle(TitleOf(GetParameter()));
        callback->OnItemAdjust(&GetParameter());
    }

    const std::unique_ptr<CStaticTextControl> text_ = std::make_unique<CStaticTextControl>();
};

// Only what the operator has typed is ever written to the parameter, and a change from elsewhere waits until it is.
class CEditControl final : public CItemControl {
public:
    explicit CEditControl(CVoDivItem& item) : CItemControl(item, Element::EditBox) {}
    ~CEditControl() override { Commit(); }

    CUiControlBase& GetControl() const override { return *box_; }

    void Create() override {
        const CNfParameter& parameter = GetParameter();
        CEditBoxParams params;
        FillParams(params);
        params.typeFace = GetTypeFace();
        params.text = GetValueText();
        params.password = IsPassword(parameter);
        params.maxLength = parameter.maxTextLength;
        if (IsLongText(parameter)) {
            params.multiLine = true;
            params.topAlignMultiLine = !parameter.Has(NfFlag::OneLine);
            if (!parameter.Has(NfFlag::ShortText)) params.changeDelayMs = kLongTextDelayMs;
        }
        if (!parameter.Has(NfFlag::NoLabel)) {
            params.label = TitleOf(parameter);
            params.label.AppendToAll(": ");
        }
        params.extraMenuEntries = {{.separator = true}, {.text = MakeTitle("Copy Path"), .value = kCopyPath}};
        box_->Create(params);
        agreedText_ = box_->GetText();
    }

    void Place() override {
        box_->Send({GM_SETTYPEFACE, 0, GetTypeFace()});
        CItemControl::Place();
    }

    bool OnNotify(CControlNotify& notify) override {
        if (notify.kind == CN_TEXTCHANGED && Commit()) box_->HasFocus() ? UpdateState() : Update();
        if (notify.kind == CN_SELECTED) SetClipboardText(GetParameter().GetLookupName());
        if (notify.kind == CN_EDITKEY) OnKey(static_cast<int>(notify.value));
        return true;
    }

private:
    const CTypeFace* GetTypeFace() const { return TypeFaceOf(item_, GetSkin(), TypeFaceKind::kUnsmoothed); }
    std::string GetValueText() const {
        return GetParameter().IsProtected() ? "" : ToEditText(GetParameter().GetValueText());
    }

    void TakeValue() override {
        if (box_->GetText() != agreedText_ && !item_.IsDisabled()) return;
        box_->SetText(GetValueText());
        agreedText_ = box_->GetText();
    }

    // False when the item is gone afterwards.
    bool Commit() {
        if (box_->GetText() == agreedText_ || item_.IsDisabled()) return true;
        agreedText_ = box_->GetText();
        const Watched item(&item_);
        GetParameter().SetValueText(item_.GetSender(), FromEditText(agreedText_), NF_CLIENT);
        return item != nullptr;
    }

    void OnKey(int key) {
        if (key == kKeyTab && GetParams().pageCallback) {
            GetParams().pageCallback->FocusStep(item_, GetModifierKeys() & kShiftBit ? -1 : 1);
        } else if (key == kKeyReturn && IsLongText(GetParameter()) && !GetParameter().Has(NfFlag::OneLine)) {
            box_->TypeLineFeed();
        } else if (key == kKeyReturn && Commit()) {
            Update();
        }
    }

    const std::unique_ptr<CEditBox> box_ = std::make_unique<CEditBox>();
    std::string agreedText_;  // the last that came from the parameter or went to it
};

}  // namespace

std::unique_ptr<CItemControl> MakeTextControl(CVoDivItem& item) {
    return std::make_unique<CTextControl>(item, Element::Plain);
}

std::unique_ptr<CItemControl> MakeEditControl(CVoDivItem& item) {
    if (item.GetParams().editAsText && item.IsEditable()) return std::make_unique<CTextControl>(item, Element::Well);
    return std::make_unique<CEditControl>(item);
}

}  // namespace nfgui
