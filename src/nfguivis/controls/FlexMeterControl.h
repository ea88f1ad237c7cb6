#pragma once

#include "nfguilib/controls/UiControlBase.h"
#include "nfguivis/meters/FlexMeters.h"

namespace nfgui {

constexpr ControlKind kFlexMeterControlKind{7};

// The value of this notification is a FlexMeterEvent.
constexpr NotifyKind CN_FLEXMETER{1};

enum class FlexMeterEvent {
    FillSettings = 1,  // data: CFlexMetersSettings
    BuildObjects = 2,
    DrawLabels = 3,
    UpdateValues = 4,  // answer true when labels were drawn anew
    Pressed = 5,       // for these three the data is the CFlexMeters_Object under the pointer, or none
    Released = 6,
    DoubleClicked = 7,
};

struct CFlexMeterControlParams : CUiControlParams {
    CFlexMeterControlParams() { elementId = Element::Well; }  // behind the whole meter; Plain: nothing

    Element groupFrameStyle = Element::ThinOutline;
    const CBitmapDC* background = nullptr;  // what lies under it; null: the window's ground
    Point backgroundOrigin;                 // where in that bitmap

    // --- Idle: no program sets these, so their defaults hold ---
    bool tinted = false;  // darkens the background
    bool rebuildsOnRedraw = true;
    bool highlightsHover = false;
};

// A CFlexMeters in a window. Its owner fills it and keeps it up to date through CN_FLEXMETER; it also sends CN_RCLICK
// and CN_HELP. Smaller than a group's frame it draws nothing.
class CFlexMeterControl : public CUiControlBase, private CFlexMeters_Draw3dFrameCallback {
public:
    ~CFlexMeterControl() override { Destroy(); }

    void Create(const CFlexMeterControlParams& params);
    void Destroy() override;
    bool Redraw() override;  // builds the meter anew

    void UpdateValues();                        // asks the owner, and draws what has changed
    void PresentChanges();                      // since the last call
    void RestoreBackground(const Rect& place);  // of a label, in the window

    CFlexMeters& GetMeters() { return meters_; }

    // --- Idle: no program switches these on ---
    void MoveTo(const Rect& rect);

protected:
    bool OnMessage(const WindowMessage& message) override;

private:
    void Resize();
    void Rebuild(CBitmapDC& target);
    CFlexMetersSettings MakeSettings(CBitmapDC& target) const;
    void Draw3dFrame(const Rect& inMeter) override;
    bool Tell(FlexMeterEvent event, MessageData data = {});
    bool OnButton(const WindowMessage& message, FlexMeterEvent event);
    void SetHovered(CFlexMeters_Object* object);

    CFlexMeterControlParams params_;
    CFlexMeters meters_;
    CBitmapDC ground_;  // all that never changes, without the labels
    Rect changed_;
    CFlexMeters_Object* hovered_ = nullptr;
    bool isReady_ = false;
};

}  // namespace nfgui
