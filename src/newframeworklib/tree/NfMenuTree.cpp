#include "newframeworklib/tree/NfMenuTree.h"

#include <vector>

#include "newframeworklib/params/NfLocks.h"
#include "newframeworklib/params/NfRights.h"
#include "newframeworklib/tree/NfCoreDescriptor.h"
#include "newframeworklib/tree/base/NfObjectMgr.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace {

struct Group {
    std::string field;
    std::vector<const CNfParameter*> parameters;
};

// With the comma before it.
std::string Field(std::string text) {
    SearchReplace(text, "\"", "\"\"");
    return ",\"" + text + "\"";
}

std::string Field(const CNfTitle& title) {
    const CNfTextGuard guard("BuildMenuTreeCsv");
    return Field(title.first.GetLongestText());
}

std::string DescribeControl(const CNfParameter& parameter) {
    switch (parameter.controlType) {
        case nfslider:
            return "Slider";
        case nftoggle:
            return "Toggle switch";
        case nftext:
            return "Text display";
        case nfcommand:
            return "Push button";
        case nfmultistring: {
            std::string text = "Drop down: ";
            for (int i = 0; const CNfMultistringItemPtr item = parameter.GetMultistringItem(i); ++i) {
                text += (i > 0 ? ", " : "") + item->GetLongestText();
            }
            return text;
        }
        default:
            return "";
    }
}

std::vector<Group> ListGroups(const CNfCoreDescriptor& core) {
    std::vector<Group> groups;
    for (const CNfParameter* const parameter : *core.parameters) {
        if (!parameter->Has(NfFlag::Visible) || parameter->groupTitle.first.IsEmpty()) continue;
        const std::string field = Field(parameter->groupTitle);
        if (groups.empty() || groups.back().field != field) groups.push_back({field, {}});
        groups.back().parameters.push_back(parameter);
    }
    return groups;
}

void AppendControls(std::string& table, const Group& group, bool showsLogins) {
    for (const CNfParameter* const parameter : group.parameters) {
        CStringAbbr title;
        const bool isHidden = !showsLogins && NfGetSecret(*parameter) == NfSecret::Login;
        if (parameter->editStyle == kNfEditPassword || parameter->IsProtected() || isHidden) {
            parameter->GetTitleWithoutValue(title);
        } else {
            parameter->GetTitleWithValue(title);
        }
        if (parameter->Has(NfFlag::BreakBefore) && parameter != group.parameters.front()) table += "\n";
        table += ",,," + Field(title.GetLongestText()) + Field(DescribeControl(*parameter)) + "\n";
        if (parameter->Has(NfFlag::BreakAfter) && parameter != group.parameters.back()) table += "\n";
    }
}

void AppendCore(std::string& table, const std::string& path, const CNfCoreDescriptor& core, bool showsLogins) {
    const std::vector<Group> groups = ListGroups(core);
    table += path + "\n";
    for (const Group& group : groups) table += ",," + group.field + "\n";
    table += "\n";
    for (const Group& group : groups) {
        table += path + group.field + "\n";
        AppendControls(table, group, showsLogins);
        table += "\n";
    }
    table += "\n";
}

}  // namespace

std::string BuildMenuTreeCsv(CNfObjectMgr_CoreDescriptorInterface& tree, bool showsLogins) {
    std::string table = "Home,\n";
    for (int i = 0; i < tree.GetInstanceCount(); ++i) table += Field(*tree.GetInstanceTitle(i)) + "\n";
    table += "\n";
    for (int i = 0; i < tree.GetInstanceCount(); ++i) {
        std::vector<const CNfCoreDescriptor*> cores;
        for (int n = 0; n < tree.GetCoreCount(i); ++n) {
            const CNfCoreDescriptor* const core = tree.FindCoreDescriptor(i, n);
            if (core && core->parameters) cores.push_back(core);
        }
        const std::string path = "Home" + Field(*tree.GetInstanceTitle(i));
        table += path + "\n";
        for (const CNfCoreDescriptor* const core : cores) table += "," + Field(core->title) + "\n";
        table += "\n";
        for (const CNfCoreDescriptor* const core : cores)
            AppendCore(table, path + Field(core->title), *core, showsLogins);
    }
    return table;
}
