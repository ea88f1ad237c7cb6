#include "nfguilib/controls/list/ListControlItem.h"

#include <algorithm>

namespace nfgui {
namespace {

constexpr int kWholeText = -2;  // for CStringAbbr::FindIndexByText

template <class Items, class Matches>
int FindIndex(const Items& items, Matches matches) {
    const auto found = std::ranges::find_if(items, [&](const auto& item) { return matches(*item); });
    return found == items.end() ? -1 : static_cast<int>(found - items.begin());
}

}  // namespace

bool CListControlItem::SetColumnText(int column, const char* text) {
    CStringAbbr single;
    single = text;
    return SetColumnText(column, single);
}

bool CListControlItem::SetColumnText(int column, const CStringAbbr& text) {
    if (column < 0) return false;
    const auto index = static_cast<size_t>(column);
    if (index < columns.size() && columns[index] == text) return false;
    const CStringAbbr copy = text;  // it may be one of the columns, which move as they grow
    if (index >= columns.size()) columns.resize(index + 1);
    columns[index] = copy;
    return true;
}

CStringAbbr CListControlItem::GetColumnText(int column) const {
    return column >= 0 && column < std::ssize(columns) ? columns[static_cast<size_t>(column)] : CStringAbbr();
}

CListControlItem* CListControlItemList::GetItem(int index) {
    return index >= 0 && index < GetCount() ? items_[static_cast<size_t>(index)].get() : nullptr;
}

CListControlItem& CListControlItemList::InsertAfter(std::unique_ptr<CListControlItem> item, int index) {
    const int place = std::clamp(index, -1, GetCount() - 1) + 1;
    return **items_.insert(items_.begin() + place, std::move(item));
}

void CListControlItemList::DeleteAt(int index) {
    if (GetItem(index)) items_.erase(items_.begin() + index);
}

int CListControlItemList::FindByText(const std::string& text) const {
    const auto hasText = [&](const CStringAbbr& column) {
        return column.FindIndexByText(text.c_str(), kWholeText) >= 0;
    };
    return FindIndex(items_, [&](const CListControlItem& item) { return std::ranges::any_of(item.columns, hasText); });
}

int CListControlItemList::FindById(int id) const {
    return FindIndex(items_, [id](const CListControlItem& item) { return item.id == id; });
}

}  // namespace nfgui
