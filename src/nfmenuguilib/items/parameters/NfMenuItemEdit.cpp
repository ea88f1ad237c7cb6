#include "nfmenuguilib/items/parameters/NfMenuItemEdit.h"

#include "newframeworklib/params/NfParameter.h"
#include "nfguipages/items/ParameterTexts.h"
#include "nfmenuguilib/items/parameters/NfMenuItemParameter.h"

namespace nfgui {
namespace {

constexpr int kLabelCharacters = 8;

}  // namespace

CNfMenuItemEdit::CNfMenuItemEdit(CNfParameter& parameter, CNfMenuDisplay& display)
    : CNfMenuOSK(*this, TitleOf(parameter).GetByLength(kLabelCharacters), display), parameter_(parameter) {}

bool CNfMenuItemEdit::IsSubMenu() {
    return IsOpenToOperator(parameter_);
}

void CNfMenuItemEdit::Paint() {
    CNfMenuLineContent line = {.text = TitleWithValueOf(parameter_),
                               .kind = MenuLineKind::Edit,
                               .inactive = IsGreyOrProtected(parameter_),
                               .hintWhenCut = true,
                               .styleIndex = parameter_.lineStyle};
    if (IsPassword(parameter_)) {
        if (TitleOf(parameter_).IsEmpty()) line.text = std::string(GetText(*this).size(), '*');
    } else if (parameter_.HoldsText()) {
        line.text = TitleOf(parameter_);
        line.hintText = FromEditText(GetText(*this));
        line.alwaysHint = !line.hintText.empty();
    }
    PaintLine(line);
}

void CNfMenuItemEdit::OnRight() {
    ExplainInactive(*GetOwnerMenu(), parameter_, TitleWithValueOf(parameter_));
}

int CNfMenuItemEdit::GetMaxLength(CNfMenuOSK&) {
    return parameter_.maxTextLength;
}

std::string CNfMenuItemEdit::GetText(CNfMenuOSK&) {
    return parameter_.IsProtected() ? "" : ToEditText(parameter_.GetValueText());
}

void CNfMenuItemEdit::OnTextAccepted(CNfMenuOSK&, const std::string& text) {
    if (IsOpenToOperator(parameter_)) parameter_.SetValueText(async_.AsSender(), FromEditText(text), NF_CLIENT);
}

}  // namespace nfgui
