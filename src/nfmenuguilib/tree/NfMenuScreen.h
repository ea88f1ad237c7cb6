#pragma once

#include <optional>
#include <string>

#include "nfcommonlib/text/StringAbbr.h"
#include "nfguilib/skins/SkinRecords.h"

// What the menu is shown on, as its tree and its items see it: a column of lines, a scroll bar and a hint.
namespace nfgui {

enum class MenuLineKind {
    Bar = 0,  // with the default value an empty bar, which singles a line out
    Selector = 1,
    SubMenu = 2,
    Action = 3,
    Check = 4,
    Plain = 5,
    Edit = 6,
    Framed = 7,
};

struct CNfMenuLineContent {
    static constexpr int kNoHintLevel = 1000000;

    CStringAbbr text;  // the longest length that fits is drawn
    MenuLineKind kind = MenuLineKind::Plain;
    float barValue = 0;       // the filled fraction
    float barReference = -1;  // where the backup value is marked; negative: nowhere
    bool ticked = false;
    bool focused = false;
    bool inactive = false;  // grey or protected
    bool modified = false;
    bool invalid = false;

    // When the focused line shows its hint.
    bool hintWhenCut = false;
    int hintLevel = kNoHintLevel;  // when a length with a higher index than this was drawn
    bool alwaysHint = false;

    bool dark = false;   // black on a monochrome skin, as is a plain line without text
    int styleIndex = 0;  // the higher, the further indented
    HorizontalAlign horizontalAlign = HorizontalAlign::Centre;
    VerticalAlign verticalAlign = VerticalAlign::Centre;
    std::optional<TextColourPair> customColours;
    std::string hintText;  // empty: the longest length of the text
};

struct CNfMenuHintOptions {
    bool topRight = false;  // in that corner of the window, instead of on the focused line
    HorizontalAlign horizontalAlign = HorizontalAlign::Left;
    VerticalAlign verticalAlign = VerticalAlign::Top;
    bool useFirstFont = false;  // the largest of the smaller typefaces
    bool limitToLine = false;   // it ends where the line begins
};

// A line lives as long as its screen.
class CNfMenuLine {
public:
    virtual void SetContent(const CNfMenuLineContent& content) = 0;  // paints it
    void Clear() { SetContent({}); }
    virtual void ResetBarCache() {}

protected:
    ~CNfMenuLine() = default;
};

class CNfMenuScreen {
public:
    virtual int GetLineCount() const = 0;
    virtual CNfMenuLine* GetLine(int index) = 0;  // null out of range

    // Around the painting of all lines.
    virtual void BeginPaint() {}
    virtual void EndPaint() {}

    virtual void SetScrollRange(int first, int visible, int total) = 0;
    virtual void ClearScrollBar() = 0;

    virtual void ShowHint(const CNfMenuLine& line, const std::string& text, const CNfMenuHintOptions& options) = 0;
    virtual void DismissHint() = 0;

protected:
    ~CNfMenuScreen() = default;
};

}  // namespace nfgui
