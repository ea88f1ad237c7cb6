#include "nfguilib/text/TextFitter.h"

#include <algorithm>

#include "nfcommonlib/text/StringHelpers.h"
#include "platform/text/TextCodec.h"

namespace nfgui {
namespace {

constexpr std::string_view kEllipsis = "...";
constexpr int kMostRelaxations = 2;

bool HasLineFeed(std::string_view text) {
    return text.find('\n') != std::string_view::npos;
}

// What a shortened line may end with, in Windows-1252.
bool IsWordCharacter(char character) {
    constexpr unsigned char kCent = 0xA2, kFirstAccented = 0xC0, kTimes = 0xD7, kDivide = 0xF7;
    const auto code = static_cast<unsigned char>(character);
    return (code >= '0' && code <= '9') || (code >= 'a' && code <= 'z') || (code >= 'A' && code <= 'Z') ||
           code == '\'' || code == kCent || (code >= kFirstAccented && code != kTimes && code != kDivide);
}

bool IsNumber(std::string_view word) {
    return std::ranges::any_of(word, IsDigit) && word.find_first_not_of("0123456789+-.,") == std::string_view::npos;
}

// The pieces between which a line may end: words, where a number stays with its unit if a line has room for both.
std::vector<std::string_view> SplitForWrapping(const CTextRuler& ruler, std::string_view text, int width) {
    std::vector<std::string_view> pieces;
    for (const std::string_view word : SplitIntoWords(text)) {
        if (!pieces.empty() && IsNumber(pieces.back())) {
            const std::string_view both(pieces.back().data(), word.data() + word.size() - pieces.back().data());
            if (ruler.Measure(both).width <= width) {
                pieces.back() = both;
                continue;
            }
        }
        pieces.push_back(word);
    }
    return pieces;
}

// Lays the words of one text into lines; false when a word is too wide or the lines run out.
bool WrapWords(const CTextRuler& ruler, std::string_view text, Size room, std::string& wrapped) {
    const Size space = ruler.Measure(" ");
    const int lineCount = room.height / std::max(space.height, 1);
    bool fits = true;
    int line = 0, lineWidth = 0;
    wrapped.clear();
    for (const std::string_view word : SplitForWrapping(ruler, text, room.width)) {
        const int width = ruler.Measure(word).width;
        if (width > room.width) fits = false;
        if (lineWidth == 0) {
            lineWidth = width;
        } else if (lineWidth + space.width + width <= room.width) {
            lineWidth += space.width + width;
            wrapped += ' ';
        } else if (++line < lineCount) {
            lineWidth = width;
            wrapped += '\n';
        } else {
            wrapped += kEllipsis;
            return false;
        }
        wrapped += word;
    }
    return fits;
}

// The search for a fit. An attempt that fails takes a smaller typeface and counts a step; the steps are limited.
class CFitSearch {
public:
    explicit CFitSearch(const CTextDrawParams& params)
        : params_(params), lengths_(params.text.Variants), box_(params.box.GetSize()), typeFace_(params.typeFace) {}

    FittedText Run() {
        const bool wraps =
            params_.lines == TextLines::AlwaysWrapped || (params_.lines == TextLines::Wrapped && !AnyLineFeed());
        for (;;) {
            while (MayShrink() && box_.height < GetTypeFaceHeight(typeFace_) && TakeSmallerTypeFace()) {
            }
            if (lengths_.empty()) return {"", typeFace_};
            if (auto fitted = wraps ? TryWrapping() : TryLengths()) return std::move(*fitted);
        }
    }

private:
    CTextRuler Ruler() const { return {TypeFaceOrDefault(typeFace_), params_.shadow}; }
    bool AnyLineFeed() const { return std::ranges::any_of(lengths_, HasLineFeed); }
    bool MayShrink() const { return params_.fit != TextFit::Keep && params_.fit != TextFit::Shorten; }
    bool ShrinksFirst() const { return params_.fit == TextFit::Shrink || params_.fit == TextFit::ShrinkThenShorten; }
    bool MayShorten() const { return params_.fit != TextFit::Keep && params_.fit != TextFit::Shrink; }
    bool HonoursLineFeeds() const { return params_.lines != TextLines::One; }
    const std::string& Length(int index) const { return lengths_[static_cast<size_t>(index)]; }
    const CTypeFace* Fallback(int index) const { return params_.fallbackTypeFaces[static_cast<size_t>(index)]; }

    // At the end of the skin's family the steps count as used up, which lets the next attempt give up its margins.
    bool TakeSkinTypeFace() {
        if (!params_.skin || step_ >= params_.typeFaceSteps) return false;
        const CTypeFace* const smaller = params_.skin->GetSmallerTypeFace(typeFace_);
        step_ = smaller ? step_ + 1 : params_.typeFaceSteps;
        if (smaller) typeFace_ = smaller;
        return true;
    }

    bool TakeSmallerTypeFace() {
        if (step_ + 1 >= std::ssize(params_.fallbackTypeFaces) || step_ >= params_.typeFaceSteps)
            return TakeSkinTypeFace();
        typeFace_ = Fallback(++step_);
        return true;
    }

    bool TakeNarrowerTypeFace() {
        if (step_ >= std::ssize(params_.fallbackTypeFaces)) return TakeSkinTypeFace();
        typeFace_ = Fallback(step_++);
        return true;
    }

    int VerticalMargin() const { return std::min(static_cast<int>(box_.height * 0.05), CDPI::Scaled(15)); }

    int HorizontalMargin(int relaxation) const {
        if (params_.horizontalMargin != CTextDrawParams::kAutomaticMargin) return params_.horizontalMargin;
        constexpr struct {
            double ofHeight, widthLess, ofWidth;
        } kRules[kMostRelaxations + 1] = {{0.1, 10, 0.2}, {0.05, 5, 0.08}, {0.025, 4, 0.05}};
        const auto& rule = kRules[relaxation];
        const double margin =
            std::max(box_.height * rule.ofHeight, (box_.width - rule.widthLess * CDPI::GetScale()) * rule.ofWidth);
        return std::min(static_cast<int>(margin), CDPI::Scaled(25));
    }

    // The Try functions give nothing when they have taken a smaller typeface instead.
    std::optional<FittedText> TryWrapping() {
        FittedText fitted{"", typeFace_};
        const Size room{box_.width - HorizontalMargin(0), box_.height - VerticalMargin()};
        if (!Ruler().Wrap(params_.text, room, fitted.text) && ShrinksFirst() && TakeSkinTypeFace()) return std::nullopt;
        return fitted;
    }

    std::optional<FittedText> TryLengths() {
        const int relaxations =
            HonoursLineFeeds() && AnyLineFeed() ? std::min(params_.marginRelaxations, kMostRelaxations) : 0;
        for (int relaxation = 0;; ++relaxation) {
            const int margin = HorizontalMargin(relaxation);
            const std::optional<int> index = TryChoosingLength(margin);
            if (!index) return std::nullopt;
            FittedText fitted{Length(*index), typeFace_, *index};
            // Only one line is wanted, but every length of this text has several.
            if (!HonoursLineFeeds()) std::ranges::replace(fitted.text, '\n', ' ');
            const Size size = Ruler().Measure(fitted.text);
            if (size.width + margin <= box_.width && (size.height < box_.height || !HasLineFeed(fitted.text)))
                return fitted;
            if (relaxation >= relaxations) return TryShrinkingOrShortening(std::move(fitted), margin);
        }
    }

    std::optional<int> TryChoosingLength(int margin) {
        const int last = static_cast<int>(lengths_.size()) - 1;
        const bool cannotShrink = !MayShrink() || (params_.skin && step_ >= params_.typeFaceSteps);
        std::optional<int> fitsWithoutMargins, shortestLine;
        for (int index = 0; index <= last; ++index) {
            const bool oneLine = !HasLineFeed(Length(index));
            if (!oneLine && !HonoursLineFeeds()) continue;
            const Size size = Ruler().Measure(Length(index));
            if (size.width + margin < box_.width && (oneLine || size.height < box_.height - VerticalMargin()))
                return index;
            if (cannotShrink && size.width < box_.width && (oneLine || size.height <= box_.height))
                fitsWithoutMargins = index;
            if (oneLine) shortestLine = index;
            if (params_.stepPerLength && index < last && TakeSmallerTypeFace()) return std::nullopt;
        }
        return fitsWithoutMargins.value_or(shortestLine.value_or(last));
    }

    std::optional<FittedText> TryShrinkingOrShortening(FittedText fitted, int margin) {
        if (!fitted.text.empty() && ShrinksFirst() && TakeNarrowerTypeFace()) return std::nullopt;
        if (!MayShorten() || HasLineFeed(fitted.text)) return fitted;
        if (auto shortened = Ruler().Shorten(fitted.text, box_.width - margin, params_.cutsWords)) {
            fitted.text = std::move(*shortened);
            fitted.shortened = true;
        } else if (MayShrink() && TakeSkinTypeFace()) {
            return std::nullopt;
        }
        return fitted;
    }

    const CTextDrawParams& params_;
    const std::vector<std::string>& lengths_;
    const Size box_;
    const CTypeFace* typeFace_;
    int step_ = 0;
};

// Ways to end a line early: what is left of it, then a suffix, within a width.
struct CLineCutter {
    const CTextRuler& ruler;
    int width;
    std::string suffix;

    std::optional<std::string> IfFitting(std::string_view start) const {
        std::string line = std::string(start) + suffix;
        if (ruler.Measure(line).width > width) return std::nullopt;
        return line;
    }

    // Gives up rather than drop two thirds of the line at once.
    std::optional<std::string> CutAtWord(std::string_view line) const {
        for (const char separator : std::string_view(" .,-")) {
            for (size_t at; (at = line.rfind(separator)) != std::string_view::npos && at > line.size() / 3;) {
                line = line.substr(0, at);
                while (!line.empty() && !IsWordCharacter(line.back())) line.remove_suffix(1);
                if (auto cut = IfFitting(line)) return cut;
            }
        }
        return std::nullopt;
    }

    std::optional<std::string> CutAtCharacter(std::string_view line) const {
        while (!line.empty()) {
            line = line.substr(0, platform::CharacterStart(line, line.size() - 1));
            if (line.ends_with('.')) continue;
            if (auto cut = IfFitting(line)) return cut;
        }
        return std::nullopt;
    }
};

}  // namespace

std::vector<std::string_view> SplitAt(std::string_view text, char separator) {
    std::vector<std::string_view> pieces;
    for (size_t end; (end = text.find(separator)) != std::string_view::npos; text.remove_prefix(end + 1))
        pieces.push_back(text.substr(0, end));
    pieces.push_back(text);
    return pieces;
}

std::vector<std::string_view> SplitIntoWords(std::string_view line) {
    std::vector<std::string_view> words = SplitAt(line, ' ');
    if (words.back().empty()) words.pop_back();
    return words;
}

Size CTextRuler::Measure(std::string_view text) const {
    Size size;
    for (const std::string_view line : SplitAt(text, '\n')) {
        size.width = std::max(size.width, typeFace.GetTextWidth(line.empty() ? " " : line));
        size.height += typeFace.GetLineHeight();
    }
    return shadow ? Size{size.width + 1, size.height} : Size{size.width, size.height - 1};
}

bool CTextRuler::Wrap(const CStringAbbr& text, Size room, std::string& wrapped) const {
    wrapped.clear();
    for (const std::string& length : text.Variants) {
        if (HasLineFeed(length) && Rect::Of(room).Contains(Rect::Of(Measure(length)))) {
            wrapped = length;
            return true;
        }
        if (WrapWords(*this, length, room, wrapped)) return true;
    }
    return text.Variants.empty();
}

std::optional<std::string> CTextRuler::Shorten(std::string_view line, int width, bool cutsWords) const {
    CLineCutter cutter{*this, width, std::string(kEllipsis)};
    const size_t space = line.rfind(' ');
    if (space != std::string_view::npos && space + 1 < line.size() &&
        line.find_first_not_of("1234567890.", space + 1) == std::string_view::npos) {
        cutter.suffix += line.substr(space);
        line = line.substr(0, space);
    }
    // Every character that shows is a pixel wide at least, which bounds the work for a very long line.
    line = line.substr(0, platform::FirstLetters(line, std::max(width, 0) + 1).size());

    std::optional<std::string> cut = cutsWords ? std::nullopt : cutter.CutAtWord(line);
    if (!cut) cut = cutter.CutAtCharacter(line);
    if (cut) return cut;
    cutter.suffix.clear();
    return cutter.CutAtCharacter(line);
}

FittedText FitTextToBox(const CTextDrawParams& params) {
    return CFitSearch(params).Run();
}

}  // namespace nfgui
