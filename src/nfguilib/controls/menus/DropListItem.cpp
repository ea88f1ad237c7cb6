#include "nfguilib/controls/menus/DropListItem.h"

#include <algorithm>
#include <utility>

#include "nfcommonlib/text/StringHelpers.h"

namespace nfgui {
namespace {

constexpr int kWholeText = -2;  // for CStringAbbr::FindIndexByText

}  // namespace

CDropListItem& CDropListItemList::AddItem(const CDropListItem& item) {
    CDropListItem& added = *items_.emplace_back(std::make_unique<CDropListItem>(item));
    added.index = GetCount() - 1;
    return added;
}

CDropListItem& CDropListItemList::AddItem(const std::string& text, int value) {
    CDropListItem item{.value = value};
    item.text = text;
    return AddItem(item);
}

void CDropListItemList::DeleteAllItems() {
    items_.clear();
    currentIndex_ = -1;
}

std::unique_ptr<CDropListItem> CDropListItemList::RemoveLast() {
    if (items_.empty()) return nullptr;
    std::unique_ptr<CDropListItem> last = std::move(items_.back());
    items_.pop_back();
    return last;
}

CDropListItemList::Items CDropListItemList::ForgetAll() {
    return std::exchange(items_, {});
}

void CDropListItemList::TakeItems(CDropListItemList& other) {
    items_ = other.ForgetAll();
    currentIndex_ = other.currentIndex_;
}

void CDropListItemList::CopyItems(const CDropListItemList& other) {
    if (&other == this) return;
    items_.clear();
    for (const auto& item : other.items_) AddItem(*item);
    currentIndex_ = other.currentIndex_;
}

CDropListItem* CDropListItemList::GetItem(int index) const {
    return index >= 0 && index < GetCount() ? items_[static_cast<size_t>(index)].get() : nullptr;
}

int CDropListItemList::StepFrom(int index, int step, bool wrap) const {
    const int last = std::max(GetCount() - 1, 0);
    const auto limited = [&](int i) { return !wrap ? std::clamp(i, 0, last) : i < 0 ? last : i % (last + 1); };
    // At the end of the list, passing over an entry means going back towards the one that it started from.
    const int wanted = limited(index + step);
    const int direction = step < 0 ? -1 : 1;
    for (int i = wanted, tries = 0; tries < GetCount(); ++tries, i = limited(i + direction)) {
        if (GetItem(i)->CanBeChosen()) return i;
    }
    for (int i = wanted; i != index && GetItem(i); i -= direction) {
        if (GetItem(i)->CanBeChosen()) return i;
    }
    return index;
}

template <class Matches>
CDropListItem* CDropListItemList::Find(Matches matches) const {
    const auto found = std::ranges::find_if(items_, [&](const auto& item) { return matches(*item); });
    return found == items_.end() ? nullptr : found->get();
}

CDropListItem* CDropListItemList::FindByName(const std::string& name) const {
    return Find([&](const CDropListItem& item) { return EqualNoCase(item.name, name); });
}

CDropListItem* CDropListItemList::FindByNamePrefix(const std::string& name, int length) const {
    const auto start = [length](std::string_view text) { return text.substr(0, static_cast<size_t>(length)); };
    return Find([&](const CDropListItem& item) { return EqualNoCase(start(item.name), start(name)); });
}

CDropListItem* CDropListItemList::FindByText(const std::string& text) const {
    return FindByTextPrefix(text, kWholeText);
}

CDropListItem* CDropListItemList::FindByTextPrefix(const std::string& text, int length) const {
    return Find([&](const CDropListItem& item) { return item.text.FindIndexByText(text.c_str(), length) >= 0; });
}

CDropListItem* CDropListItemList::FindByValue(int value) const {
    return Find([&](const CDropListItem& item) { return item.value == value; });
}

CDropListItem* CDropListItemList::FindByData(intptr_t data) const {
    return Find([&](const CDropListItem& item) { return item.data == data; });
}

CDropListItem* CDropListItemList::SelectItem(CDropListItem* item) {
    currentIndex_ = item ? item->index : -1;
    return item;
}

}  // namespace nfgui
