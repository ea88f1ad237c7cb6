#pragma once

#include <vector>

#include "nfmenuguilib/menus/MenuRows.h"
#include "nfmenuguilib/menus/NfMenuHost.h"

namespace nfgui {

class CMenuDisplays;
class CNfMenuItemSelector;
class CVoDivDisplay;
class CVoDivDisplaySettings;

// One display: the category and type of its instrument, and below them that instrument's audio source and settings.
class CNfMenuVisSubItem : public CNfMenuFolder {
public:
    CNfMenuVisSubItem(CNfMenuHost& host, CMenuDisplays& displays, CVoDivDisplay& display);

    void Paint() override;
    void OnEnter() override;
    int OnChildNotify(CNfMenuBase& sender, MenuNotice notice, int first, int second) override;

private:
    CNfMenuItemSelector& AddSelector(const CStringAbbr& title, int style);
    void ShowInstrument();
    void AddAudioSelectors();
    void ShowAudioSource();

    CNfMenuHost& host_;
    CMenuDisplays& displays_;
    CVoDivDisplay& display_;

    // While it is entered.
    CVoDivDisplaySettings* settings_ = nullptr;  // of the instrument whose lines these are
    CNfMenuItemSelector* category_ = nullptr;
    CNfMenuItemSelector* type_ = nullptr;
    CNfMenuItemSelector* patchPoint_ = nullptr;
    std::vector<CNfMenuItemSelector*> channels_;
};

}  // namespace nfgui
