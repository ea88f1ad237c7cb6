#include "nfguipages/items/ParameterTexts.h"

#include "newframeworklib/params/NfLocks.h"
#include "newframeworklib/params/NfParameter.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace nfgui {
namespace {

constexpr const char* kHiddenPassword = "********";  // whatever its length
constexpr uint32_t kNoKeyInToolTips = 2;

}  // namespace

bool IsPassword(const CNfParameter& parameter) {
    return parameter.editStyle == kNfEditPassword;
}

bool IsLongText(const CNfParameter& parameter) {
    return parameter.editStyle == kNfEditLongText || parameter.editStyle == kNfEditLongNumbers;
}

CStringAbbr TitleOf(const CNfParameter& parameter) {
    CStringAbbr title;
    parameter.GetTitleWithoutValue(title);
    return title;
}

CStringAbbr TitleWithValueOf(const CNfParameter& parameter) {
    CStringAbbr title;
    if (IsPassword(parameter)) {
        title = TitleOf(parameter);
        if (!parameter.GetValueText().empty()) title.AppendToAll(std::string(": ") + kHiddenPassword);
    } else {
        parameter.GetTitleWithValue(title);
    }
    return title;
}

std::string BackupTextOf(const CNfParameter& parameter) {
    if (IsPassword(parameter) || parameter.IsProtected()) return kHiddenPassword;
    return parameter.GetDisplayText(1).GetLongestText();
}

std::string ToolTipOf(const CNfParameter& parameter) {
    if (parameter.IsProtected()) return TitleOf(parameter).GetLongestText() + "\n\nProtected";
    std::string text = TitleWithValueOf(parameter).GetLongestText();
    const std::string name = parameter.GetLookupName();
    if (!(parameter.guiFlags & kNoKeyInToolTips) && !name.empty()) text += "\n\n" + name;
    if (parameter.IsGrayed()) {
        text += "\n\nGrayed out because:" + parameter.GetGrayExplanation();
    } else if (parameter.IsModified()) {
        text += "\n\nBackup setting: " + BackupTextOf(parameter);
    }
    return text;
}

std::string PathWithValueOf(const CNfParameter& parameter) {
    const bool tellsValue = parameter.dataType != nfnodata && !IsPassword(parameter) && !parameter.IsProtected();
    return parameter.GetLookupName() + (tellsValue ? "=" + parameter.GetValueText() : "");
}

std::string GrayReasonOf(const CNfParameterMultistringItem& choice) {
    if (!choice.grayed) return {};
    const CNfTextGuard guard("GrayReasonOf");
    return WithGrayReason(choice.GetLongestText(), choice.grayList.DescribeConditions());
}

std::string WithGrayReason(const std::string& text, const std::string& conditions) {
    return text + "\n\nGrayed out because:" + conditions;
}

std::string ToEditText(const std::string& valueText) {
    return AddCarriageReturns(FromEditText(valueText));
}

std::string FromEditText(std::string editText) {
    std::erase(editText, '\r');
    return editText;
}

}  // namespace nfgui
