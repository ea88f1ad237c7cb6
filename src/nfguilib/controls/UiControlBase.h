#pragma once

#include <cstdint>
#include <string>

#include "nfguilib/controls/OnlineHelpContent.h"
#include "nfguilib/controls/UiControlParams.h"
#include "nfguilib/messages/ControlNotify.h"
#include "nfguilib/windows/VirtualWindow.h"

namespace nfgui {

class CSkinBase;
struct CTextDrawParams;

// What CUiControlBase::Redraw draws. A control changes it as its state changes, and redraws.
struct ControlLook {
    bool Has(uint32_t flag) const { return (stateFlags & flag) != 0; }
    bool SetFlag(uint32_t flag, bool on) {  // true when that changes it
        const uint32_t before = stateFlags;
        stateFlags = on ? before | flag : before & ~flag;
        return stateFlags != before;
    }

    Element elementId = Element::Button;
    uint32_t stateFlags = 0;  // DrawFlag
    int drawLevel = kFullLevel;
    bool alphaTarget = false;
    FrameLayout labelMode = FrameLayout::NineSlice;
    int labelThreshold = 0;
    const CBitmapDC* icon = nullptr;     // premultiplied, laid over the face; the control keeps it
    CTextDrawParams* caption = nullptr;  // the control keeps it

    // A lamp in the middle of the face, or of the side part beside a wide label.
    bool hasIndicator = false;
    uint32_t indicatorFlags = 0;  // LampColour
    float indicatorScale = 1;
    float indicatorAspect = 1;
};

struct CUiControlBaseParams {
    CUiControlBaseParams() = default;
    // All that a control's creation record says about these; `locked` disables it.
    CUiControlBaseParams(const CUiControlParams& params, ControlKind kind, Element defaultElement = Element::Button);

    CVirtualWindowParams window;
    ControlLook look;
    Element defaultElement = Element::Button;
    bool grayed = false;
    ControlKind kindCode = ControlKind::Other;
    intptr_t userData = 0;
    CWindowMessageCallback* notifyTarget = nullptr;
    const CSkinBase* skin = nullptr;  // null: the manager's
    bool helpEnabled = true;
};

// The base of every control: a virtual window that draws itself through the skin and reports to its owner. The window's
// rules on ownership and threads apply.
//
// From Create on, rectangle, visibility, disabled state and tooltip are kept by the window alone, and the element and
// whether the control is greyed by this class. Their codes have taken effect when OnMessage sees them.
//
//     class CLamp : public CUiControlBase {
//     public:
//         void Create(const CUiControlParams& params) {
//             CUiControlBase::Create({params, ControlKind::Other, Element::Well});
//             Redraw();
//         }
//
//     protected:
//         bool OnMessage(const WindowMessage& message) override {
//             if (message.code == GM_LBUTTONUP) Notify({CN_CLICKED});  // which may delete this control
//             if (message.code == GM_REDRAW && Redraw() && message.value) Present();
//             return false;
//         }
//     };
class CUiControlBase : public CVirtualWindow {
public:
    void Create(const CUiControlBaseParams& params);  // draws nothing yet

    // Draws the look over the background, into the physical window's back buffer. False when the control is not
    // visible.
    virtual bool Redraw();

    // Fills in the sender and returns the receiver's answer. Nothing is sent by a destroyed control, or to a target
    // that has been deleted.
    bool Notify(CControlNotify& notify);
    bool Notify(CControlNotify&& notify) { return Notify(notify); }
    void SetNotifyTarget(CWindowMessageCallback* target);

    bool OnWindowMessage(const WindowMessage& message) override;

    const CSkinBase& GetSkin() const { return *skin_; }  // from Create on
    const ControlLook& GetLook() const { return look_; }
    bool IsGrayed() const { return isGrayed_; }  // only looks so
    void SetIcon(const CBitmapDC* icon) { look_.icon = icon; }

protected:
    bool PreFilterMessage(const WindowMessage& message) override;  // answers GM_HELPQUERY
    virtual bool IsDimmed() const { return isGrayed_ || IsDisabled(); }
    // True when the control has dealt with the query for that point in it; else its owner is asked with CN_HELP.
    virtual bool HelpHitTest(Point /*inControl*/, COnlineHelpContent& /*help*/) { return false; }

    // The first half of Redraw, for a control that adds to the picture before it calls CopyToPhysical(bitmap_).
    void Compose();

    ControlLook look_;
    CBitmapDC bitmap_;  // the picture as last composed

private:
    Rect PlaceIndicator() const;

    const CSkinBase* skin_ = nullptr;
    ControlKind kindCode_ = ControlKind::Other;
    intptr_t userData_ = 0;
    Watched<CWindowMessageCallback> notifyTarget_;
    bool hasNotifyTarget_ = false;
    bool helpEnabled_ = true;
    Element defaultElement_ = Element::Button;
    bool isGrayed_ = false;
};

}  // namespace nfgui
