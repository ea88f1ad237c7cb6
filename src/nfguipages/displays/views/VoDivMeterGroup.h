#pragma once

#include <memory>

#include "nfguipages/displays/VoDivDispObject.h"
#include "nfguipages/displays/views/MeterCells.h"
#include "nfguivis/controls/FlexMeterControl.h"
#include "nfguivis/meters/NfFlexmeterInit.h"

namespace nfgui {

class CVoDivMeterGroupCallback {
public:
    virtual ~CVoDivMeterGroupCallback() = default;
    virtual void OnMeterGroupEvent(const CVoDivDispObjectNotify& event) = 0;  // may delete the group
};

struct CVoDivMeterGroupConfig {
    MeterCell cell;
    CVirtualWindowManager* window = nullptr;
    CVoDivMeterGroupCallback* owner = nullptr;
    const CBitmapDC* background = nullptr;  // of the whole display
    Point backgroundOrigin;                 // the cell's place in it
    Element style = Element::Well;
    const CTypeFace* typeFace = nullptr;
    int groupGap = 4;
    int inset = 2;
};

// One cell of a meter display: a meter control, filled from the engine's meters.
class CVoDivMeterGroup : public CWindowMessageCallback, private CNfFlexmeterInitCallback {
public:
    explicit CVoDivMeterGroup(CVoDivMeterGroupConfig config);  // draws it

    void RefreshAndPresent();
    bool OnControlNotify(CControlNotify& notify) override;

private:
    bool OnFlexMeterEvent(FlexMeterEvent event, const MessageData& data);
    void FillSettings(CFlexMetersSettings& settings) const;
    void BuildObjects();
    bool AnswerHelp(const CControlNotify& query) const;
    void DrawLabel(const CStringAbbr& title, const Rect& place) override;

    CVoDivMeterGroupConfig config_;
    CNfFlexmeterInit builder_;
    const std::unique_ptr<CFlexMeterControl> control_ = std::make_unique<CFlexMeterControl>();
};

}  // namespace nfgui
