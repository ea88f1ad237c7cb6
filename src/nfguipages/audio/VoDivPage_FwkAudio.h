#pragma once

#include <array>

#include "nfguipages/pages/VoDivPage.h"

namespace nfgui {

class CVoDivAudioSetHelper;
class CVoDivDisplayHelp;

// The source of one of the engine's monitor outputs, with its switch, "Follow", volume and downmix where it has them.
// The page state of its description is a CVoDivPage_FwkAudioState.
class CVoDivPage_FwkAudio : public CVoDivPage {
public:
    explicit CVoDivPage_FwkAudio(CVoDivDisplayHelp* help);  // which may be absent
    ~CVoDivPage_FwkAudio() override;

    void Create(const CVoDivPageCreateParams& params) override;
    void Layout(const Rect& area, bool first) override;

private:
    struct Companion {
        CNfParameter* parameter = nullptr;
        CVoDivItem* item = nullptr;
        Rect rect;
    };

    // Both return what is left for the sources.
    Rect ArrangeBeside(const Rect& area, int gap);
    Rect ArrangeAbove(const Rect& area, int gap);
    std::array<Companion*, 4> GetAll() { return {&enable_, &follow_, &volume_, &downmix_}; }
    int CountCompanions();

    CVoDivDisplayHelp* const help_;
    std::unique_ptr<CVoDivAudioSetHelper> sources_;
    Companion enable_, follow_, volume_, downmix_;
};

}  // namespace nfgui
