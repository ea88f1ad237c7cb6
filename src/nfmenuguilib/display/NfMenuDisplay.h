#pragma once

#include <deque>
#include <memory>
#include <optional>
#include <vector>

#include "nfmenuguilib/display/NfMenuDisplayItem.h"
#include "nfmenuguilib/display/NfMenuFonts.h"
#include "nfmenuguilib/display/NfMenuGraphics.h"

namespace nfgui {

class CMainWindowGL;
class CNfMenu;
class CScrollBarControl;

// Rectangles are in the window.
struct CNfMenuDisplaySetup {
    Rect listRect;       // the lines
    Rect scrollBarRect;  // empty: no scroll bar
    Rect areaRect;       // both, and the margin around them
    CNfMenu* menu = nullptr;
    CMainWindowGL* window = nullptr;    // created; its skin is the display's
    Element element = Element::Button;  // of the lines; CaptionButton also makes their text bold
    int lineCount = 12;                 // fewer where lines would be too low to read
    float scale = 1;
    int styleCount = 6;
};

// The menu's screen in a window. Lines take their ground from the window's background and draw straight into its
// picture. After each layout: Setup, then a Redraw of the tree.
class CNfMenuDisplay final : public CNfMenuScreen {
public:
    CNfMenuDisplay();
    ~CNfMenuDisplay();

    void Setup(const CNfMenuDisplaySetup& setup);
    void RebuildLines();
    const CNfMenuDisplaySetup& GetSetup() const { return setup_; }
    const CNfMenuFonts& GetFonts() const { return fonts_; }
    bool IsMono() const { return isMono_; }

    void SuppressPresentation(bool suppress) { isSuppressed_ = suppress; }  // while a full-screen menu is shown
    void ResetScrollBar();  // when the window has painted over it: the next Redraw of the tree draws it anew

    int GetLineCount() const override { return lineCount_; }
    CNfMenuDisplayItem* GetLine(int index) override;
    void BeginPaint() override;
    void EndPaint() override;
    void SetScrollRange(int first, int visible, int total) override;
    void ClearScrollBar() override;
    void ShowHint(const CNfMenuLine& line, const std::string& text, const CNfMenuHintOptions& options) override;
    void DismissHint() override;

private:
    friend class CNfMenuDisplayItem;

    bool IsOpen() const;
    void LayOutLines(int lineHeight);
    CNfMenuGraphics& GetStyle(int index);
    void RestoreGround(const Rect& area);
    void Present(const Rect& area);

    CNfMenuDisplaySetup setup_;
    bool isMono_ = false;
    bool isSuppressed_ = false;
    bool isPaintingAll_ = false;  // the lines are then presented together
    CNfMenuFonts fonts_;
    CBitmapDC monoIcons_;
    std::optional<Rect> monoFocus_;  // the line that has the frame
    std::vector<CNfMenuGraphics> styles_;
    std::deque<CNfMenuDisplayItem> lines_;  // never shrinks, since items may still hold a line of the last layout
    int lineCount_ = 0;
    const std::unique_ptr<CScrollBarControl> scrollBar_;
};

}  // namespace nfgui
