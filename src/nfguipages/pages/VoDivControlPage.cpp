#include "nfguipages/pages/VoDivControlPage.h"

#include "newframeworklib/texts/NfTitle.h"
#include "nfguilib/controls/UiControlBase.h"

namespace nfgui {

CPageLayoutItem& CVoDivControlPage::AddControl(ItemKind kind, const std::string& name, const char* titles) {
    CPageLayoutItem& item = *controls_.AddItem(kind, 0, name);
    SetupControlParams(*item.GetParams());
    item.SetText(MakeTitle(titles));
    return item;
}

void CVoDivControlPage::PlaceControl(std::string_view name, const Rect& face, Element element) {
    CPageLayoutItem* const item = FindControl(name);
    if (item) face.IsEmpty() ? item->SetRect({}) : item->SetFramedRect(face, element);
}

void CVoDivControlPage::SetControlText(std::string_view name, const CStringAbbr& text) {
    CPageLayoutItem* const item = FindControl(name);
    if (!item) return;
    item->SetText(text);
    item->Redraw(true);
}

void CVoDivControlPage::SetAllTypeFaces(const CTypeFace* typeFace) {
    for (int i = 0; i < controls_.GetItemCount(); ++i) controls_.GetItemByIndex(i)->SetTypeFace(typeFace);
}

void CVoDivControlPage::SetAllDisabled(bool disabled) {
    for (int i = 0; i < controls_.GetItemCount(); ++i) {
        CPageLayoutItem& item = *controls_.GetItemByIndex(i);
        item.GetParams()->locked = item.GetParams()->grayed = disabled;  // of one that is created later
        if (item.GetControl()->IsDisabled() == disabled) continue;
        item.GetControl()->Send({GM_DISABLE, disabled});
        item.GetControl()->Send({GM_SETGRAYED, disabled});
        item.Redraw(true);
    }
}

bool CVoDivControlPage::OnControlNotify(CControlNotify& notify) {
    const CPageLayoutItem* const item = notify.sender ? notify.sender->layoutItem : nullptr;
    if (notify.kind == CN_HELP || !item) return CVoDivPage::OnControlNotify(notify);
    OnNamedNotify(std::string(item->name), notify);  // a copy: the page may be deleted meanwhile
    return false;
}

}  // namespace nfgui
