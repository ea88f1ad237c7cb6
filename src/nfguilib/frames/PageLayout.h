#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "nfguilib/frames/PageLayoutItem.h"

namespace nfgui {

struct CPageLayoutItemNotify {
    CControlNotify& notify;
    CPageLayoutItem& item;
};

// Builds a window or page out of named controls, and tells which of them a notification came from.
//
//     if (first) AddItem(ItemKind::PushButton, 0, "ok")->SetText("OK");
//     FindItem("ok")->SetRect(cell);
//     PlaceAll(first);
//
// A derived class takes the notifications of its items by passing them from OnControlNotify to OnInboundMessage.
class CPageLayout : public CWindowMessageCallback {
public:
    ~CPageLayout() override { DeleteAllItems(); }

    // Names are meant to be unique; case does not count. Items live until DeleteAllItems, which their own notification
    // may call.
    CPageLayoutItem* AddItem(ItemKind kind, int tag, const std::string& name);
    CPageLayoutItem* FindItem(std::string_view name) const;
    CPageLayoutItem* GetItemByIndex(int index) const;  // in the order of adding; null when out of range
    int GetItemCount() const { return static_cast<int>(items_.size()); }
    void DeleteAllItems();

    void CreateAllControls();
    void ApplyAllRects();  // parents first
    void RedrawAll(bool present);
    void PlaceAll(bool create);  // moves and draws those that exist, then creates the others

    bool OnInboundMessage(CControlNotify& notify);

    CUiControlParams itemTemplate;  // what the creation record of a new item starts with

    // To the next control that takes the focus, in the order of adding, or with -1 to the one before; at the end it
    // begins anew. For the Tab key.
    void MoveFocus(int step);

protected:
    virtual bool OnItemNotify(const CPageLayoutItemNotify& /*notify*/) { return false; }

private:
    template <class Act>
    void ForEachItem(Act act);

    std::vector<std::unique_ptr<CPageLayoutItem>> items_;
};

}  // namespace nfgui
