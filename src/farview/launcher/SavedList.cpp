#include "farview/launcher/SavedList.h"

#include <algorithm>

#include "nfguilib/controls/list/ListControl.h"

namespace farview {
namespace {

using namespace nfgui;

constexpr int kFirstRepeatMs = 300;
constexpr struct {
    int afterRepeats;
    int periodMs;
} kRepeatRates[] = {{0, 125}, {9, 85}, {15, 50}, {25, 40}, {35, 30}};

}  // namespace

CSavedList::CSavedList(CPageLayout& page, ConnectionList& items, std::function<void()> onChange)
    : page_(page), items_(items), onChange_(std::move(onChange)) {
    repeatTimer_.SetHandler(this);
}

std::optional<CConnectionItem> CSavedList::GetSelected() const {
    const int index = GetList().GetSelectedIndex();
    return IsEntry(index) ? std::optional(items_[index]) : std::nullopt;
}

int CSavedList::Find(const CConnectionItem& like) const {
    const int selected = GetList().GetSelectedIndex();
    if (IsEntry(selected) && items_[selected].SameTarget(like)) return selected;
    const auto found = std::ranges::find_if(items_, [&](const auto& item) { return item.SameTarget(like); });
    return found == items_.end() ? -1 : static_cast<int>(found - items_.begin());
}

void CSavedList::ShowAndSelect(const CConnectionItem& like) {
    Show(Find(like));
}

void CSavedList::Show(int selected) {
    CListControl& list = GetList();
    const int first = list.GetFirstVisible();
    list.DeleteAllItems();
    for (const CConnectionItem& item : items_) {
        CListControlItem& row = list.AddItem(std::make_unique<CListControlItem>(item.name));
        row.SetColumnText(1, item.GetAddressText().c_str());
        row.SetColumnText(2, item.product.SingleLineOnly());
    }
    list.SetSelectionAndFirst(selected, first, true);
    list.InvalidateAndRefresh(true);
}

// --- Editing ---------------------------------------------------------------------------------------------------------

void CSavedList::ShowEdit(int selected) {
    Show(selected);
    onChange_();
}

void CSavedList::AddItem(const CConnectionItem& item) {
    if (item.host.empty()) return;
    items_.insert(items_.begin(), item);
    ShowEdit(0);
}

// The title goes, since the entry may now lead to another engine; the next connection brings it back.
void CSavedList::UpdateSelected(const CConnectionItem& item) {
    const int index = GetList().GetSelectedIndex();
    if (!IsEntry(index) || item.host.empty()) return;
    const std::string storedPassword = items_[index].storedPassword;
    items_[index] = item;
    items_[index].storedPassword = storedPassword;
    ShowEdit(index);
}

void CSavedList::Delete(const CConnectionItem& item) {
    const int index = Find(item);
    if (index < 0) return;
    items_.erase(items_.begin() + index);
    ShowEdit(std::min(index, static_cast<int>(items_.size()) - 1));
}

void CSavedList::SetProduct(const CConnectionItem& item, const CStringAbbr& product) {
    const int index = Find(item);
    if (index < 0 || items_[index].product == product) return;
    items_[index].product = product;
    ShowEdit(GetList().GetSelectedIndex());
}

// --- Moving ----------------------------------------------------------------------------------------------------------

void CSavedList::StartMoving(int step) {
    step_ = step;
    repeats_ = 0;
    MoveSelected();
    repeatTimer_.Start(kFirstRepeatMs);
}

void CSavedList::OnGuiTimer(CGuiTimer*) {
    for (const auto& rate : kRepeatRates) {
        if (repeats_ == rate.afterRepeats) repeatTimer_.Start(rate.periodMs);
    }
    ++repeats_;
    MoveSelected();
}

void CSavedList::MoveSelected() {
    const int from = GetList().GetSelectedIndex(), to = from + step_;
    if (!IsEntry(from) || !IsEntry(to)) return;
    std::swap(items_[from], items_[to]);
    ShowEdit(to);
}

}  // namespace farview
