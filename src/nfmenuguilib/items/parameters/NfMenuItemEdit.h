#pragma once

#include "nfmenuguilib/items/NfMenuAsync.h"
#include "nfmenuguilib/items/keyboard/NfMenuOSK.h"

namespace nfgui {

// A parameter that is typed. A password is never shown, neither on the line nor as a hint nor while it is typed.
class CNfMenuItemEdit : private CNfMenuOSK_Callback, public CNfMenuOSK {
public:
    // The keyboard's label is the parameter's title, in a short length.
    CNfMenuItemEdit(CNfParameter& parameter, CNfMenuDisplay& display);

    bool IsSubMenu() override;
    void OnShow() override { async_.Subscribe(&parameter_); }
    void OnHide() override { async_.Unsubscribe(); }
    void Paint() override;
    void OnRight() override;

private:
    const CNfParameter* GetContext(CNfMenuOSK&) override { return &parameter_; }
    int GetMaxLength(CNfMenuOSK&) override;
    std::string GetText(CNfMenuOSK&) override;
    void OnTextAccepted(CNfMenuOSK&, const std::string& text) override;

    CNfParameter& parameter_;
    CNfMenuAsync async_{[this] { Refresh(); }};
};

}  // namespace nfgui
