#include "nfguipages/pages/entry/VoDivPage_EditAdjust.h"

#include "newframeworklib/params/NfParameter.h"
#include "nfcommonlib/system/settings/SettingsFile.h"
#include "nfguilib/controls/keyboard/OnScreenKeyboard.h"
#include "nfguilib/skins/SkinBase.h"
#include "nfguilib/text/DrawText.h"
#include "nfguipages/items/ParameterTexts.h"

namespace nfgui {
namespace {

constexpr int kEditTypeFace = 31;
constexpr int kEntryTypeFace = 5;
constexpr int kLabelCharacters = 12;
constexpr double kKeyboardAspect = 1.75;

}  // namespace

void SetKeyboardOptionsForParameter(const CNfParameter& parameter, COnScreenKeyboardParams& params) {
    const int style = parameter.editStyle;
    if (parameter.Has(NfFlag::LowerCaseEntry) || style == kNfEditUrl || style == kNfEditPassword)
        params.initialShift = OskShift::Small;
    if (style == kNfEditCapitals) params.initialShift = OskShift::Capitals;
    if (parameter.Has(NfFlag::DigitsFirst) || style == kNfEditNumber || style == kNfEditLongNumbers) {
        params.initialPage = OskPage::Numbers;
    }
    params.colonForApostrophe = style == kNfEditUrl || style == kNfEditPath;
    params.backslashForSemicolon = style == kNfEditPath;
    params.multiLine = style == kNfEditLongText || style == kNfEditLongNumbers;
}

bool CVoDivPage_EditAdjust::Serves(const CNfParameter* parameter) {
    if (!parameter) return false;
    return parameter->controlType == nfedit || (parameter->controlType == nftext && parameter->key == "presetname");
}

CStringAbbr CVoDivPage_EditAdjust::GetTitle() const {
    return MakeTitle("Edit");
}

void CVoDivPage_EditAdjust::CreateAdjustItems() {
    const CNfParameter& parameter = *GetAdjustedParameter();
    if (parameter.controlType != nfedit) {
        startText_ = GetHost().TakeEditText();
    } else if (!parameter.IsProtected()) {
        startText_ = ToEditText(parameter.GetValueText());
    }
    CPageLayoutItem& edit = AddControl(ItemKind::EditBox, "edit");
    edit.SetText(startText_);
    edit.SetTypeFace(GetSkin().GetTypeFace(kEditTypeFace));
    CEditBoxParams& box = *edit.GetEditBoxParams();
    box.maxLength = parameter.maxTextLength;
    box.multiLine = IsLongText(parameter);
    box.password = IsPassword(parameter);

    if (const CStringAbbr caption = GetHost().GetEditTitle(); !caption.IsEmpty()) {
        CPageLayoutItem& label = AddControl(ItemKind::StaticText, "label");
        label.SetText(caption.GetByLength(kLabelCharacters));
        label.SetTypeFace(GetSkin().GetTypeFace(kEntryTypeFace));
    }

    COnScreenKeyboardParams& keyboard = *AddControl(ItemKind::Keyboard, "osk").GetOnScreenKeyboardParams();
    keyboard.editBox = edit.GetEditBox();
    keyboard.settingsFile = GetIniFile();
    keyboard.mouseSwipe = false;
    keyboard.preview = !box.password;
    SetKeyboardOptionsForParameter(parameter, keyboard);
}

void CVoDivPage_EditAdjust::OnNamedNotify(const std::string& name, CControlNotify& notify) {
    if (name == "edit") {
        FindControl("osk")->GetOnScreenKeyboard()->SendNotify(notify);
    } else if (name == "osk" && notify.kind == CN_CLICKED && notify.value == kOskDone) {
        FinishTextEntry();
    }
}

void CVoDivPage_EditAdjust::FinishTextEntry() {
    CVoDivPageHost& host = GetHost();
    CNfParameter& parameter = *GetAdjustedParameter();
    const std::string text = FindControl("edit")->GetTextString();
    if (parameter.controlType != nfedit) {
        host.SetEditText(text);
    } else if (text != startText_ && !parameter.IsGrayed() && !parameter.IsProtected()) {
        parameter.SetValueText(nullptr, FromEditText(text), NF_CLIENT);
    }
    host.CloseAdjustPage();
}

// --- Layout ----------------------------------------------------------------------------------------------------------

void CVoDivPage_EditAdjust::Layout(const Rect& area, bool first) {
    if (!GetAdjustedParameter()) return;
    const auto [row, keyboard] = SplitOffKeyboard(area.Shrunk(Insets::All(1)));
    PlaceControl("edit", PlaceLabel(row), Element::EditBox);
    PlaceControl("osk", keyboard, Element::Default);
    ShowControls(first);
    if (first) FindControl("edit")->GetEditBox()->MoveCaretToTextEnd();
}

// In a tall area the keyboard keeps its shape, and a long text gets the height that is left.
RectPair CVoDivPage_EditAdjust::SplitOffKeyboard(const Rect& area) const {
    if (area.width >= 6 * area.height) return SplitRectAcrossRatio(area, 0.5f, 5);
    const bool isLong = IsLongText(*GetAdjustedParameter()) && area.width < 5 * area.height;
    int rowHeight = CDPI::Scaled(16) + 28;
    if (isLong) rowHeight += GetTypeFaceHeight(GetSkin().GetTypeFace(kEditTypeFace));

    Rect block = area;
    if (const int spare = area.height - rowHeight - static_cast<int>(area.width / kKeyboardAspect); spare > 0) {
        if (isLong) {
            rowHeight += spare;
        } else {
            block = area.Shrunk({0, spare / 2, 0, spare / 2});
        }
    }
    const auto [row, keyboard] = SplitRectDown(block, rowHeight, 0);
    return {row.Shrunk(Insets::All(5)), keyboard};
}

Rect CVoDivPage_EditAdjust::PlaceLabel(const Rect& row) {
    const CPageLayoutItem* const label = FindControl("label");
    if (!label) return row;
    const int width = CDrawText::GetTextSize(*label->GetStaticTextBuffer(), label->GetTextString()).width + 30;
    const auto [labelRect, rest] = SplitRectAcross(row, width, 2);
    PlaceControl("label", labelRect, Element::Plain);
    return rest;
}

}  // namespace nfgui
