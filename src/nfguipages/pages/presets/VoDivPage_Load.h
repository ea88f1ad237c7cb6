#pragma once

#include "nfguipages/pages/presets/PresetPage.h"

namespace nfgui {

// The core's presets as a list that a tag narrows: the operator loads one, reads about it or deletes it, compares the
// settings with the backup preset or goes back to that, or loads a file of this computer.
class CVoDivPage_Load : public CPresetPage {
private:
    void AddControls() override;
    void ShowPresetNames() override;
    void FillPresetList() override;
    void OnNamedNotify(const std::string& name, CControlNotify& notify) override;

    void Arrange(const Rect& area, bool first) override;
    Rect ArrangeNormal(const Rect& area);  // these return the place of the tag filter
    Rect ArrangeTall(const Rect& area);
    Rect ArrangeWide(const Rect& area);
    void PlaceNames(const Rect& current, const Rect& backup);
    void PlaceSideButtons(const Rect& area, int gap, float aspect);
    CNfParameter* GetTagFilter() const;

    void UpdateLoadButton();
    void LoadSelectedPreset();
    void ShowPresetDescription();
    void DiffWithBackup();
    void LoadPresetFromFile();

    std::vector<const char*> sideButtons_;
    CVoDivItem* filter_ = nullptr;
};

}  // namespace nfgui
