#include "nfmenuguilib/items/keyboard/NfMenuOskWindow.h"

#include <algorithm>
#include <utility>

#include "newframeworklib/params/NfParameter.h"
#include "nfcommonlib/system/settings/SettingsFile.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfguilib/controls/keyboard/OnScreenKeyboard.h"
#include "nfguilib/layout/SplitRect.h"
#include "nfguilib/skins/SkinBase.h"
#include "nfguipages/items/ParameterTexts.h"
#include "nfguipages/pages/entry/VoDivPage_EditAdjust.h"

namespace nfgui {
namespace {

constexpr intptr_t kFinishedMessage = 948303;
constexpr Size kLeastSizeForMargins = {300, 200};
constexpr int kWideAspect = 5;
constexpr int kPanelLevel = 192;

// From the window's corner.
Rect AreaBelowTitleBar(CMainWindowGL& window) {
    const Rect whole = Rect::Of(window.GetManager().GetSize());
    const int titleHeight = window.GetManager().GetTitleBarHeight();
    return titleHeight == 0 ? whole : whole.Shrunk({.top = titleHeight + 2}).Shrunk(Insets::All(1));
}

}  // namespace

bool CNfMenuOskWindow::Create(const CNfMenuOskWindowParams& params) {
    entry_ = params;
    CMainWindowParams window;
    window.title = "NfMenuGuiOSK";
    window.ownTitleBar = false;  // the menu window's stays in view, and tells the path
    window.frameStyle = Element::BareWindowFrame;
    window.skin = params.menuWindow->GetSkin();
    window.parentWindow = &params.menuWindow->GetPhysicalWindow();
    window.child = true;
    window.rect = AreaBelowTitleBar(*params.menuWindow);
    window.taskbarButton = window.movable = window.borderSizing = window.maximisable = window.minimisable = false;
    window.activateOnShow = true;
    window.mouseBlocked = params.menuWindow->GetParams().mouseBlocked;  // on an appliance the knob clicks as well
    return CMainWindowGL::Create(window) != 0;
}

void CNfMenuOskWindow::CoverMenu() {
    const Point corner = entry_.menuWindow->GetPhysicalWindow().GetWindowRect().Origin();
    GetPhysicalWindow().SetRect(AreaBelowTitleBar(*entry_.menuWindow).Moved(corner));
}

CEditBox& CNfMenuOskWindow::GetEditBox() const {
    return *FindItem("edit")->GetEditBox();
}

COnScreenKeyboard& CNfMenuOskWindow::GetKeyboard() const {
    return *FindItem("keyboard")->GetOnScreenKeyboard();
}

// --- Layout ----------------------------------------------------------------------------------------------------------

CNfMenuOskWindow::Areas CNfMenuOskWindow::GetAreas() const {
    const Rect client = GetLayoutArea();
    return client.width >= kWideAspect * client.height ? ArrangeSideBySide(client) : ArrangeStacked(client);
}

CNfMenuOskWindow::Areas CNfMenuOskWindow::ArrangeSideBySide(const Rect& client) const {
    const auto [keyboard, rest] = SplitRectAcross(client, std::max(client.height * 7 / 2, client.width / 2), 0);
    const Rect panel = rest.Shrunk(Insets::All(CDPI::Scaled(5)));
    const int labelHeight = GetTypeFaceHeight(entry_.editTypeFace) * 6 / 5;
    const auto [label, edit] = SplitRectDown(panel.Shrunk(Insets::All(4)), labelHeight, CDPI::Scaled(2));
    return {panel, label, edit, keyboard};
}

CNfMenuOskWindow::Areas CNfMenuOskWindow::ArrangeStacked(const Rect& client) const {
    const Size size = client.GetSize();
    const bool isLow = size.height < kLeastSizeForMargins.height;
    const int margin = size.height / 70;
    const int border = isLow || size.width < kLeastSizeForMargins.width ? 0 : margin + CDPI::Scaled(3);
    const Rect panel = client.Shrunk(Insets::All(border));

    const int textHeight = GetTypeFaceHeight(entry_.editTypeFace);
    const int rowHeight = textHeight * 3 / 2 + (entry_.context && IsLongText(*entry_.context) ? textHeight : 0);
    const auto [row, keyboard] =
        SplitRectDown(panel.Shrunk(Insets::All(margin)), rowHeight, isLow ? 0 : CDPI::Scaled(5));
    const int labelWidth = TypeFaceOrDefault(entry_.labelTypeFace).GetTextWidth(entry_.label) + CDPI::Scaled(10);
    const auto [label, edit] = SplitRectAcross(row, labelWidth, CDPI::Scaled(5));
    return {panel, label, edit, keyboard};
}

void CNfMenuOskWindow::PaintBackground() {
    CMainWindowGL::PaintBackground();
    GetSkin()->DrawElement({.target = &GetManager().GetBackBuffer(),
                            .rect = GetAreas().panel,
                            .elementId = Element::Panel,
                            .drawLevel = kPanelLevel});
}

void CNfMenuOskWindow::Layout(const Rect&, bool first) {
    if (first) AddControls();
    if (GetItemCount() == 0) return;
    const Areas areas = GetAreas();
    FindItem("label")->SetRect(areas.label);
    FindItem("edit")->SetRect(areas.edit);
    FindItem("keyboard")->SetRect(areas.keyboard);
    PlaceAll(first);
    if (!first) return;
    GetEditBox().MoveCaretToTextEnd();
    GetKeyboard().RefreshAutoShift();
}

void CNfMenuOskWindow::AddControls() {
    CPageLayoutItem& label = *AddItem(ItemKind::StaticText, 0, "label");
    label.SetText(entry_.label);
    label.SetTypeFace(entry_.labelTypeFace);

    CPageLayoutItem& edit = *AddItem(ItemKind::EditBox, 0, "edit");
    edit.SetText(entry_.text);
    edit.SetTypeFace(entry_.editTypeFace);
    CEditBoxParams& box = *edit.GetEditBoxParams();
    box.maxLength = entry_.maxLength;
    box.password = entry_.context && IsPassword(*entry_.context);
    box.keyCallback = this;
    box.mouseEditing = box.contextMenu = false;  // to the system, the knob is a mouse

    COnScreenKeyboardParams& keyboard = *AddItem(ItemKind::Keyboard, 0, "keyboard")->GetOnScreenKeyboardParams();
    keyboard.editBox = edit.GetEditBox();
    keyboard.typeFace = entry_.keyboardTypeFace;
    keyboard.settingsFile = GetIniFile();
    keyboard.defaultLayout = OskLayout::Alphabetic;
    keyboard.initialKey = "A";
    keyboard.showAbort = true;
    keyboard.allowFitalyCode = false;
    if (entry_.context) SetKeyboardOptionsForParameter(*entry_.context, keyboard);
    box.multiLine = keyboard.multiLine;
}

// --- Input -----------------------------------------------------------------------------------------------------------

bool CNfMenuOskWindow::OnWindowMessage(const WindowMessage& message) {
    if (message.code == GM_POSTED && message.value == kFinishedMessage) {
        std::function{entry_.onFinished}();
        return true;
    }
    if ((message.code == GM_KEYDOWN || message.code == GM_CHAR) && IsKnobKey(message)) return true;
    // The request is the menu window's to grant. If it refuses, the menu goes on without the keyboard.
    if (message.code == GM_CLOSE) {
        entry_.menuWindow->GetPhysicalWindow().PostClose();
        Finish();
        return true;
    }
    return CMainWindowGL::OnWindowMessage(message);
}

// The menu window has the first claim on each key, since some of them stand for the knob; the rest is typed.
bool CNfMenuOskWindow::IsKnobKey(const WindowMessage& message) {
    if (message.code == GM_KEYDOWN) wasKeyTaken_ = entry_.menuWindow->Send(message.From(this, kFromPhysicalWindow));
    return message.code == GM_CHAR ? std::exchange(wasKeyTaken_, false) : wasKeyTaken_;
}

bool CNfMenuOskWindow::OnItemNotify(const CPageLayoutItemNotify& from) {
    CControlNotify& notify = from.notify;
    if (&from.item == FindItem("edit")) {
        if (notify.kind == CN_EDITKEY && notify.value == kKeyEscape) Finish();
        GetKeyboard().SendNotify(notify);
    } else if (&from.item == FindItem("keyboard") && notify.kind == CN_CLICKED && !isFinished_) {
        std::string text = GetEditBox().GetText();
        TrimSpaces(text);
        Finish();
        if (notify.value == kOskDone) entry_.onAccepted(text);
    }
    return true;
}

// By a posted message, so that the keyboard is not destroyed while it reports.
void CNfMenuOskWindow::Finish() {
    if (!std::exchange(isFinished_, true)) GetPhysicalWindow().PostInternalMessage(kFinishedMessage);
}

}  // namespace nfgui
