#pragma once

#include <memory>

#include "nfguipages/displays/sources/VoDivAudioSetHelperState.h"

namespace nfgui {

// What stands behind the page of one of the engine's monitor outputs: its source, and the parameters of the same core
// that go with it. Where the sources lie in several audio lists it adds "Follow", with which the output goes to the
// list that the operator listens to on this computer.
class CVoDivPage_FwkAudioState : public CVoDivAudioSetHelperState {
public:
    // Those that the core lacks are null.
    struct Companions {
        CNfParameter* enable = nullptr;
        CNfParameter* volume = nullptr;
        CNfParameter* downmix = nullptr;
        CNfParameter* lock = nullptr;
    };

    // `number` counts these states in the window. Rebuild it before a page shows it.
    CVoDivPage_FwkAudioState(CNfObjectServer& client, CNfParameter& source, CVirtualPreset_SectionContainer* section,
                             int number);
    ~CVoDivPage_FwkAudioState() override;

    bool IgnoresAvailability() const override { return true; }
    void Rebuild() override;
    void SelectFollowed(int audioList);  // whenever the operator listens to another one

    const Companions& GetCompanions() const { return companions_; }
    CNfParameter* GetFollow() const { return follow_.get(); }

private:
    bool IsLocked() const;
    void OnFollowChanged();
    void ApplyFollowed();

    CVirtualPreset_SectionContainer* const section_;
    const int number_;
    Companions companions_;
    int followedList_ = -1;
    std::unique_ptr<CNfParameter> follow_;
    CGuiParameterWatch followWatch_;
};

}  // namespace nfgui
