#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace nfgui {

// A text with a caret, a selection and one step of undo. It knows nothing of lines on the screen, keys or clipboard.
// Positions count bytes, and never lie within a line break or a letter of several bytes.
class CTextEditor {
public:
    // Edits of one kind in a row are undone together, until the caret is moved.
    enum class Run { None, Typing, Deleting };

    void SetMaxLength(int maxLength) { maxLength_ = maxLength; }  // in letters; 0: no limit
    void SetText(std::string text);                               // of any length; cannot be undone
    const std::string& GetText() const { return state_.text; }
    int GetLength() const { return static_cast<int>(state_.text.size()); }
    uint64_t GetRevision() const { return revision_; }  // changes with the text

    // The selection reaches from the anchor to the caret, in either direction.
    int GetCaret() const { return state_.caret; }
    int GetSelectionStart() const { return std::min(state_.anchor, state_.caret); }
    int GetSelectionEnd() const { return std::max(state_.anchor, state_.caret); }
    bool HasSelection() const { return state_.anchor != state_.caret; }
    std::string GetSelectedText() const;
    void Select(int anchor, int caret);
    void MoveCaret(int position, bool extendsSelection) {
        Select(extendsSelection ? state_.anchor : position, position);
    }

    // The places next to the caret.
    int FindPreviousCharacter() const { return Snapped(state_.caret - 1); }
    int FindNextCharacter() const;
    int FindPreviousWord() const;
    int FindNextWord() const;

    // Puts as much of the text in the place of the selection as the limit allows.
    void Insert(std::string_view text, Run run = Run::None);
    // Deletes the selection, or without one from the caret to that position.
    void DeleteTo(int position);

    bool CanUndo() const { return undo_.has_value(); }
    void Undo();  // a second one does it again

private:
    struct State {
        std::string text;
        int anchor = 0;
        int caret = 0;
    };

    int Snapped(int position) const;
    bool IsBlankAt(int position) const;
    void Replace(int start, int end, std::string_view text, Run run);

    State state_;
    std::optional<State> undo_;
    Run run_ = Run::None;
    int maxLength_ = 0;
    uint64_t revision_ = 0;
};

}  // namespace nfgui
