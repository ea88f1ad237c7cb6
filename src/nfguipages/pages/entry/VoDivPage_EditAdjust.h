#pragma once

#include "nfguilib/layout/SplitRect.h"
#include "nfguipages/pages/entry/VoDivPage_Adjust.h"

namespace nfgui {

struct COnScreenKeyboardParams;

// The keyboard that suits what is typed into this parameter.
void SetKeyboardOptionsForParameter(const CNfParameter& parameter, COnScreenKeyboardParams& params);

// Types a text with the on-screen keyboard. "Done" writes it to an edit parameter; a preset's name goes back through
// the window to the page that asked for it.
class CVoDivPage_EditAdjust : public CVoDivPage_Adjust {
public:
    static bool Serves(const CNfParameter* parameter);

    void Layout(const Rect& area, bool first) override;
    CStringAbbr GetTitle() const override;

private:
    void CreateAdjustItems() override;
    void OnNamedNotify(const std::string& name, CControlNotify& notify) override;

    RectPair SplitOffKeyboard(const Rect& area) const;
    Rect PlaceLabel(const Rect& row);  // returns the rest
    void FinishTextEntry();

    std::string startText_;
};

}  // namespace nfgui
