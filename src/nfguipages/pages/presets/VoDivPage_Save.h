#pragma once

#include "nfguipages/pages/presets/PresetPage.h"

namespace nfgui {

// Saves the core's settings under a name, on the engine or into a file of this computer.
class CVoDivPage_Save : public CPresetPage {
private:
    void AddControls() override;
    void ShowPresetNames() override;
    void Arrange(const Rect& area, bool first) override;
    void OnNamedNotify(const std::string& name, CControlNotify& notify) override;

    void ArrangeOneLine(Rect area, int gap);
    void SavePresetToPC();

    std::vector<const char*> buttons_;
};

}  // namespace nfgui
