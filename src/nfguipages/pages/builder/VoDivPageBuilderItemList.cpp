#include "nfguipages/pages/builder/VoDivPageBuilderItemList.h"

#include "newframeworklib/params/NfParameter.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace nfgui {
namespace {

std::string SectionTitleOf(const PageBuilderItem& entry) {
    return entry.parameter ? entry.parameter->sectionTitle.first.GetLongestText() : "";
}

bool Has(const PageBuilderItem& entry, NfFlag flag) {
    return entry.parameter && entry.parameter->Has(flag);
}

}  // namespace

const PageBuilderItem* CVoDivPageBuilderItemList::GetItem(int index) const {
    return index >= 0 && index < GetCount() ? &entries_[index] : nullptr;
}

CNfParameter* CVoDivPageBuilderItemList::FindParameter(std::string_view key) const {
    for (const PageBuilderItem& entry : entries_) {
        if (entry.parameter && EqualNoCase(entry.parameter->key, key)) return entry.parameter;
    }
    return nullptr;
}

std::vector<CVoDivPageBuilderItemList> CVoDivPageBuilderItemList::SplitIntoSubCategories() const {
    std::vector<CVoDivPageBuilderItemList> parts;
    std::string runningTitle;
    bool hasEnded = true;
    for (PageBuilderItem entry : entries_) {
        const std::string title = SectionTitleOf(entry);
        const bool staysInSection = !title.empty() && title == runningTitle;
        if (hasEnded || (Has(entry, NfFlag::GroupBreak) && !staysInSection)) {
            parts.emplace_back();
            runningTitle.clear();
            entry.columnBreak = entry.sectionBreak = false;
        }
        if (runningTitle.empty()) runningTitle = title;
        parts.back().Add(entry);
        hasEnded = Has(entry, NfFlag::SubCategoryEnd);
    }
    return parts;
}

}  // namespace nfgui
