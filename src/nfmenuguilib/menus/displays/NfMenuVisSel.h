#pragma once

#include "newframeworklib/groups/NfParameterList.h"
#include "newframeworklib/params/NfParameter.h"
#include "nfguipages/base/GuiWatch.h"
#include "nfmenuguilib/menus/MenuRows.h"
#include "nfmenuguilib/menus/NfMenuHost.h"

namespace nfgui {

class CMenuDisplays;

// "Display Options": the view memory, what each display shows, and the window's own settings.
class CNfMenuVisSel : public CNfMenuFolder {
public:
    CNfMenuVisSel(CNfMenuHost& host, CMenuDisplays& displays, CNfParameterList menuOptions);
    ~CNfMenuVisSel() override { ClearChildren(); }  // before the parameter that one of them shows

    std::string GetClassName() const override { return "CNfMenuVisSel"; }
    void OnEnter() override;

private:
    void AddMenuOptions();
    void OnMemoryChosen();

    CNfMenuHost& host_;
    CMenuDisplays& displays_;
    const CNfParameterList menuOptions_;
    const std::unique_ptr<CNfParameter> memory_;
    CGuiParameterWatch memoryWatch_;
};

}  // namespace nfgui
