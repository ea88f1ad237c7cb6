#include "nfguilib/frames/PageLayout.h"

#include <algorithm>

#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfguilib/controls/menus/DropList.h"

namespace nfgui {
namespace {

bool TakesFocus(const CPageLayoutItem& item) {
    const ItemKind kind = item.GetKind();
    const bool takesKeys = kind == ItemKind::EditBox || kind == ItemKind::List || kind == ItemKind::PushButton ||
                           (kind == ItemKind::DropList && item.GetDropListParams()->focusRing);
    const CUiControlBase& control = *item.GetControl();
    return takesKeys && control.IsVisible() && !control.IsDisabled() && !control.GetRect().IsEmpty();
}

}  // namespace

// A control may notify while it is created or drawn, and its owner may then delete the items or the layout.
template <class Act>
void CPageLayout::ForEachItem(Act act) {
    std::vector<Watched<CPageLayoutItem>> items;
    for (const auto& item : items_) items.emplace_back(item.get());
    for (const auto& item : items) {
        if (item) act(*item);
    }
}

CPageLayoutItem* CPageLayout::AddItem(ItemKind kind, int tag, const std::string& name) {
    CPageLayoutItem& item = *items_.emplace_back(std::make_unique<CPageLayoutItem>(kind, itemTemplate));
    item.GetParams()->notifyTarget = this;
    item.tag = tag;
    item.name = name;
    return &item;
}

CPageLayoutItem* CPageLayout::FindItem(std::string_view name) const {
    const auto found = std::ranges::find_if(items_, [&](const auto& item) { return EqualNoCase(item->name, name); });
    return found == items_.end() ? nullptr : found->get();
}

CPageLayoutItem* CPageLayout::GetItemByIndex(int index) const {
    return index >= 0 && index < GetItemCount() ? items_[index].get() : nullptr;
}

void CPageLayout::DeleteAllItems() {
    // Taken out first: the owner hears when a control with the focus goes, and may look for items then.
    std::vector<std::unique_ptr<CPageLayoutItem>> items;
    items.swap(items_);
    while (!items.empty()) items.pop_back();
}

void CPageLayout::CreateAllControls() {
    ForEachItem([](CPageLayoutItem& item) { item.CreateControl(); });
}

void CPageLayout::ApplyAllRects() {
    const Watched self(this);
    for (const bool withParent : {false, true}) {
        if (!self) return;
        ForEachItem([withParent](CPageLayoutItem& item) {
            if ((item.parentItem != nullptr) != withParent) return;
            const Watched watched(&item);
            item.SendRect();
            if (watched) item.SendTextSize();
        });
    }
}

void CPageLayout::RedrawAll(bool present) {
    ForEachItem([present](CPageLayoutItem& item) { item.Redraw(present); });
}

void CPageLayout::PlaceAll(bool create) {
    const Watched self(this);
    ApplyAllRects();
    if (self) RedrawAll(false);
    if (self && create) CreateAllControls();
}

void CPageLayout::MoveFocus(int step) {
    std::vector<CVirtualWindow*> controls;
    for (const auto& item : items_) {
        if (TakesFocus(*item)) controls.push_back(item->GetControl());
    }
    if (controls.empty()) return;
    if (step < 0) std::ranges::reverse(controls);
    const auto focused = std::ranges::find_if(controls, &CVirtualWindow::HasFocus);
    (controls.end() - focused > 1 ? focused[1] : controls.front())->SetFocus();
}

bool CPageLayout::OnInboundMessage(CControlNotify& notify) {
    CPageLayoutItem* const item = notify.sender ? notify.sender->layoutItem : nullptr;
    if (!item) return false;
    DebugPrintf("CPageLayout inbound message %i from \"%s\"\n", notify.kind, item->name.c_str());
    return OnItemNotify({notify, *item});
}

}  // namespace nfgui
