#pragma once

#include <optional>
#include <vector>

#include "nfguilib/controls/UiControlBase.h"
#include "nfguilib/controls/adjust/AdjustGestures.h"
#include "nfguilib/controls/adjust/AdjustScale.h"
#include "nfguilib/controls/adjust/ProgressAdjustBarParams.h"
#include "nfguilib/controls/buttons/ButtonFace.h"
#include "nfguilib/windows/ToolTipParams.h"

namespace nfgui {

// Shows a value as a partly filled bar with a text, and lets the user change it by dragging or with the wheel. A press
// alone changes nothing. During a drag with the mouse the cursor is hidden and parked, so that it never runs out of
// screen; the right button then cancels.
//
// Reports:
//   CN_VALUETEXT  at every press and before every drawing; value: AdjustBarEvent; data: CAdjustBarValueInfo
//   CN_CLICKED    with `reportRelease`; value: AdjustBarPressFlag bits; data: int, the press's length in ms
//   CN_WHEEL      without `wheelEnabled`
//   CN_DBLCLICK, CN_RCLICK
class CProgressAdjustBar : public CUiControlBase {
public:
    ~CProgressAdjustBar() override;

    void Create(const CProgressAdjustBarParams& params);
    void Destroy() override;
    bool Redraw() override;

    void SetValue(float value);  // shows it at once
    float GetValue() const { return GetScale().ValueAt(position_); }
    const CStringAbbr& GetShownText() const { return face_.GetTextParams().text; }

    // These count from the next refresh or SetValue.
    void SetReferenceValue(float value) { params_.reference = value; }
    void SetHighlightDifferent(bool on) { params_.highlightDifferent = on; }
    CProgressAdjustBarParams& GetControlParams() { return params_; }

    // Thin bars inside the face, one above the other; 255 is the whole width. Set them before Create.
    std::vector<uint8_t> levels;
    bool levelsInverted = false;  // they grow from the right

protected:
    bool OnMessage(const WindowMessage& message) override;

private:
    enum class DragMode { ParkedCursor, Relative, Direct };

    struct Press {
        DragMode mode = DragMode::ParkedCursor;
        platform::TickMs tick = 0;
        int startPosition = 0;
        Point startCursor;  // on the screen
        Point anchor;       // moves count from here: on the screen for a parked cursor, else in the control
        int anchorPosition = 0;
        bool isFine = false;
        float travelledPixels = 0;
        bool isToolTipShown = false;
    };

    // What the bar is refreshed for, although no code has asked for it.
    struct LookKey {
        uint32_t stateFlags = 0;
        SkinPicture picture = {};
        std::optional<float> reference;
        bool operator==(const LookKey&) const = default;
    };

    AdjustScale GetScale() const;
    LookKey GetLookKey() const;
    bool IsModified() const { return params_.highlightDifferent && GetValue() != params_.reference; }
    void MoveTo(int position);  // as the user's change, reported by the next refresh

    enum class Value { Passing, Final };  // while the bar is held, and when it was let go
    void Refresh(bool present, Value value = Value::Passing);
    void BuildFace(const CStringAbbr& text);
    CBitmapDC DrawLayer(uint32_t extraFlags, int referenceX);
    void DrawLevels(const CBitmapDC& layer, const Rect& room);
    void PlaceValueToolTip();
    void ShowValueToolTip();

    void OnPress(const WindowMessage& message);
    void ParkCursor();
    void OnMove(Point point);
    void DragDirectly(Point point);
    void DragRelatively(Point point);
    void OnTick();
    void OnRelease();
    void OnRightButton(bool isDown);
    void OnWheel(const WindowMessage& message);
    bool OnSetting(const WindowMessage& message);
    void EndPress();

    CProgressAdjustBarParams params_;
    CButtonFace face_;
    int position_ = 0;
    bool hasUnreportedChange_ = false;
    LookKey shownKey_;
    unsigned refreshCount_ = 0;

    std::optional<Press> press_;
    bool isRightPressed_ = false;
    CDragAccelerator accelerator_;
    CReleaseFilter releaseFilter_;
    CDoubleTap doubleTap_;
    CToolTipParams valueToolTip_;
};

}  // namespace nfgui
