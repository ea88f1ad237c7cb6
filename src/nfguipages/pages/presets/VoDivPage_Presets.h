#pragma once

#include "nfguipages/pages/presets/PresetPage.h"

namespace nfgui {

// A whole core on one page: a panel that loads, saves and deletes presets by name, the window's panels for listening
// and for the displays, and beside them all parameters under their headings. Idle: no program shows a headed page.
class CVoDivPage_Presets : public CPresetPage {
public:
    void Create(const CVoDivPageCreateParams& params) override;
    void OnDisplaysChanged() override;
    void OnLocalAudioChanged() override;

private:
    void AddControls() override;
    void ShowPresetNames() override;
    void FillPresetList() override;
    float GetStripShare() const override { return 0.15f; }
    void OnSetVisible(bool visible) override;
    void OnNamedNotify(const std::string& name, CControlNotify& notify) override;

    void Arrange(const Rect& area, bool first) override;
    Rect ArrangePanels(const Rect& area, bool first);  // returns the cell of the presets
    void ChooseTypeFaces(int textSize);
    void ArrangeNormal(const Rect& area);
    void ArrangeTall(const Rect& area);
    void ArrangeWide(const Rect& area);
    Rect PlaceNameAbove(const Rect& area, int rowsBelow, int gap);  // returns the rest
    void PlaceNames(const Rect& area, int gap);
    void PlaceButtonRows(const Rect& area, int gap);

    std::vector<std::unique_ptr<CVoDivPage>> panels_;
    int nameHeight_ = 0;
};

}  // namespace nfgui
