#pragma once

#include <memory>
#include <string>

#include "nfmenuguilib/tree/NfMenuPage.h"

class CNfParameter;

namespace nfgui {

class CNfMenuDisplay;
class CNfMenuOSK;
class CNfMenuOskWindow;

class CNfMenuOSK_Callback {
public:
    virtual const CNfParameter* GetContext(
        CNfMenuOSK& entry) = 0;  // whose kind of text shapes the keyboard; may be null
    virtual int GetMaxLength(CNfMenuOSK& entry) = 0;
    virtual std::string GetText(CNfMenuOSK& entry) = 0;
    virtual void OnTextAccepted(CNfMenuOSK& entry, const std::string& text) = 0;

protected:
    ~CNfMenuOSK_Callback() = default;
};

// A text that is typed with the knob. Entering it opens a keyboard over the display's window: a turn chooses a key,
// Right and Press type it, Left deletes, Up and Down move the caret. "Ok" and "Abort" lead back.
class CNfMenuOSK : public CNfMenuPage {
public:
    CNfMenuOSK(CNfMenuOSK_Callback& callback, std::string name, CNfMenuDisplay& display);
    ~CNfMenuOSK() override;

    CNfMenuOskWindow* GetKeyboardWindow() const { return window_.get(); }  // null unless it is entered

    bool IsSubMenu() override { return true; }
    CStringAbbr GetTitle() const override;
    void OnEnter() override;
    void OnLeave() override;
    void Paint() override;
    MenuWheelMode GetWheelMode() const override { return MenuWheelMode::EveryDetent; }
    int GetGearRatio() const override { return 4; }

private:
    CNfMenuOSK_Callback& callback_;
    const std::string name_;
    CNfMenuDisplay& display_;
    std::shared_ptr<CNfMenuOskWindow> window_;  // shared with the loop, which lets it go after its last handler
};

}  // namespace nfgui
