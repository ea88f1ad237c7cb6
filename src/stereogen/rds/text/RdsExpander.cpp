#include "stereogen/rds/text/RdsExpander.h"

#include <cctype>
#include <optional>

#include "nfcommonlib/text/StringHelpers.h"

namespace {

constexpr int kMaxFileSplices = 16;  // a file that names itself would never end
constexpr int kMaxNumberWidth = 9;
constexpr int kRtPlusTypes = 64;

constexpr std::string_view kTrackInfoText = "ERROR: CURRENT TRACK INFO IS ONLY AVAILABLE IN THE PLAYOUT EDITION";

char ToUpper(char c) {
    return c >= 'a' && c <= 'z' ? static_cast<char>(c - 'a' + 'A') : c;
}
// Texts end at their limit, so their memory never grows.
void Append(RdsString& out, char c) {
    if (out.Length() < kRdsScriptLength) out.Append(c);
}

// Without control characters, and in capitals when asked.
void AppendPrintable(RdsString& out, std::string_view text, bool upper) {
    for (char c : text) {
        if (static_cast<unsigned char>(c) >= 32) Append(out, upper ? ToUpper(c) : c);
    }
}

// The last digits of the value when it is wider than the field; filled with blanks or zeros when it is narrower.
void AppendNumber(RdsString& out, int value, int width, bool zeros) {
    char digits[kMaxNumberWidth + 1];
    int count = 0;
    do {
        digits[count++] = static_cast<char>('0' + value % 10);
        value /= 10;
    } while (value > 0 && (width == 0 || count < width));
    for (int i = count; i < width; ++i) Append(out, zeros ? '0' : ' ');
    while (count > 0) Append(out, digits[--count]);
}

class Expander {
public:
    Expander(RdsScriptCursor& cursor, RdsScriptItem& item, const platform::SystemTime& time, bool collectTags,
             const RdsFileReader* reader)
        : cursor_(cursor), item_(item), time_(time), collectTags_(collectTags), reader_(reader) {}

    RdsExpandResult Run() {
        item_.Clear();
        while (!needsFile_ && !cursor_.IsAtEnd()) {
            const char c = Take();
            if (c == '/') {
                cursor_.moreItems = true;
                break;
            }
            Expand(c);
        }
        return needsFile_ ? RdsExpandResult::NeedsFile : RdsExpandResult::Done;
    }

private:
    std::string_view Rest() const { return cursor_.text.Text().substr(cursor_.position); }
    char Peek() const { return cursor_.IsAtEnd() ? '\0' : cursor_.text.Text()[cursor_.position]; }
    char Take() { return cursor_.text.Text()[cursor_.position++]; }

    void Expand(char c) {
        switch (c) {
            case ':':
                if (!hasTiming_) EndTiming();
                break;
            case '<':
                ++item_.scrollCount;
                break;
            case '>':
                --item_.scrollCount;
                break;
            case '|':
                ++item_.barCount;
                break;
            case '\\':
                if (!cursor_.IsAtEnd()) ExpandEscape(Take());
                break;
            default:
                Append(item_.text, c);
        }
    }

    void EndTiming() {
        hasTiming_ = true;
        item_.timing.Assign(item_.text.Text());
        item_.text.Clear();
        item_.tags.fill({});
        item_.hasTags = false;
        openTag_.reset();
    }

    void ExpandEscape(char c) {
        switch (c) {
            case 'T':
            case 't':
                ExpandField(true);
                break;
            case 'D':
            case 'd':
                ExpandField(false);
                break;
            case 'F':
            case 'f':
            case 'R':
            case 'r':
            case 'W':
            case 'w':
                ExpandFileCommand(c);
                break;
            case '+':
                if (collectTags_ && !openTag_ && Rest().size() >= 2) {
                    OpenTag();
                } else {
                    Append(item_.text, c);
                }
                break;
            case '-':
                if (openTag_) {
                    CloseTag();
                } else {
                    Append(item_.text, c);
                }
                break;
            default:
                Append(item_.text, c);
        }
    }

    void ExpandField(bool isTime) {
        const bool zeros = Peek() == '0';
        int width = 0;
        while (IsDigit(Peek())) width = std::min(width * 10 + (Take() - '0'), kMaxNumberWidth);
        const char field = cursor_.IsAtEnd() ? '\0' : Take();
        if (isTime && (field == 'A' || field == 'a')) {
            const char letter = time_.hour < 12 ? 'A' : 'P';
            Append(item_.text, field == 'A' ? letter : static_cast<char>(std::tolower(letter)));
            return;
        }
        const int value = isTime ? TimeValue(field) : DateValue(field);
        if (value < 0) {
            Append(item_.text, '-');
            return;
        }
        int limit = 1;
        for (int i = 0; i < width; ++i) limit *= 10;
        AppendNumber(item_.text, value, width, zeros || (width > 0 && value >= limit));
    }

    int TimeValue(char field) const {
        switch (ToUpper(field)) {
            case 'H':
                return time_.hour;
            case 'U':
                return (time_.hour + 11) % 12 + 1;
            case 'M':
                return time_.minute;
            case 'S':
                return time_.second;
            default:
                return -1;
        }
    }

    int DateValue(char field) const {
        switch (ToUpper(field)) {
            case 'D':
                return time_.day;
            case 'M':
                return time_.month;
            case 'Y':
                return time_.year;
            default:
                return -1;
        }
    }

    void ExpandFileCommand(char command) {
        cursor_.usedFiles = true;
        if (ToUpper(command) != 'W' && Peek() == 'D') Take();
        const std::string_view rest = Rest();
        const size_t end = rest.starts_with('"') ? rest.find('"', 1) : std::string_view::npos;
        if (end == std::string_view::npos) return;
        cursor_.position += static_cast<int>(end) + 1;

        const bool upper = command == ToUpper(command);
        if (ToUpper(command) == 'W') {
            AppendPrintable(item_.text, kTrackInfoText, upper);
            return;
        }
        if (!reader_) {
            needsFile_ = true;
            return;
        }
        const std::string path(rest.substr(1, end - 1));
        if (ToUpper(command) == 'R') {
            AppendPrintable(item_.text, (*reader_)(path, kRdsScriptLength), upper);
        } else if (++splices_ <= kMaxFileSplices) {
            RdsString spliced(kRdsScriptLength);
            AppendPrintable(spliced, (*reader_)(path, kRdsScriptLength), upper);
            spliced.Append(Rest().substr(0, kRdsScriptLength - spliced.Length()));
            cursor_.text.Assign(spliced.Text());
            cursor_.position = 0;
        }
    }

    void OpenTag() {
        const char first = ToUpper(Take());
        const char second = ToUpper(Take());
        const auto is = [&](std::string_view letters) { return first == letters[0] && second == letters[1]; };
        int type = kRtPlusTypes;
        if (IsDigit(first) && IsDigit(second)) type = (first - '0') * 10 + (second - '0');
        if (is("TI")) type = 1;
        if (is("AR")) type = 4;
        if (is("UR") || is("WW")) type = 29;
        if (type < kRtPlusTypes) openTag_ = OpenedTag{type, item_.text.Length()};
    }

    // RadioText Plus cannot mark nothing: it would make a title of the character behind an empty one.
    void CloseTag() {
        const std::string_view text = item_.text.Text().substr(openTag_->start);
        if (!text.empty()) {
            item_.tags[openTag_->type].Set(openTag_->start, text);
            item_.hasTags = true;
        }
        openTag_.reset();
    }

    struct OpenedTag {
        int type;
        int start;
    };

    RdsScriptCursor& cursor_;
    RdsScriptItem& item_;
    const platform::SystemTime& time_;
    const bool collectTags_;
    const RdsFileReader* const reader_;
    bool hasTiming_ = false;
    bool needsFile_ = false;
    int splices_ = 0;
    std::optional<OpenedTag> openTag_;
};

}  // namespace

void RdsScriptItem::Clear() {
    timing.Clear();
    text.Clear();
    scrollCount = 0;
    barCount = 0;
    isWholeScript = false;
    hasTags = false;
    tags.fill({});
}

RdsExpandResult RdsExpandItem(RdsScriptCursor& cursor, RdsScriptItem& item, const platform::SystemTime& localTime,
                              bool collectTags, const RdsFileReader* reader) {
    return Expander(cursor, item, localTime, collectTags, reader).Run();
}

std::string RdsEscapeText(std::string_view text, std::string_view characters) {
    std::string escaped;
    for (char c : text) {
        if (characters.find(c) != std::string_view::npos) escaped += '\\';
        escaped += c;
    }
    return escaped;
}

std::string RdsDropFileCommands(std::string_view script) {
    // Whatever the escapes before it make of a backslash: none is left in front of a file letter.
    std::string safe;
    for (size_t i = 0; i < script.size(); ++i) {
        const bool isFileLetter = std::string_view("FRW").find(ToUpper(script[i])) != std::string_view::npos;
        if (!isFileLetter || !safe.ends_with('\\')) {
            safe += script[i];
            continue;
        }
        while (safe.ends_with('\\')) safe.pop_back();
        const size_t quote = i + 1 + script.substr(i + 1).starts_with('D');
        if (quote >= script.size() || script[quote] != '"') continue;
        if (const size_t end = script.find('"', quote + 1); end != std::string_view::npos) i = end;
    }
    return safe;
}
