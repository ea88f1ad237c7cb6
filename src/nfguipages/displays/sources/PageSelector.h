#pragma once

#include <memory>
#include <optional>

#include "nfguilib/controls/selector/Selector.h"

namespace nfgui {

struct CVoDivPageSettings;

// A selector on a page that shows one list after another, or none.
class CPageSelector {
public:
    enum class Rows { FillTheRoom, OfUsualHeight };  // the second: a short list takes only the top of its rectangle

    void Init(CVirtualWindowManager& window, const CVoDivPageSettings& settings, CWindowMessageCallback& owner,
              Rows rows = Rows::OfUsualHeight);
    void BecomeDropList();                            // however few its items
    void SetRect(const Rect& rect) { room_ = rect; }  // from the next Show on
    void SetDisabled(bool disabled) { selector_->forceLocked = selector_->forceGrayed = disabled; }
    void Show(CSelectorItemList* list, bool present);  // the list lives until the next call; null shows nothing

    bool IsSenderOf(const CControlNotify& notify) const { return notify.sender == selector_.get(); }
    CSelectorItemList* GetList() const { return list_; }
    const CSelectorItem* GetItemOf(const CControlNotify& notify) const;  // null unless it is about one of its items

private:
    const std::unique_ptr<CSelector> selector_ = std::make_unique<CSelector>();
    CSelectorItemList* list_ = nullptr;
    Rect room_;
    std::optional<int> tallestRow_;
};

}  // namespace nfgui
