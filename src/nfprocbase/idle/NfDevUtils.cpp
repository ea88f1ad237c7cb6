#include "nfprocbase/idle/NfDevUtils.h"

#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/tree/NfCoreDescriptor.h"
#include "newframeworklib/tree/NfObjectServer.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nftcpweb/Html.h"
#include "nftcpweb/ParameterTexts.h"
#include "platform/files/File.h"
#include "platform/files/KnownFolders.h"
#include "platform/system/Process.h"

namespace {

constexpr int kDisplayWidth = 15;

std::string BuildRow(std::initializer_list<std::string> cells) {
    std::string row = "<tr>\n";
    for (const std::string& cell : cells) row += "<td>" + HtmlText(cell) + "</td>\n";
    return row + "</tr>\n";
}

std::string ListFlags(const CNfParameter& parameter) {
    const std::pair<bool, const char*> flags[] = {
        {parameter.Has(NfFlag::NoLoad), "NoLoad "},
        {parameter.Has(NfFlag::NoSave), "NoSave "},
        {parameter.Has(NfFlag::ReadOnly), "ReadOnly "},
        {!parameter.Has(NfFlag::Visible), "Invisible "},
        {parameter.IsGrayed(), "Grayed "},
        {parameter.Has(NfFlag::xPreset), "xPreset "},
        {parameter.Has(NfFlag::Volatile), "Volatile "},
        {parameter.Has(NfFlag::ServerLink), "ServerLink "},
        {parameter.Has(NfFlag::FrontPanelOnly), "LocalOnly "},
        {parameter.Has(NfFlag::NotOnFrontPanel), "Remote "},
    };
    std::string words;
    for (const auto& [isSet, word] : flags) words += isSet ? word : "";
    return words;
}

}  // namespace

std::string CNfDevUtils::BuildGroupRow(const CNfParameter& parameter) const {
    const CNfTitle* const instance = tree_.GetInstanceTitle(parameter.instance);
    const CNfCoreDescriptor* const core = tree_.FindCoreDescriptor(parameter.instance, parameter.core);
    return "<tr><td>Instance: " + HtmlText(instance ? instance->first.GetLongestText() : "NULL") +
           "</td><td>Core: " + HtmlText(core ? core->title.first.GetLongestText() : "NULL") +
           "</td><td>Category: " + HtmlText(parameter.groupTitle.first.GetLongestText()) + "</td></tr>\n";
}

bool CNfDevUtils::WriteParameterTable(const std::string& fileName) const {
    std::string page = "<html>\n<body>\n<table border=\"1\">\n", group;
    page += BuildRow(
        {"ID", "Path", "Value", "OwnerID", "CtrlType", "DataType", "Display", "Category", "Min", "Max", "Flags"});
    for (int i = 0; i < tree_.GetParameterCount(); ++i) {
        const CNfParameter* const parameter = tree_.GetParameter(i);
        if (!parameter) continue;
        if (const std::string row = BuildGroupRow(*parameter); row != group) page += group = row;
        page += BuildRow({std::to_string(i), parameter->GetPath(), GetWebValueText(*parameter, WebLogins::Masked),
                          std::to_string(parameter->callbackId), parameter->GetControlTypeName(),
                          parameter->GetDataTypeName(),
                          GetWebTitleWithValue(*parameter, WebLogins::Masked).GetByLength(kDisplayWidth),
                          parameter->groupTitle.first.GetByLength(kDisplayWidth), std::to_string(parameter->minValue),
                          std::to_string(parameter->maxValue), ListFlags(*parameter)});
    }
    return platform::WriteWholeFile(fileName, page + "</table></body>\n</html>\n");
}

bool CNfDevUtils::WriteParameterTitles(const std::string& fileName) const {
    std::string text;
    for (int i = 0; i < tree_.GetParameterCount(); ++i) {
        const CNfParameter* const parameter = tree_.GetParameter(i);
        if (!parameter) continue;
        AppendFormat(text, "Parameter %i/%i: Owner name \"%s\"\n", i + 1, tree_.GetParameterCount(),
                     parameter->key.c_str());
        CStringAbbr titles = GetWebTitleWithValue(*parameter, WebLogins::Masked);
        titles.SearchReplace("\n", " <br> ");
        for (const std::string& variant : titles.Variants) text += " " + variant + "\n";
        text += "\n";
    }
    return platform::WriteWholeFile(fileName, text);
}

void CNfDevUtils::NfParameterCallback(CNfParameterCallback*, CNfParameter* parameter, int kind, void*) {
    constexpr char kTableName[] = "nfdev_parameter_info.tmp.html";
    if (!parameter || kind != NfKind::Command) return;
    if (parameter->key == "dbg_dump_titles") WriteParameterTitles("nfdev_parameter_titles.tmp.txt");
    if (parameter->key == "dbg_dump_csv" && WriteParameterTable(kTableName) && platform::HasDisplay()) {
        (void)platform::CProcess().Start({.arguments = {"xdg-open", platform::NativePath(kTableName)}});
    }
}
