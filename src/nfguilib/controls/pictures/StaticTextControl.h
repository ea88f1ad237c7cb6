#pragma once

#include "nfguilib/controls/UiControlBase.h"
#include "nfguilib/graphics/TransparentFrame.h"
#include "nfguilib/text/TextDrawParams.h"

namespace nfgui {

struct CStaticTextControlParams : CUiControlParams {
    enum class Shade { None = 0, Darker = 1, Red = 2 };

    CStaticTextControlParams() { textBuffer.text = "CStaticTextControl"; }

    CTextDrawParams textBuffer;  // what is shown; the control sets its box
    std::string rightText;       // right-aligned in the same box
    Point padding;

    bool ownColours = false;  // those of the text record, not the skin's
    bool onButton = false;    // the skin's colours for buttons and panels
    bool highlightLook = false;
    bool pressedLook = false;
    Shade shade = Shade::None;
    int brightness = kFullLevel;  // of the element

    bool transparent = false;  // no element, and the transparent frame over the text
    bool fillBackground = false;
    bool tintBackground = false;
    Pixel fillColour = 0;
    Pixel tintColour = 0;  // a factor in 1/256 for each channel
};

// A label. Reports CN_PRESSED, CN_RELEASED, CN_DBLCLICK and CN_RCLICK.
class CStaticTextControl : public CUiControlBase {
public:
    void Create(const CStaticTextControlParams& params);
    void Close() { Destroy(); }
    bool Redraw() override;

    CTextDrawParams& GetTextBuffer() { return params_.textBuffer; }  // change it, then Update
    void Update(bool present);
    void SetTexts(const CStringAbbr& text, const std::string& rightText);
    CTransparentFrame& GetTransparentFrame() { return frame_; }  // for the owner to prepare
    CStaticTextControlParams& GetControlParams() { return params_; }

protected:
    bool OnMessage(const WindowMessage& message) override;
    bool IsDimmed() const override { return false; }  // only the text shows it

private:
    void LogPlace() const;
    void DrawGround();
    void DrawTexts();

    CStaticTextControlParams params_;
    CTransparentFrame frame_;
};

}  // namespace nfgui
