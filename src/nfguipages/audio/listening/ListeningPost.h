#pragma once

#include <deque>
#include <span>

#include "nfguipages/audio/listening/VoDivAudioManagerSelection.h"
#include "nfguipages/audio/listening/VoDivAudioMgr.h"
#include "nfguipages/audio/listening/VoDivAudio_AI.h"

namespace nfgui {

// One of this computer's two outputs with all that decides what it plays: a manager for each audio list, and the
// choice among them. GUI thread only.
class CListeningPost {
public:
    struct Setup {
        CVoDivAudioOutputSettings output;                     // but for its section
        CVirtualPreset_SectionContainer* settings = nullptr;  // the window's
        std::span<CNfAudioList* const> lists;                 // by the engine's numbers
        std::function<void(CNfAudioSet& set)> onApplied;      // the operator has chosen that set here
    };

    explicit CListeningPost(const Setup& setup);

    CVoDivAudio_AI& GetOutput() { return output_; }
    CVoDivAudioManagerSelection& GetSelection() { return selection_; }
    CVoDivAudioMgr* GetAudioMgr();  // of the chosen list; null when there is none
    int GetMostCategories();        // of any list

    void SelectSet(CNfAudioSet& set);  // of any list

private:
    CVoDivAudio_AI output_;
    std::deque<CVoDivAudioMgr> managers_;
    CVoDivAudioManagerSelection selection_;
};

}  // namespace nfgui
