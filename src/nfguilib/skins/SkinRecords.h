#pragma once

#include <optional>

#include "nfguilib/graphics/FrameScaler.h"
#include "nfguilib/skins/SkinIds.h"
#include "nfguilib/text/TextDrawParams.h"

// What is handed to a skin, and what it answers.
namespace nfgui {

class CControlBitmapLib;

// A request to draw one element.
struct CSkinDrawParams {
    static constexpr int kNoIndicator = -1;

    CBitmapDC* target = nullptr;
    std::optional<Rect> rect;  // the whole target when absent
    bool alphaTarget = false;  // the target's alpha matters: it will be laid over something else
    Element elementId = Element::Button;
    uint32_t drawFlags = 0;      // DrawFlag
    int drawLevel = kFullLevel;  // opacity
    bool dimmed = false;

    const CBitmapDC* background = nullptr;  // copied into the rectangle first
    Point backgroundOrigin;
    const CBitmapDC* overlay = nullptr;  // premultiplied; laid over the element from its top left corner
    CTextDrawParams* caption = nullptr;  // drawn last; its box counts from the element's corner

    FrameLayout layoutMode = FrameLayout::NineSlice;
    int layoutExtent = 0;          // where the divider of a three-part layout stands
    int indicator = kNoIndicator;  // x of a small pointer on the element's lower edge
    bool panelStyle = false;       // Panel: unshaded, and ringed when on
    bool keyboardSign = true;      // EditBox: a small keyboard in the corner
    bool debugPrint = false;
};

// A picture of the skin: a block of one of its bitmaps, with straight alpha.
struct CSkinBitmap {
    const CBitmapDC* bitmap = nullptr;
    Rect block;
};

// A window as a skin sees it while drawing its ground. A popup needs only the first two operations.
class CSkinWindow {
public:
    virtual ~CSkinWindow() = default;

    virtual CBitmapDC& GetBackBuffer() = 0;
    // Cuts the pixels of the key colour out of the window, as the back buffer has them now. They are looked for in the
    // corner squares of that size, or for a negative size in a band of that width along the edges.
    virtual void SetWindowShape(Pixel keyColour, int cornerSize) = 0;

    virtual bool IsMaximised() const { return false; }  // or about to be
    // The corners that stay round while docked, as in CornerChoice.
    virtual unsigned GetCornerMask() const { return 0; }
    virtual unsigned GetMonitorEdges() const { return 0; }  // edges on the monitor's: 1 left, 2 top, 4 right, 8 bottom

    // Whether the window gets its title bar, and then the grounds on which that is to paint itself: opaque, as wide as
    // the window and as high as the title.
    virtual void AttachTitleBar(bool /*attached*/) {}
    virtual void SetTitleBackgrounds(const CBitmapDC& /*active*/, const CBitmapDC& /*inactive*/) {}
};

struct CSkinWindowParams {
    Element frameStyle = Element::Default;  // Default: WindowFrame
    bool titleBar = false;
    bool alwaysActive = false;  // the metal skin then keeps all corners round
    bool border = false;        // a coloured line around the window
    Pixel borderColour = 0xFFFF00;
};

// How the title bar looks in an active or an inactive window.
struct TitleLook {
    HorizontalAlign horizontalAlign = HorizontalAlign::Left;
    VerticalAlign verticalAlign = VerticalAlign::Centre;
    bool shadow = true;
    TextColour titleColour = 0;
    TextColour titleShadow = 0;
    TextColour statusColour = 0;
    TextColour statusShadow = 0;
    int logoRed = kFullLevel;  // the tint of the logo
    int logoGreen = kFullLevel;
    int logoBlue = kFullLevel;
    int iconLevel = kFullLevel;  // opacity of the icon
};

struct CTitleBarMetrics {
    int titleHeight = 0;
    int titleHeightOverride = 0;  // when not 0: the height that the window's layout leaves free
    Rect captionBox;
    TitleLook active;
    TitleLook inactive{.logoRed = 192, .logoGreen = 192, .logoBlue = 192, .iconLevel = 192};
    Rect logo;
    int logoAdvance = 0;  // by how much a logo moves the caption to the right
    Size buttonSize;
    int buttonGap = 0;
    int buttonsRight = 0;
    int buttonsTop = 0;
    float buttonImageScale = 1;
    Element buttonElement = Element::SmallButton;
    int buttonDrawLevel = kFullLevel;
    int captionTypeFace = 0;  // kinds
    int statusTypeFace = 0;
    int statusGap = 0;  // between the status text and the buttons
};

// The layout of a message box. The box fills in its text's size, and the skin adapts the rest.
struct CMessageBoxMetrics {
    int textWidth = 0;
    int textHeight = 0;
    int textInset = 0;  // inside its panel
    int margin = 0;     // of everything inside the client area
    int pictureGap = 0;
    int buttonRowGap = 0;  // between the text panel and the buttons
    int buttonWidth = 0;
    int minButtonHeight = 0;
    int maxButtonHeight = 100;
    int buttonRowInset = 18;
    int buttonSpacing = 0;
    int minPictureSize = 32;
    int pictureLimit1 = 70;
    int pictureLimit2 = 70;
    float maxButtonAspect = 3;
    int typeFaceId = 0;
};

struct TextColourPair {
    TextColour text = 0;
    TextColour shadow = 0;
};

// Captions of buttons, and static text.
struct CSkinTextColours {
    TextColourPair normal, dimmed, pressed, highlighted;
};

// Rows of menus and lists.
struct CSkinRowColours {
    TextColourPair normal;
    TextColourPair alternate;  // in a menu: the entry differs from the reference
    TextColourPair alternateSelected;
    TextColourPair selected;
    TextColourPair disabled;
    TextColourPair greyedSelected;
    TextColourPair disabledSelected;
    TextColourPair inactive;
};

// With straight alpha, to be blended over the edit box's ground.
struct CSkinEditColours {
    Pixel selectionFocused = 0;
    Pixel selectionUnfocused = 0;
    Pixel selectedText = 0;
    Pixel selectedShadow = 0;
    Pixel text = 0;
    Pixel shadow = 0;
    Pixel disabledText = 0;
    Pixel disabledShadow = 0;
    Pixel caretOverSelectedText = 0;
    Pixel caretOverText = 0;
    Pixel caretOverSelection = 0;
    Pixel caret = 0;
    Pixel caretOff = 0;  // the caret's column while it is blinked off
};

struct CSkinToolTipColours {
    Pixel text = 0;
    Pixel shadow = 0x404040;
    Pixel border = 0;
    Pixel face = 0xF0F0C0;
};

struct CSkinColours {
    CSkinRowColours menu;
    CSkinTextColours text;  // for the plate; on a panel, dimmed text takes the pair of `button`
    CSkinTextColours button;
    CSkinEditColours edit;
    CSkinRowColours list;
    TextColourPair display;  // titles and scales of the displays
    CSkinToolTipColours toolTip;
};

}  // namespace nfgui
