#pragma once

#include <functional>

#include "nfguilib/controls/OnlineHelpContent.h"
#include "nfguilib/controls/buttons/PushButton.h"
#include "nfguilib/windows/ToolTipParams.h"

namespace nfgui {

class CTextWindow;
class CWindowContext;

// While the help button is down, a click operates nothing and asks what lies under it. One answer ends the mode,
// unless the button was held to lock it.
class CHelpMode {
public:
    // `getGroundHelp` answers where no control does.
    using GetGroundHelp = std::function<bool(Point, COnlineHelpContent&)>;
    CHelpMode(CWindowContext& context, CTextWindow& textWindow, GetGroundHelp getGroundHelp);

    bool IsOn() const { return button_ && button_->IsCreated() && button_->GetToggleState(); }
    void OnButton(CPushButton& button);
    bool Filter(const WindowMessage& message);  // sees the window's codes first; true swallows one
    bool QueryHelpAt(Point point);              // shows the answer, if there is one
    void Ask(Point point, COnlineHelpContent& answer);

private:
    void Leave();
    void ShowHint(const std::string& text, Point onScreen, ToolTipAnchor anchor) const;

    CWindowContext& context_;
    CTextWindow& textWindow_;
    const GetGroundHelp getGroundHelp_;
    Watched<CPushButton> button_;
    bool isPressSwallowed_ = false;
    bool hasCursor_ = false;
};

}  // namespace nfgui
