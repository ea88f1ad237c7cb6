#include "nfguipages/pages/navigation/VoDivPage_SubCategories.h"

#include <algorithm>

#include "nfguilib/layout/SplitRect.h"
#include "nfguipages/pages/builder/SubCategoryTitle.h"

namespace nfgui {
namespace {

// In design pixels.
constexpr int kLeastSelectorWidth = 80;
constexpr int kRoomySelectorWidth = 130;  // where that is no more than a ninth of the page
constexpr int kAreaPerTitle = 6000;
constexpr int kTallestTitle = 70;
constexpr int kGap = 10;

}  // namespace

void CVoDivPage_SubCategories::BuildSubCategories() {
    const std::vector<CVoDivPageBuilderItemList> parts = GetBuilder().SplitIntoSubCategories();
    titles_.items.clear();
    for (int i = 0; i < std::ssize(parts); ++i)
        titles_.items.push_back({.text = GetSubCategoryTitle(parts[i], i + 1), .value = i});

    int& chosen = GetBuilder().subCategory;
    if (!titles_.GetItem(chosen)) chosen = 0;
    titles_.states.front().index = chosen;
    if (!parts.empty()) entries_ = parts[chosen];
}

void CVoDivPage_SubCategories::Layout(const Rect& area, bool first) {
    const int margin = GetMargin(area);
    const Rect inner = area.Shrunk(Insets::All(margin));
    const int count = static_cast<int>(titles_.items.size());
    const int wanted = std::min(count * CDPI::Scaled(kAreaPerTitle) / std::max(inner.height, 1), area.width / 5);
    const int least = std::clamp(area.width / 9, CDPI::Scaled(kLeastSelectorWidth), CDPI::Scaled(kRoomySelectorWidth));
    const auto [column, rest] = SplitRectAcross(inner, std::max(least, wanted), kGap);

    CSelectorParams& params = selector_->defaultParams;
    SetupControlParams(params);
    GetSettings().SetupChoiceParams(params, true);
    params.maxGridRows = 9;
    params.allowTallGrid = true;
    params.minGridAspect = 1.1f;
    params.balanceRows = false;
    const int spare = std::max(column.height - count * CDPI::Scaled(kTallestTitle), 0) / 2;
    params.rect = column.Shrunk({0, spare, 0, spare});
    selector_->Update(titles_, false);
    CVoDivPage::Layout(rest, first);
}

bool CVoDivPage_SubCategories::OnControlNotify(CControlNotify& notify) {
    if (notify.kind != CN_SELECTIONMADE) return CVoDivPage::OnControlNotify(notify);
    GetBuilder().subCategory = static_cast<int>(notify.secondValue);
    GetHost().SetPendingPage(&GetBuilder());
    return true;
}

}  // namespace nfgui
