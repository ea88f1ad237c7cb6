#include "nfmenuguilib/tree/NfSubMenu.h"

#include <algorithm>

namespace nfgui {

void CNfSubMenu::AddChild(std::unique_ptr<CNfMenuBase> child) {
    if (child) AddChild(*owned_.emplace_back(std::move(child)));
}

void CNfSubMenu::AddChild(CNfMenuBase& child) {
    child.AttachToParent(*this);
    if (GetOwnerMenu()) child.SetOwnerMenu(GetOwnerMenu());
    pages_[selectedPage_].push_back(&child);
}

void CNfSubMenu::SetPageCount(int count) {
    pages_.resize(static_cast<size_t>(std::max(count, 1)));
    selectedPage_ = std::min(selectedPage_, pages_.size() - 1);
}

void CNfSubMenu::SelectPage(int index) {
    selectedPage_ = std::min(static_cast<size_t>(std::max(index, 0)), pages_.size() - 1);
}

void CNfSubMenu::ClearPages() {
    pages_.assign(1, {});
    selectedPage_ = 0;
    owned_.clear();
}

int CNfSubMenu::GetChildCount() const {
    return static_cast<int>(pages_[selectedPage_].size());
}

CNfMenuBase* CNfSubMenu::GetChild(int index) const {
    return index >= 0 && index < CNfSubMenu::GetChildCount() ? pages_[selectedPage_][static_cast<size_t>(index)]
                                                             : nullptr;
}

}  // namespace nfgui
