#include "stereogen/rds/text/RdsTextSlot.h"

#include <algorithm>
#include <cstdlib>

#include "stereogen/rds/text/RdsExpander.h"

namespace {

constexpr char kEndOfText = '\r';
constexpr size_t kPageLength = 8;
constexpr size_t kCentredBelow = 7;
constexpr size_t kMaxTimingLength = 255;
constexpr size_t kMaxTimingValueLength = 32;
constexpr int kScrollRepeats = 2;

// Page by page into the slot, scrolled when a page is too wide.
class Splitter {
public:
    Splitter(RdsTextSlot& slot, int step) : slot_(slot), width_(slot.GetWidth()), step_(step) {}

    void AddPage(std::string_view page) {
        const int length = static_cast<int>(page.size());
        const int end = std::abs(step_) + length - width_;
        if (step_ == 0 || length <= width_ || end < 2) {
            slot_.AppendSegment(page, 0);
            return;
        }
        // A step wider than the page would end in blank ones.
        const int stride = std::abs(step_);
        const int last = std::min(end - 1, length - 1) / stride * stride;
        for (int offset = 0, kind = 1; offset <= last; offset += stride) {
            slot_.AppendSegment(page.substr(step_ > 0 ? offset : last - offset), kind++);
        }
    }

    void AddCentred(std::string_view page) {
        char centred[kPageLength];
        const size_t margin = (kPageLength - page.size()) / 2;
        std::fill_n(centred, margin, ' ');
        std::copy(page.begin(), page.end(), centred + margin);
        AddPage({centred, margin + page.size()});
    }

    // Words together in pages of eight characters. Longer words stay whole, or are cut where a page is full; what
    // follows a cut keeps its place and other short pages are centred.
    void AddWords(std::string_view text, bool cutAndCentre) {
        size_t start = 0;
        bool afterCut = false;
        const auto closePage = [&](size_t end) {
            const std::string_view page = text.substr(start, end - start);
            if (cutAndCentre && !afterCut && page.size() < kCentredBelow) {
                AddCentred(page);
            } else {
                AddPage(page);
            }
        };
        for (size_t i = 0; i < text.size(); ++i) {
            const size_t length = i - start;
            if (text[i] == ' ') {
                const size_t wordEnd = std::min(text.find(' ', i + 1), text.size());
                if (length + wordEnd - i <= kPageLength) continue;
                closePage(i);
                start = i + 1;
                afterCut = false;
            } else if (cutAndCentre && length == kPageLength) {
                closePage(i);
                start = i;
                afterCut = true;
            }
        }
        closePage(text.size());
    }

    void AddEachWord(std::string_view text) {
        for (size_t start = 0; start <= text.size();) {
            const size_t end = std::min(text.find(' ', start), text.size());
            AddPage(text.substr(start, end - start));
            start = end + 1;
        }
    }

private:
    RdsTextSlot& slot_;
    const int width_;
    const int step_;
};

void RdsSplitSegments(RdsTextSlot& slot, const RdsScriptItem& item, bool autoPages) {
    std::string_view text = item.text.Text();
    if (text.empty()) return;
    Splitter splitter(slot, item.scrollCount);
    if (autoPages && item.scrollCount == 0 && item.barCount == 0) {
        while (text.size() > kPageLength && text.back() == ' ') text.remove_suffix(1);
        splitter.AddWords(text, true);
    } else if (item.barCount == 1) {
        splitter.AddWords(text, false);
    } else if (item.barCount == 2) {
        splitter.AddEachWord(text);
    } else {
        splitter.AddPage(text);
    }
}

// A text of which the front is read off; blanks do not count.
class TimingReader {
public:
    explicit TimingReader(std::string_view text) : text_(text) {}

    bool IsAtEnd() {
        while (text_.starts_with(' ')) text_.remove_prefix(1);
        return text_.empty();
    }
    bool Skip(std::string_view token) {
        if (IsAtEnd() || !text_.starts_with(token)) return false;
        text_.remove_prefix(token.size());
        return true;
    }
    void SkipCharacter() { text_.remove_prefix(1); }
    bool IsAtDigit() { return !IsAtEnd() && text_[0] >= '0' && text_[0] <= '9'; }

    double ReadNumber() {
        double number = 0;
        while (IsAtDigit()) number = number * 10 + TakeDigit();
        if (text_.starts_with('.') && !text_.starts_with("..")) {
            SkipCharacter();
            for (double unit = 0.1; IsAtDigit(); unit /= 10) number += unit * TakeDigit();
        }
        return number;
    }
    int ReadPosition(int absent) {
        const bool negative = Skip("-");
        if (!IsAtDigit()) return negative ? 0 : absent;
        const int position = static_cast<int>(std::min(ReadNumber(), 1e6));
        return negative ? -position : position;
    }

private:
    int TakeDigit() {
        const int digit = text_[0] - '0';
        text_.remove_prefix(1);
        return digit;
    }
    std::string_view text_;
};

RdsTextSlot::Timing ReadTimingValue(std::string_view text) {
    RdsTextSlot::Timing timing;
    TimingReader reader(text.substr(0, kMaxTimingValueLength));
    while (!reader.IsAtEnd()) {
        if (!reader.IsAtDigit()) {
            reader.SkipCharacter();
            continue;
        }
        const double number = reader.ReadNumber();
        if (reader.Skip("s")) timing.minimumSeconds = static_cast<float>(number);
        if (reader.Skip("t")) timing.repeatCount = static_cast<int>(std::min(number, 1e9));
    }
    return timing;
}

// For the segments from first to last.
void RdsApplyTiming(RdsTextSlot& slot, std::string_view timing, int first, int last) {
    while (!timing.empty()) {
        const size_t comma = std::min(timing.find(','), timing.size());
        const std::string_view entry = timing.substr(0, comma);
        timing.remove_prefix(std::min(comma + 1, timing.size()));

        const size_t equals = entry.find('=');
        const bool hasPosition = equals != std::string_view::npos;
        TimingReader position(entry.substr(0, hasPosition ? equals : 0));
        if (!hasPosition && TimingReader(entry).IsAtEnd()) continue;

        int from = first;
        int to = last;
        if (hasPosition) {
            int start = position.ReadPosition(0);
            int end = start;
            if (position.Skip("..")) {
                if (start == 0) start = 1;
                end = position.ReadPosition(-1);
            }
            if (first == last) {
                if (start != 0 || end != 0) continue;
            } else {
                if (start == 0 || end == 0) continue;
                from = std::max(first, start > 0 ? first + start - 1 : last + 1 + start);
                to = std::min(last, end > 0 ? first + end - 1 : last + 1 + end);
            }
        }
        const RdsTextSlot::Timing value = ReadTimingValue(entry.substr(hasPosition ? equals + 1 : 0));
        for (int i = from; i <= to; ++i) slot.GetTiming(i) = value;
    }
}

}  // namespace

RdsTextSlot::RdsTextSlot(int width, bool padWithSpaces)
    : width_(width),
      padWithSpaces_(padWithSpaces),
      segments_(static_cast<size_t>(width) * kRdsScriptLength),
      kinds_(kRdsScriptLength) {
    timings_.reserve(kRdsScriptLength);
}

void RdsTextSlot::Clear() {
    segments_.Clear();
    kinds_.clear();
    timings_.clear();
}

void RdsTextSlot::AppendSegment(std::string_view text, int kind) {
    text = text.substr(0, width_);
    segments_.Append(text);
    for (int i = static_cast<int>(text.size()); i < width_; ++i) {
        const bool fillsPair = i == static_cast<int>(text.size()) && i % 2 == 1;
        segments_.Append(padWithSpaces_ || fillsPair ? ' ' : kEndOfText);
    }
    kinds_.push_back(kind);
    timings_.emplace_back();
}

void RdsTextSlot::KeepLast() {
    if (GetCount() == 0) return;
    char last[64];
    const std::string_view segment = GetSegment(GetCount() - 1);
    std::copy(segment.begin(), segment.end(), last);
    Clear();
    AppendSegment({last, static_cast<size_t>(width_)}, 0);
}

void RdsBuildSegments(RdsTextSlot& slot, const RdsScriptItem& item, float defaultMinimumSeconds, bool autoPages) {
    slot.Clear();
    RdsSplitSegments(slot, item, autoPages);

    const int count = slot.GetCount();
    const bool isLoneText = item.isWholeScript && count == 1;
    const std::string_view timing = item.timing.Text().substr(0, kMaxTimingLength);
    for (int first = 0; first < count;) {
        int last = first;
        if (slot.GetKind(first) == 0) {
            slot.GetTiming(first) = {isLoneText ? 0 : defaultMinimumSeconds, -1};
        } else {
            while (last + 1 < count && slot.GetKind(last + 1) > 1) ++last;
            for (int i = first; i <= last; ++i) slot.GetTiming(i) = {-1.0f, kScrollRepeats};
        }
        RdsApplyTiming(slot, timing, first, last);
        first = last + 1;
    }
}
