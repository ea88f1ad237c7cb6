#pragma once

#include <memory>
#include <vector>

#include "nfmenuguilib/tree/NfMenuBase.h"

namespace nfgui {

// A menu whose children live as long as it does. They stand on pages, of which one is shown: a core has a page for each
// adjustment level. Redraw the tree after a change to the menu that it shows.
class CNfSubMenu : public CNfMenuBase {
public:
    CNfSubMenu() = default;
    explicit CNfSubMenu(const CStringAbbr& menuTitle) : title(menuTitle) {}

    // These append to the selected page. An item that is added by reference is not owned, and outlives the page.
    void AddChild(std::unique_ptr<CNfMenuBase> child);  // null is ignored
    void AddChild(CNfMenuBase& child);

    template <class Item, class... Arguments>
    Item& Add(Arguments&&... arguments) {
        auto item = std::make_unique<Item>(std::forward<Arguments>(arguments)...);
        Item& added = *item;
        AddChild(std::move(item));
        return added;
    }

    void SetPageCount(int count);  // at least one
    void SelectPage(int index);    // clamped
    void ClearPages();             // deletes the children, and leaves one empty page

    bool IsSubMenu() override { return true; }
    int GetChildCount() const override;
    CNfMenuBase* GetChild(int index) const override;
    CStringAbbr GetTitle() const override { return title; }
    void Paint() override { PaintLine({.text = title, .kind = MenuLineKind::SubMenu}); }
    std::string GetClassName() const override { return "CNfSubMenu"; }
    std::string GetName() const override { return title.GetIdentifier(); }

    CStringAbbr title;

private:
    std::vector<std::unique_ptr<CNfMenuBase>> owned_;
    std::vector<std::vector<CNfMenuBase*>> pages_{1};
    size_t selectedPage_ = 0;
};

}  // namespace nfgui
