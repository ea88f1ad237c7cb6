#pragma once

#include "nfguipages/base/GuiWatch.h"
#include "nfguipages/displays/sources/PageSelector.h"

namespace nfgui {

class CVoDivAudioSetHelperState;
class CVoDivDisplayHelp;

// The selectors by which the operator picks the audio set of a parameter: list, category and set, each only where
// there is a choice. Every choice sets the parameter at once.
class CVoDivAudioSetHelper : public CWindowMessageCallback {
public:
    // The state has been rebuilt, and outlives it. The help may be absent.
    CVoDivAudioSetHelper(CVoDivAudioSetHelperState& state, CVirtualWindowManager& window,
                         const CVoDivPageSettings& settings, CVoDivDisplayHelp* help);

    void Layout(const Rect& area, bool across, int gap);  // presents nothing

    bool OnControlNotify(CControlNotify& notify) override;

private:
    void OnParameter(int kind);
    void ShowSets(bool present);
    bool AnswerHelp(const CControlNotify& notify) const;

    CVoDivAudioSetHelperState& state_;
    CVoDivDisplayHelp* const help_;
    CPageSelector lists_, categories_, sets_;
    CGuiParameterWatch watch_;
};

}  // namespace nfgui
