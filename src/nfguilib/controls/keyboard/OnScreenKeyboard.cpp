#include "nfguilib/controls/keyboard/OnScreenKeyboard.h"

#include <algorithm>
#include <utility>

#include "nfcommonlib/system/settings/ProfileFile.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfguilib/controls/keyboard/OskPreview.h"
#include "nfguilib/skins/SkinBase.h"
#include "nfguilib/windows/VirtualWindowManager.h"
#include "platform/text/TextCodec.h"

namespace nfgui {
namespace {

constexpr const char* kLayoutKey = "OskLanguage";
constexpr const char* kFitalyKey = "OskFitaly";
constexpr const char* kFitalyCode = "mevrok";

constexpr int kRepeatMs = 80;
constexpr platform::TickMs kRepeatDelayMs = 290;
constexpr platform::TickMs kBounceMs = 50;  // no finger comes back to a key this soon

constexpr float kMostCompactAspect = 2.5f;
constexpr Size kLeastSizeForWideGaps = {320, 200};
constexpr int kLowBoardHeight = 100;  // below it the icons are enlarged
constexpr float kLowBoardIconScale = 1.8f;

constexpr struct {
    Size leastSize;
    int kind;
} kTypeFaces[] = {{{700, 450}, 22}, {{670, 320}, 23}, {{470, 230}, 24}, {{300, 170}, 3}, {{280, 120}, 5}};
constexpr int kSmallestTypeFace = 2;

bool IsAtLeast(Size size, Size least) {
    return size.width >= least.width && size.height >= least.height;
}

bool IsLayout(int number) {
    return number >= 0 && number <= static_cast<int>(OskLayout::Fitaly);
}

template <class Enum>
Enum Next(Enum value) {
    return static_cast<Enum>(static_cast<int>(value) + 1);
}

// Of Windows-1252; letters that it lacks begin with the byte 0x90.
bool IsLetter(char character) {
    const auto code = static_cast<unsigned char>(character);
    if (code >= 0xC0) return code != 0xD7 && code != 0xF7;  // the signs for times and divided by
    return (code >= 'a' && code <= 'z') || (code >= 'A' && code <= 'Z') ||
           std::string_view("\x8A\x8C\x8E\x90\x9A\x9C\x9E\x9F").find(character) != std::string_view::npos;
}

}  // namespace

COnScreenKeyboard::COnScreenKeyboard()
    : list_(std::make_unique<CListControl>()), preview_(std::make_unique<COskPreview>()) {
    heldTimer_.SetHandler(this);
}

COnScreenKeyboard::~COnScreenKeyboard() {
    Destroy();
}

void COnScreenKeyboard::Create(const COnScreenKeyboardParams& params) {
    if (list_->IsCreated()) return;
    params_ = params;
    owner_ = params.notifyTarget;
    state_ = {.page = params.initialPage, .shift = params.initialShift, .isCompact = IsCompact()};
    lastTyped_.reset();
    LoadSettings();
    UpdateAutoShift();
    RebuildKeys();
    if (!params_.initialKey.empty()) list_->SetSelection(list_->FindItemByText(params_.initialKey), false);

    CListControlParams keys;
    keys.manager = params_.manager;
    keys.parent = params_.parent;
    keys.rect = params_.rect;
    keys.visible = params_.visible;
    keys.notifyTarget = this;
    keys.elementId = Element::Key;
    keys.typeFace = ChooseTypeFace();
    keys.customLayout = this;
    keys.gridMode = true;
    keys.frameAllEntries = true;
    keys.columnDefs = {{.align = HorizontalAlign::Centre}};
    keys.focusOnPress = false;
    keys.deselectOnMiss = true;
    keys.gapDeselects = true;
    keys.doubleClickActivates = false;
    list_->Create(keys);
}

void COnScreenKeyboard::Destroy() {
    LetGo();
    list_->Close();
}

void COnScreenKeyboard::LoadSettings() {
    const int fallback =
        IsLayout(static_cast<int>(params_.defaultLayout)) ? static_cast<int>(params_.defaultLayout) : 0;
    const auto read = [this](const char* key, int otherwise) {
        const std::string& file = params_.settingsFile;
        return file.empty() ? otherwise : ReadProfileInt(file, params_.settingsSection, key, otherwise);
    };
    const int stored = read(kLayoutKey, fallback);
    state_.layout = static_cast<OskLayout>(IsLayout(stored) ? stored : fallback);
    isFitalyUnlocked_ = read(kFitalyKey, 0) != 0;
}

void COnScreenKeyboard::SaveSetting(const char* key, int value) const {
    if (params_.settingsFile.empty()) return;
    WritePrivateProfileInt(params_.settingsSection.c_str(), key, value, params_.settingsFile);
}

// --- The board -------------------------------------------------------------------------------------------------------

bool COnScreenKeyboard::IsCompact() const {
    if (params_.forceCompact) return params_.compact;
    return static_cast<float>(params_.rect.width) <= kMostCompactAspect * static_cast<float>(params_.rect.height);
}

const CTypeFace* COnScreenKeyboard::ChooseTypeFace() const {
    const CVirtualWindowManager* const manager = params_.parent ? params_.parent->GetManager() : params_.manager;
    if (params_.typeFace || !manager || !manager->GetSkin()) return params_.typeFace;
    for (const auto& [leastSize, kind] : kTypeFaces) {
        if (IsAtLeast(params_.rect.GetSize(), leastSize)) return manager->GetSkin()->GetTypeFace(kind);
    }
    return manager->GetSkin()->GetTypeFace(kSmallestTypeFace);
}

void COnScreenKeyboard::RebuildKeys() {
    const int focus = list_->GetSelectedIndex();
    const bool isLow = params_.rect.height > 0 && params_.rect.height < kLowBoardHeight;
    builtState_ = state_;
    rows_ = BuildOskRows(state_, params_);
    keys_.clear();
    list_->DeleteAllItems();
    for (const OskRow& row : rows_) {
        for (const OskKey& key : row) {
            if (key.kind == OSK_GAP) continue;
            keys_.push_back(&key);
            CListControlItem& item = list_->AddItem(std::make_unique<CListControlItem>());
            item.SetColumnText(0, key.label);
            item.iconId = key.iconId;
            item.iconScale = key.iconScale * (isLow ? kLowBoardIconScale : 1);
            item.highlighted = IsOskKeyLatched(key, state_);
            item.textFit = TextFit::Shrink;
        }
    }
    list_->SetSelection(std::min(focus, list_->GetItemCount() - 1), false);
}

bool COnScreenKeyboard::Layout(CListControl& list, const Rect& area, bool /*ensureVisible*/) {
    const int gap = IsAtLeast(params_.rect.GetSize(), kLeastSizeForWideGaps) ? 2 : 1;
    int index = 0;
    for (const Rect& rect : PlaceOskKeys(rows_, area, gap)) list.GetCell(index++) = rect;
    return true;
}

void COnScreenKeyboard::ShowState() {
    if (state_ != builtState_) RebuildKeys();
    list_->RedrawEntries(true);
}

std::optional<OskKey> COnScreenKeyboard::GetKey(int index) const {
    if (index < 0 || index >= std::ssize(keys_)) return {};
    return *keys_[static_cast<size_t>(index)];
}

void COnScreenKeyboard::RefreshAutoShift() {
    UpdateAutoShift();
    ShowState();
}

// Never under a finger: the key that is released must be the one that was pressed.
void COnScreenKeyboard::UpdateAutoShift() {
    const bool hasLetters =
        state_.page == OskPage::Letters || (state_.page == OskPage::Numbers && state_.layout == OskLayout::Fitaly);
    if (held_ || !params_.editBox || !hasLetters) return;
    const auto caret = static_cast<size_t>(params_.editBox->GetSelection().start);
    const std::string text = params_.editBox->GetText();
    state_.isWordStart = caret == 0 || !IsLetter(text[platform::CharacterStart(text, caret - 1)]);
}

// --- Input -----------------------------------------------------------------------------------------------------------

bool COnScreenKeyboard::OnWindowMessage(const WindowMessage& message) {
    if (const Rect* rect = message.code == GM_SETRECT ? message.data.As<Rect>() : nullptr) {
        params_.rect = *rect;
        state_.isCompact = IsCompact();
        list_->Send({GM_SETTYPEFACE, 0, ChooseTypeFace(), this});
        RebuildKeys();
    }
    if (message.code == GM_SHOW) params_.visible = message.value != 0;
    return list_->Send(message);
}

bool COnScreenKeyboard::OnControlNotify(CControlNotify& notify) {
    const int value = static_cast<int>(notify.value);
    if (notify.sender == list_.get()) {
        if (notify.kind == CN_ITEMHOT) OnKeyDown(value);
        if (notify.kind == CN_ITEMSELECT) OnKeyUp(value);
    } else if (notify.sender && notify.sender == params_.editBox.Get()) {
        const bool isDone = notify.kind == CN_EDITKEY && value == kKeyReturn && !params_.hideDone;
        isDone ? PressKey({.kind = OSK_DONE}) : RefreshAutoShift();
    }
    return false;
}

void COnScreenKeyboard::MoveFocus(int step) {
    const int count = list_->GetItemCount();
    if (count == 0) return;
    list_->SetSelection(((list_->GetSelectedIndex() + step) % count + count) % count, false);
    list_->RedrawEntries(true);
}

void COnScreenKeyboard::PressFocusedKey() {
    lastTyped_.reset();
    if (const std::optional<OskKey> key = GetKey(list_->GetSelectedIndex())) PressKey(*key);
}

// Also when the finger slides onto another key, or off all of them.
void COnScreenKeyboard::OnKeyDown(int index) {
    const Watched self(this);
    LetGo();
    UndoBounce(index);
    if (self && params_.editBox) params_.editBox->SetFocus();
    const std::optional<OskKey> key = self ? GetKey(index) : std::nullopt;
    if (!key || !list_->IsCreated()) return;
    held_ = {*key, platform::TickCount()};
    heldTimer_.Start(kRepeatMs);

    const std::string label = key->label.GetLongestText();
    const bool mayShow = params_.preview && params_.editBox && !params_.editBox->GetControlParams().password;
    if (mayShow && key->kind == OSK_CHAR && label != " ") {
        preview_->Show(*list_->GetPhysicalWindow(), list_->GetSkin(), list_->GetItemScreenRect(index), label);
    }
}

void COnScreenKeyboard::OnKeyUp(int index) {
    const bool hasRepeated = held_ && held_->hasRepeated;
    const std::optional<OskKey> key = GetKey(index);
    LetGo();
    list_->SetSelection(-1, false);
    if (!key || hasRepeated) return RefreshAutoShift();

    const Watched self(this);
    const Watched box = params_.editBox;
    const TypedKey typed{index, platform::TickCount(), state_};
    const std::string textBefore = box ? box->GetText() : "";
    lastTyped_.reset();
    PressKey(*key);
    if (self && box && key->kind == OSK_CHAR && box->GetText() != textBefore) lastTyped_ = typed;
}

void COnScreenKeyboard::LetGo() {
    held_.reset();
    heldTimer_.Stop();
    preview_->Hide();
}

// A touch screen that loses the finger for a moment would type the character twice.
void COnScreenKeyboard::UndoBounce(int index) {
    const std::optional<TypedKey> last = std::exchange(lastTyped_, std::nullopt);
    if (!last || last->index != index || platform::TickCount() - last->upTick >= kBounceMs || !params_.editBox) return;
    const Watched self(this);
    params_.editBox->Backspace();
    if (!self) return;
    state_ = last->stateBefore;
    ShowState();
}

void COnScreenKeyboard::OnGuiTimer(CGuiTimer* /*timer*/) {
    if (!list_->HasCapture()) {  // the press has ended without a report
        LetGo();
        RefreshAutoShift();
    } else if (held_->key.repeats && platform::TickCount() - held_->downTick >= kRepeatDelayMs) {
        held_->hasRepeated = true;
        PressKey(OskKey(held_->key));
    }
}

// --- What the keys do ------------------------------------------------------------------------------------------------

void COnScreenKeyboard::PressKey(const OskKey& key) {
    const Watched self(this);
    if (key.kind == OSK_ABORT || (key.kind == OSK_DONE && !TryFitalyCode())) {
        ShowState();
        if (self) NotifyOwner(key.kind == OSK_DONE ? kOskDone : kOskAbort);
        return;
    }
    if (self) SwitchBoard(key.kind);
    if (self) Edit(key);
    if (self) RefreshAutoShift();
}

void COnScreenKeyboard::SwitchBoard(OskKeyKind kind) {
    OskPage& page = state_.page;
    const auto toggle = [&](OskPage wanted) { page = page == wanted ? OskPage::Letters : wanted; };
    switch (kind) {
        case OSK_NUMBERS:
            return toggle(OskPage::Numbers);
        case OSK_ACCENTS:
            return toggle(OskPage::Accents);
        case OSK_SYMBOLS:
            return toggle(OskPage::Symbols);
        case OSK_LAYOUT:
            if (std::exchange(page, OskPage::Letters) == OskPage::Letters) {
                const OskLayout last = isFitalyUnlocked_ ? OskLayout::Fitaly : OskLayout::Alphabetic;
                state_.layout = state_.layout >= last ? OskLayout::Qwerty : Next(state_.layout);
            }
            return SaveSetting(kLayoutKey, static_cast<int>(state_.layout));
        case OSK_SHIFT:
            if (page == OskPage::Numbers || page == OskPage::Symbols) return toggle(page);
            state_.shift = state_.shift == OskShift::Small ? OskShift::Automatic : Next(state_.shift);
            return;
        case OSK_CHAR:
            if (!params_.editBox) return;
            if (page != OskPage::Numbers) page = OskPage::Letters;
            if (state_.shift == OskShift::OneCapital) state_.shift = OskShift::Automatic;
            return;
        default:
            return;
    }
}

void COnScreenKeyboard::Edit(const OskKey& key) {
    constexpr std::pair<OskKeyKind, void (CEditBox::*)()> kActions[] = {
        {OSK_BACKSPACE, &CEditBox::Backspace}, {OSK_NEWLINE, &CEditBox::TypeLineFeed},
        {OSK_LEFT, &CEditBox::MoveCaretLeft},  {OSK_RIGHT, &CEditBox::MoveCaretRight},
        {OSK_UP, &CEditBox::MoveCaretUp},      {OSK_DOWN, &CEditBox::MoveCaretDown}};
    const Watched box = params_.editBox;
    if (box && key.kind == OSK_CHAR) box->TypeText(key.label.GetLongestText());
    for (const auto& [kind, action] : kActions) {
        if (box && kind == key.kind) (box.Get()->*action)();
    }
    if (box) box->SetFocus();
}

bool COnScreenKeyboard::TryFitalyCode() {
    if (!params_.allowFitalyCode || !params_.editBox || !EqualNoCase(params_.editBox->GetText(), kFitalyCode)) {
        return false;
    }
    isFitalyUnlocked_ = true;
    state_.layout = OskLayout::Fitaly;
    state_.page = OskPage::Letters;
    SaveSetting(kLayoutKey, static_cast<int>(state_.layout));
    SaveSetting(kFitalyKey, 1);
    params_.editBox->SetText("");
    return true;
}

void COnScreenKeyboard::NotifyOwner(int result) {
    CControlNotify notify{.kind = CN_CLICKED,
                          .value = result,
                          .kindCode = ControlKind::Keyboard,
                          .userData = params_.userData,
                          .sender = this};
    if (owner_) {
        owner_->SendNotify(notify);
    } else if (!params_.notifyTarget && list_->IsCreated()) {
        list_->GetManager()->ForwardNotification(notify);
    }
}

}  // namespace nfgui
