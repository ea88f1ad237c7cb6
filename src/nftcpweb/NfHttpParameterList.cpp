#include "newframeworklib/params/NfLocks.h"
#include "newframeworklib/params/NfParameterKinds.h"
#include "newframeworklib/settings/NfTreeSettings.h"
#include "newframeworklib/tree/NfCoreDescriptor.h"
#include "newframeworklib/tree/NfObjectServer.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nftcpweb/Html.h"
#include "nftcpweb/NfHttp.h"
#include "nftcpweb/ParameterTexts.h"
#include "nftcpweb/server/WebConnection.h"
#include "platform/text/TextCodec.h"
#include "platform/threads/Clock.h"

namespace {

constexpr int kRowsPerPiece = 32;
constexpr uint32_t kPauseMs = 10;  // after each piece, for threads that matter more
constexpr int kLongestValue = 24, kCutValue = 23;
constexpr int kDisplayWidth = 20, kCategoryWidth = 15;

std::string Cell(const std::string& markup) {
    return "<td>" + markup + "</td>\n";
}

// Of a text that may have no blanks and be wider than the window.
std::string LongCell(const std::string& markup) {
    return "<td class=\"long\">" + markup + "</td>\n";
}

std::string TitleOrNull(const CNfTitle* title) {
    const CNfTextGuard guard("TitleOrNull");
    return title ? HtmlText(title->first.GetLongestText()) : "NULL";
}

std::string FlagsOf(const CNfParameter& p) {
    const struct {
        bool isSet;
        const char* name;
    } flags[] = {
        {p.IsProtected(), "Prot "},
        {p.Has(NfFlag::NoLoad), "!Ld "},
        {p.Has(NfFlag::NoSave), "!Sv "},
        {p.Has(NfFlag::ReadOnly), "R/O "},
        {!p.Has(NfFlag::Visible), "Inv "},
        {p.IsGrayed(), "Gry "},
        {p.Has(NfFlag::xPreset), "!Pst "},
        {p.Has(NfFlag::Volatile), "Vle "},
        {p.GetLinkMaster() != nullptr, "SLnk "},
        {p.Has(NfFlag::FrontPanelOnly), "LocX "},
        {p.Has(NfFlag::NotOnFrontPanel), "RemX "},
    };
    std::string out;
    for (const auto& flag : flags) out += flag.isSet ? flag.name : "";
    return out;
}

std::string ValueCell(const CNfParameter& parameter, WebLogins logins) {
    if (parameter.IsProtected()) return "Protected";
    std::string value = GetWebValueText(parameter, logins);
    if (platform::FirstLetters(value, kLongestValue) != value) value = platform::FirstLetters(value, kCutValue) + "...";
    return HtmlText(value);
}

std::string Row(const std::string& hostPrefix, const CNfParameter& parameter, WebLogins logins) {
    const std::string name = parameter.GetLookupName();
    const auto greyed = [&parameter](const std::string& text) {
        return parameter.IsGrayed() ? "<font color=\"gray\">" + text + "</font>" : text;
    };
    return "<tr>\n" + Cell(greyed(std::to_string(parameter.index))) +
           LongCell(HtmlLinkTo(hostPrefix + "/parameter" + UrlPath(name), name)) +
           LongCell(ValueCell(parameter, logins)) + Cell(std::to_string(parameter.visListIndex)) +
           Cell(parameter.GetControlTypeName()) + Cell(parameter.GetDataTypeName()) +
           LongCell(greyed(HtmlText(GetWebTitleWithValue(parameter, logins).GetByLength(kDisplayWidth)))) +
           Cell(HtmlText(parameter.groupTitle.first.GetByLength(kCategoryWidth))) +
           Cell(std::to_string(parameter.minValue)) + Cell(std::to_string(parameter.maxValue)) +
           Cell(FlagsOf(parameter)) + "</tr>\n";
}

constexpr const char* kColumns =
    "<tr bgcolor=\"#B0B0B0\" >\n<td>ID</td>\n<td>Path</td>\n<td>Value</td>\n<td>VisListIdx</td>\n<td>CtrlType</td>\n"
    "<td>DataType</td>\n<td>Display</td>\n<td>Category</td>\n<td>Min</td>\n<td>Max</td>\n<td>Flags</td>\n</tr>\n";

// Of a parameter whose address and value, sent back later, bring the setting back.
bool IsInUrlList(const CNfParameter& parameter) {
    if (EqualNoCase(parameter.key, "presetname")) return true;
    return !IsPasswordParameter(parameter) && !parameter.Has(NfFlag::NoLoad) && !parameter.Has(NfFlag::NoSave) &&
           parameter.controlType != nftext && parameter.dataType != nfnodata &&
           !ToLowerString(parameter.key).starts_with("http_whitelist") && !parameter.IsProtected();
}

template <class Call>
void ForEachParameter(const CNfObjectServer& tree, Call&& call) {
    for (int i = 0; i < tree.GetParameterCount(); ++i) {
        if (const CNfParameter* const parameter = tree.GetParameter(i)) call(i, *parameter);
    }
}

}  // namespace

void CNfHttp::SendParameterList(CWebConnection& connection, const std::string& hostPrefix, Filter filter) {
    const WebLogins logins = GetLogins(connection);
    connection.SendStreamHeaders("text/html");
    if (connection.GetRequest().IsHead()) return;

    CNfObjectServer& tree = *options_.objectMgr;
    std::string text;
    AppendPageHeader(text, "Parameter List");
    AppendTableStart(text);
    bool isConnected = true;
    int instance = -2, core = -2;
    std::string category;
    ForEachParameter(tree, [&](int i, const CNfParameter& parameter) {
        if (i % kRowsPerPiece == 0 && isConnected) {
            isConnected = connection.Write(text);
            text.clear();
            platform::SleepMs(kPauseMs);
        }
        if (!isConnected || !IsParameterVisible(parameter)) return;
        if (filter == Filter::Alarms && parameter.controlType != nfalarm) return;

        const std::string newCategory = tree.GetMenuLocation(&parameter);
        const bool isNewCore = instance != parameter.instance || core != parameter.core;
        if (isNewCore) {
            if (instance != parameter.instance && instance != -2) text += "<tr><td colspan=\"12\">&nbsp;</td></tr>";
            text += kColumns;
        }
        if (isNewCore || newCategory != category) {
            const CNfCoreDescriptor* const descriptor = tree.FindCoreDescriptor(parameter.instance, parameter.core);
            text += "<tr bgcolor=\"#D0D0D0\"><td><b>I" + std::to_string(parameter.instance) + ": " +
                    TitleOrNull(tree.GetInstanceTitle(parameter.instance)) + "</b></td><td><b>C" +
                    std::to_string(parameter.core) + ": " + TitleOrNull(descriptor ? &descriptor->title : nullptr) +
                    "</b></td><td colspan=\"9\"><b>Category: " + HtmlText(newCategory) + "</b></td></tr>\n";
        }
        instance = parameter.instance;
        core = parameter.core;
        category = newCategory;
        text += Row(hostPrefix, parameter, logins);
    });
    text += "</table>";
    AppendPageFooter(text);
    if (isConnected) connection.Write(text);
}

std::string CNfHttp::BuildUrlList(const std::string& hostPrefix, WebLogins logins) const {
    std::string out;
    ForEachParameter(*options_.objectMgr, [&](int, const CNfParameter& parameter) {
        if (!IsParameterVisible(parameter) || !IsInUrlList(parameter)) return;
        const bool isPresetName = EqualNoCase(parameter.key, "presetname");
        out += hostPrefix + (isPresetName ? "/direct_parameter" : "/parameter") + UrlPath(parameter.GetLookupName()) +
               "=" + UrlName(GetWebValueText(parameter, logins)) + "\n";
    });
    return out;
}

std::string CNfHttp::BuildTitleList(WebLogins logins) const {
    std::string out;
    const int count = options_.objectMgr->GetParameterCount();
    ForEachParameter(*options_.objectMgr, [&](int i, const CNfParameter& parameter) {
        if (!IsParameterVisible(parameter)) return;
        AppendFormat(out, "Parameter %i/%i: Owner name \"%s\"\n", i + 1, count, parameter.key.c_str());
        for (std::string variant : GetWebTitleWithValue(parameter, logins).Variants) {
            SearchReplace(variant, "\n", " <br> ");
            out += " " + variant + "\n";
        }
        out += "\n";
    });
    return out;
}

std::string CNfHttp::BuildAlarmNames() const {
    std::string out;
    ForEachParameter(*options_.objectMgr, [&](int, const CNfParameter& parameter) {
        if (parameter.controlType == nfalarm) out += parameter.key + "\n";
    });
    return out;
}
