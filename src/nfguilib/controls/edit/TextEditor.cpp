#include "nfguilib/controls/edit/TextEditor.h"

#include <utility>

#include "platform/text/TextCodec.h"

namespace nfgui {
namespace {

bool SplitsLineBreak(std::string_view text, size_t position) {
    return position > 0 && position < text.size() && text[position - 1] == '\r' && text[position] == '\n';
}

int CountLetters(std::string_view text) {
    int count = 0;
    for (size_t position = 0; position < text.size(); ++count) (void)platform::NextCharacter(text, position);
    return count;
}

}  // namespace

void CTextEditor::SetText(std::string text) {
    state_ = {std::move(text)};
    undo_.reset();
    run_ = Run::None;
    ++revision_;
}

std::string CTextEditor::GetSelectedText() const {
    return {state_.text.begin() + GetSelectionStart(), state_.text.begin() + GetSelectionEnd()};
}

void CTextEditor::Select(int anchor, int caret) {
    anchor = Snapped(anchor);
    caret = Snapped(caret);
    if (anchor != state_.anchor || caret != state_.caret) run_ = Run::None;
    state_.anchor = anchor;
    state_.caret = caret;
}

int CTextEditor::FindNextCharacter() const {
    auto next = static_cast<size_t>(state_.caret);
    if (next < state_.text.size()) (void)platform::NextCharacter(state_.text, next);
    return static_cast<int>(next) + SplitsLineBreak(state_.text, next);
}

int CTextEditor::FindPreviousWord() const {
    int position = state_.caret;
    while (position > 0 && IsBlankAt(position - 1)) --position;
    while (position > 0 && !IsBlankAt(position - 1)) --position;
    return position;
}

int CTextEditor::FindNextWord() const {
    int position = state_.caret;
    while (position < GetLength() && !IsBlankAt(position)) ++position;
    while (position < GetLength() && IsBlankAt(position)) ++position;
    return position;
}

void CTextEditor::Insert(std::string_view text, Run run) {
    if (maxLength_ > 0) {
        const int kept = CountLetters(state_.text) - CountLetters(GetSelectedText());
        const size_t room = platform::FirstLetters(text, std::max(maxLength_ - kept, 0)).size();
        text = text.substr(0, SplitsLineBreak(text, room) ? room - 1 : room);
    }
    if (!text.empty()) Replace(GetSelectionStart(), GetSelectionEnd(), text, run);
}

void CTextEditor::DeleteTo(int position) {
    position = HasSelection() ? state_.anchor : Snapped(position);
    if (position == state_.caret) return;
    Replace(std::min(position, state_.caret), std::max(position, state_.caret), {}, Run::Deleting);
}

void CTextEditor::Undo() {
    if (!undo_) return;
    std::swap(state_, *undo_);
    run_ = Run::None;
    ++revision_;
}

int CTextEditor::Snapped(int position) const {
    const auto place = static_cast<size_t>(std::clamp(position, 0, GetLength()));
    const size_t start = platform::CharacterStart(state_.text, place);
    return static_cast<int>(start) - SplitsLineBreak(state_.text, start);
}

bool CTextEditor::IsBlankAt(int position) const {
    return static_cast<unsigned char>(state_.text[static_cast<size_t>(position)]) <= ' ';
}

void CTextEditor::Replace(int start, int end, std::string_view text, Run run) {
    if (run == Run::None || run != run_) undo_ = state_;
    run_ = run;
    state_.text.replace(state_.text.begin() + start, state_.text.begin() + end, text);
    state_.anchor = state_.caret = Snapped(start + static_cast<int>(text.size()));
    ++revision_;
}

}  // namespace nfgui
