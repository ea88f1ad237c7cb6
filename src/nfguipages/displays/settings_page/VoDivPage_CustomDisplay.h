#pragma once

#include <deque>
#include <memory>
#include <vector>

#include "nfguipages/displays/sources/PageSelector.h"

class CNfParameter;

namespace nfgui {

class CVoDivDisplaySettings;
class CVoDivDisplay_Callback;
class CVoDivItem;
class CVoDivPage;

struct CVoDivCustomDisplayParams {
    CVoDivPage& page;  // that it lies on
    CVirtualWindowManager& window;
    const CVoDivPageSettings& pageSettings;
    CVoDivDisplay_Callback& callback;
    CVoDivDisplaySettings& settings;
};

// The part of the display page that sets up one instrument: its parameters in a grid and, for an analyser, the
// selectors of its audio source. Oscilloscope, RTA and the spectra take it as it is.
class CVoDivPage_CustomDisplay : public CWindowMessageCallback {
public:
    // Null for an instrument without settings.
    static std::unique_ptr<CVoDivPage_CustomDisplay> Create(const CVoDivCustomDisplayParams& params);
    explicit CVoDivPage_CustomDisplay(const CVoDivCustomDisplayParams& params);
    ~CVoDivPage_CustomDisplay() override;

    void Layout(const Rect& area, bool wide);  // presents nothing; the items are invisible at first
    void SetVisible(bool visible);
    CVoDivDisplaySettings& GetSettings() const { return params_.settings; }

    bool OnControlNotify(CControlNotify& notify) override;

protected:
    virtual void LayoutItems(const Rect& area);
    void PlaceInGrid(const std::vector<CNfParameter*>& parameters, const Rect& area);

private:
    void LayoutAudioSelectors(const Rect& area, bool wide);
    void ShowAudioSelection(bool present);
    bool AnswerHelp(const CControlNotify& notify) const;

    const CVoDivCustomDisplayParams params_;
    std::vector<std::unique_ptr<CVoDivItem>> items_;
    CPageSelector categories_, sets_;
    std::deque<CPageSelector> channels_;
};

// Only the meter delay.
class CVoDivPage_Display_Meters : public CVoDivPage_CustomDisplay {
public:
    using CVoDivPage_CustomDisplay::CVoDivPage_CustomDisplay;

protected:
    void LayoutItems(const Rect& area) override;
};

// All but the meter delay.
class CVoDivPage_Display_Graph : public CVoDivPage_CustomDisplay {
public:
    using CVoDivPage_CustomDisplay::CVoDivPage_CustomDisplay;

protected:
    void LayoutItems(const Rect& area) override;
};

}  // namespace nfgui
