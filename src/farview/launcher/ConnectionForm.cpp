#include "farview/launcher/ConnectionForm.h"

#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfguilib/controls/keyboard/OnScreenKeyboard.h"
#include "nfguilib/controls/menus/DropList.h"

namespace farview {

using namespace nfgui;

void SelectChoice(CPageLayoutItem& selector, int value) {
    selector.GetDropList()->GetEntries().SelectByValue(value);
    selector.GetDropList()->UpdateSelection(true);
}

int GetChoice(const CPageLayoutItem& selector) {
    return selector.GetDropList()->GetCurrentValue(-1);
}

void CConnectionForm::ItemToControls(const CConnectionItem& item) {
    Field(Item::Comment).SetText(item.name);
    Field(Item::Host).SetText(item.host);
    Field(Item::Password).SetText(item.password);
    SelectChoice(ItemOf(page_, Item::AudioMode), static_cast<int>(item.audioMode));
    SelectChoice(ItemOf(page_, Item::ConnectionMode), static_cast<int>(item.connectionMode));
}

CConnectionItem CConnectionForm::ControlsToItem() const {
    return {.name = Field(Item::Comment).GetText(),
            .host = Field(Item::Host).GetText(),
            .password = Field(Item::Password).GetText(),
            .audioMode = static_cast<AudioMode>(GetChoice(ItemOf(page_, Item::AudioMode))),
            .connectionMode = static_cast<ConnectionMode>(GetChoice(ItemOf(page_, Item::ConnectionMode)))};
}

CEditBox* CConnectionForm::GetFocusedField() const {
    for (const Item item : {Item::Comment, Item::Host, Item::Password}) {
        if (Field(item).HasFocus()) return &Field(item);
    }
    return nullptr;
}

void CConnectionForm::AttachKeyboard(CEditBox* field) {
    DebugPrintf("FocusNotify %i\n", field ? field->layoutItem->tag : -1);
    COnScreenKeyboard& keyboard = *ItemOf(page_, Item::Keyboard).GetOnScreenKeyboard();
    keyboard.GetControlParams().editBox = field;
    keyboard.GetControlParams().colonForApostrophe = field == &Field(Item::Host);
    keyboard.RebuildKeys();
    keyboard.RefreshAutoShift();
}

CEditBox* CConnectionForm::GetKeyboardField() const {
    return ItemOf(page_, Item::Keyboard).GetOnScreenKeyboardParams()->editBox;
}

}  // namespace farview
