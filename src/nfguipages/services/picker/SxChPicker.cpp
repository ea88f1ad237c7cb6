#include "nfguipages/services/picker/SxChPicker.h"

#include <algorithm>
#include <array>
#include <utility>

#include "nfguilib/controls/buttons/PushButton.h"
#include "nfguilib/controls/keyboard/OnScreenKeyboard.h"
#include "nfguilib/controls/pictures/StaticTextControl.h"
#include "nfguilib/layout/SplitRect.h"
#include "nfguilib/messages/GuiSession.h"
#include "nfguilib/skins/SkinBase.h"
#include "platform/text/TextCodec.h"

namespace nfgui {
namespace {

enum TimerId { kRefreshTimer = 73, kTakeTimer = 555 };
constexpr int kRefreshMs = 250;
constexpr int kTakeDelayMs = 150;

constexpr int kKeyF5 = kKeyF1 + 4;
constexpr int kListTypeFace = 5;
constexpr int kControlTypeFace = 36;
constexpr std::array<int, 6> kListKeys = {kKeyUp, kKeyDown, kKeyPageUp, kKeyPageDown, kKeyHome, kKeyEnd};

// At 96 dpi.
constexpr Size kSize = {480, 420};
constexpr Size kLeastSize = {400, 350};
constexpr int kMargin = 5;
constexpr int kBandHeight = 42;
constexpr int kFingerSize = 40;
constexpr int kScrollBarWidth = 30, kTouchScrollBarWidth = 45;
constexpr int kLeastNumberWidth = 70, kMostNumberWidth = 140;

// Number, name and device. The number gets room for a dotted address where the list is wide.
std::vector<CListControlColumn> LayoutColumns(int width) {
    const int margin = CDPI::Scaled(kMargin);
    const int number = std::clamp(width * 3 / 10, CDPI::Scaled(kLeastNumberWidth), CDPI::Scaled(kMostNumberWidth));
    return {
        {.indent = 2 * margin, .width = number}, {.indent = margin, .width = (width - number) / 2}, {.indent = margin}};
}

}  // namespace

// --- Life ------------------------------------------------------------------------------------------------------------

void CSxChPicker::Open(const CSxChPickerParams& params) {
    if (IsCreated()) {
        picker_.callback = params.callback;
        SetTitle(params.title);
        if (CPageLayoutItem* const label = FindItem("plmain_label")) label->SetText(params.title);
        GetSearchBox().SetText("");
        Redraw();
        GetPhysicalWindow().BringToForeground();
    } else {
        picker_ = params;
        if (!CreateOwnWindow()) return;
    }
    ShowSourceList(params);
}

bool CSxChPicker::CreateOwnWindow() {
    isKeyboardShown_ = false;
    leastSize_ = {CDPI::Scaled(kLeastSize.width), CDPI::Scaled(kLeastSize.height)};
    CMainWindowParams window = MakeParamsOver(picker_.parentWindow);
    window.title = picker_.title;
    window.rect = Rect::Of({CDPI::Scaled(kSize.width), CDPI::Scaled(kSize.height)});
    window.cursor = picker_.cursor;
    if (picker_.touchMode) {
        window.ownTitleBar = false;
        window.moveFromAnywhere = window.gripOnly = window.sizeGrip = true;
        window.cornerSize = CDPI::Scaled(kFingerSize);
    }
    window.saveState = picker_.stateStore != nullptr;
    window.stateStore = picker_.stateStore;
    window.stateSection = "SxChPicker";
    window.stateKey = "WindowState";
    return CreateBlocking(picker_.parentWindow, window) && GetPhysicalWindow().SetTimer(kRefreshTimer, kRefreshMs);
}

void CSxChPicker::Destroy() {
    if (sources_) std::exchange(sources_, nullptr)->RemoveClient(this);
    CDialogWindow::Destroy();
}

// --- Layout ----------------------------------------------------------------------------------------------------------

void CSxChPicker::AddItems() {
    const CTypeFace* const typeFace = GetSkin()->GetTypeFace(kControlTypeFace);
    CEditBoxParams& search = *AddItem(ItemKind::EditBox, 0, "plmain_edit_search")->GetEditBoxParams();
    search.text = "";
    search.label = "Find: ";
    search.typeFace = typeFace;
    search.changeDelayMs = 0;
    search.keyCallback = this;

    CListControlParams& list = *AddItem(ItemKind::List, 0, "plmain_list")->GetListControlParams();
    list.itemSource = &rows_;
    list.typeFace = GetSkin()->GetTypeFace(kListTypeFace);
    list.vScrollBarWidth = CDPI::Scaled(picker_.touchMode ? kTouchScrollBarWidth : kScrollBarWidth);
    list.rowScale = picker_.touchMode ? 2.0f : 1.2f;

    if (picker_.offersImmediateTake) {
        CPushButtonParams& immediately = *AddButton("plmain_immediately", "Live").GetPushButtonParams();
        immediately.buttonMode = ButtonMode::Check;
        immediately.indicatorValue = LampColour::kRed;
        immediately.typeFace = typeFace;
        immediately.toolTipText = "Takes each source as soon as it is selected";
    }
    AddButton("plmain_ok", "OK").SetTypeFace(typeFace);
    if (picker_.touchMode) AddTouchItems();
}

void CSxChPicker::AddTouchItems() {
    CStaticTextControlParams& label = *AddItem(ItemKind::StaticText, 0, "plmain_label")->GetStaticTextParams();
    label.textBuffer.text = picker_.title;
    label.textBuffer.typeFace = GetSkin()->GetTypeFace(TypeFaceKind::kMessage);
    label.dragMovesWindow = true;
    AddButton("plmain_cancel", "Cancel").SetTypeFace(GetSkin()->GetTypeFace(kControlTypeFace));

    COnScreenKeyboardParams& keyboard = *AddItem(ItemKind::Keyboard, 0, "plmain_osk")->GetOnScreenKeyboardParams();
    keyboard.editBox = &GetSearchBox();
    keyboard.initialShift = OskShift::Small;
    keyboard.visible = false;
}

void CSxChPicker::Layout(const Rect& /*area*/, bool first) {
    if (first) AddItems();
    const int margin = CDPI::Scaled(kMargin);
    const auto [band, body] =
        SplitRectDown(GetClientRect().Shrunk(Insets::All(margin)), CDPI::Scaled(kBandHeight), margin);
    PlaceControlsBand(band);

    CPageLayoutItem& list = *FindItem("plmain_list");
    list.SetRect(picker_.touchMode ? PlaceTouchItems(body) : body);
    list.GetListControlParams()->columnDefs = LayoutColumns(body.width - list.GetListControlParams()->vScrollBarWidth);
    PlaceAll(first);
    if (first && !picker_.touchMode) GetSearchBox().SetFocus();
}

void CSxChPicker::PlaceControlsBand(const Rect& band) {
    Rect rest = band;
    for (const char* const name : {"plmain_ok", "plmain_immediately"}) {
        CPageLayoutItem* const button = FindItem(name);
        if (!button) continue;
        const auto [left, place] = SplitRectAcrossRight(rest, 2 * band.height, CDPI::Scaled(kMargin));
        button->SetRect(place);
        rest = left;
    }
    FindItem("plmain_edit_search")->SetRect(rest);
}

Rect CSxChPicker::PlaceTouchItems(const Rect& body) {
    constexpr int kFlattestKeyboard = 5;
    const int margin = CDPI::Scaled(kMargin), finger = CDPI::Scaled(kFingerSize);
    const int keysHeight = std::min(body.width * 35 / 100, body.height / 2);
    const auto [aboveKeys, keys] = SplitRectDown(body, body.height - keysHeight - margin, margin);
    const int spare = std::max(0, keys.width - kFlattestKeyboard * keys.height);
    FindItem("plmain_osk")->SetRect(keys.Shrunk({spare / 2, 0, spare / 2, 0}));

    const auto [aboveBand, band] = SplitRectDown(body, body.height - finger - margin, margin);
    const auto [label, cancel] = SplitRectAcrossRight(band.Shrunk({.right = finger}), 5 * finger / 2, margin);
    FindItem("plmain_label")->SetRect(label);
    FindItem("plmain_cancel")->SetRect(cancel);
    return isKeyboardShown_ ? aboveKeys : aboveBand;
}

// The keyboard is there while the search box has the focus, in place of the band at the bottom.
void CSxChPicker::FollowSearchFocus() {
    if (!IsCreated() || GetSearchBox().HasFocus() == isKeyboardShown_) return;
    isKeyboardShown_ = !isKeyboardShown_;
    FindItem("plmain_label")->GetControl()->Send({GM_SHOW, !isKeyboardShown_});
    FindItem("plmain_cancel")->GetControl()->Send({GM_SHOW, !isKeyboardShown_});
    FindItem("plmain_osk")->GetControl()->Send({GM_SHOW, isKeyboardShown_});
    Redraw();
}

// --- The list --------------------------------------------------------------------------------------------------------

void CSxChPicker::OnSxSrcListChanged(const CNfSxSrcNotification& /*notification*/) {
    isChangePending_ = true;  // the list stays locked until the change is made
}

void CSxChPicker::ShowSourceList(const CSxChPickerParams& params) {
    if (sources_) sources_->RemoveClient(this);
    sources_ = params.sources;
    sources_->AddClient(this);
    pendingTake_.reset();
    takenChannel_ = params.initialChannel;

    rows_.SetSearchText("");
    rows_.CopySourceList(*sources_);
    const int selected = rows_.FindIndexByChannel(params.initialChannel, false);
    ShowRows(selected, selected - (GetList().GetVisibleCount() - 1) / 2, false);
}

// The selected channel stays in its row. Where that is out of sight, the channel in the middle does, unless the list
// stands at its top.
void CSxChPicker::Refresh() {
    const CListControl& list = GetList();
    const uint32_t selected = GetSelectedChannel();
    const int first = list.GetFirstVisible();
    const bool followsSelection = selected != 0 && list.IsSelectionVisible();
    const int anchorIndex = followsSelection ? list.GetSelectedIndex() : first + (list.GetVisibleCount() - 1) / 2;
    const uint32_t anchor = rows_.GetChannel(anchorIndex);

    isChangePending_ = false;
    rows_.CopySourceList(*sources_);
    const int newAnchorIndex = rows_.FindIndexByChannel(anchor, true);
    const bool isAnchored = newAnchorIndex >= 0 && (followsSelection || first > 0);
    ShowRows(rows_.FindIndexByChannel(selected, false), first + (isAnchored ? newAnchorIndex - anchorIndex : 0), false);
}

void CSxChPicker::SetSearchText(const std::string& text) {
    // The box also reports when it first loses the focus, and the list must not move under that click.
    if (text == rows_.GetSearchText()) return;
    const uint32_t selected = GetSelectedChannel();
    rows_.SetSearchText(text);
    const int index = rows_.FindIndexByChannel(selected, false);
    ShowRows(index < 0 && rows_.IsFiltered() && rows_.GetSource(0) ? 0 : index, 0, true);
}

void CSxChPicker::ShowRows(int selected, int first, bool ensureVisible) {
    GetList().SetSelectionAndFirst(selected, std::max(first, 0), ensureVisible);
    GetList().InvalidateAndRefresh(true);
}

uint32_t CSxChPicker::GetSelectedChannel() const {
    return rows_.GetChannel(GetList().GetSelectedIndex());
}

// --- Input -----------------------------------------------------------------------------------------------------------

bool CSxChPicker::OnWindowMessage(const WindowMessage& message) {
    const int value = static_cast<int>(message.value);
    if (!sources_) return CDialogWindow::OnWindowMessage(message);
    if (message.sender == &GetSearchBox() && message.level == kFromOutside) {
        return message.code == GM_KEYDOWN && OnKeyDown(value, true);
    }
    if (message.code == GM_KEYDOWN && OnKeyDown(value, false)) return true;

    if (message.code == GM_TIMER && value == kTakeTimer) {
        TakeSelection();
    } else if (message.code == GM_TIMER && value == kRefreshTimer) {
        if (isChangePending_ && !GetList().IsScrolling()) Refresh();
    } else if (message.code == GM_MOUSEWHEEL && !GetList().HasFocus()) {
        GetList().Send(message);
    } else if (message.code == GM_CHAR && value > ' ' && !GetSearchBox().HasFocus()) {
        GetSearchBox().MoveCaretToTextEnd();
        GetSearchBox().TypeText(platform::TextOfKey(value));
    } else if (message.code == GM_FOCUSCHANGED && picker_.touchMode) {
        GetPhysicalWindow().PostTask([this] { FollowSearchFocus(); });
    }
    return CDialogWindow::OnWindowMessage(message);
}

bool CSxChPicker::OnKeyDown(int key, bool isInSearch) {
    const bool movesCaret = isInSearch && (key == kKeyHome || key == kKeyEnd) && !GetSearchBox().GetText().empty();
    if (key == kKeyReturn) {
        Choose();
    } else if (key == kKeyF5) {
        Refresh();
    } else {
        return !movesCaret && GetList().HandleKey(key);
    }
    return true;
}

bool CSxChPicker::OnItemNotify(const CPageLayoutItemNotify& from) {
    const NotifyKind kind = from.notify.kind;
    const std::string& name = from.item.name;
    if (kind == CN_TEXTCHANGED) {
        SetSearchText(GetSearchBox().GetText());
    } else if (name == "plmain_list" && kind == CN_ITEMSELECT) {
        OnOperatorSelected();
    } else if ((name == "plmain_list" && kind == CN_ITEMDBLCLICK) || (name == "plmain_ok" && kind == CN_CLICKED)) {
        Choose();
    } else if (name == "plmain_cancel" && kind == CN_CLICKED) {
        GetPhysicalWindow().PostDestroy();
    } else if (name == "plmain_osk" && kind == CN_CLICKED) {
        GetManager().SetFocusWindow(nullptr);
    }
    return false;
}

// --- Picking ---------------------------------------------------------------------------------------------------------

bool CSxChPicker::IsImmediateTakeOn() const {
    const CPageLayoutItem* const immediately = FindItem("plmain_immediately");
    return immediately && immediately->GetPushButton()->GetToggleState();
}

// What a search or a change of the list selects never goes on the air by itself.
void CSxChPicker::OnOperatorSelected() {
    const CNfSxSrcItem* const source = rows_.GetSource(GetList().GetSelectedIndex());
    pendingTake_.reset();
    if (!source || source->channel == takenChannel_ || !IsImmediateTakeOn()) return;
    pendingTake_ = *source;
    GetPhysicalWindow().SetTimer(kTakeTimer, kTakeDelayMs);
}

void CSxChPicker::TakeSelection() {
    if (std::ranges::any_of(kListKeys, IsKeyDown)) return;  // the operator is still on his way
    GetPhysicalWindow().KillTimer(kTakeTimer);
    const std::optional<CNfSxSrcItem> source = std::exchange(pendingTake_, std::nullopt);
    if (!source || !IsImmediateTakeOn()) return;
    takenChannel_ = source->channel;
    picker_.callback->OnChannelPicked(*source, true);
}

void CSxChPicker::Choose() {
    pendingTake_.reset();
    GetPhysicalWindow().PostDestroy();
    const CNfSxSrcItem* const source = rows_.GetSource(GetList().GetSelectedIndex());
    if (source) picker_.callback->OnChannelPicked(*source, IsImmediateTakeOn());
}

}  // namespace nfgui
