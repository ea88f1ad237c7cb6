#include "nfmenuguilib/items/keyboard/NfMenuOSK.h"

#include <utility>

#include "nfguilib/controls/keyboard/OnScreenKeyboard.h"
#include "nfmenuguilib/display/NfMenuDisplay.h"
#include "nfmenuguilib/items/keyboard/NfMenuOskWindow.h"
#include "nfmenuguilib/tree/NfMenu.h"

namespace nfgui {
namespace {

// The only line of an open entry. It lies under the keyboard window, and takes all keys for it.
class CNfMenuOSK_Item : public CNfMenuBase {
public:
    explicit CNfMenuOSK_Item(CNfMenuOskWindow& window) : window_(window) {}

    bool MenuHandlesKey(MenuKey) override { return !window_.IsCreated(); }  // without a keyboard, Left leads back
    MenuWheelMode GetWheelMode() const override { return GetParent()->GetWheelMode(); }
    int GetGearRatio() const override { return GetParent()->GetGearRatio(); }

    void Paint() override {
        GetLine()->Clear();
        if (window_.IsCreated()) window_.CoverMenu();
    }

    void OnLeft() override {
        window_.GetEditBox().Backspace();
        window_.GetKeyboard().RefreshAutoShift();
    }

    void OnUp() override {
        window_.GetEditBox().MoveCaretLeft();
        window_.GetKeyboard().RefreshAutoShift();
    }

    // Beyond the end of a word it types the space before the next.
    void OnDown() override {
        CEditBox& box = window_.GetEditBox();
        const CEditBox::Selection before = box.GetSelection();
        box.MoveCaretRight();
        const std::string text = box.GetText();
        if (box.GetSelection() == before && !text.empty() && text.back() != ' ') box.TypeText(" ");
        window_.GetKeyboard().RefreshAutoShift();
    }

    void OnRight() override {
        if (window_.IsCreated()) window_.GetKeyboard().PressFocusedKey();
    }
    void OnPress() override { OnRight(); }

    void OnTurn(int steps) override {
        if (steps != 0 && window_.IsCreated()) window_.GetKeyboard().MoveFocus(steps);
    }

private:
    CNfMenuOskWindow& window_;
};

}  // namespace

CNfMenuOSK::CNfMenuOSK(CNfMenuOSK_Callback& callback, std::string name, CNfMenuDisplay& display)
    : callback_(callback), name_(std::move(name)), display_(display) {}

CNfMenuOSK::~CNfMenuOSK() = default;

CStringAbbr CNfMenuOSK::GetTitle() const {
    CStringAbbr title;
    title = "Edit " + name_;
    return title;
}

void CNfMenuOSK::Paint() {
    CNfMenuLineContent line = {.kind = MenuLineKind::Edit, .hintWhenCut = true};
    line.text = callback_.GetText(*this);
    PaintLine(line);
}

void CNfMenuOSK::OnEnter() {
    window_ = std::make_shared<CNfMenuOskWindow>();
    Add<CNfMenuOSK_Item>(*window_);
    const CNfMenuFonts& fonts = display_.GetFonts();
    window_->Create({.menuWindow = display_.GetSetup().window,
                     .labelTypeFace = &fonts.line,
                     .editTypeFace = &fonts.line,
                     .keyboardTypeFace = &fonts.header,
                     .label = name_,
                     .text = callback_.GetText(*this),
                     .maxLength = callback_.GetMaxLength(*this),
                     .context = callback_.GetContext(*this),
                     .onAccepted = [this](const std::string& text) { callback_.OnTextAccepted(*this, text); },
                     .onFinished = [this] { GetOwnerMenu()->GoBack(*this); }});
}

void CNfMenuOSK::OnLeave() {
    CNfMenuPage::OnLeave();
    window_->Destroy();
    DeleteLater(std::exchange(window_, nullptr));
    display_.GetSetup().window->GetPhysicalWindow().SetFocus();
}

}  // namespace nfgui
