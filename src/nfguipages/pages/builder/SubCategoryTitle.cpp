#include "nfguipages/pages/builder/SubCategoryTitle.h"

#include "newframeworklib/params/NfParameter.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfguipages/pages/builder/VoDivPageBuilderItemList.h"

namespace nfgui {
namespace {

CStringAbbr NumberedTitle(const CStringAbbr& category, int number) {
    CStringAbbr title;
    for (const std::string& variant : category.Variants) {
        title.sprintf_add("%s %i", variant.c_str(), number);
        title.sprintf_add("%s\n%i", variant.c_str(), number);
    }
    title.sprintf_add("%s%i", category.GetShortest().c_str(), number);
    title.Identifier = FormatString("%s_%i", category.GetIdentifierSafeName().c_str(), number);
    return title;
}

}  // namespace

CStringAbbr GetSubCategoryTitle(const CVoDivPageBuilderItemList& part, int number) {
    const CNfParameter* first = nullptr;
    for (const PageBuilderItem& entry : part) {
        if (!entry.parameter) continue;
        if (!entry.parameter->sectionTitle.first.IsEmpty()) return entry.parameter->sectionTitle.first;
        if (!first) first = entry.parameter;
    }
    return first ? NumberedTitle(first->groupTitle.first, number) : MakeTitle(FormatString("N/A %i", number).c_str());
}

}  // namespace nfgui
