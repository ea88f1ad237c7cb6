#include "nfcommonlib/system/settings/ProfileFile.h"

#include <algorithm>
#include <charconv>
#include <functional>

#include "nfcommonlib/text/StringHelpers.h"
#include "platform/files/File.h"
#include "platform/text/ErrorNumbers.h"

namespace {

constexpr uint64_t kMaxFileBytes = 16u << 20;
constexpr std::string_view kLineEnd = "\r\n";
constexpr std::string_view kBlanksAndBreaks = " \t\r\n";

std::string_view Trimmed(std::string_view text) {
    const size_t start = text.find_first_not_of(kBlanksAndBreaks);
    if (start == text.npos) return {};
    return text.substr(start, text.find_last_not_of(kBlanksAndBreaks) - start + 1);
}

// The file in its lines, each with its own end, so that writing them again changes nothing.
struct Line {
    enum Kind { Section, Entry, Other };
    Kind kind = Other;
    std::string text;
    std::string name;  // of the section or the key
};

Line ParseLine(std::string_view text) {
    Line line{Line::Other, std::string(text), ""};
    std::string_view content = Trimmed(text);
    if (content.starts_with('[')) {
        const size_t end = content.rfind(']');
        if (end != content.npos) line = {Line::Section, line.text, std::string(Trimmed(content.substr(1, end - 1)))};
    } else if (!content.starts_with(';') && content.find('=') != content.npos) {
        line = {Line::Entry, line.text, std::string(Trimmed(content.substr(0, content.find('='))))};
    }
    return line;
}

std::string_view ValueOf(const Line& line) {
    std::string_view value = Trimmed(std::string_view(line.text).substr(line.text.find('=') + 1));
    const bool isQuoted = value.size() >= 2 && value.front() == value.back() && (value[0] == '"' || value[0] == '\'');
    return isQuoted ? value.substr(1, value.size() - 2) : value;
}

class CProfile {
public:
    // False when the file is there but cannot be read.
    bool Load(std::string_view file) {
        const auto content = platform::ReadWholeFile(file, kMaxFileBytes);
        if (!content) return platform::LastError() == platform::kErrorFileNotFound;
        constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";
        std::string_view rest = *content;
        if (rest.starts_with(kByteOrderMark)) {
            mark_ = kByteOrderMark;
            rest.remove_prefix(kByteOrderMark.size());
        }
        while (!rest.empty()) {
            const size_t length = std::min(rest.find('\n'), rest.size() - 1) + 1;
            lines_.push_back(ParseLine(rest.substr(0, length)));
            rest.remove_prefix(length);
        }
        return true;
    }

    std::string GetContent() const {
        std::string out(mark_);
        for (const Line& line : lines_) out += line.text;
        return out;
    }

    // Position of the key's line, or that many lines. A section may stand in several places.
    size_t Find(std::string_view section, std::string_view key) const {
        bool isInSection = false;
        for (size_t i = 0; i < lines_.size(); ++i) {
            const Line& line = lines_[i];
            if (line.kind == Line::Section) isInSection = EqualNoCase(line.name, section);
            if (line.kind == Line::Entry && isInSection && EqualNoCase(line.name, key)) return i;
        }
        return lines_.size();
    }

    std::optional<std::string> GetValue(std::string_view section, std::string_view key) const {
        const size_t at = Find(section, key);
        return at < lines_.size() ? std::optional(std::string(ValueOf(lines_[at]))) : std::nullopt;
    }

    void SetValue(std::string_view section, std::string_view key, std::string_view value) {
        const size_t at = Find(section, key);
        if (at < lines_.size()) {
            if (ValueOf(lines_[at]) == value) return;  // as an operator has written it
            lines_[at].text = lines_[at].name + '=' + std::string(value) + std::string(kLineEnd);
        } else {
            Insert(EndOfSection(section), std::string(key) + '=' + std::string(value));
        }
    }

    void RemoveValue(std::string_view section, std::string_view key) {
        for (size_t at; (at = Find(section, key)) < lines_.size();) RemoveLine(at);
    }

    void RemoveEntries(std::string_view section) {
        bool isInSection = false;
        for (size_t i = 0; i < lines_.size();) {
            if (lines_[i].kind == Line::Section) isInSection = EqualNoCase(lines_[i].name, section);
            if (isInSection && lines_[i].kind == Line::Entry) {
                RemoveLine(i);
            } else {
                ++i;
            }
        }
    }

private:
    void RemoveLine(size_t at) { lines_.erase(lines_.begin() + static_cast<ptrdiff_t>(at)); }

    void Insert(size_t at, const std::string& text) {
        if (at > 0 && !lines_[at - 1].text.ends_with('\n')) lines_[at - 1].text += kLineEnd;
        lines_.insert(lines_.begin() + static_cast<ptrdiff_t>(at), ParseLine(text + std::string(kLineEnd)));
    }

    // Behind the section's last line that holds anything; a new section comes last.
    size_t EndOfSection(std::string_view section) {
        const auto isHeader = [&](const Line& line) {
            return line.kind == Line::Section && EqualNoCase(line.name, section);
        };
        const auto header = std::find_if(lines_.begin(), lines_.end(), isHeader);
        if (header == lines_.end()) {
            Insert(lines_.size(), '[' + std::string(section) + ']');
            return lines_.size();
        }
        auto end = std::find_if(header + 1, lines_.end(), [](const Line& line) { return line.kind == Line::Section; });
        while (Trimmed((end - 1)->text).empty()) --end;
        return static_cast<size_t>(end - lines_.begin());
    }

    std::string_view mark_;
    std::vector<Line> lines_;
};

bool ChangeProfile(std::string_view file, const std::function<void(CProfile& profile)>& change) {
    const platform::CFileLock lock(file);
    CProfile profile;
    if (!profile.Load(file)) return false;
    const std::string before = profile.GetContent();
    change(profile);
    const std::string after = profile.GetContent();
    return after == before || platform::WriteWholeFile(file, after);  // spares the medium
}

// What a name or value holds must not become a line of its own, nor end a name early.
bool IsOneLine(std::string_view text) {
    return text.find_first_of(std::string_view("\r\n\0", 3)) == text.npos;
}

bool IsValidName(std::string_view section, std::string_view key) {
    const bool isValid = IsOneLine(section) && IsOneLine(key) && !Trimmed(key).empty() && key.find('=') == key.npos &&
                         !Trimmed(key).starts_with('[') && !Trimmed(key).starts_with(';');
    if (!isValid) platform::SetLastError(platform::kErrorInvalidParameter);
    return isValid;
}

std::string OneLine(std::string_view text) {
    std::string out(text);
    std::replace_if(
        out.begin(), out.end(), [](char c) { return c == '\r' || c == '\n'; }, ' ');
    return out;
}

}  // namespace

std::optional<std::string> ReadProfileText(std::string_view file, std::string_view section, std::string_view key) {
    CProfile profile;
    return profile.Load(file) ? profile.GetValue(section, key) : std::nullopt;
}

std::string ReadProfileString(std::string_view file, std::string_view section, std::string_view key,
                              std::string_view defaultText) {
    return ReadProfileText(file, section, key).value_or(std::string(defaultText));
}

int ReadProfileInt(std::string_view file, std::string_view section, std::string_view key, int defaultValue) {
    const std::string text = ReadProfileText(file, section, key).value_or("");
    if (text.empty()) return defaultValue;
    std::string_view digits = text;
    const bool isNegative = digits.starts_with('-');
    if (isNegative || digits.starts_with('+')) digits.remove_prefix(1);
    const bool isHex = digits.starts_with("0x") || digits.starts_with("0X");
    if (isHex) digits.remove_prefix(2);
    // Colours and masks stand there as unsigned numbers.
    uint32_t number = 0;
    std::from_chars(digits.data(), digits.data() + digits.size(), number, isHex ? 16 : 10);
    return static_cast<int>(isNegative ? 0 - number : number);
}

bool WriteProfileString(std::string_view file, std::string_view section, std::string_view key, const char* text) {
    return IsValidName(section, key) && ChangeProfile(file, [&](CProfile& profile) {
               if (text) {
                   profile.SetValue(section, key, OneLine(text));
               } else {
                   profile.RemoveValue(section, key);
               }
           });
}

bool WritePrivateProfileInt(const char* section, const char* key, int value, const std::string& file) {
    return WriteProfileString(file, section, key, std::to_string(value).c_str());
}

// --- Idle: no program switches these on ---

bool WriteProfileSection(std::string_view file, std::string_view section, const ProfileEntries& entries) {
    const bool isValid = std::all_of(entries.begin(), entries.end(),
                                     [&](const auto& entry) { return IsValidName(section, entry.first); });
    return isValid && ChangeProfile(file, [&](CProfile& profile) {
               profile.RemoveEntries(section);
               for (const auto& [key, value] : entries) profile.SetValue(section, key, OneLine(value));
           });
}
