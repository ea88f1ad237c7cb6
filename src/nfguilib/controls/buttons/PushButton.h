#pragma once

#include <optional>

#include "nfguilib/controls/UiControlBase.h"
#include "nfguilib/controls/buttons/ButtonFace.h"

namespace nfgui {

enum class ButtonMode {
    Push = 0,
    Check = 1,   // shows that it is on by a lamp, or by its picture
    Toggle = 2,  // by the skin's on look
};

enum class ToggleBehaviour {
    ByOwner = 0,
    FlipOnClick = 1,
    LocalLatch = 2,  // a click flips it and a hold switches it on; unless it is grayed, only these are reported
};

struct CPushButtonParams : CUiControlParams {
    ButtonMode buttonMode = ButtonMode::Push;
    ToggleBehaviour toggleBehaviour = ToggleBehaviour::FlipOnClick;
    bool initialToggle = false;
    bool referenceToggle = false;  // for highlightDifferent
    int holdTimeMs = 0;            // a press of this length is a hold; 0: never

    uint32_t initialFlags = 0;        // DrawFlag
    uint32_t indicatorValue = 0;      // the LampColour of a check button that is on; 0: it shows its picture
    float indicatorFraction = 0.33f;  // of the width, at most
    HorizontalAlign textAlign = HorizontalAlign::Centre;
    bool dimWhenLocked = true;
    bool focusRing = false;  // shows that Return would click it

    // --- Idle: no program switches these on ---
    bool dragsWindow = false;  // instead of being pressed
    bool noPressedLook = false;
};

// Reports CN_PRESSED, CN_PRESSCANCEL and CN_RELEASED as they happen, then CN_CLICKED; CN_HOLD (data: PointerType),
// CN_RCLICK, CN_WHEEL, and CN_DRAG for each move while it is held. With the focus, Return and Space click it, but
// with FlipOnClick only Space flips it.
class CPushButton : public CUiControlBase {
public:
    enum class PressState { Idle = -1, Pressed = 0, Released = 1, Cancelled = 2, Held = 3 };

    void Create(const CPushButtonParams& params);
    void Close() { Destroy(); }
    bool Redraw() override;
    void Redraw(bool present);

    bool GetToggleState() const { return isOn_; }
    void SetToggleState(bool on) { isOn_ = on; }           // Redraw shows it
    bool IsHoldLatched() const { return isHoldLatched_; }  // it is on because it was held
    ButtonMode GetButtonMode() const { return params_.buttonMode; }
    SkinPicture GetShownBitmapId() const;
    void SetPressState(PressState state, MessageData data = {});

    // These do not redraw.
    void SetReferenceValue(bool on) { params_.referenceToggle = on; }
    void SetHighlightDifferent(bool on) { params_.highlightDifferent = on; }
    void SetDrawLevel(int level) { params_.drawLevel = level; }
    CPushButtonParams& GetControlParams() { return params_; }

protected:
    bool OnMessage(const WindowMessage& message) override;
    bool IsDimmed() const override { return IsGrayed() || (IsDisabled() && params_.dimWhenLocked); }

private:
    // What the face is built for, besides the settings that come as codes.
    struct FaceKey {
        SkinPicture picture;
        bool isFlagged;
        CStringAbbr text;
        bool operator==(const FaceKey&) const = default;
    };

    enum class ClickBy { Pointer, Space, Return };

    bool IsPressed() const { return pressState_ == PressState::Pressed; }
    bool HasLocalLatch() const { return params_.toggleBehaviour == ToggleBehaviour::LocalLatch && !IsGrayed(); }
    void UpdateLook();
    void DivideFace();
    void CreateGraphics(const FaceKey& key);

    void OnPress(const WindowMessage& message);
    void OnMove(const WindowMessage& message);
    void OnRelease(Point point);
    bool OnKeyDown(int key);
    void OnKeyUp(int key);
    void OnSetting(const WindowMessage& message);
    void CompleteClick(ClickBy by);
    void CancelPress();

    CPushButtonParams params_;
    CButtonFace face_;
    std::optional<FaceKey> faceKey_;
    PressState pressState_ = PressState::Idle;
    PointerType pressDevice_ = PointerType::Mouse;
    bool isOn_ = false;
    bool isHoldLatched_ = false;
    bool isSpaceHeld_ = false;
    bool isRightPressed_ = false;
};

}  // namespace nfgui
