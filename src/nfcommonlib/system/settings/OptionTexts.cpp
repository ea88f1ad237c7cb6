#include "nfcommonlib/system/settings/OptionTexts.h"

#include <algorithm>
#include <cstdlib>

#include "nfcommonlib/text/StringHelpers.h"

namespace {

constexpr std::string_view kStandardSeparators = "= ";
constexpr size_t kMaxPieceLength = 1023;

// First separator outside quotes from this position on; the length of the text when there is none.
size_t FindUnquoted(std::string_view text, char separator, size_t start) {
    bool isQuoted = false;
    for (size_t i = start; i < text.size(); ++i) {
        if (text[i] == '"') isQuoted = !isQuoted;
        if (text[i] == separator && !isQuoted) return i;
    }
    return text.size();
}

size_t SkipAll(std::string_view text, char separator, size_t start) {
    return std::min(text.find_first_not_of(separator, start), text.size());
}

bool IsOption(std::string_view piece, char nameSeparator, std::string_view name, bool caseSensitive) {
    const std::string_view found = piece.substr(0, piece.find(nameSeparator));
    return caseSensitive ? found == name : EqualNoCase(found, name);
}

constexpr std::string_view kBlanks = " \t";

bool IsBlank(char c) {
    return kBlanks.find(c) != kBlanks.npos;
}

// Backslashes escape only before a quote, and there one another too; a doubled quote inside quotes is a quote.
std::string TakeParameter(std::string_view& text) {
    std::string out;
    bool isQuoted = false;
    while (!text.empty() && (isQuoted || !IsBlank(text[0]))) {
        const size_t backslashes = std::min(text.find_first_not_of('\\'), text.size());
        text.remove_prefix(backslashes);
        const bool isBeforeQuote = text.starts_with('"');
        out.append(isBeforeQuote ? backslashes / 2 : backslashes, '\\');
        const bool isEscaped = isBeforeQuote && backslashes % 2 != 0;
        const bool isDoubled = isQuoted && text.starts_with("\"\"");
        if (isBeforeQuote && !isEscaped && !isDoubled) {
            isQuoted = !isQuoted;
            text.remove_prefix(1);
        } else if (isBeforeQuote || (backslashes == 0 && !text.empty())) {
            out += text[0];
            text.remove_prefix(isDoubled && !isEscaped ? 2 : 1);
        }
    }
    return out;
}

}  // namespace

bool FindOption(std::string_view separators, std::string_view text, std::string_view name, std::string* value) {
    const char nameSeparator = separators[0], optionSeparator = separators[1];
    if (value) value->clear();
    for (size_t start = SkipAll(text, optionSeparator, 0); start < text.size();) {
        const size_t end = FindUnquoted(text, optionSeparator, start);
        const std::string_view piece = text.substr(start, std::min(end - start, kMaxPieceLength));
        if (IsOption(piece, nameSeparator, name, false)) {
            const size_t nameEnd = piece.find(nameSeparator);
            if (value && nameEnd != piece.npos) *value = StripQuotes(piece.substr(nameEnd + 1));
            return true;
        }
        start = SkipAll(text, optionSeparator, end);
    }
    return false;
}

bool HasOption(std::string_view text, std::string_view name) {
    return FindOption(kStandardSeparators, text, name, nullptr);
}

int GetOptionInt(std::string_view text, std::string_view name, int defaultValue) {
    return GetOptionIntSep(kStandardSeparators, text, name, defaultValue);
}

int GetOptionIntSep(std::string_view separators, std::string_view text, std::string_view name, int defaultValue) {
    std::string value;
    FindOption(separators, text, name, &value);
    return value.empty() ? defaultValue : std::atoi(value.c_str());
}

int GetOptionHex(std::string_view text, std::string_view name, int defaultValue) {
    const std::string value = GetOptionString(text, name);
    return value.empty() ? defaultValue : static_cast<int>(std::strtoul(value.c_str(), nullptr, 16));
}

std::string GetOptionString(std::string_view text, std::string_view name) {
    std::string value;
    FindOption(kStandardSeparators, text, name, &value);
    return value;
}

bool GetOptionStringIfPresent(std::string_view text, std::string_view name, std::string& out) {
    std::string value;
    if (!FindOption(kStandardSeparators, text, name, &value)) return false;
    out = value;
    return true;
}

bool RemoveOption(std::string& text, std::string_view name, bool caseSensitive) {
    constexpr char kNameSeparator = kStandardSeparators[0], kBlank = kStandardSeparators[1];
    bool isRemoved = false;
    for (size_t start = SkipAll(text, kBlank, 0); start < text.size();) {
        const size_t end = FindUnquoted(text, kBlank, start);
        const size_t next = SkipAll(text, kBlank, end);
        if (!IsOption(std::string_view(text).substr(start, end - start), kNameSeparator, name, caseSensitive)) {
            start = next;
            continue;
        }
        // One blank stays between the neighbours.
        const size_t before = text.find_last_not_of(kBlank, start - (start > 0 ? 1 : 0));
        const size_t from = start == 0 || before == std::string::npos ? 0 : before + 2;
        text.erase(from, next - from);
        start = from;
        isRemoved = true;
    }
    if (isRemoved) TrimRight(text, " ");
    return isRemoved;
}

std::string StripFirstOption(std::string_view text) {
    size_t end = FindUnquoted(text, ' ', 0);
    if (end == 0) end = FindUnquoted(text, ' ', 1);
    return std::string(text.substr(std::min(end + 1, text.size())));
}

std::vector<std::string> SplitCommandLine(std::string_view text) {
    const size_t start = std::min(text.find_first_not_of(kBlanks), text.size());
    if (start == text.size()) return {};
    // The program's own path knows quotes, but no escapes: it may end in a backslash.
    size_t end = start;
    for (bool isQuoted = false; end < text.size() && (isQuoted || !IsBlank(text[end])); ++end) {
        if (text[end] == '"') isQuoted = !isQuoted;
    }
    std::vector<std::string> out = SplitParameters(text.substr(end));
    std::string program(text.substr(start, end - start));
    std::erase(program, '"');
    out.insert(out.begin(), program);
    return out;
}

std::vector<std::string> SplitParameters(std::string_view text) {
    std::vector<std::string> out;
    for (;;) {
        text.remove_prefix(std::min(text.find_first_not_of(kBlanks), text.size()));
        if (text.empty()) return out;
        out.push_back(TakeParameter(text));
    }
}

std::string JoinCommandLine(const std::vector<std::string>& arguments) {
    std::string out;
    for (const std::string& argument : arguments) {
        if (!out.empty()) out += ' ';
        if (!argument.empty() && argument.find_first_of(" \t\"") == argument.npos) {
            out += argument;
            continue;
        }
        const size_t nameEnd = argument.find('=');
        const bool hasPlainName = nameEnd < argument.find_first_of(" \t\"");
        const size_t quoteAt = hasPlainName ? nameEnd + 1 : 0;
        out.append(argument, 0, quoteAt) += '"';
        size_t backslashes = 0;
        for (size_t i = quoteAt; i < argument.size(); ++i) {
            if (argument[i] == '"') out.append(backslashes + 1, '\\');
            backslashes = argument[i] == '\\' ? backslashes + 1 : 0;
            out += argument[i];
        }
        out.append(backslashes, '\\') += '"';
    }
    return out;
}

// --- Idle: no program switches these on ---

bool GetOptionIntIfPresent(std::string_view text, std::string_view name, unsigned& out) {
    std::string value;
    const bool isPresent = FindOption(kStandardSeparators, text, name, &value);
    if (!isPresent) out = 0;
    if (!value.empty()) out = static_cast<unsigned>(std::atoi(value.c_str()));
    return !value.empty();
}
