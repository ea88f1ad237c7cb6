#include "nfguilib/controls/edit/EditBox.h"

#include <algorithm>
#include <utility>

#include "desktop/Desktop.h"
#include "nfguilib/controls/edit/EditBoxInternal.h"
#include "nfguilib/controls/edit/EditFace.h"
#include "nfguilib/controls/edit/EditPointer.h"
#include "nfguilib/messages/GuiSession.h"
#include "nfguilib/physical/PhysicalWindow.h"
#include "platform/text/TextCodec.h"

namespace nfgui {
namespace {

// Neither runs in a box that nobody works in.
constexpr int kChangeTimerId = 457;
constexpr int kBlinkTimerId = 458;

}  // namespace

CEditBox::CEditBox()
    : inner_(std::make_unique<CEditBoxInternal>(params_)),
      face_(std::make_unique<CEditFace>()),
      pointer_(std::make_unique<CEditPointer>(*this)) {}

CEditBox::~CEditBox() {
    CEditBox::Destroy();
}

void CEditBox::Create(const CEditBoxParams& params) {
    if (IsCreated()) return;
    params_ = params;
    keyCallback_ = params.keyCallback;
    mouseCallback_ = params.mouseCallback;
    CUiControlBase::Create({params_, ControlKind::EditBox, Element::EditBox});
    if (!IsCreated()) return;
    Arrange();
    inner_->SetText(params_.text.GetLongestText());
    shownRevision_ = inner_->GetEditor().GetRevision();
    shownSelection_ = {};
    reportedFirstLine_ = 0;
    reportedText_.reset();
    editTick_ = moveTick_ = std::nullopt;
    Redraw();
}

void CEditBox::Destroy() {
    pointer_->Close();
    CUiControlBase::Destroy();
}

// --- Text and selection ----------------------------------------------------------------------------------------------

std::string CEditBox::GetText() const {
    return inner_->GetText();
}

void CEditBox::SetText(const std::string& text) {
    reportedText_.reset();
    if (text == inner_->GetText()) return;
    inner_->SetText(text);
    shownRevision_ = inner_->GetEditor().GetRevision();  // the owner's own change is no news to it
    shownSelection_ = {};
    ShowChanges();
}

CEditBox::Selection CEditBox::GetSelection() const {
    return {inner_->GetEditor().GetSelectionStart(), inner_->GetEditor().GetSelectionEnd()};
}

void CEditBox::FocusAndSelectAll() {
    const CServing serving(*this);
    inner_->SelectAll();
    SetFocus();
    ShowChanges();
}

void CEditBox::MoveCaretToTextEnd() {
    const CServing serving(*this);
    inner_->Select(inner_->GetEditor().GetLength(), inner_->GetEditor().GetLength());
    SetFocus();
    ShowChanges();
}

void CEditBox::CopyAll() {
    if (!params_.password && !inner_->GetText().empty()) SetClipboardText(inner_->GetText());
}

bool CEditBox::CanEdit() const {
    return !IsDisabled() && inner_->CanEdit();
}

void CEditBox::TypeText(const std::string& text) {
    if (!IsDisabled()) inner_->TypeText(text);
    ShowChanges();
}

void CEditBox::SimulateKey(int key) {
    inner_->OnKeyDown(key, 0);
    ShowChanges();
}

// --- Scrolling -------------------------------------------------------------------------------------------------------

int CEditBox::GetFirstVisibleLine() const {
    return inner_->GetFirstVisibleLine();
}

int CEditBox::GetLineCount() const {
    return inner_->GetLineCount();
}

int CEditBox::GetVisibleLineCount() const {
    return inner_->GetVisibleLineCount();
}

void CEditBox::ScrollToLine(int line) {
    pointer_->StopSwipe();
    inner_->ScrollToLine(line);
    reportedFirstLine_ = GetFirstVisibleLine();  // the owner knows, and may be dragging a scroll bar
    ShowChanges();
}

void CEditBox::HandleKeyScroll(int key) {
    const int page = std::max(GetVisibleLineCount() - 1, 1);
    const std::pair<int, int> steps[] = {{kKeyUp, -1},
                                         {kKeyDown, 1},
                                         {kKeyPageUp, -page},
                                         {kKeyPageDown, page},
                                         {kKeyHome, -GetLineCount()},
                                         {kKeyEnd, GetLineCount()}};
    for (const auto& [each, lines] : steps) {
        if (each == key) return ScrollBy(lines);
    }
    if (key != 'A' || !(GetModifierKeys() & kControlBit)) return;
    inner_->SelectAll();
    ShowChanges();
}

void CEditBox::ScrollBy(int lines) {
    pointer_->StopSwipe();
    inner_->ScrollToLine(GetFirstVisibleLine() + lines);
    ShowChanges();
}

// --- Drawing ---------------------------------------------------------------------------------------------------------

void CEditBox::Arrange() {
    face_->Arrange(GetSkin(), params_, GetSize());
    inner_->Resize(face_->GetTextArea().GetSize(), face_->GetTypeFace());
    isBackgroundStale_ = true;
}

bool CEditBox::Redraw() {
    isBackgroundStale_ = true;
    Render();
    return IsVisible();
}

void CEditBox::Render() {
    if (!IsVisible()) return;
    if (std::exchange(isBackgroundStale_, false)) {
        face_->PrepareBackground(GetDrawBitmap()->Cropped(Rect::At(GetDrawOffset(), GetSize())));
    }
    const bool isFocused = HasFocus() && !isWindowLeft_;
    face_->Compose(
        bitmap_, inner_->Render(),
        {.isDisabled = IsDisabled(), .isFocused = isFocused, .showsCaret = isFocused && isCaretOn_ && CanEdit()});
    CopyToPhysical(bitmap_);
}

// After anything that may have changed text, caret or scroll position. The owner may delete the box in it.
void CEditBox::ShowChanges() {
    if (!IsCreated()) return;
    const uint64_t revision = inner_->GetEditor().GetRevision();
    if (std::exchange(shownRevision_, revision) != revision) StartDelay(editTick_);
    if (std::exchange(shownSelection_, GetSelection()) != GetSelection()) StartDelay(moveTick_);
    RestartCaretBlink();
    Render();
    Present();
    const int firstLine = GetFirstVisibleLine();
    if (std::exchange(reportedFirstLine_, firstLine) != firstLine) Notify({CN_FIRSTLINE, firstLine});
}

// --- Codes -----------------------------------------------------------------------------------------------------------

bool CEditBox::OnMessage(const WindowMessage& message) {
    switch (message.code) {
        case GM_KEYDOWN:
        case GM_KEYUP:
        case GM_CHAR:
            if (IsDisabled() || !IsVisible()) return false;
            OnKey(message);
            return true;
        case GM_MOUSEWHEEL:
            if (!params_.multiLine || !params_.wheelEnabled) return false;
            message.SetResult(1);
            ScrollBy(-static_cast<int>(message.value));
            return true;
        case GM_FOCUS:
            OnFocus(message.value == 1);
            break;
        case GM_TIMER:
            if (message.value == kChangeTimerId) OnChangeTimer();
            if (message.value == kBlinkTimerId) OnBlinkTimer();
            break;
        case GM_DESTROY:
            Destroy();
            break;
        case GM_SETTYPEFACE:
            params_.typeFace = message.data.As<const CTypeFace>();
            Arrange();
            break;
        case GM_SETRECT:
            Arrange();
            Render();
            break;
        case GM_REDRAW:
            if (Redraw() && message.value) Present();
            break;
        case GM_SHOW:
            Redraw();
            break;
        case GM_DISABLE:
            if (IsDisabled()) pointer_->Close();
            ShowChanges();
            break;
        default:
            break;
    }
    if (IsCreated()) pointer_->OnMessage(message);
    return false;
}

void CEditBox::OnKey(const WindowMessage& message) {
    const int key = static_cast<int>(message.value);
    isWindowLeft_ = false;
    if (message.code == GM_CHAR && (key == kKeyTab || key == kKeyReturn || key == kKeyEscape)) {
        // In one line Return confirms the text, once for each press.
        const auto* const record = message.data.As<KeyRecord>();
        if (key == kKeyReturn && !params_.multiLine && record && record->repeatCount > 1) return;
        Notify({CN_EDITKEY, key});
        return;
    }
    if (message.code == GM_KEYDOWN && params_.readOnly && params_.multiLine) return HandleKeyScroll(key);

    int isHandled = 0;
    if (keyCallback_ && keyCallback_->Send({message.code, key, message.data, this, kFromOutside, &isHandled})) return;
    if (isHandled || !IsCreated() || message.code == GM_KEYUP) return;
    if (message.code == GM_CHAR) return TypeText(platform::TextOfKey(key));
    inner_->OnKeyDown(key, GetModifierKeys());
    ShowChanges();
}

void CEditBox::OnFocus(bool hasFocus) {
    isWindowLeft_ = false;
    wasWindowActive_ = IsWindowActive();
    if (!hasFocus) KillTimer(kBlinkTimerId);
    ShowChanges();
    if (!hasFocus) CheckTextChanged();
}

bool CEditBox::IsWindowActive() {
    return GetPhysicalWindow() && GetPhysicalWindow()->IsActiveCaption();
}

void CEditBox::RestartCaretBlink() {
    isCaretOn_ = true;
    if (HasFocus()) SetTimer(kBlinkTimerId, static_cast<int>(Desktop().settings.caretBlinkMs));
}

void CEditBox::OnBlinkTimer() {
    // Only a change counts: on a front panel without a window manager, no window is ever active.
    const bool hasSwitched = std::exchange(wasWindowActive_, IsWindowActive()) != IsWindowActive();
    const bool hasBlinked = HasFocus() && !isWindowLeft_ && CanEdit();
    if (hasSwitched) isWindowLeft_ = !wasWindowActive_;
    if (!HasFocus()) KillTimer(kBlinkTimerId);  // it was cleared without a word to this box
    if (HasFocus() && !hasSwitched && !hasBlinked) return;
    isCaretOn_ = hasSwitched || !isCaretOn_;
    Render();
    Present();
    if (!HasFocus() || isWindowLeft_) CheckTextChanged();
}

// --- Reports ---------------------------------------------------------------------------------------------------------

void CEditBox::StartDelay(std::optional<platform::TickMs>& since) {
    if (!editTick_ && !moveTick_) SetTimer(kChangeTimerId, std::max(params_.changeDelayMs / 2, 1));
    since = platform::TickCount();
}

void CEditBox::OnChangeTimer() {
    const auto isDue = [this](const std::optional<platform::TickMs>& since) {
        return since && static_cast<int>(platform::TickCount() - *since) >= params_.changeDelayMs;
    };
    if (isDue(editTick_)) CheckTextChanged();
    if (isDue(moveTick_)) {
        moveTick_.reset();
        Notify({CN_CARETMOVED});
    }
    if (!editTick_ && !moveTick_) KillTimer(kChangeTimerId);
}

void CEditBox::CheckTextChanged() {
    editTick_.reset();
    if (std::exchange(reportedText_, GetText()) != GetText()) Notify({CN_TEXTCHANGED});
}

}  // namespace nfgui
