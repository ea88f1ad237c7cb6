#pragma once

#include "nfguilib/controls/edit/EditBoxInternal.h"
#include "nfguilib/text/TextDrawParams.h"

namespace nfgui {

class CSkinBase;
struct CSkinEditColours;

// The looks of an edit box: frame and label, where the text area lies, and the colours of text, selection and caret.
class CEditFace {
public:
    struct State {
        bool isDisabled = false;
        bool isFocused = false;
        bool showsCaret = false;
    };

    void Arrange(const CSkinBase& skin, const CEditBoxParams& params, Size size);
    const Rect& GetTextArea() const { return textArea_; }
    const CTypeFace* GetTypeFace() const { return label_.typeFace; }

    // Frame and label, kept for all pictures until it is called again. The ground has the box's size.
    void PrepareBackground(CBitmapDC ground);
    void Compose(CBitmapDC& picture, const EditRenderInfo& text, const State& state) const;

private:
    Insets PlaceLabel(const CEditBoxParams& params, Size size, const Insets& frame);
    void DrawInk(CBitmapDC& picture, const CBitmapDC& ink, Point at, Pixel plain, Pixel selected) const;
    bool IsSignCovered(const CBitmapDC& ink) const;
    void DrawCaret(CBitmapDC& picture, const EditRenderInfo& text) const;
    Pixel OverGround(Pixel colour, Point at) const;

    const CSkinBase* skin_ = nullptr;
    bool hasKeyboardSign_ = false;
    Rect textArea_;
    CTextDrawParams label_;
    CBitmapDC ground_;
    CBitmapDC background_;
    CBitmapDC withSign_;  // the same with the keyboard sign
    Rect signArea_;
};

}  // namespace nfgui
