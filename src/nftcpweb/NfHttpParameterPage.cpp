#include <algorithm>
#include <memory>

#include "newframeworklib/params/NfParameterKinds.h"
#include "newframeworklib/presets/NfPresetManager.h"
#include "newframeworklib/tree/NfCoreDescriptor.h"
#include "newframeworklib/tree/NfObjectServer.h"
#include "newframeworklib/tree/NfScriptAccess.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nftcpweb/Html.h"
#include "nftcpweb/NfHttp.h"
#include "nftcpweb/ParameterTexts.h"
#include "nftcpweb/pages/PageParts.h"
#include "nftcpweb/pages/PresetPages.h"
#include "nftcpweb/server/WebConnection.h"
#include "platform/text/TextCodec.h"

namespace {

constexpr int kItemTitleWidth = 20;

std::string Line(const char* label, const std::string& markup) {
    return label + markup + "<br>";
}

std::string AddressOf(const std::string& hostPrefix, const CNfParameter& parameter) {
    return hostPrefix + "/parameter" + UrlPath(parameter.GetLookupName());
}

// The value of "set=" in a query. It ends the query, so a value that was typed with a bare "&" stays whole.
std::optional<std::string> FindSetValue(const std::string& query) {
    const std::string lower = "&" + ToLowerString(query);
    const size_t found = lower.find("&set=");
    if (found == lower.npos) return std::nullopt;
    std::string value = query.substr(found + 4);
    if (value.starts_with('"') && value.ends_with('"')) value = Unquote(value);
    std::replace(value.begin(), value.end(), '+', ' ');
    return platform::TextFromOutside(UrlDecode(value));
}

void SendText(CWebConnection& connection, const std::string& text) {
    const std::string sent = platform::TextForOutside(text);
    connection.SendMemory(sent == text ? "text/plain" : "text/plain; charset=utf-8", sent);
}

// A title and its variants for developers.
std::string DescribeTitle(const char* label, const CStringAbbr& title) {
    std::string out = FormatString("%s: (internal \"%s\")\n", label, title.Identifier.c_str());
    for (size_t i = 0; i < title.Variants.size(); ++i) {
        std::string variant = title.Variants[i];
        SearchReplace(variant, "\n", "<br>");
        AppendFormat(out, "%i: \"%s\"\n", static_cast<int>(i), variant.c_str());
    }
    return out + "\n";
}

// What is asked of a parameter, from the address alone:
//
//     /CVX/io/gain          show it              /CVX/io/gain=5     set it, also with "?set=5"
//     /CVX/io/gain%3f       its value as text    /CVX/io/gain+=5    "-=" likewise, "<=" and ">=" only raise or lower it
struct ParameterRequest {
    enum class Operation { Show, Read, Set };

    ParameterRequest(std::string path, const std::string& query) : name(std::move(path)) {
        const size_t equals = name.find('=');
        if (std::optional<std::string> value = FindSetValue(query)) {
            operation = Operation::Set;
            argument = std::move(*value);
            name.resize(std::min(equals, name.size()));
        } else if (equals != name.npos) {
            hasPathValue = true;
            ParseOperator(equals);
        } else if (const size_t mark = name.rfind('?'); mark != name.npos || EqualNoCase(query.substr(0, 3), "get")) {
            operation = Operation::Read;
            if (mark != name.npos) argument = name.substr(mark + 1);
            name.resize(std::min(mark, name.size()));
        }
    }

    bool IsChange() const { return operation == Operation::Set; }

    std::string name;
    std::string argument;  // the value, or what to read
    Operation operation = Operation::Show;
    char step = 0;  // the sign before "=", if there is one
    bool hasPathValue = false;

private:
    void ParseOperator(size_t equals) {
        argument = platform::TextFromOutside(name.substr(equals + 1));
        operation = Operation::Set;
        const bool isStep = equals >= 2 && std::string_view("+-<>").find(name[equals - 1]) != std::string_view::npos;
        if (isStep) step = name[equals - 1];
        name.resize(equals - isStep);
    }
};

// "IP 1: 192.168.1.20", for the operator.
std::string DescribeChange(const CNfParameter& parameter, const ParameterRequest& request) {
    CStringAbbr title;
    parameter.GetTitleWithoutValue(title);
    if (request.step || parameter.controlType == nfcommand) return title.GetLongestText();
    const std::string value =
        IsPasswordParameter(parameter) ? std::string(request.argument.size(), '*') : request.argument;
    return title.GetLongestText() + ": " + (value.empty() ? "(none)" : value);
}

std::string SetParameter(CNfParameter& parameter, char step, const std::string& value, bool isDirect, WebLogins logins,
                         const std::string& shown) {
    const std::string name = HtmlText(parameter.GetLookupName());
    if (parameter.controlType == nfcommand && parameter.IsGrayed()) {
        return name + " - not triggered: it is grey, since it has no effect now";
    }
    const NfOrderResult result =
        step ? NfStepByScript(parameter, step, value, NfLimit::Value) : NfSetByScript(parameter, value, isDirect);
    if (parameter.controlType == nfcommand) {
        return "Success: " + name + " triggered" + (value.empty() ? "" : " (Payload: \"" + HtmlText(value) + "\")");
    }
    if (result == NfOrderResult::ReadOnly) return shown + " - not changed: it is read-only";
    if (result != NfOrderResult::Done) {
        return shown + " - not changed: \"" + HtmlText(value) + "\" is none of its values";
    }
    return "Success: " + name + "==<b>\"" + HtmlText(GetWebValueText(parameter, logins)) + "\"</b>";
}

// The range of a slider, and what else has names for its values.
void AppendValues(std::string& page, const CNfParameter& parameter, const std::string& address) {
    if (parameter.HoldsNumber() && parameter.controlType == nfslider) {
        const double scale = parameter.scale, offset = parameter.offset;
        AppendFormat(page, "Range: %.02f to %.02f<br><br>", parameter.minValue / scale + offset,
                     parameter.maxValue / scale + offset);
    }
    if (parameter.HoldsNumber() && parameter.controlType == nfmultistring) {
        for (int i = 0; i < parameter.GetMultistringItemCount(); ++i) {
            const CNfMultistringItemPtr item = parameter.GetMultistringItem(i);
            if (!item) break;
            const bool isRed = item->grayed && !parameter.IsGrayed();
            const std::string value = parameter.Has(NfFlag::StoreByIdentifier) ? UrlName(item->GetIdentifier())
                                                                               : std::to_string(item->Value1);
            page += isRed ? "<font color=\"red\">" : "";
            page += "Value " + std::to_string(item->Value1) + " (" + HtmlText(item->GetByLength(kItemTitleWidth)) +
                    "):" + (isRed ? "</font>" : "") + " " + HtmlLinkTo(address + "=" + value) + "<br>";
        }
        page += "<br>";
    }
    if (parameter.dataType == nfint && parameter.controlType == nfalarm && parameter.GetMultistringItemCount() > 0) {
        for (int i = 0; i < parameter.GetMultistringItemCount(); ++i) {
            const CNfMultistringItemPtr item = parameter.GetMultistringItem(i);
            if (!item) break;
            page +=
                "Value " + std::to_string(item->Value1) + ": " + HtmlText(item->GetByLength(kItemTitleWidth)) + "<br>";
        }
        page += "<br>";
    }
}

void AppendChangeLinks(std::string& page, const CNfParameter& parameter, WebLogins logins, const std::string& address) {
    const auto link = [&page](const char* label, const std::string& to) { page += Line(label, HtmlLinkTo(to)); };
    // A link would show a password, or set its asterisks.
    const std::string value = UrlName(GetWebValueText(parameter, logins));
    switch (parameter.controlType) {
        case nftoggle:
            link("Clear Link: ", address + "=0");
            link("Set Link: ", address + "=1");
            link("Toggle Link: ", address + "+=1");
            break;
        case nfmultistring:
        case nftext:
            break;
        case nfcommand: {
            link("Execute Link: ", address + "=");
            const std::string payload = parameter.GetOptionText();
            if (!payload.empty()) link("Execute with Payload Link: ", address + "=" + UrlName(payload));
            break;
        }
        default:
            if (IsPasswordParameter(parameter)) break;
            link("Set Value Link: ", address + "=" + value);
            link("Set Value (Query with Parameter): ", address + "?set=" + value);
    }
    if (parameter.controlType == nfslider) {
        page += "<br>";
        link("Decrement Value Link: ", address + "-=1");
        link("Increment Value Link: ", address + "+=1");
        page += "<br>";
        link("Set unless already higher: ", address + "<=" + value);
        link("Set unless already lower: ", address + ">=" + value);
    }
}

}  // namespace

void CNfHttp::HandleParameterRequest(CWebConnection& connection, const std::string& hostPrefix, std::string path,
                                     bool isDirect) {
    using Operation = ParameterRequest::Operation;
    if (options_.shimCallback) options_.shimCallback->NfHttp_ShimPath(*this, path, hostPrefix);
    const std::string query = connection.GetRequest().query.value_or("");
    const ParameterRequest request(path, query);

    CNfParameter* const found = options_.objectMgr->FindParameterByLookupName(request.name.c_str());
    if (!found || !IsParameterVisible(*found)) {
        return connection.SendError(404, "Parameter \"" + request.name + "\" Does Not Exist");
    }
    CNfParameter& parameter = *found;
    if (parameter.IsProtected()) return connection.SendMemory("text/plain", "Protected");
    const WebLogins logins = GetLogins(connection);
    if (request.operation == Operation::Read) {
        return SendText(connection, request.argument == "info" ? BuildParameterInfo(parameter, logins)
                                                               : GetWebValueText(parameter, logins));
    }
    if (request.step && parameter.controlType != nfslider && parameter.controlType != nftoggle) {
        return connection.SendError(405, "Delta can only be used on nfslider or nftoggle type parameters.");
    }
    if (request.operation == Operation::Show && connection.GetRequest().contentLength > 0) {
        return connection.SendError(400, "Not changed: the value belongs in the address, behind \"=\" or \"?set=\"");
    }
    if (request.IsChange() && !MayChange(connection)) return RefuseChange(connection);
    // What follows a "?" is no part of the value. The operator would not notice that of a password a part is missing.
    if (request.hasPathValue && IsPasswordParameter(parameter) && connection.GetRequest().query &&
        query != kSecondTry) {
        return connection.SendError(400, "Not changed: a password with \"?\" in it goes behind \"?set=\"");
    }
    if (request.IsChange() && !parameter.MayChange(kNfNoLogin) && !IsAdministrator(connection)) {
        return AskForPassword(connection);
    }
    if (request.IsChange() && !AdmitToSetting(connection, parameter, DescribeChange(parameter, request))) return;
    if (EqualNoCase(parameter.key, "presetname") && !isDirect) {
        return HandlePresetRequest(connection, hostPrefix, parameter,
                                   request.hasPathValue ? std::optional(request.argument) : std::nullopt);
    }

    const std::string name = HtmlText(parameter.GetLookupName());
    const auto state = [&] { return name + "==<b>\"" + HtmlText(GetWebValueText(parameter, logins)) + "\"</b>"; };
    std::string result = parameter.controlType == nfcommand ? name : state();
    if (request.IsChange()) {
        // Seen without the login and sent back, an address keeps it.
        const std::string seen = GetWebValueText(parameter, WebLogins::Masked);
        const bool isSame = NfGetSecret(parameter) == NfSecret::Login &&
                            platform::Utf8FromText(request.argument) == platform::Utf8FromText(seen);
        const std::string value = isSame ? parameter.GetValueText() : request.argument;
        result = SetParameter(parameter, request.step, value, isDirect, logins, result);
    }
    connection.SendMemory("text/html", BuildParameterPage(hostPrefix, parameter, logins, result), kNoForeignFrame);
}

std::string CNfHttp::BuildParameterPage(const std::string& hostPrefix, const CNfParameter& parameter, WebLogins logins,
                                        const std::string& resultLine) const {
    CNfObjectServer& tree = *options_.objectMgr;
    const std::string address = AddressOf(hostPrefix, parameter);
    CStringAbbr title;
    parameter.GetTitleWithoutValue(title);

    std::string page;
    AppendPageHeader(page, title.GetLongestText() + " parameter");
    if (parameter.IsGrayed()) page += "<font color=\"gray\">";
    page += resultLine;
    if (parameter.KeepsBackup()) {
        page += " (Backup: \"" + HtmlText(GetWebValueText(parameter, logins, WhichValue::Backup)) + "\")";
    }
    page += "<br><br><b>" + HtmlText(GetWebTitleWithValue(parameter, logins).GetLongestText()) + "</b>";
    if (parameter.KeepsBackup()) {
        page +=
            " (Backup: " + HtmlText(GetWebTitleWithValue(parameter, logins, WhichValue::Backup).GetLongestText()) + ")";
    }
    page += "<br><br>";

    AppendValues(page, parameter, address);
    const CNfCoreDescriptor* const core = tree.FindCoreDescriptor(parameter.instance, parameter.core);
    page += Line("Instance: ", HtmlText(TitleOr(tree.GetInstanceTitle(parameter.instance), "N/A")));
    page += Line("Core: ", HtmlText(TitleOr(core ? &core->title : nullptr, "N/A")));
    page += Line("Category: ", HtmlText(tree.GetMenuLocation(&parameter)));
    if (parameter.IsGrayed()) page += "</font>";
    page += "<br>";

    if (parameter.controlType != nfcommand) AppendGetValueLinks(page, hostPrefix, parameter);
    AppendChangeLinks(page, parameter, logins, address);
    page += "<br>";
    AppendReloadLinks(page, hostPrefix, parameter);
    AppendPageFooter(page);
    return page;
}

void CNfHttp::AppendGetValueLinks(std::string& page, const std::string& hostPrefix,
                                  const CNfParameter& parameter) const {
    const std::string address = AddressOf(hostPrefix, parameter);
    page += Line("Get Value Link: ", HtmlLinkTo(address + "%3f"));
    page += Line("Get Value Link (Query): ", HtmlLinkTo(address + "?get"));
}

void CNfHttp::AppendReloadLinks(std::string& page, const std::string& hostPrefix, const CNfParameter& parameter) const {
    page += Line("Reload: ", HtmlLinkTo(AddressOf(hostPrefix, parameter)));
    page += Line("List Parameters: ", HtmlLinkTo(hostPrefix + "/listparams"));
    page += HtmlKeepAddress(AddressOf("", parameter));
}

// For developers, in the words of the code.
std::string CNfHttp::BuildParameterInfo(const CNfParameter& parameter, WebLogins logins) const {
    CNfObjectServer& tree = *options_.objectMgr;
    const CNfCoreDescriptor* const core = tree.FindCoreDescriptor(parameter.instance, parameter.core);
    const CNfTitle* const instance = tree.GetInstanceTitle(parameter.instance);
    const auto line = [](const char* name, const std::string& value) { return name + ("=" + value) + "\n"; };
    const std::string value = GetWebValueText(parameter, logins);
    const std::string backup = GetWebValueText(parameter, logins, WhichValue::Backup);

    std::string out = line("p->owner_name.c_str()", parameter.key) + line("p->GetPath()", parameter.GetPath());
    out += core ? line("pCD->core_title.internal_text.c_str()", core->GetName()) : "pCD==NULL\n";
    out += instance ? line("pInstanceName->internal_text.c_str()", instance->first.GetIdentifier())
                    : "pInstanceName==NULL\n";
    out += core && core->manager && parameter.IsPresetParameter()
               ? "Part of " + core->manager->sectionName + " preset\n"
               : std::string("Not part of preset\n");
    out += "\n" + DescribeTitle("Title", parameter.GetTitle().first);
    out += DescribeTitle("Category", parameter.groupTitle.first);
    out += line("p->GetControlType_String().c_str()", parameter.GetControlTypeName());
    out += line("p->GetDataType_String().c_str()", parameter.GetDataTypeName());
    out += line("p->GetData()", std::to_string(parameter.GetValue()));
    out += line("p->GetBackupData()", std::to_string(parameter.GetStoredValue()));
    out += line("p->GetString().c_str()", value) + line("p->GetBackupString().c_str()", backup);
    return out + line("p->GetSize()", std::to_string(parameter.GetSize()));
}

// --- Presets ---------------------------------------------------------------------------------------------------------

void CNfHttp::HandlePresetRequest(CWebConnection& connection, const std::string& hostPrefix, CNfParameter& presetName,
                                  const std::optional<std::string>& loadName) {
    CNfCoreDescriptor* const core = options_.objectMgr->FindCoreDescriptor(presetName.instance, presetName.core);
    std::string result;
    if (loadName) {
        const std::string name = HtmlText(*loadName);
        const auto isDenied = [&](const CNfPresetEntry& preset) {
            return preset.accessDenied && EqualNoCase(preset.name, *loadName);
        };
        if (core && core->LoadPreset(*loadName)) {
            result = "<p>Preset \"" + name + "\" loaded successfully</p>";
        } else {
            result = "<p>Error loading \"" + name + "\"</p>";
            if (core && std::ranges::any_of(core->GetPresetList(), isDenied)) result += HtmlText(kNfPresetDenied);
        }
    }
    if (!FindOption("=&", connection.GetRequest().query.value_or(""), "plain_list", nullptr)) {
        return connection.SendMemory("text/html", BuildPresetSelectionPage(hostPrefix, presetName, result),
                                     kNoForeignFrame);
    }
    std::string list = "Current Preset: \"" + presetName.GetValueText() + "\"\n";
    for (const CNfPresetEntry& preset : GetSortedPresets(core ? core->manager : nullptr)) {
        list += "\"" + preset.name + "\"," + UrlName(preset.name) + "\n";
    }
    SendText(connection, list);
}

std::string CNfHttp::BuildPresetSelectionPage(const std::string& hostPrefix, const CNfParameter& presetName,
                                              const std::string& resultLine) const {
    CNfObjectServer& tree = *options_.objectMgr;
    const CNfCoreDescriptor* const core = tree.FindCoreDescriptor(presetName.instance, presetName.core);
    const std::string address = AddressOf(hostPrefix, presetName);

    std::string page;
    AppendPageHeader(page, "Preset Selection");
    page += "<p>" + Line("Instance: ", HtmlText(TitleOr(tree.GetInstanceTitle(presetName.instance), "")));
    page += Line("Core: ", HtmlText(TitleOr(core ? &core->title : nullptr, "")));
    if (core && core->manager) {
        page += "Type: " + HtmlText(core->manager->title.GetLongestText()) + " - " +
                HtmlLinkTo(hostPrefix + CPresetPages::GetPath(*core->manager), "Manage");
    }
    page += "</p>" + resultLine;
    page += "<p>Current Preset: <b>" + HtmlText(presetName.GetValueText()) + "</b><br></p>";
    AppendTableStart(page);
    page += "<tr>\n<td>Name</td>\n<td>Type</td>\n</tr>\n";
    const bool asks = presetName.confirmMode == kNfConfirmAlways;
    const std::string question = asks ? " onclick=\"return confirm('Load this preset?')\"" : "";
    for (const CNfPresetEntry& preset : GetSortedPresets(core ? core->manager : nullptr)) {
        page += "<tr>\n<td><a href=\"" + HtmlText(address + "=" + UrlName(preset.name)) + "\"" + question + ">" +
                HtmlText(preset.name) + "</a></td>\n" + KindCell(preset) + "</tr>\n";
    }
    page += "</table><p>" + Line("Plain List Link: ", HtmlLinkTo(address + "?plain_list"));
    AppendGetValueLinks(page, hostPrefix, presetName);
    AppendReloadLinks(page, hostPrefix, presetName);
    page += "</p>";
    AppendPageFooter(page);
    return page;
}
