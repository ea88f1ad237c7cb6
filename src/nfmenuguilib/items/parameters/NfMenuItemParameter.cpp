#include "nfmenuguilib/items/parameters/NfMenuItemParameter.h"

#include <algorithm>

#include "newframeworklib/params/NfParameter.h"
#include "nfcommonlib/data/numbers/Colours.h"
#include "nfguipages/items/ParameterTexts.h"
#include "nfmenuguilib/tree/NfMenu.h"

namespace nfgui {
namespace {

int64_t RangeOf(const CNfParameter& parameter) {
    return int64_t{parameter.maxValue} - parameter.minValue;
}

float FractionOf(const CNfParameter& parameter, int64_t raw) {
    const auto range = static_cast<double>(RangeOf(parameter));
    return range == 0 ? 0 : static_cast<float>(static_cast<double>(raw - parameter.minValue) / range);
}

int32_t Clamped(const CNfParameter& parameter, int64_t raw) {
    const auto [low, high] = std::minmax<int64_t>({parameter.minValue, parameter.maxValue});
    return static_cast<int32_t>(std::clamp(raw, low, high));
}

}  // namespace

bool IsGreyOrProtected(const CNfParameter& parameter) {
    return parameter.IsGrayed() || parameter.IsProtected();
}

bool IsOpenToOperator(const CNfParameter& parameter) {
    return parameter.IsEditable() && !IsGreyOrProtected(parameter);
}

void ExplainInactive(CNfMenu& menu, const CNfParameter& parameter, const CStringAbbr& heading) {
    if (!IsGreyOrProtected(parameter)) return;
    menu.ShowHint(WithGrayReason(heading.GetLongestText(), parameter.GetGrayExplanation()));
}

CNfMenuItemParameter::CNfMenuItemParameter(CNfParameter& parameter) : parameter_(parameter) {}

int32_t CNfMenuItemParameter::GetValue() const {
    return parameter_.IsProtected() ? parameter_.minValue.load() : parameter_.GetValue();
}

int32_t CNfMenuItemParameter::GetStoredValue() const {
    return parameter_.IsProtected() ? parameter_.minValue.load() : parameter_.GetStoredValue();
}

std::string CNfMenuItemParameter::GetValueText() const {
    return parameter_.IsProtected() ? "" : parameter_.GetDisplayText().GetLongestText();
}

bool CNfMenuItemParameter::ShowsModified() const {
    return !parameter_.IsProtected() && parameter_.IsModified();
}

CStringAbbr CNfMenuItemParameter::GetTitle() const {
    return TitleOf(parameter_);
}

void CNfMenuItemParameter::OnLeave() {
    if (!IsShown()) async_.Unsubscribe();
    CNfMenuPage::OnLeave();
}

void CNfMenuItemParameter::OnRight() {
    ExplainInactive(*GetOwnerMenu(), parameter_, TitleWithValueOf(parameter_));
}

void CNfMenuItemParameter::OnParameterChangedInGui() {
    Refresh();
    RefreshChildren();
}

CNfMenuLineContent CNfMenuItemParameter::DescribeLine(MenuLineKind kind) const {
    return {.text = TitleWithValueOf(parameter_),
            .kind = kind,
            .inactive = IsInactive(),
            .styleIndex = parameter_.lineStyle};
}

CNfMenuLineContent CNfMenuItemParameter::DescribeBar() const {
    CNfMenuLineContent bar = DescribeLine(MenuLineKind::Bar);
    bar.barValue = FractionOf(parameter_, GetValue());
    bar.modified = DiffersFromBackup();
    if (bar.modified) bar.barReference = FractionOf(parameter_, GetStoredValue());
    return bar;
}

// A short range takes more detents for a step, so that a flick of the knob does not cross all of it.
int CNfMenuItemParameter::GetGearRatioForRange() const {
    return static_cast<int>(std::clamp<int64_t>(100 / std::max<int64_t>(RangeOf(parameter_), 1), 1, 4));
}

void CNfMenuItemParameter::SetValue(CNfParameter& parameter, int64_t raw) {
    parameter.SetValue(AsSender(), Clamped(parameter, raw), NF_CLIENT);
}

int32_t CNfMenuItemParameter::GetValueMovedBy(int64_t steps) const {
    return Clamped(parameter_, GetValue() + (RangeOf(parameter_) < 0 ? -steps : steps));
}

// --- Text ------------------------------------------------------------------------------------------------------------

bool CNfMenuItemText::IsSelectable() const {
    return !TitleWithValueOf(GetParameter()).IsEmpty();
}

void CNfMenuItemText::Paint() {
    CNfMenuLineContent line = DescribeLine(MenuLineKind::Plain);
    if (const uint32_t colour = GetParameter().GetColour(); colour != kNfNoColour) {
        line.customColours = TextColourPair{.text = SwapRedBlue(colour)};
    }
    PaintLine(line);
}

void CNfMenuItemText::OnRight() {
    if (IsInactive()) return CNfMenuItemParameter::OnRight();
    GetOwnerMenu()->ShowHint(TitleWithValueOf(GetParameter()).GetLongestText());
}

// --- Toggle ----------------------------------------------------------------------------------------------------------

void CNfMenuItemToggle::Paint() {
    CNfMenuLineContent line = DescribeLine(MenuLineKind::Check);
    line.text = GetTitle();
    line.ticked = GetValue() != 0;
    line.modified = DiffersFromBackup();
    PaintLine(line);
}

void CNfMenuItemToggle::OnRight() {
    if (!MayChange()) return ExplainInactive(*GetOwnerMenu(), GetParameter(), GetTitle());
    SetValue(GetParameter(), GetValue() == 0 ? 1 : 0);
    Refresh();
}

}  // namespace nfgui
