#include "nfmenuguilib/tree/NfMenuPage.h"

#include "nfmenuguilib/tree/NfMenu.h"

namespace nfgui {

CNfMenuBase* CNfMenuPage::GetChild(int index) const {
    return index >= 0 && index < GetChildCount() ? children_[static_cast<size_t>(index)].get() : nullptr;
}

void CNfMenuPage::AddChild(std::unique_ptr<CNfMenuBase> child) {
    if (!child) return;
    child->AttachToParent(*this);
    child->SetOwnerMenu(GetOwnerMenu());
    children_.push_back(std::move(child));
}

void CNfMenuPage::ClearChildren(int keptCount) {
    if (keptCount < GetChildCount()) children_.resize(static_cast<size_t>(keptCount));
}

bool CNfMenuPage::IsCurrentMenu() const {
    return GetOwnerMenu() && GetOwnerMenu()->GetCurrentMenu() == this;
}

bool CNfMenuPage::IsTurnMeant() const {
    return IsCurrentMenu() || (GetOwnerMenu() && GetOwnerMenu()->IsDirectWheel());
}

}  // namespace nfgui
