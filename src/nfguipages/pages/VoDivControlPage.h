#pragma once

#include <string>

#include "nfguilib/frames/PageLayout.h"
#include "nfguipages/pages/VoDivPage.h"

namespace nfgui {

// A page with named controls of its own. Its Layout adds them the first time, places them, and ends with ShowControls.
// Whatever takes a name does nothing for a control that the page has left out.
class CVoDivControlPage : public CVoDivPage {
public:
    CPageLayoutItem* FindControl(std::string_view name) const { return controls_.FindItem(name); }

    bool OnControlNotify(CControlNotify& notify) override;

protected:
    virtual void OnNamedNotify(const std::string& name, CControlNotify& notify) = 0;

    CPageLayoutItem& AddControl(ItemKind kind, const std::string& name, const char* titles = "");  // "Long|Short"
    void PlaceControl(std::string_view name, const Rect& face, Element element = Element::Button);
    void SetControlText(std::string_view name, const CStringAbbr& text);  // and shows it, once the control exists
    void SetAllTypeFaces(const CTypeFace* typeFace);
    void SetAllDisabled(bool disabled);
    void ShowControls(bool first) { controls_.PlaceAll(first); }

private:
    CPageLayout controls_;
};

}  // namespace nfgui
