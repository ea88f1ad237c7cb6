#pragma once

#include <memory>
#include <string>

#include "newframeworklib/tree/base/NfObjectClient.h"
#include "nfguipages/window/header/OffAirBar.h"
#include "nfmenuguilib/menus/displays/MenuDisplays.h"
#include "nfmenuguilib/window/PanelMenu.h"
#include "nfmenuguilib/window/appliance/FrontPanel.h"
#include "nfmenuguilib/window/appliance/NfMenuCrystalFontz.h"
#include "nfmenuguilib/window/content/KnobHint.h"
#include "nfmenuguilib/window/content/MenuLayout.h"
#include "nfmenuguilib/window/content/MenuSettings.h"
#include "nfmenuguilib/window/content/MenuTitle.h"

namespace nfgui {

class CNfMenuGuiWindow;

// All that is in a menu window while it is open, and how these things work together.
class CMenuWindowParts : private CNfMenuCallback, private CNfObjectClient {
public:
    CMenuWindowParts(CNfMenuGuiWindow& window, const CVoDivWindowParams& params, const std::string& options);

    CPanelMenu& GetMenu() { return menu_; }

    // A layout is made in two steps, with the window's ground painted between them.
    const MenuLayout& Measure();
    void Place();
    bool IsFullScreen();

    void TickFrame();
    void TickHalfSecond();

private:
    void RequestLayout();
    void OnSettingChanged(const CNfParameter& setting);
    void OnMonitorPower(bool on);
    void LockUnlessOpen();

    // CNfMenuCallback
    void OnMenuEvent(MenuEvent event, CNfMenu& tree, CNfMenuBase* item) override;
    bool AcceptsGestures() override { return !menu_.IsLocked(); }
    void OnGesture(CNfMenu& tree, int index) override;
    bool AcceptsInput() override { return !frontPanel_ || frontPanel_->CanBeSeen(); }
    bool OnTurnHook(CNfMenu& tree, CNfMenuBase* current, CNfMenuBase* focused, int steps, bool geared) override;
    bool GetIndicatorState() override { return frontPanel_ && frontPanel_->IsDark(); }

    // CNfObjectClient
    void OnConnectionLost() override;
    void OnInstanceTitleChanged(int instance, const CNfTitle& title) override;
    void OnCoreTitleChanged(int instance, int core, const CNfTitle& title) override;
    void OnAudioListTitleChanged(int, const CNfTitle&) override { RequestLayout(); }
    void OnVisGraphDataListTitleChanged(CNfVis*, int) override { RequestLayout(); }

    CNfMenuGuiWindow& window_;
    const CVoDivWindowParams& params_;
    const bool isMono_;

    CMenuSettings settings_;
    CNfParameter& menuWidth_;
    CNfParameter& menuHeight_;
    CNfParameter& directWheel_;
    const std::unique_ptr<CNfMenuCrystalFontz> lcd_;
    CMenuDisplays displays_;
    CPanelMenu menu_;
    CMenuTitle title_;
    COffAirBar offAirBar_;
    CKnobHint knobHint_;
    std::unique_ptr<CFrontPanel> frontPanel_;

    MenuLayout layout_;
    bool isLaidOutFullScreen_ = false;
    CGuiRelay layoutRequest_;
    CGuiParameterWatch settingsWatch_;
    CGuiTreeWatch treeWatch_{*this};
};

}  // namespace nfgui
