#pragma once

#include "farview/launcher/ConnectionItem.h"
#include "farview/launcher/LauncherItems.h"
#include "nfguilib/controls/edit/EditBox.h"

namespace farview {

// The launcher's fields for one connection, and the on-screen keyboard that types into them.
class CConnectionForm {
public:
    explicit CConnectionForm(nfgui::CPageLayout& page) : page_(page) {}

    void ItemToControls(const CConnectionItem& item);
    CConnectionItem ControlsToItem() const;

    nfgui::CEditBox* GetFocusedField() const;

    void AttachKeyboard(nfgui::CEditBox* field);  // null: to none
    nfgui::CEditBox* GetKeyboardField() const;

private:
    nfgui::CEditBox& Field(Item item) const { return *ItemOf(page_, item).GetEditBox(); }

    nfgui::CPageLayout& page_;
};

// Of a selector, without a notification. -1 is none.
void SelectChoice(nfgui::CPageLayoutItem& selector, int value);
int GetChoice(const nfgui::CPageLayoutItem& selector);

}  // namespace farview
