#pragma once

#include <memory>

#include "nfguipages/displays/sources/PageSelector.h"
#include "nfguipages/pages/VoDivPage.h"

namespace nfgui {

class CVoDivDisplayMgr;
class CVoDivDisplay_Callback;
class CVoDivPage_CustomDisplay;

// "Display Settings": which display, what it shows, and that instrument's settings. The display that is being set up
// is marked while the page is open.
class CVoDivPage_Display : public CVoDivPage {
public:
    explicit CVoDivPage_Display(CVoDivDisplay_Callback& displays);  // which outlive it
    ~CVoDivPage_Display() override;

    bool UsesBuilderItems() const override { return false; }
    void Layout(const Rect& area, bool first) override;
    void OnDisplaysChanged() override { Synchronise(true); }
    bool OnControlNotify(CControlNotify& notify) override;

protected:
    void OnSetVisible(bool visible) override;

private:
    void PlaceSelectors(const Rect& area);
    void ShareAmongChoices(const Rect& area, bool vertical, int least);
    void Synchronise(bool present);
    void UpdateSubPage(bool present);
    bool AnswerHelp(const CControlNotify& notify) const;

    CVoDivDisplay_Callback& displays_;
    CVoDivDisplayMgr* manager_ = nullptr;  // null in a tree without instruments
    CPageSelector displaySelector_, categorySelector_, visSelector_;
    std::unique_ptr<CVoDivPage_CustomDisplay> subPage_;
    Rect subPageArea_;
    bool isWide_ = false;
};

}  // namespace nfgui
