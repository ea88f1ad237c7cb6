#pragma once

#include <functional>

#include "nfguipages/base/VoDivSelectorUserdata.h"
#include "nfguipages/displays/sources/VoDivAudioSetHelperSSS.h"

class CNfAudioList;

namespace nfgui {

class CVoDivAudio_AI;

// The sets of one audio list that one of this computer's outputs can play, and which of them is chosen.
class CVoDivAudioMgr {
public:
    struct Setup {
        const CNfAudioList* list = nullptr;
        CVirtualPreset_SectionContainer* section = nullptr;  // keeps the choice
        bool isWide = false;                                 // also sets that are offered to the MPX output alone
        bool isMpxOnly = false;
        std::function<void(CNfAudioSet& set)> onApplied;
    };

    explicit CVoDivAudioMgr(const Setup& setup);
    CVoDivAudioMgr(const CVoDivAudioMgr&) = delete;  // its ties point into it

    void ApplySelection(CVoDivAudio_AI& output);  // after the chooser has changed
    // For a choice that was made elsewhere, and so is not reported. The set need not be one of those offered.
    void SelectSet(CVoDivAudio_AI& output, CNfAudioSet& set);

    CVoDivAudioSetHelperSSS& GetChooser() { return chooser_; }
    int GetSetCount() const { return setCount_; }

private:
    const std::function<void(CNfAudioSet&)> onApplied_;
    CVoDivAudioSetHelperSSS chooser_;
    CVoDivSelectorUserdataMgr ties_;
    int setCount_ = 0;
};

}  // namespace nfgui
