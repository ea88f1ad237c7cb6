#pragma once

#include <functional>
#include <memory>
#include <optional>

#include "nfguilib/frames/PageLayout.h"
#include "nfguipages/base/GuiWatch.h"
#include "nfguipages/window/header/BatterySymbol.h"
#include "nfguipages/window/header/PriorityRow.h"

namespace nfgui {

class CPlaceholders;
class CVoDivBrennLogo;
class CWindowContext;
struct COnlineHelpContent;

// The top of the main window: status logo, product, priority selectors, the menu and help buttons, the battery.
class CWindowHeader : private CPageLayout {
public:
    // Both menus take over the press of the button that opens them.
    struct Handlers {
        std::function<void(CUiControlBase& button)> openMenu;
        std::function<void(CUiControlBase& button, int selector)> openPriorityMenu;
        std::function<void(CPushButton& button)> onHelpButton;  // it was clicked or held
    };

    static CNfParameter* FindStatusLogoLink(const CWindowContext& context);  // null: the header has no such logo

    // `locationText` comes first among the priority parameters, unless it is null.
    CWindowHeader(CWindowContext& context, CPlaceholders& placeholders, CNfParameter* locationText, Handlers handlers);
    ~CWindowHeader() override;

    CPriorityRow& GetPriorityRow();  // of the locked window while it is locked
    CBatterySymbol* GetBattery() { return battery_ ? &*battery_ : nullptr; }

    void Place();  // in the window's present regions; presents nothing

private:
    void AddItems();
    int MeasureProduct();
    void PlaceItem(CPageLayoutItem* item, const Rect& rect);
    void PlaceButton(CPageLayoutItem* button, const Rect& rect);
    void ShowLogo(const Rect& rect);
    bool AnswerHelp(const CPageLayoutItem& item, COnlineHelpContent& answer);

    bool OnControlNotify(CControlNotify& notify) override { return OnInboundMessage(notify); }
    bool OnItemNotify(const CPageLayoutItemNotify& from) override;

    CWindowContext& context_;
    const Handlers handlers_;
    CBitmapDC productPicture_;
    CPageLayoutItem *product_ = nullptr, *menuButton_ = nullptr, *helpButton_ = nullptr;
    std::optional<CBatterySymbol> battery_;
    std::optional<CPriorityRow> row_, lockedRow_;
    CNfParameter* const logoLink_;
    std::unique_ptr<CVoDivBrennLogo> logo_;
    CGuiParameterWatch logoWatch_;
};

}  // namespace nfgui
