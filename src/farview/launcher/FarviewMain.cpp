#include "farview/launcher/FarviewMain.h"

#include "farview/base/StoredPassword.h"
#include "farview/base/Variant.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfguilib/controls/edit/EditBox.h"
#include "nfguilib/controls/keyboard/OnScreenKeyboard.h"
#include "nfguilib/controls/menus/DropList.h"
#include "nfguilib/dialogs/GlMessageBox.h"
#include "nfguilib/graphics/Pictures.h"
#include "nfguilib/messages/GuiSession.h"
#include "nfguilib/physical/Monitors.h"
#include "nfguilib/skins/SkinBase.h"
#include "nfguipages/window/layout/WindowLook.h"
#include "nftcp/client/NfTcpClient.h"

namespace farview {
namespace {

using namespace nfgui;

enum Timer : int { kSaveTimer = 73, kStatusTimer, kReloadTimer, kBlinkTimer };
constexpr int kSaveDelayMs = 500, kStatusPeriodMs = 125, kBlinkPeriodMs = 250;
constexpr int kBlinkSteps = 10;

// At 96 dpi.
constexpr Size kFirstSize = {780, 550};
constexpr int kLeastSide = 400;
constexpr int kStatusLineHeight = 25;

constexpr Point kFirstPosition = {200, 200};
constexpr Size kLargestSize = {2560, 2048};
constexpr Pixel kFactoryColour = 0xFFB000;

}  // namespace

int RunLauncher(const Program& program) {
    CFarviewMain launcher(program);
    if (launcher.Create()) Desktop().RunUntil([&] { return !launcher.IsCreated(); });
    return Desktop().GetExitCode().value_or(0);
}

// --- Life ------------------------------------------------------------------------------------------------------------

CFarviewMain::CFarviewMain(const Program& program)
    : program_(program),
      logo_(LoadPicture("mark")),
      store_(program),
      list_(*this, store_.items, [this] { NoteNeedsSave(); }),
      connector_(GetOptionInt(program.options, "force_bw", 0),
                 [this] { GetPhysicalWindow().PostTask([this] { OnConnected(); }); }) {}

CFarviewMain::~CFarviewMain() {
    CFarviewMain::Destroy();
}

bool CFarviewMain::Create() {
    CMainWindowParams params;
    params.title = program_.displayName;
    params.logo = &logo_;
    const Size size = GetCentredRect({CDPI::Scaled(kFirstSize.width), CDPI::Scaled(kFirstSize.height)}).GetSize();
    params.rect = Rect::At(kFirstPosition, size);
    params.placementFlags = kPlaceOnMonitor | kPlaceInWorkArea;
    params.activateOnShow = params.alwaysTaskbarButton = true;
    params.show = false;  // until it is filled
    params.stateStore = &store_.GetWindowSettings();
    params.stateSection = "User Interface";
    params.stateKey = "MainWindowState";
    params.saveState = true;
    params.restoreMouseBlocked = false;
    params.borderFlag = HasOption(program_.options, "factory_mode");
    if (params.borderFlag) params.borderColour = kFactoryColour;
    if (CMainWindowGL::Create(params) == 0) return false;

    const UiState state = store_.RestoreUiState();
    form_.ItemToControls(state.fields);
    list_.ShowAndSelect(state.fields);
    SelectChoice(Get(Item::ControlMode), state.controlMode);
    ApplyControlMode(GetChoice(Get(Item::ControlMode)));
    FocusStart();
    SetStatusText(std::string("Version ") + kVersion);
    GetPhysicalWindow().SetCloseLabelExit(true);
    GetPhysicalWindow().Show(true);  // also when it was hidden behind a session as the user logged out
    GetPhysicalWindow().SetTimer(kReloadTimer, store_.GetReloadIntervalMs());
    return true;
}

void CFarviewMain::Destroy() {
    if (!IsCreated()) return;
    connector_.Cancel();
    list_.StopMoving();
    session_.reset();
    Save();
    CMainWindowGL::Destroy();
}

// --- Looks -----------------------------------------------------------------------------------------------------------

CLauncherLayout CFarviewMain::MakeLayout() {
    using Page = CLauncherLayout::Page;
    const bool hasKeyboard = GetItemCount() > 0 && form_.GetKeyboardField();
    return CLauncherLayout({.size = GetManager().GetSize(),
                            .titleBarHeight = HasOwnTitleBar() ? GetManager().GetTitleBarHeight() : 0,
                            .hasSizingBorder = GetPhysicalWindow().HasSizingBorder(),
                            .isTouch = GetMode().touchLayout,
                            .page = isConnecting_ ? Page::Status
                                    : hasKeyboard ? Page::Keyboard
                                                  : Page::List});
}

void CFarviewMain::PaintBackground() {
    CMainWindowGL::PaintBackground();
    const Rect strip = MakeLayout().GetStrip();
    if (strip.IsEmpty()) return;
    GetSkin()->DrawElement({.target = &GetManager().GetBackBuffer(), .rect = strip, .elementId = Element::Panel});
}

void CFarviewMain::Layout(const Rect& /*area*/, bool first) {
    if (first) AddLauncherItems(*this, *GetSkin(), program_.displayName);
    const CLauncherLayout layout = MakeLayout();
    for (int i = 0; CPageLayoutItem* const item = GetItemByIndex(i); ++i) {
        item->SetRect(layout.GetRect(static_cast<Item>(item->tag)));
    }
    Get(Item::List).GetListControlParams()->columnDefs = layout.GetListColumns();
    PlaceAll(first);
}

void CFarviewMain::ApplyControlMode(int mode) {
    controlMode_ = mode;
    const bool isTouch = GetMode().touchLayout;
    CVoDivWindowParams look = GetMode().MakeWindowParams();
    look.cursorStretch = program_.GetWidthScale();
    cursor_ = MakeWindowCursor(look);
    CPhysicalWindow& window = GetPhysicalWindow();
    window.SetCursor(cursor_);
    window.SetCursorHiding(GetMode().cursorHideDelayMs, GetMode().presentation);
    window.SetBorderZones(CDPI::Scaled(isTouch ? 10 : 5), CDPI::Scaled(isTouch ? 30 : 10));
    ShowTitleBar(!isTouch);

    for (int i = 0; CPageLayoutItem* const item = GetItemByIndex(i); ++i) {
        item->GetParams()->popupCursor = cursor_;
        item->GetParams()->mouseSwipe = isTouch;
    }
    CListControlParams& list = *Get(Item::List).GetListControlParams();
    list.vScrollBarWidth = CDPI::Scaled(isTouch ? 45 : 30);
    list.rowScale = isTouch ? 2.0f : 1.2f;
    Get(Item::List).GetListControl()->Relayout();
    Redraw();
    FollowFocus();
}

// In the touch layout the keyboard takes the list's place while a field has the focus.
void CFarviewMain::FollowFocus() {
    CEditBox* const field = GetMode().touchLayout ? form_.GetFocusedField() : nullptr;
    if (field == form_.GetKeyboardField()) return;
    form_.AttachKeyboard(field);
    Redraw();
}

// In the touch layout nothing keeps the focus, since a field that has it covers the list with the keyboard.
void CFarviewMain::GiveFocusTo(Item item) {
    GetManager().SetFocusWindow(GetMode().touchLayout ? nullptr : Get(item).GetControl());
}

// Where the operator begins.
void CFarviewMain::FocusStart() {
    GiveFocusTo(Get(Item::List).GetListControl()->GetItemCount() > 0 ? Item::List : Item::Comment);
}

void CFarviewMain::ShowSizeWhileDragged(const WindowMessage& message) {
    constexpr Point kInsideCorner = {20, 20};
    Rect& rect = *message.data.As<Rect>();
    const int least = CDPI::Scaled(kLeastSide);
    CGuiUtil::LimitSizingRect(rect, static_cast<SizingBorder>(message.value), {least, least}, kLargestSize);
    GetManager().ShowToolTip(nullptr, {.text = FormatString("%ix%i", rect.width, rect.height),
                                       .position = Point{rect.Right(), rect.Bottom()} - kInsideCorner,
                                       .anchor = ToolTipAnchor::BottomRight,
                                       .closeOnMove = false});
}

// --- The operator ----------------------------------------------------------------------------------------------------

bool CFarviewMain::OnWindowMessage(const WindowMessage& message) {
    const int value = static_cast<int>(message.value);
    if (message.code == GM_SIZING && message.data.As<Rect>()) ShowSizeWhileDragged(message);
    if (message.code == GM_EXITSIZEMOVE) GetManager().HideToolTipFor(nullptr);
    if (message.code == GM_FOCUSCHANGED) GetPhysicalWindow().PostTask([this] { FollowFocus(); });
    // Tab counts as a character, as in the fields: else the one that it focuses would take it for a second.
    if (message.code == (value == kKeyTab ? GM_CHAR : GM_KEYDOWN)) OnKey(value);
    if (message.code == GM_TIMER) OnTimer(value);
    return CMainWindowGL::OnWindowMessage(message);
}

bool CFarviewMain::OnItemNotify(const CPageLayoutItemNotify& from) {
    const auto item = static_cast<Item>(from.item.tag);
    const NotifyKind kind = from.notify.kind;
    if (item == Item::MoveUp || item == Item::MoveDown) {
        if (kind == CN_PRESSED) list_.StartMoving(item == Item::MoveUp ? -1 : 1);
        if (kind == CN_RELEASED || kind == CN_PRESSCANCEL) list_.StopMoving();
    } else if (item == Item::Menu && kind == CN_PRESSED) {
        const PointerType* const device = from.notify.data.As<PointerType>();
        headerMenu_.Show(*from.item.GetControl(), device ? *device : PointerType::Mouse, cursor_,
                         !GetMode().touchLayout);
    } else if (item == Item::ControlMode && kind == CN_SELECTED) {
        GetPhysicalWindow().PostTask([this] { ApplyControlMode(GetChoice(Get(Item::ControlMode))); });
        NoteNeedsSave();
    } else if (item == Item::List && (kind == CN_ITEMSELECT || kind == CN_ITEMDBLCLICK)) {
        const std::optional<CConnectionItem> selected = list_.GetSelected();
        if (selected) form_.ItemToControls(*selected);
        if (selected && kind == CN_ITEMDBLCLICK) Connect(*selected);
    } else if (kind == CN_EDITKEY) {
        OnKey(static_cast<int>(from.notify.value));
    } else if (kind == CN_CLICKED) {
        OnClick(item);
    } else if (from.item.GetEditBox() && form_.GetKeyboardField()) {
        Get(Item::Keyboard).GetOnScreenKeyboard()->RefreshAutoShift();
    }
    return false;
}

void CFarviewMain::OnClick(Item item) {
    switch (item) {
        case Item::Connect:
            return Connect(form_.ControlsToItem());
        case Item::Clear:
            form_.ItemToControls({});
            list_.ShowAndSelect({});  // or "Update" would put what is typed next in place of the selected entry
            return GiveFocusTo(Item::Comment);
        case Item::Add:
            list_.AddItem(form_.ControlsToItem());
            return FocusStart();
        case Item::Update:
            list_.UpdateSelected(form_.ControlsToItem());
            return FocusStart();
        case Item::Delete:
            return DeleteSelected();
        case Item::Cancel:
            return SetConnecting(false);
        case Item::Keyboard:
            return FocusStart();
        default:
            return;
    }
}

void CFarviewMain::OnKey(int key) {
    if (isConnecting_) {
        if (key == kKeyEscape) SetConnecting(false);
    } else if (key == kKeyTab) {
        OnTab();
    } else if (key == kKeyReturn) {
        Connect(form_.ControlsToItem());
    } else {
        Get(Item::List).GetListControl()->HandleKey(key);
    }
}

// From the fields on to the selectors and buttons, and with Shift back.
void CFarviewMain::OnTab() {
    if (GetManager().GetFocusWindow()) {
        MoveFocus(GetModifierKeys() & kShiftBit ? -1 : 1);
    } else {
        Get(Item::Comment).GetControl()->SetFocus();
    }
    if (CEditBox* const field = form_.GetFocusedField()) field->FocusAndSelectAll();
}

void CFarviewMain::OnTimer(int timer) {
    if (timer == kSaveTimer) Save();
    if (timer == kReloadTimer) ReloadSettings();
    if (timer == kStatusTimer) UpdateStatusText();
    if (timer != kBlinkTimer) return;
    if (--blinksLeft_ == 0) GetPhysicalWindow().KillTimer(kBlinkTimer);
    Get(Item::ControlMode).GetDropList()->SetOnLook(blinksLeft_ % 2 != 0);
}

// By its content, since another launcher may change the list while the operator thinks.
void CFarviewMain::DeleteSelected() {
    const std::optional<CConnectionItem> item = list_.GetSelected();
    if (!item) return;
    CGlMessageBoxParams box;
    box.SetFromFlags(
        "Are you sure you want to delete:\n\n" + (item->name.empty() ? "" : item->name + "\n") + item->host,
        (program_.displayName + " - Delete").c_str(), kBoxYesNo | kBoxDefaultSecond);
    box.owner = &GetPhysicalWindow();
    box.cursor = cursor_;
    box.cursorHideDelayMs = GetMode().cursorHideDelayMs;
    if (Desktop().IsLeftShiftHeld() || RunGlMessageBox(box) == kResultYes) list_.Delete(*item);
}

bool CFarviewMain::CheckControlMode() {
    if (controlMode_ >= 0) return true;
    const std::string text = "For the best experience, please select a control mode.\n\nIf " + program_.displayName +
                             " is on your local PC, with a mouse or\n"
                             "touchpad, select \"Local Mouse\". If using Remote Desktop,\n"
                             "Teamviewer, VNC, or a Virtual Machine, select \"VM or RDP\"\n"
                             "If using a touch screen, select \"Touch\"\n\n"
                             "It is important to select the right option,\n"
                             "as controls may behave erratically otherwise.";
    GlMessageBox(text, (program_.displayName + " - Control Mode").c_str(), kBoxOk, &GetPhysicalWindow());
    GiveFocusTo(Item::ControlMode);
    blinksLeft_ = kBlinkSteps;
    GetPhysicalWindow().SetTimer(kBlinkTimer, kBlinkPeriodMs);
    return false;
}

// --- Connecting ------------------------------------------------------------------------------------------------------

void CFarviewMain::Connect(const CConnectionItem& item) {
    if (isConnecting_ || session_ || !CheckControlMode()) return;
    if (item.host.empty()) return Get(Item::Host).GetEditBox()->FocusAndSelectAll();
    target_ = item;
    connector_.Connect(item);
    SetConnecting(true);
}

void CFarviewMain::SetConnecting(bool isConnecting) {
    isConnecting_ = isConnecting;
    statusEnding_.clear();
    GetManager().SetFocusWindow(nullptr);
    Get(Item::Status).SetText("");
    Redraw();
    if (isConnecting) {
        GetPhysicalWindow().SetTimer(kStatusTimer, kStatusPeriodMs);
        UpdateStatusText();
    } else {
        FocusStart();
        GetPhysicalWindow().KillTimer(kStatusTimer);
        connector_.Cancel();
    }
}

void CFarviewMain::UpdateStatusText() {
    CPageLayoutItem& status = Get(Item::Status);
    const int lines = status.GetRect().height / CDPI::Scaled(kStatusLineHeight) - CountChar(statusEnding_, '\n');
    const std::string text = connector_.GetStatusText(std::max(lines, 1)) + statusEnding_;
    if (text == status.GetTextString()) return;
    status.SetText(text);
    status.Redraw(true);
}

void CFarviewMain::OnConnected() {
    std::unique_ptr<CNfTcpClient> client = connector_.TakeClient();
    if (!client) return;
    statusEnding_ = "\nCreating GUI";
    UpdateStatusText();
    Desktop().Flush();
    const bool useSavedSettings = AskToUseSavedSettings(program_.displayName);
    if (!IsCreated() || !isConnecting_ || session_) return;

    session_ = std::make_unique<CLauncherSession>(program_, static_cast<Owner&>(*this), std::move(client),
                                                  GetPhysicalWindow().GetWindowRect(), GetMode());
    if (session_->CreateSessionWindow(useSavedSettings) && session_->IsConnected()) return SetConnecting(false);
    session_.reset();
    statusEnding_ += "\nERROR creating user interface.";
}

void CFarviewMain::OnSessionShown() {
    GetPhysicalWindow().Show(false);
    GetPhysicalWindow().KillTimer(kReloadTimer);
}

void CFarviewMain::OnSessionEnded(const CStringAbbr& productTitle, bool wantsReconnect) {
    list_.SetProduct(target_, productTitle);
    DebugPrintf("discarding pnf\n");
    session_.reset();
    GetPhysicalWindow().Show(true);
    GetPhysicalWindow().BringToForeground();
    GetPhysicalWindow().SetTimer(kReloadTimer, store_.GetReloadIntervalMs());
    if (wantsReconnect) Connect(target_);
}

// --- Saving ----------------------------------------------------------------------------------------------------------

void CFarviewMain::NoteNeedsSave() {
    DebugPrintf("NEEDS SAVE\n");
    GetPhysicalWindow().SetTimer(kSaveTimer, kSaveDelayMs);
}

void CFarviewMain::Save() {
    GetPhysicalWindow().KillTimer(kSaveTimer);
    const CConnectionItem fields = form_.ControlsToItem(), selected = list_.GetSelected().value_or(fields);
    const bool isSaved = store_.Save({controlMode_, fields}, [this] { GetPhysicalWindow().SaveWindowState(); });
    list_.ShowAndSelect(selected);
    DebugPrintf("%s\n", isSaved ? "Saved!" : "Saving failed!");
    if (!isSaved && store_.LacksKey()) DebugPrintf("%s\n", DescribeMissingKey().c_str());
    SetStatusText(isSaved             ? std::string("Version ") + kVersion
                  : store_.LacksKey() ? "The passwords could not be saved"
                                      : "The connections could not be saved");
}

void CFarviewMain::ReloadSettings() {
    const CConnectionItem selected = list_.GetSelected().value_or(form_.ControlsToItem());
    if (store_.ReloadSettings()) list_.ShowAndSelect(selected);
}

}  // namespace farview
