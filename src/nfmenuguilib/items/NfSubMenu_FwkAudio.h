#pragma once

#include <functional>

#include "nfguipages/audio/VoDivPage_FwkAudioState.h"
#include "nfmenuguilib/tree/NfSubMenu.h"

namespace nfgui {

class CNfMenuItemSelector;

// The source of one of the engine's monitor outputs, chosen by audio list, category and patch point, and its volume.
class CNfSubMenu_FwkAudio : public CNfSubMenu {
public:
    using AccessTest = std::function<bool(const CNfParameter&)>;

    // `selection` is the core's "fwk_audio_sel". Its choices are remembered in a section of `settings` with the page
    // number, which counts these menus in the window. The volume is left out for a user who may not access it.
    CNfSubMenu_FwkAudio(CNfObjectServer& tree, CNfParameter& selection, CVirtualPreset_SectionContainer* settings,
                        int pageNumber, const AccessTest& mayAccess);

    const CNfParameter* GetVolume() const { return state_.GetCompanions().volume; }  // null without one

    int OnChildNotify(CNfMenuBase& sender, MenuNotice notice, int first, int second) override;
    std::string GetClassName() const override { return "CNfSubMenu_FwkAudio"; }

private:
    void Build(const AccessTest& mayAccess);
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
