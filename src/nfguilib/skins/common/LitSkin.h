#pragma once

#include <array>
#include <functional>
#include <span>

#include "nfguilib/skins/common/BitmapCache.h"
#include "nfguilib/skins/common/ElementJob.h"
#include "nfguilib/skins/common/PictureSkin.h"

namespace nfgui {

// A member of a family of typefaces, and the least height of a control, in design pixels, that gets it.
struct TypeFaceStep {
    int leastHeight;
    int kind;
};

// The numbers in which the two lit skins differ where they draw alike.
struct LitSkinStyle {
    size_t cacheEntries;
    Ramp popupLight;
    Ramp keyLight;
    int keyDividerPressShift;
    int dimmedLampLevel;
    double keyboardSignShare;                  // of an edit box's inner height
    float titleTypeFaceScale;                  // of the kinds that title bars use
    std::span<const TypeFaceStep> largeSteps;  // the family TypeFaceKind::kLarge, largest first
};

// A skin whose elements are flat pictures, stretched to size and then lit by computed ramps. Buttons and all that
// looks like them are the derived skin's; the simpler elements are drawn here.
class CLitSkin : public CPictureSkin {
public:
    void DrawElement(const CSkinDrawParams& request) const final;
    const CTypeFace* GetTypeFace(int kind, int height) const final;

protected:
    CLitSkin(CFrameSet frames, const LitSkinStyle& style);

    virtual void DrawGeneral(const CElementJob& job) const = 0;
    virtual void DrawScrollButton(const CElementJob& job) const;

    // The warning look: amber in the shape of the face, over the rows of `area`.
    static void PaintAmber(CBitmapDC& face, const Rect& area, Ramp ramp, float across,
                           ChannelValues colour = {20000, 15000, 0});

    // A part of a window's frame, as it is at the window's size; premultiplied.
    using WindowFrame = std::function<CBitmapDC(const Rect& part)>;
    struct WindowDress {
        WindowFrame frame;
        WindowFrame inactiveFrame;  // of the title area; absent: the same as `frame`
        int titleHeight;            // 0 without a title bar
        Insets bands;               // how far the frame reaches in from the edges, below the title
        int borderLines;
    };
    // Lays the frame over the plate in the back buffer, cuts the window's corners and serves its title bar.
    void DressWindow(CSkinWindow& window, const CSkinWindowParams& params, const WindowDress& dress) const;

    mutable CBitmapCache elementCache_;

private:
    void DrawShadedFrame(const CElementJob& job, const CControlBitmapLib& frame) const;
    void DrawPanel(const CElementJob& job) const;
    void DrawMenuItem(const CElementJob& job) const;
    void DrawEditBox(const CElementJob& job) const;
    void DrawKeyboardSign(const CElementJob& job, const Insets& margins) const;
    void DrawLamp(const CElementJob& job) const;
    void DrawKey(const CElementJob& job) const;
    CBitmapDC MakeKeyFace(const CElementJob& job) const;

    const LitSkinStyle style_;
    std::array<CTypeFace, TypeFaceKind::kCount> typeFaces_;
    mutable CBitmapCache frameCache_;
    mutable CBitmapCache keyCache_;
};

}  // namespace nfgui
