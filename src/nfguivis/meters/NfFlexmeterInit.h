#pragma once

#include <vector>

#include "nfcommonlib/text/StringAbbr.h"
#include "nfguivis/meters/FlexMeters.h"
#include "nfguivis/meters/NfFlexmeterGradients.h"

class CNfMeterDataItem;

namespace nfgui {

class CNfFlexmeterInitCallback {
public:
    virtual ~CNfFlexmeterInitCallback() = default;
    virtual void DrawLabel(const CStringAbbr& title, const Rect& place) = 0;  // in the meter's bitmap; over an old one
};

struct CNfFlexmeterInitSettings {
    std::vector<const CNfMeterSource*> sources;  // read at every Update
    bool showsLabels = true;
    CNfFlexmeterInitCallback* labelCallback = nullptr;  // null: the meter draws them
    bool monochrome = false;
    int groupGapShare = 50;

    int scaleSize = 18;  // 0: no scales
    BaselineTextStyle scaleText{.shadow = true};
    int scaleTextOffset = 8;
    int scaleLabelIndent = 0;
    int scaleExtraLength = 3;
    int scaleLeadIn = 0;
    Pixel scaleBackgroundColour = 0;
    bool showsTicks = false;
    int tickOffset = 0;
    Pixel majorTickColour = 0xFFFFFF, minorTickColour = 0x808080;
};

// Makes the objects of a CFlexMeters from the engine's meters, and keeps them at those meters' values, colours and
// texts. Bars follow at once: the ballistics are the engine's.
class CNfFlexmeterInit {
public:
    void Build(CFlexMeters& meters, CNfFlexmeterInitSettings settings);  // between its SetSettings and its Layout
    void DrawGroupLabels() const;
    bool Update();  // before every draw; true when labels were drawn anew

private:
    struct GroupLabel {
        CStringAbbr title;
        int first = -1, last = -1;  // objects
    };

    CFlexMeters_Object& AddBarOrText(const CNfMeterSource& source);
    CFlexMeters_Object& AddScale(const CNfMeterSource& source);
    void UpdateBar(CFlexMeters_BarObject& bar);
    void UpdateText(CFlexMeters_TextObject& text) const;
    bool UpdateLabels();

    CFlexMeters* meters_ = nullptr;
    CNfFlexmeterInitSettings settings_;
    CNfFlexmeterGradients gradients_;
    std::vector<GroupLabel> labels_;
};

}  // namespace nfgui
