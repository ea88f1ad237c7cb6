#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "nfguilib/controls/edit/TextEditor.h"
#include "nfguilib/controls/edit/TextLines.h"

namespace nfgui {

struct CEditBoxParams;

// The text area of an edit box as it looks now, without colours.
struct EditRenderInfo {
    CBitmapDC ink;  // blue is the coverage of the characters; alpha is set where the selection lies
    Rect caret;     // may lie outside
};

// The text area of an edit box: what keys, clicks and the clipboard do to the text, and which part of it is seen.
// Coordinates count from the area's corner. It has no window and calls nobody; the box looks at what has changed.
class CEditBoxInternal {
public:
    explicit CEditBoxInternal(const CEditBoxParams& params) : params_(params) {}  // read live; outlives this

    void Resize(Size size, const CTypeFace* typeFace);
    void SetText(const std::string& text);
    const std::string& GetText() const { return editor_.GetText(); }
    const CTextEditor& GetEditor() const { return editor_; }

    void Select(int anchor, int caret);
    void SelectAll();  // scrolls nothing
    void PlaceCaret(Point point, bool extendsSelection);

    void OnKeyDown(int key, unsigned modifiers);
    void TypeText(std::string_view text);  // also Backspace, line feed, and Ctrl with A, C, V, X and Z

    bool CanEdit() const;
    bool CanCopy() const;
    void Undo();
    void Cut();
    void Copy() const;
    void Paste();

    int GetLineHeight() const;
    int GetLineCount() const { return lines_.GetCount(); }
    int GetVisibleLineCount() const;
    int GetFirstVisibleLine() const { return firstLine_; }
    void ScrollToLine(int line);

    EditRenderInfo Render() const;

private:
    template <class Change>
    void Edit(Change change) {
        if (!CanEdit()) return;
        change();
        BreakLines();
        FollowCaret();
    }

    void TypeCharacter(std::string_view character);
    void Insert(std::string_view text, CTextEditor::Run run);
    void DeleteTo(int position);
    enum class Step { Left, Right, WordLeft, WordRight };
    int FindNeighbour(Step step) const;

    void MoveSideways(Step step, bool extendsSelection);
    void MoveByLines(int lines, bool extendsSelection);
    void MoveCaret(int position, bool extendsSelection, std::optional<int> line = {});

    void BreakLines();
    void FollowCaret(std::optional<int> line = {});
    int GetTextWidth() const;
    int GetCaretX() const;

    const CEditBoxParams& params_;
    CTextEditor editor_;
    CTextLines lines_;
    const CTypeFace* typeFace_ = nullptr;
    Size size_;
    int firstLine_ = 0;
    int scrollX_ = 0;
    int caretLine_ = 0;           // where a line is wrapped, one position belongs to two
    std::optional<int> columnX_;  // kept through moves up and down, past shorter lines
};

}  // namespace nfgui
