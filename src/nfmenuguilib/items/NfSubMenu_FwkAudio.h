#pragma once

#include "nfguipages/audio/VoDivPage_FwkAudioState.h"
#include "nfmenuguilib/tree/NfSubMenu.h"

namespace nfgui {

class CNfMenuItemSelector;

// The source of one of the engine's monitor outputs, chosen by audio list, category and patch point, and its volume.
class CNfSubMenu_FwkAudio : public CNfSubMenu {
public:
    // `selection` is the core's "fwk_audio_sel". Its choices are remembered in a section of `settings` with the page
    // number, which counts these menus in the window.
    CNfSubMenu_FwkAudio(CNfObjectServer& tree, CNfParameter& selection, CVirtualPreset_SectionContainer* settings,
                        int pageNumber);

    int OnChildNotify(CNfMenuBase& sender, MenuNotice notice, int first, int second) override;
    std::string GetClassName() const override { return "CNfSubMenu_FwkAudio"; }

private:
    void Build();
    void FollowParameter();
    void UpdateCategories();
    void UpdatePatchPoints();
    void ApplyPatchPoint();

    CVoDivPage_FwkAudioState state_;
    CNfMenuItemSelector* audioLists_ = nullptr;  // null when there is only one
    CNfMenuItemSelector* categories_ = nullptr;
    CNfMenuItemSelector* patchPoints_ = nullptr;
    CGuiParameterWatch watch_;
};

}  // namespace nfgui
