#include "farview/launcher/LauncherItems.h"

#include "farview/base/Variant.h"
#include "farview/launcher/ControlModes.h"
#include "newframeworklib/texts/NfTitle.h"
#include "nfguilib/controls/buttons/PushButton.h"
#include "nfguilib/controls/edit/EditBoxParams.h"
#include "nfguilib/controls/list/ListControlParams.h"
#include "nfguilib/controls/menus/DropList.h"
#include "nfguilib/controls/pictures/StaticTextControl.h"
#include "nfguilib/skins/SkinBase.h"

namespace farview {
namespace {

using namespace nfgui;
using enum ItemKind;

constexpr int kLargeTypeFace = 24, kListTypeFace = 5;
constexpr int kButtonTextSize = 28;  // as of a button this high, at 96 dpi

struct Row {
    ItemKind kind;
    const char* name;
    const char* text = "";  // of an edit box the label, of a selector the prompt
};

constexpr Row kRows[] = {
    {StaticText, "header_text"},
    {StaticText, "header_versiontext", "Version " FARVIEW_VERSION "|Ver " FARVIEW_VERSION},
    {Frame, "header_menuframe"},
    {PushButton, "header_menu", "Menu"},
    {List, "plmain_list"},
    {Keyboard, "plmain_osk"},
    {EditBox, "plmain_edit_name", "Comment: |Cmnt: "},
    {EditBox, "plmain_edit_host", "IP: "},
    {EditBox, "plmain_edit_password", "Password: |Pass: "},
    {DropList, "plmain_reverse"},
    {DropList, "plmain_audio_mode"},
    {PushButton, "plmain_button_connect", "Connect"},
    {PushButton, "plmain_button_clear", "Clear"},
    {PushButton, "plmain_button_add", "Add"},
    {PushButton, "plmain_button_update", "Update|Upd"},
    {PushButton, "plmain_button_delete", "Delete|Del"},
    {PushButton, "plmain_button_moveup", "Move Up|Up"},
    {PushButton, "plmain_button_movedown", "Move Down|Down"},
    {DropList, "plmain_touch_mode",
     "Select Mouse, Touch Screen, VM or Remote Desktop|Select Mouse, Touch, VM or Remote Desktop|"
     "Select Mouse, Touch or VM|Select Control Mode|Select\nControl Mode|Select Mode|Select"},
    {StaticText, "plstatus_text"},
    {PushButton, "plstatus_button_cancel", "Cancel"},
};
static_assert(std::size(kRows) == static_cast<size_t>(Item::Count));

void SetTexts(CPageLayoutItem& item, const CStringAbbr& text) {
    if (item.GetKind() == EditBox) {
        item.GetEditBoxParams()->label = text;
        item.SetText("");
    } else if (item.GetKind() == DropList) {
        item.GetDropListParams()->placeholder = text;
    } else {
        item.SetText(text);
    }
}

void AddChoice(CPageLayoutItem& selector, const Choice& choice) {
    CDropListItemList& entries = selector.GetDropList()->GetEntries();
    entries.AddItem({.text = MakeTitle(choice.texts), .value = entries.GetCount(), .toolTip = choice.help});
}

void SetUpText(CPageLayoutItem& item, const CTypeFace* typeFace, HorizontalAlign align) {
    item.GetParams()->typeFace = typeFace;
    item.GetStaticTextBuffer()->horizontalAlign = align;
}

}  // namespace

void AddLauncherItems(CPageLayout& page, const CSkinBase& skin, const std::string& programName) {
    for (int tag = 0; const Row& row : kRows) SetTexts(*page.AddItem(row.kind, tag++, row.name), MakeTitle(row.text));
    const auto item = [&page](Item which) -> CPageLayoutItem& { return ItemOf(page, which); };

    item(Item::Product).SetText(programName);
    SetUpText(item(Item::Product), skin.GetTypeFace(kLargeTypeFace), HorizontalAlign::Left);
    SetUpText(item(Item::Version), skin.GetTypeFace(kListTypeFace), HorizontalAlign::Right);
    for (const Item each : {Item::Product, Item::Version}) item(each).GetParams()->dragMovesWindow = true;
    item(Item::MenuFrame).GetParams()->elementId = Element::Panel;
    item(Item::Menu).parentItem = &item(Item::MenuFrame);

    CListControlParams& list = *item(Item::List).GetListControlParams();
    list.typeFace = skin.GetTypeFace(kListTypeFace);
    list.margins = Insets::All(3);
    for (const Item field : {Item::Comment, Item::Host, Item::Password}) item(field).SetTypeFace(list.typeFace);
    item(Item::Password).GetEditBoxParams()->password = true;

    for (const Choice& choice : GetConnectionModeChoices()) AddChoice(item(Item::ConnectionMode), choice);
    for (const Choice& choice : GetAudioModeChoices()) AddChoice(item(Item::AudioMode), choice);
    for (const ControlMode& mode : GetControlModes()) AddChoice(item(Item::ControlMode), mode.choice);

    for (int i = 0; CPageLayoutItem* const each = page.GetItemByIndex(i); ++i) {
        if (each->GetKind() == PushButton) each->GetPushButtonParams()->focusRing = true;
        if (each->GetKind() == DropList) each->GetDropListParams()->focusRing = true;
    }

    // In the typeface that goes with their height, the captions of this row would all be abbreviated.
    for (int tag = static_cast<int>(Item::Connect); tag <= static_cast<int>(Item::ControlMode); ++tag) {
        page.GetItemByIndex(tag)->GetParams()->textSize = CDPI::Scaled(kButtonTextSize);
    }

    SetUpText(item(Item::Status), skin.GetTypeFace(kLargeTypeFace), HorizontalAlign::Left);
    CStaticTextControlParams& status = *item(Item::Status).GetStaticTextParams();
    status.elementId = Element::Panel;
    status.padding = {10, 10};
    status.textBuffer.lines = TextLines::AsGiven;
    status.textBuffer.verticalAlign = VerticalAlign::Top;
}

}  // namespace farview
