#pragma once

#include "nfmenuguilib/items/NfMenuItem.h"
#include "nfmenuguilib/items/parameters/NfMenuItemParameter.h"

namespace nfgui {

// Runs a command: at once, or from a page that asks first.
class CNfMenuItemCommand : public CNfMenuItemParameter, private CNfMenuItemUX_Callback {
public:
    explicit CNfMenuItemCommand(CNfParameter& parameter);

    bool IsSubMenu() override;
    CStringAbbr GetTitle() const override;
    void OnEnter() override;
    void Paint() override;
    void OnRight() override;

private:
    void OnUserAction(CNfMenuItemUX& answer, int isYes) override;
};

}  // namespace nfgui
