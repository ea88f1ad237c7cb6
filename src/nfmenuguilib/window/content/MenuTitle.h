#pragma once

#include <memory>
#include <vector>

#include "nfcommonlib/text/StringAbbr.h"
#include "nfguipages/base/GuiWatch.h"
#include "nfguipages/window/header/BrennLogo.h"

namespace nfgui {

class CMainWindowGL;
class CNfMenu;
class CNfMenuBase;

// The menus that Left leads through, from the root to this one.
std::vector<const CNfMenuBase*> GetMenuPath(const CNfMenuBase* menu);

// The title bar of the menu window: the way to the current menu or, while there is one, the system error. Also
// the logo that tells the engine's state, where the engine offers that.
class CMenuTitle {
public:
    static CNfParameter* FindLogoLink(CNfObjectServer& engine);

    // Without `namesProduct` a picture does that.
    CMenuTitle(CMainWindowGL& window, CNfObjectServer& engine, const CNfMenu& tree, bool namesProduct);

    void Update();
    void PlaceLogo(const Rect& rect);  // an empty one hides it

private:
    CStringAbbr DescribePath() const;
    const CNfParameter* GetError() const;  // null: none

    CMainWindowGL& window_;
    const CNfMenu& tree_;
    const CStringAbbr product_;
    const bool namesProduct_;
    CNfParameter* const noAnswer_;  // of the link
    CNfParameter* const error_;
    CNfParameter* const logoLink_;
    std::unique_ptr<CVoDivBrennLogo> logo_;
    CGuiParameterWatch watch_;
};

}  // namespace nfgui
