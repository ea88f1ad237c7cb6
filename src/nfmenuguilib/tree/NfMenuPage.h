#pragma once

#include <memory>
#include <vector>

#include "nfmenuguilib/tree/NfMenuBase.h"

namespace nfgui {

// The base of items whose children exist only while they are entered: add them in OnEnter, and OnLeave deletes them.
//
//     void OnEnter() override {
//         Add<CNfMenuItem>(MakeTitle("Are you sure?|Sure?"), false);
//         SetFocusIndex(GetChildCount());
//         Add<CNfMenuItemUX>(MakeTitle("No"), *this, "no");
//     }
class CNfMenuPage : public CNfMenuBase {
public:
    void OnLeave() override { ClearChildren(); }
    int GetChildCount() const override { return static_cast<int>(children_.size()); }
    CNfMenuBase* GetChild(int index) const override;

protected:
    void AddChild(std::unique_ptr<CNfMenuBase> child);  // null is ignored

    template <class Item, class... Arguments>
    Item& Add(Arguments&&... arguments) {
        auto item = std::make_unique<Item>(std::forward<Arguments>(arguments)...);
        Item& added = *item;
        AddChild(std::move(item));
        return added;
    }

    void ClearChildren(int keptCount = 0);  // all but the first so many

    bool IsCurrentMenu() const;
    bool IsTurnMeant() const;  // for this item's value: it has been entered, or the wheel is direct

private:
    std::vector<std::unique_ptr<CNfMenuBase>> children_;
};

}  // namespace nfgui
