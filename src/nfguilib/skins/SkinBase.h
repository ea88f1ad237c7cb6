#pragma once

#include "nfguilib/skins/ControlBitmapLib.h"
#include "nfguilib/skins/SkinRecords.h"

namespace nfgui {

// A skin draws every element of a window, and hands out the typefaces, pictures, colours and measures that go with its
// look. It keeps nothing about any control, and any number of threads may use it at once. What it hands out lives as
// long as it does. Skins.h makes the real ones; this base draws nothing and has no margins.
//
//     skin.DrawElement({.target = &bitmap, .drawFlags = DrawFlag::kOn, .caption = &caption});
class CSkinBase : public CTypeFaceSource {
public:
    virtual bool IsMono() const { return false; }
    int GetBrightness() const { return brightness_; }  // of the title area against the plate, in 1/256

    virtual void DrawElement(const CSkinDrawParams& /*request*/) const {}
    // The plate and the frame of a whole window.
    virtual void DrawWindowBackground(CSkinWindow& /*window*/, const CSkinWindowParams& /*params*/) const {}
    // The ground of a menu, from the frame of one of the popup elements.
    virtual void DrawPopupBackground(CSkinWindow& /*window*/, const CControlBitmapLib& /*frame*/) const {}

    // The frame in which an element of that size is drawn.
    virtual const CControlBitmapLib& GetFrame(Element element, Size size) const;
    void ShrinkByFrame(Rect& rect, Element element, Size size) const {
        rect = rect.Shrunk(GetFrame(element, size).contentMargins);
    }
    virtual Size GetElementSize(Element /*element*/) const { return {}; }  // its natural size, if it has one

    virtual CSkinBitmap GetBitmap(SkinPicture /*picture*/, Size /*available*/ = {}) const { return {}; }

    // The kinds that stand for a family are resolved by the height of the control in pixels; 0 gives the usual size.
    virtual const CTypeFace* GetTypeFace(int /*kind*/, int /*height*/ = 0) const { return nullptr; }
    const CTypeFace* GetSmallerTypeFace(const CTypeFace* typeFace) const final;

    const CSkinColours& GetColours() const { return colours_; }
    virtual CTitleBarMetrics GetTitleBarMetrics(Size /*window*/, Element /*frameStyle*/) const { return {}; }
    virtual void GetMessageBoxMetrics(CMessageBoxMetrics& /*metrics*/) const {}

protected:
    int brightness_ = kFullLevel;
    CSkinColours colours_;
};

}  // namespace nfgui
