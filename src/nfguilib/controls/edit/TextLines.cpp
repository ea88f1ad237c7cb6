#include "nfguilib/controls/edit/TextLines.h"

#include <algorithm>
#include <utility>

#include "platform/text/TextCodec.h"

namespace nfgui {

void CTextLines::Break(std::string text, const Format& format) {
    text_ = std::move(text);
    format_ = format;
    lines_.clear();
    const int length = static_cast<int>(text_.size());
    if (!format.wraps) return lines_.push_back({0, length});
    for (int start = 0; start <= length;) {
        const int lineFeed = static_cast<int>(std::min(text_.find('\n', static_cast<size_t>(start)), text_.size()));
        const int end = lineFeed < length && Slice(start, lineFeed).ends_with('\r') ? lineFeed - 1 : lineFeed;
        do {
            lines_.push_back({start, FindWrap(start, end)});
            start = lines_.back().end;
        } while (start < end);
        start = lineFeed + 1;
    }
}

int CTextLines::FindLine(int position) const {
    return static_cast<int>(std::ranges::upper_bound(lines_, position, {}, &Line::start) - lines_.begin()) - 1;
}

int CTextLines::GetX(int line, int position) const {
    const auto [start, end] = GetLine(line);
    const int x = Measure(start, std::clamp(position, start, end));
    if (format_.align == HorizontalAlign::Left) return x;
    const int spare = std::max(format_.width - Measure(start, end), 0);
    return x + (format_.align == HorizontalAlign::Right ? spare : spare / 2);
}

int CTextLines::FindPosition(int line, int x) const {
    const auto [start, end] = GetLine(line);
    x -= GetX(line, start);
    const int before = FindLastFitting(start, end, x);
    const bool isNextNearer = before < end && Measure(start, Next(before)) - x < x - Measure(start, before);
    return isNextNearer ? Next(before) : before;
}

std::string_view CTextLines::Slice(int start, int end) const {
    return {text_.begin() + start, text_.begin() + end};
}

int CTextLines::Measure(int start, int end) const {
    return TypeFaceOrDefault(format_.typeFace).GetTextWidth(Slice(start, end));
}

int CTextLines::Next(int position) const {
    auto next = static_cast<size_t>(position);
    if (next < text_.size()) (void)platform::NextCharacter(text_, next);
    return static_cast<int>(next);
}

int CTextLines::FindLastFitting(int start, int end, int width) const {
    constexpr int kMostBytes = 10;  // of a character, which takes a pixel at least
    int fitting = start;
    const auto startOf = [this](int position) {
        return static_cast<int>(platform::CharacterStart(text_, static_cast<size_t>(position)));
    };
    end = startOf(std::min(end, start + kMostBytes * std::max(width, 0)));
    if (Measure(start, end) <= width) return end;
    while (Next(fitting) < end) {
        const int middle = std::max(startOf((fitting + end) / 2), Next(fitting));
        (Measure(start, middle) <= width ? fitting : end) = middle;
    }
    return fitting;
}

// Behind the spaces after the last word that fits. A word that is wider than a line is cut.
int CTextLines::FindWrap(int start, int end) const {
    const int fitting = FindLastFitting(start, end, format_.width);
    if (fitting == end) return end;
    const size_t lastSpace = Slice(start, fitting + 1).find_last_of(" \t");
    if (lastSpace == std::string_view::npos) return std::max(fitting, Next(start));
    const size_t nextWord = Slice(start, end).find_first_not_of(' ', lastSpace + 1);
    return nextWord == std::string_view::npos ? end : start + static_cast<int>(nextWord);
}

}  // namespace nfgui
