#include "selvane/UpdaterMenuWindow.h"

#include <memory>
#include <utility>

#include "desktop/Desktop.h"
#include "nfcommonlib/system/files/ProgramFolders.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfguilib/controls/buttons/PushButton.h"
#include "nfguilib/messages/GuiSession.h"
#include "nfguilib/skins/Skins.h"
#include "selvane/MenuLayout.h"

namespace selvane {
namespace {

using namespace nfgui;

constexpr int kParkTimer = 1;
constexpr int kParkMs = 10;
constexpr int kCursorAlwaysHidden = -1;
constexpr int kLargeKind = 24;  // 27 pixels; a caption that is too long goes down its family
constexpr int kLeastHeightForLarge = 400;

Rect ReadRect(const std::string& options) {
    const std::vector<platform::Monitor> monitors = Desktop().GetMonitors();
    const Rect screen = monitors.empty() ? Rect{0, 0, 640, 480} : monitors.front().area;
    return {GetOptionInt(options, "PosX", 0), GetOptionInt(options, "PosY", 0),
            GetOptionInt(options, "SizeX", screen.width), GetOptionInt(options, "SizeY", screen.height)};
}

bool IsYes(const std::string& value) {
    return value == "1" || EqualNoCase(value, "yes");
}

// A ring, which shows on a touch screen where the finger has landed.
platform::Cursor MakeCursor() {
    constexpr Size kSize = {32, 32};
    constexpr Point kMiddle = {16, 16};
    constexpr std::pair<int, Pixel> kDiscs[] = {{11, 0xC0000000}, {10, 0xFFFFFFFF}, {8, 0xC0000000}, {7, 0x30FFFFFF}};
    CBitmapDC ring(kSize);
    for (const auto& [radius, colour] : kDiscs) ring.FillCircle(kMiddle, radius, colour);
    const platform::Image picture = {kSize, {ring.GetBits().begin(), ring.GetBits().end()}};
    return {.picture = std::make_shared<platform::Image>(picture), .hotSpot = kMiddle};
}

}  // namespace

CUpdaterMenuWindow::CUpdaterMenuWindow(const std::string& options)
    : options_(options),
      rect_(ReadRect(options)),
      isFrontPanel_(HasOption(options, "brenn_fp")),
      isRestartPending_(IsYes(GetOptionString(options, "ewf_pending"))),
      statePath_(GetOptionString(options, "save_state")),
      cursor_(MakeCursor()),
      knob_(options) {
    largeFace_.CreateKind(kLargeKind);
}

int CUpdaterMenuWindow::Run() {
    if (isFrontPanel_) knob_.Start(*this);
    return HasOption(options_, "messagebox") ? RunMessageBox() : RunMenu();
}

// The skins' own letters are for a desk; a rack is read standing. Null where the screen is too small for larger ones.
const CTypeFace* CUpdaterMenuWindow::GetLargeFace() const {
    return rect_.height >= kLeastHeightForLarge && !GetSkinChoice().monochrome ? &largeFace_ : nullptr;
}

// --- Message boxes ---------------------------------------------------------------------------------------------------

CGlMessageBoxParams CUpdaterMenuWindow::MakeBox(const std::string& text, const std::string& caption, unsigned flags,
                                                bool mayFillWindow) const {
    CGlMessageBoxParams box;
    box.arrowButtons = isFrontPanel_;
    box.SetFromFlags(text, caption.c_str(), flags);
    box.cursor = cursor_;
    if (mayFillWindow && HasOption(options_, "SizeX")) {
        box.compact = true;
        box.rect = rect_;
        box.typeFace = GetLargeFace();
    }
    return box;
}

// A box that is closed without a button gives the answer that does least.
int CUpdaterMenuWindow::RunMessageBox() {
    const std::string type = GetOptionString(options_, "type");
    const bool isYesNo = EqualNoCase(type, "MB_YESNO"), isOkCancel = EqualNoCase(type, "MB_OKCANCEL");
    const unsigned buttons = isYesNo ? kBoxYesNo : isOkCancel ? kBoxOkCancel : kBoxOk;
    const bool hasSign = EqualNoCase(GetOptionString(options_, "icon"), "MB_ICONEXCLAMATION");
    CGlMessageBoxParams box = MakeBox(WithLineBreaks(GetOptionString(options_, "message")),
                                      GetOptionString(options_, "title"), buttons | (hasSign ? kBoxWarning : 0U), true);
    box.timeout = GetOptionInt(options_, "auto", 0);
    box.escapeResult = isYesNo ? kResultNo : isOkCancel ? kResultCancel : kResultOk;
    const int result = box_.DoModal(box);
    return result == kResultClosed ? box.escapeResult : result;
}

bool CUpdaterMenuWindow::Confirm(const CUpdaterMenuItem& item) {
    CGlMessageBoxParams box =
        MakeBox(item.verify, item.verifyTitle, kBoxYesNo | (isFrontPanel_ ? kBoxWarning : 0U), isFrontPanel_);
    box.owner = &GetPhysicalWindow();
    return box_.DoModal(box) == kResultYes;
}

// --- The menu --------------------------------------------------------------------------------------------------------

int CUpdaterMenuWindow::RunMenu() {
    const std::string file = GetOptionString(options_, "file");
    items_ = ReadMenuItems(file.empty() ? GetIniPath() : file, statePath_);

    CMainWindowParams params;
    params.title = "Hello";
    params.rect = rect_;
    params.frameStyle = Element::BareWindowFrame;
    params.ownTitleBar = params.movable = params.borderSizing = params.maximisable = false;
    params.activateOnShow = true;
    params.cursor = cursor_;
    params.cursorHideDelayMs = isFrontPanel_ ? kCursorAlwaysHidden : 0;
    if (rect_.IsEmpty() || Create(params) == 0) return 0;
    if (isFrontPanel_) GetPhysicalWindow().SetTimer(kParkTimer, kParkMs);
    return RunMessageLoop();
}

void CUpdaterMenuWindow::AddButtons() {
    CPageLayoutItem* const panel = AddItem(ItemKind::Frame, 0, "pl_menuframe");
    panel->GetParams()->elementId = Element::Panel;
    for (int i = 0; i < std::ssize(items_); ++i) {
        const CUpdaterMenuItem& item = items_[i];
        CPageLayoutItem& button = *AddItem(ItemKind::PushButton, i, FormatString("pl_button%i", i));
        button.parentItem = panel;
        button.SetText(isRestartPending_ && !item.textEwf.empty() ? item.textEwf : item.text);
        CPushButtonParams& params = *button.GetPushButtonParams();
        params.typeFace = GetLargeFace();
        params.grayed = IsUnavailable(item);
        params.onLook = isFrontPanel_ && i == selected_;
        if (!item.saveState || statePath_.empty()) continue;
        params.buttonMode = ButtonMode::Check;
        params.toggleBehaviour = ToggleBehaviour::ByOwner;
        params.bitmapId = SkinPicture::Success;
        params.indicatorFraction = 0.2f;
        params.initialToggle = item.done;
    }
}

void CUpdaterMenuWindow::Layout(const Rect& area, bool first) {
    if (first) AddButtons();
    const int count = static_cast<int>(items_.size());
    const MenuLayout layout = ArrangeMenu(GetManager().GetSize(), area.y, count, GetSkinChoice().monochrome);
    FindItem("pl_menuframe")->SetRect(layout.panel);
    for (int i = 0; i < count; ++i) GetButton(i).SetRect(layout.buttons[i]);
    PlaceAll(first);
}

bool CUpdaterMenuWindow::OnWindowMessage(const WindowMessage& message) {
    const int value = static_cast<int>(message.value);
    if (message.code == GM_CLOSE) PostQuit(0);
    if (message.code == GM_TIMER && value == kParkTimer && !box_.IsCreated()) SetCursorPos(GetParkingPlace());
    if (message.code == GM_KEYDOWN) DebugPrintf("kd %i\n", value);
    if (message.code == GM_KEYDOWN && isFrontPanel_) {
        if (value == kKeyUp || value == kKeyDown) MoveSelection(value == kKeyUp ? -1 : 1);
        if (value == kKeyRight) isRightKeyDown_ = true;
    }
    // Not before the key is released: its repeats would answer the question with "Yes >".
    if (message.code == GM_KEYUP && value == kKeyRight && std::exchange(isRightKeyDown_, false)) Choose(selected_);
    return CMainWindowGL::OnWindowMessage(message);
}

// The knob's pushes are clicks too, where the pointer is parked; on a small display that is the first button's corner.
bool CUpdaterMenuWindow::OnItemNotify(const CPageLayoutItemNotify& from) {
    if (from.item.GetKind() != ItemKind::PushButton || from.notify.kind != CN_CLICKED) return false;
    if (!isFrontPanel_ || GetCursorPos() != GetParkingPlace()) Choose(from.item.tag);
    return true;
}

// A push that is held repeats, and must not answer the question that it has brought up.
void CUpdaterMenuWindow::OnKnobRight() {
    if (std::exchange(isRightHeld_, true)) return;
    if (box_.IsCreated()) {
        box_.Send({GM_KEYDOWN, kKeyRight});
    } else if (IsCreated()) {
        Desktop().Post([this] { Choose(selected_); });  // the knob must go on being read while a box is open
    }
}

void CUpdaterMenuWindow::MoveSelection(int step) {
    if (!IsCreated() || box_.IsCreated()) return;
    const int count = static_cast<int>(items_.size());
    const int before = std::exchange(selected_, (selected_ + count + step) % count);
    GetManager().HideToolTipFor(GetButton(before).GetControl());
    for (const int index : {before, selected_}) {
        GetButton(index).GetPushButtonParams()->onLook = index == selected_;
        GetButton(index).Redraw(true);
    }
}

void CUpdaterMenuWindow::Choose(int index) {
    const CUpdaterMenuItem& item = items_[index];
    if (box_.IsCreated()) return;
    if (IsUnavailable(item)) return ExplainGrey(index);
    if (!item.verify.empty() && !Confirm(item)) return;
    item.SaveAsDone(statePath_);
    PostQuit(item.code);
}

void CUpdaterMenuWindow::ExplainGrey(int index) {
    constexpr uint32_t kAtPointerMs = 60000, kAtButtonMs = 3000;
    CToolTipParams hint = {.text = "Grayed out because: Restart operation already pending",
                           .position = GetCursorPos(),
                           .bounds = rect_,
                           .displayTimeMs = kAtPointerMs};
    if (isFrontPanel_) {
        const Rect button = GetButton(index).GetRect().Moved(FindItem("pl_menuframe")->GetRect().Origin());
        hint.position = rect_.Origin() + Point{button.x, button.Bottom()};
        hint.displayTimeMs = kAtButtonMs;
        hint.closeOnMove = false;
    }
    GetManager().ShowToolTip(GetButton(index).GetControl(), hint);
}

}  // namespace selvane
