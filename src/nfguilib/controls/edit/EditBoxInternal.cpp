#include "nfguilib/controls/edit/EditBoxInternal.h"

#include <algorithm>

#include "nfguilib/controls/edit/EditBoxParams.h"
#include "nfguilib/messages/GuiSession.h"
#include "platform/text/TextCodec.h"

namespace nfgui {
namespace {

constexpr std::string_view kLineBreak = "\r\n";
constexpr char kPasswordSign = '*';
constexpr int kLineBreakPixels = 4;  // of selection behind a line whose break is selected

constexpr char WithControl(char letter) {
    return platform::ControlCharacterOf(letter, kControlBit);
}

bool IsPrintable(char character) {
    return static_cast<unsigned char>(character) >= ' ' && character != '\x7F';
}

// A box of one line takes the first line only, or with the filter all of them in a row.
std::string CleanForPasting(std::string_view text, const CEditBoxParams& params) {
    std::string clean;
    for (const char character : text) {
        if (IsPrintable(character) || (character == '\t' && params.multiLine)) clean += character;
        if (character == '\t' && !params.multiLine) clean += ' ';
        if (character != '\n') continue;
        if (!params.multiLine && !params.pasteFilter) break;
        if (params.multiLine && !(params.pasteFilter && clean.ends_with(kLineBreak))) clean += kLineBreak;
    }
    if (params.pasteFilter && clean.ends_with(kLineBreak)) clean.resize(clean.size() - kLineBreak.size());
    return clean;
}

}  // namespace

void CEditBoxInternal::Resize(Size size, const CTypeFace* typeFace) {
    if (size == size_ && typeFace == typeFace_) return;
    const int firstShown = lines_.GetLine(firstLine_).start;
    size_ = size;
    typeFace_ = typeFace;
    BreakLines();
    FollowCaret();
    if (params_.readOnly) ScrollToLine(lines_.FindLine(firstShown));  // a reader keeps the place
}

void CEditBoxInternal::SetText(const std::string& text) {
    editor_.SetText(text);
    BreakLines();
    FollowCaret();
}

// --- Caret and selection ---------------------------------------------------------------------------------------------

void CEditBoxInternal::Select(int anchor, int caret) {
    editor_.Select(anchor, caret);
    FollowCaret();
}

void CEditBoxInternal::SelectAll() {
    const int firstLine = firstLine_;
    Select(0, editor_.GetLength());
    ScrollToLine(firstLine);
}

void CEditBoxInternal::PlaceCaret(Point point, bool extendsSelection) {
    const int row = point.y < 0 ? -1 : point.y / GetLineHeight();
    const int line = std::clamp(firstLine_ + row, 0, GetLineCount() - 1);
    MoveCaret(lines_.FindPosition(line, point.x + scrollX_), extendsSelection, line);
}

void CEditBoxInternal::MoveSideways(Step step, bool extendsSelection) {
    if (editor_.HasSelection() && !extendsSelection) {
        if (step == Step::Left) return MoveCaret(editor_.GetSelectionStart(), false);
        if (step == Step::Right) return MoveCaret(editor_.GetSelectionEnd(), false);
    }
    MoveCaret(FindNeighbour(step), extendsSelection);
}

void CEditBoxInternal::MoveByLines(int lines, bool extendsSelection) {
    if (!params_.multiLine) return;
    const int x = columnX_.value_or(GetCaretX());
    const int line = std::clamp(caretLine_ + lines, 0, GetLineCount() - 1);
    if (std::abs(lines) > 1) ScrollToLine(firstLine_ + lines);
    MoveCaret(lines_.FindPosition(line, x), extendsSelection, line);
    columnX_ = x;
}

void CEditBoxInternal::MoveCaret(int position, bool extendsSelection, std::optional<int> line) {
    editor_.MoveCaret(position, extendsSelection);
    FollowCaret(line);
}

int CEditBoxInternal::FindNeighbour(Step step) const {
    switch (step) {
        case Step::Left:
            return editor_.FindPreviousCharacter();
        case Step::Right:
            return editor_.FindNextCharacter();
        case Step::WordLeft:
            return params_.password ? 0 : editor_.FindPreviousWord();  // its spaces are secret too
        default:
            return params_.password ? editor_.GetLength() : editor_.FindNextWord();
    }
}

// --- Keys ------------------------------------------------------------------------------------------------------------

void CEditBoxInternal::OnKeyDown(int key, unsigned modifiers) {
    if (modifiers & kAltBit) return;
    const bool shift = modifiers & kShiftBit;
    const bool control = modifiers & kControlBit;
    const Step left = control ? Step::WordLeft : Step::Left, right = control ? Step::WordRight : Step::Right;
    const int page = std::max(GetVisibleLineCount() - 1, 1);
    switch (key) {
        case kKeyLeft:
            return MoveSideways(left, shift);
        case kKeyRight:
            return MoveSideways(right, shift);
        case kKeyUp:
            return params_.multiLine ? MoveByLines(-1, shift) : MoveSideways(left, shift);
        case kKeyDown:
            return params_.multiLine ? MoveByLines(1, shift) : MoveSideways(right, shift);
        case kKeyPageUp:
        case kKeyPageDown:
            return MoveByLines(key == kKeyPageDown ? page : -page, shift);
        case kKeyHome:
            return MoveCaret(control ? 0 : lines_.GetLine(caretLine_).start, shift);
        case kKeyEnd:
            if (control) return MoveCaret(editor_.GetLength(), shift);
            return MoveCaret(lines_.GetLine(caretLine_).end, shift, caretLine_);
        case kKeyBackspace:  // without Ctrl it comes as a character
            if (control) DeleteTo(FindNeighbour(left));
            return;
        case kKeyDelete:
            return shift ? Cut() : DeleteTo(FindNeighbour(right));
        case kKeyInsert:
            if (control) Copy();
            if (shift && !control) Paste();
            return;
        default:
            return;
    }
}

void CEditBoxInternal::TypeText(std::string_view text) {
    for (size_t start = 0, end = 0; end < text.size(); start = end) {
        (void)platform::NextCharacter(text, end);
        TypeCharacter(text.substr(start, end - start));
    }
}

void CEditBoxInternal::TypeCharacter(std::string_view character) {
    switch (character.front()) {
        case '\b':
            return DeleteTo(editor_.FindPreviousCharacter());
        case '\n':
            if (params_.multiLine) Insert(kLineBreak, CTextEditor::Run::Typing);
            return;
        case WithControl('A'):
            return SelectAll();
        case WithControl('C'):
            return Copy();
        case WithControl('V'):
            return Paste();
        case WithControl('X'):
            return Cut();
        case WithControl('Z'):
            return Undo();
        default:
            if (IsPrintable(character.front())) Insert(character, CTextEditor::Run::Typing);
            return;
    }
}

// --- Edits -----------------------------------------------------------------------------------------------------------

bool CEditBoxInternal::CanEdit() const {
    return !params_.readOnly;
}

bool CEditBoxInternal::CanCopy() const {
    return editor_.HasSelection() && !params_.password;
}

void CEditBoxInternal::Insert(std::string_view text, CTextEditor::Run run) {
    editor_.SetMaxLength(params_.maxLength);
    Edit([&] { editor_.Insert(params_.password ? platform::TextInWindows1252(text) : std::string(text), run); });
}

void CEditBoxInternal::DeleteTo(int position) {
    Edit([&] { editor_.DeleteTo(position); });
}

void CEditBoxInternal::Undo() {
    Edit([&] { editor_.Undo(); });
}

void CEditBoxInternal::Cut() {
    if (CanEdit() && CanCopy() && SetClipboardText(editor_.GetSelectedText())) DeleteTo(editor_.GetCaret());
}

void CEditBoxInternal::Copy() const {
    if (CanCopy()) SetClipboardText(editor_.GetSelectedText());
}

void CEditBoxInternal::Paste() {
    Insert(CleanForPasting(GetClipboardText().value_or(""), params_), CTextEditor::Run::None);
}

// --- The view --------------------------------------------------------------------------------------------------------

int CEditBoxInternal::GetLineHeight() const {
    return std::max(TypeFaceOrDefault(typeFace_).GetLineHeight(), 1);
}

int CEditBoxInternal::GetVisibleLineCount() const {
    return params_.multiLine ? std::max(size_.height / GetLineHeight(), 1) : 1;
}

void CEditBoxInternal::ScrollToLine(int line) {
    firstLine_ = std::max(std::min(line, GetLineCount() - GetVisibleLineCount()), 0);
}

void CEditBoxInternal::BreakLines() {
    // A box that has no size yet would get a line for every character.
    const bool wraps = params_.multiLine && GetTextWidth() > 0;
    lines_.Break(params_.password ? std::string(GetText().size(), kPasswordSign) : GetText(),
                 {typeFace_, GetTextWidth(), wraps, params_.textAlign});
}

void CEditBoxInternal::FollowCaret(std::optional<int> line) {
    columnX_.reset();
    caretLine_ = line.value_or(lines_.FindLine(editor_.GetCaret()));
    ScrollToLine(std::clamp(firstLine_, caretLine_ - GetVisibleLineCount() + 1, caretLine_));

    // Going left it scrolls a third further, so that one sees what Backspace is about to delete.
    const int x = GetCaretX();
    const int width = GetTextWidth();
    if (x < scrollX_) scrollX_ = x - width / 3;
    const int overhang = params_.multiLine ? 0 : lines_.GetX(0, editor_.GetLength()) - width;
    scrollX_ = std::max(std::min(std::max(scrollX_, x - width), overhang), 0);
}

// The rest is kept for the caret behind the last character.
int CEditBoxInternal::GetTextWidth() const {
    return std::max(size_.width - std::max(params_.caretWidth, 1), 0);
}

int CEditBoxInternal::GetCaretX() const {
    const int x = lines_.GetX(caretLine_, editor_.GetCaret());
    return params_.multiLine ? std::min(x, GetTextWidth()) : x;  // spaces hang over the edge
}

EditRenderInfo CEditBoxInternal::Render() const {
    const int height = GetLineHeight();
    EditRenderInfo info{CBitmapDC(size_),
                        {GetCaretX() - scrollX_, (caretLine_ - firstLine_) * height, params_.caretWidth, height}};
    const int selectionStart = editor_.GetSelectionStart();
    const int selectionEnd = editor_.GetSelectionEnd();
    for (int line = firstLine_; line < std::min(firstLine_ + GetVisibleLineCount(), GetLineCount()); ++line) {
        const auto [start, end] = lines_.GetLine(line);
        const int top = (line - firstLine_) * height;
        const auto xOf = [&](int position) { return lines_.GetX(line, position) - scrollX_; };
        const bool isBreakSelected = selectionStart <= end && selectionEnd > end && lines_.FindLine(end) == line;
        const int right = xOf(selectionEnd) + (isBreakSelected ? kLineBreakPixels : 0);
        info.ink.FillRect(Rect::FromEdges(xOf(selectionStart), top, right, top + height), nfdraw::kAlphaMask);
        TypeFaceOrDefault(typeFace_).DrawLine(info.ink, {xOf(start), top}, lines_.GetText(line), nfdraw::kColourMask,
                                              info.ink.GetRect());
    }
    return info;
}

}  // namespace nfgui
