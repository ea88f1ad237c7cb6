#include "nfguilib/dialogs/GlMessageBox.h"

#include <algorithm>

#include "nfcommonlib/text/StringHelpers.h"
#include "nfguilib/controls/edit/EditBox.h"
#include "nfguilib/controls/edit/TextLines.h"
#include "nfguilib/controls/pictures/BitmapControl.h"
#include "nfguilib/messages/GuiSession.h"
#include "nfguilib/skins/SkinBase.h"
#include "nfguilib/text/DrawText.h"

namespace nfgui {
namespace {

enum Timer { kParkCursorTimer = 90, kDoubleClickTimer = 91, kCountdownTimer = 555, kFocusTimer = 556 };
constexpr int kParkCursorMs = 10;
constexpr int kCountdownMs = 100;
constexpr int kFocusDelayMs = 100;  // so that the key that opened the box does not end it
constexpr int kZeroShownMs = 100;
constexpr int kCursorAlwaysHidden = -1;

// At 96 dpi.
constexpr int kCompactBelowHeight = 200;
constexpr int kLeastTextWidth = 200;
constexpr int kMostTextWidth = 640;  // longer lines are hard to read
constexpr int kEditHeight = 30;
constexpr int kScrolledTextMargin = 5;

constexpr Size kRoomWithoutMonitor = {1024, 768};

bool areBoxesFixed = false;

}  // namespace

int GlMessageBox(const std::string& text, const char* caption, unsigned flags, CPhysicalWindow* owner) {
    CGlMessageBoxParams request;
    request.SetFromFlags(text, caption, flags);
    request.owner = owner;
    return RunGlMessageBox(request);
}

int RunGlMessageBox(CGlMessageBoxParams& request) {
    return CGlMessageBox().DoModal(request);
}

void SetMessageBoxesFixed(bool fixed) {
    areBoxesFixed = fixed;
}

int CGlMessageBox::DoModal(CGlMessageBoxParams& request) {
    Destroy();
    request_ = request;
    if (request_.buttons.empty()) request_.buttons = CGlMessageBoxParams().buttons;
    notifyTarget_ = request.notifyTarget;
    result_.reset();
    editText_.clear();
    isFocusArmed_ = false;
    if (!CreateBlocking(request.owner, MakeWindowParams())) return kResultClosed;
    if (request.notifyTarget) return 0;

    const Watched self(this);
    RunUntilClosed();
    if (!self) return kResultClosed;
    if (request.edit) request.editResult = editText_;
    return result_.value_or(kResultClosed);
}

// --- Size and layout -------------------------------------------------------------------------------------------------

CMainWindowParams CGlMessageBox::MakeWindowParams() const {
    CMainWindowParams params = MakeParamsOver(request_.owner);
    params.title = request_.caption;
    if (request_.skin) params.skin = request_.skin;
    params.cursor = request_.cursor;
    params.cursorHideDelayMs = request_.arrowButtons ? kCursorAlwaysHidden : request_.cursorHideDelayMs;
    params.topmostLevel = TopmostLevel::Topmost;
    params.moveFromAnywhere = true;
    params.movable = !request_.fixedPosition && !areBoxesFixed && !request_.compact;
    params.borderSizing = !request_.fixedSize && !areBoxesFixed && !request_.compact;
    if (request_.compact) {
        params.rect = request_.rect;
        params.centreOnCursorMonitor = false;
        params.centreRect.reset();
        params.placementFlags = 0;
        params.ownTitleBar = !request_.arrowButtons;
    }
    return params;
}

bool CGlMessageBox::IsCompactLayout() const {
    return request_.compact && request_.rect.height < CDPI::Scaled(kCompactBelowHeight);
}

Size CGlMessageBox::GetRoom(const CMainWindowParams& params) const {
    if (request_.compact) return request_.rect.GetSize();
    const auto monitor = GetMonitorRects(params.centreRect ? params.centreRect->Centre() : GetCursorPos());
    return monitor ? monitor->workArea.GetSize() : kRoomWithoutMonitor;
}

void CGlMessageBox::PreCreate(CMainWindowParams& params) {
    const CSkinBase& skin = *GetSkin();
    layout_ = {.buttonCount = static_cast<int>(request_.buttons.size()),
               .hasPicture = request_.pictureId != SkinPicture::None,
               .editHeight = request_.edit ? CDPI::Scaled(kEditHeight) : 0};
    CMessageBoxMetrics& metrics = layout_.metrics;
    const int titleHeight = skin.GetTitleBarMetrics(params.rect.GetSize(), params.frameStyle).titleHeight;
    const auto getWindowSizeFor = [&](Size textSize) {
        metrics = {.textWidth = std::max(textSize.width, CDPI::Scaled(kLeastTextWidth)), .textHeight = textSize.height};
        skin.GetMessageBoxMetrics(metrics);
        return layout_.GetWindowSize(GetFrameMargins().Vertical() + titleHeight);
    };
    const Size room = GetRoom(params);
    getWindowSizeFor(room);  // beside the highest text stands the largest picture
    text_ = {};
    text_.typeFace = request_.typeFace ? request_.typeFace : skin.GetTypeFace(metrics.typeFaceId);
    text_.fit = TextFit::Keep;
    const Size least = request_.compact ? Size{} : request_.rect.GetSize();
    BreakText(std::min(CDPI::Scaled(kMostTextWidth), room.width - layout_.GetWidthBesideText()));
    const Size textSize = {std::max(text_.box.width, least.width),
                           std::max(text_.box.height + layout_.editHeight, least.height)};
    Size size = getWindowSizeFor(textSize);
    isScrolled_ = !IsCompactLayout() && size.height > room.height;
    if (isScrolled_)
        size = getWindowSizeFor({textSize.width + CDPI::Scaled(CScrolledText::kBarWidth), room.height / 2});
    if (request_.compact) size = room;
    leastSize_ = {std::min(size.width, room.width), std::min(size.height, room.height)};
    params.rect = Rect::At(params.rect.Origin(), leastSize_);
}

// --- The text --------------------------------------------------------------------------------------------------------

// Into lines of that width, and measures them.
void CGlMessageBox::BreakText(int width) {
    constexpr int kShadow = 1;
    CTextLines lines;
    lines.Break(request_.text, {.typeFace = text_.typeFace, .width = width - kShadow, .wraps = true});
    std::string text;
    for (int i = 0; i < lines.GetCount(); ++i) {
        const std::string_view line = lines.GetText(i);
        if (i > 0) text += '\n';
        text += line.substr(0, line.find_last_not_of(' ') + 1);
    }
    text_.text = text;
    text_.lines = lines.GetCount() > 1 ? TextLines::AsGiven : TextLines::One;
    CDrawText::MeasureText(text_);
}

// A front panel's box can neither grow nor scroll.
void CGlMessageBox::ShrinkText(const Size& room) {
    while (text_.box.height > room.height) {
        const CTypeFace* const smaller = GetSkin()->GetSmallerTypeFace(text_.typeFace);
        if (!smaller) return;
        text_.typeFace = smaller;
        BreakText(room.width);
    }
}

void CGlMessageBox::AddText() {
    if (isScrolled_) {
        return scrolledText_.AddTo(*this, {.name = "text",
                                           .text = request_.text,
                                           .typeFace = text_.typeFace,
                                           .margin = CDPI::Scaled(kScrolledTextMargin),
                                           .barWidth = CDPI::Scaled(CScrolledText::kBarWidth)});
    }
    AddItem(ItemKind::StaticText, 0, "text")->GetParams()->dragMovesWindow = true;
}

void CGlMessageBox::PlaceText(const Rect& rect) {
    if (isScrolled_) return scrolledText_.Place(rect);
    BreakText(rect.width);
    if (IsCompactLayout()) ShrinkText(rect.GetSize());
    *FindItem("text")->GetStaticTextBuffer() = text_;
    FindItem("text")->SetRect(rect);
}

// --- The items -------------------------------------------------------------------------------------------------------

void CGlMessageBox::AddItems() {
    AddText();
    if (layout_.hasPicture) {
        CBitmapControlParams& bitmap = *AddItem(ItemKind::Bitmap, 0, "bitmap")->GetBitmapControlParams();
        const CSkinBitmap picture = GetSkin()->GetBitmap(request_.pictureId);
        picture_ = picture.bitmap ? picture.bitmap->Cropped(picture.block) : CBitmapDC();
        bitmap.image = &picture_;
        bitmap.premultiplyImage = true;
        bitmap.dragMovesWindow = true;
    }
    if (request_.edit) {
        CPageLayoutItem& edit = *AddItem(ItemKind::EditBox, 0, "edit");
        edit.GetEditBoxParams()->password = request_.editPassword;
        edit.SetText(request_.editText);
    }
    for (int i = 0; i < layout_.buttonCount; ++i) {
        AddButton(FormatString("button%i", i), request_.buttons[i].caption, i);
    }
}

void CGlMessageBox::Layout(const Rect& /*area*/, bool first) {
    if (first) AddItems();
    const MessageBoxLayout::Places places =
        IsCompactLayout() ? layout_.ArrangeCompact(GetClientRect()) : layout_.Arrange(GetClientRect());
    if (!places.panel.IsEmpty()) DrawPanel(places.panel);
    PlaceText(places.text);
    if (layout_.hasPicture) FindItem("bitmap")->SetRect(places.picture);
    if (request_.edit) FindItem("edit")->SetFramedRect(places.edit, Element::EditBox);
    for (int i = 0; i < layout_.buttonCount; ++i) FindButton(i)->SetRect(places.buttons[i]);
    PlaceAll(first);
    if (isScrolled_) scrolledText_.ShowPosition();
    if (first) StartTimers();
}

void CGlMessageBox::DrawPanel(const Rect& panel) {
    GetSkin()->DrawElement({.target = &GetManager().GetBackBuffer(), .rect = panel, .elementId = Element::Panel});
    GetManager().PresentFrom(nullptr, panel);
}

CPageLayoutItem* CGlMessageBox::FindButton(int index) const {
    return FindItem(FormatString("button%i", index));
}

// --- While it is open ------------------------------------------------------------------------------------------------

bool CGlMessageBox::OnWindowMessage(const WindowMessage& message) {
    const Watched self(this);
    const int value = static_cast<int>(message.value);
    if (message.code == GM_TIMER) {
        OnTimer(value);
    } else if (message.code == GM_FOCUS && value != 0 && isFocusArmed_ && !GetManager().GetFocusWindow()) {
        TakeFocus();
    } else if (message.code == GM_CLOSE) {
        EndWithButton(-1);
    } else if (message.code == GM_KEYDOWN && request_.arrowButtons && (value == kKeyLeft || value == kKeyRight)) {
        // "OK >" alone answers to both. A key that was already held when the box opened answers nothing.
        const auto* const key = message.data.As<KeyRecord>();
        if (!key || key->repeatCount == 1) EndWithButton(value == kKeyLeft || layout_.buttonCount == 1 ? 0 : 1);
    } else if (isScrolled_ && message.code == GM_KEYDOWN) {
        scrolledText_.GetEdit().HandleKeyScroll(value);  // the default button has the focus
    } else if (isScrolled_ && message.code == GM_MOUSEWHEEL) {
        scrolledText_.GetEdit().Send(message);
    }
    return self && CDialogWindow::OnWindowMessage(message);
}

bool CGlMessageBox::OnItemNotify(const CPageLayoutItemNotify& from) {
    if (isScrolled_ && scrolledText_.OnItemNotify(from)) return false;
    if (from.item.GetKind() == ItemKind::PushButton && from.notify.kind == CN_CLICKED) {
        EndWithButton(from.item.tag);
    } else if (from.notify.kind == CN_EDITKEY && from.notify.value == kKeyReturn) {
        EndWithButton(request_.defaultButton);
    }
    return false;
}

void CGlMessageBox::StartTimers() {
    CPhysicalWindow& window = GetPhysicalWindow();
    window.SetTimer(kFocusTimer, kFocusDelayMs);
    if (request_.arrowButtons) {
        window.SetTimer(kParkCursorTimer, kParkCursorMs);
    } else {  // or the second click of a double click could be a "Yes"
        window.SetMouseBlocked(true);
        window.SetTimer(kDoubleClickTimer, Desktop().settings.doubleClickMs);
    }
    if (request_.timeout <= 0 || !FindButton(request_.defaultButton)) return;
    deadlineTick_ = platform::TickCount() + request_.timeout * 1000u + 999;
    window.SetTimer(kCountdownTimer, kCountdownMs);
    UpdateCountdown();
}

void CGlMessageBox::OnTimer(int timerId) {
    if (timerId == kParkCursorTimer) ParkCursor();
    if (timerId == kCountdownTimer) UpdateCountdown();
    if (timerId == kDoubleClickTimer) {
        GetPhysicalWindow().KillTimer(kDoubleClickTimer);
        GetPhysicalWindow().SetMouseBlocked(false);
    }
    if (timerId != kFocusTimer) return;
    GetPhysicalWindow().KillTimer(kFocusTimer);
    isFocusArmed_ = true;
    TakeFocus();
}

void CGlMessageBox::TakeFocus() {
    if (request_.edit) return FindItem("edit")->GetEditBox()->FocusAndSelectAll();
    if (const CPageLayoutItem* const button = FindButton(request_.defaultButton)) button->GetControl()->SetFocus();
}

void CGlMessageBox::UpdateCountdown() {
    const auto leftMs = static_cast<int32_t>(deadlineTick_ - platform::TickCount());
    if (leftMs < -kZeroShownMs) return EndWithButton(request_.defaultButton);
    CPageLayoutItem& button = *FindButton(request_.defaultButton);
    const std::string caption =
        FormatString("%s [%i]", request_.buttons[request_.defaultButton].caption.c_str(), std::max(leftMs / 1000, 0));
    if (caption == button.GetTextString()) return;
    button.SetText(caption);
    button.Redraw(true);
}

// The knob's keys and clicks then reach the box, and no button.
void CGlMessageBox::ParkCursor() {
    const Rect rect = GetPhysicalWindow().GetWindowRect();
    SetCursorPos({rect.x + rect.width / 2, rect.y + rect.height / 3});
}

void CGlMessageBox::EndWithButton(int index) {
    if (result_ || !IsCreated()) return;
    if (request_.edit) editText_ = FindItem("edit")->GetTextString();
    End(index >= 0 && index < layout_.buttonCount ? request_.buttons[index].id : kResultClosed);
}

void CGlMessageBox::End(int result) {
    if (result_) return;
    result_ = result;
    GetPhysicalWindow().PostDestroy();
    CControlNotify notify = {.kind = CN_CLICKED, .value = result, .kindCode = ControlKind::MessageBox, .sender = this};
    if (notifyTarget_) notifyTarget_->SendNotify(notify);
}

}  // namespace nfgui
