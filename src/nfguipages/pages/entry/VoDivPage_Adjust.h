#pragma once

#include <vector>

#include "nfguipages/pages/VoDivControlPage.h"

namespace nfgui {

// One parameter on a page of its own, which the window names. A slider stands there two or three times, from coarse to
// fine, each with its buttons for a step down and up. Without a parameter the page stays empty.
class CVoDivPage_Adjust : public CVoDivControlPage {
public:
    CVoDivPage_Adjust();

    void Create(const CVoDivPageCreateParams& params) override;
    void Layout(const Rect& area, bool first) override;
    CStringAbbr GetTitle() const override;

    CNfParameter* GetAdjustedParameter() const { return parameter_; }
    bool IsSliderPage() const;
    bool IsThreeSpeed() const { return speeds_.size() == 3; }

protected:
    virtual void CreateAdjustItems();
    void OnNamedNotify(const std::string& name, CControlNotify& notify) override;

private:
    struct Speed {
        std::string name;  // of its label; its buttons add "_minus" and "_plus"
        int buttonStep;    // raw
        CVoDivItem* bar;
    };

    void AddSpeeds(CVoDivItemParams params);
    void ArrangeStrip(const Rect& area, int gap);
    void ArrangeRows(const Rect& area, int gap, int margin);
    void PlaceSpeed(const Speed& speed, const Rect& row, int gap, int largestButton);
    void UpdateLabel();

    CNfParameter* parameter_ = nullptr;
    CGuiParameterWatch watch_;
    std::vector<Speed> speeds_;
};

}  // namespace nfgui
