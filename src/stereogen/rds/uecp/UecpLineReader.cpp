#include "stereogen/rds/uecp/UecpLineReader.h"

#include <algorithm>
#include <cctype>
#include <utility>

#include "platform/text/TextCodec.h"
#include "stereogen/rds/uecp/UecpTextCommands.h"

namespace {

constexpr size_t kLongestLine = 8300;

// Whether the next command begins here, though the line before it has no end. "PS I love you" can also be a title that
// comes as a piece of its own, and "di " the rest of "Verdi ". Such words stand behind a blank, or have small letters.
bool IsNextCommand(std::string_view line, std::string_view piece) {
    constexpr std::string_view kSeparators = "= :";
    if (line.find_first_of(kSeparators) == line.npos) return false;  // cut within its first word
    const auto isOfWord = [](uint8_t c) { return std::isalnum(c) || c == '_' || c == '+'; };
    const auto wordEnd = std::ranges::find_if_not(piece, isOfWord);
    const bool isSetting = wordEnd - piece.begin() > 1 && wordEnd != piece.end() && *wordEnd == '=';
    const bool isInText = kSeparators.find(line.back()) != kSeparators.npos || piece >= "a";
    return isSetting || (!isInText && UecpTextCommands::IsCommand(piece));
}

}  // namespace

void UecpLineReader::Read(std::span<const uint8_t> bytes, const Take& take) {
    if (IsNextCommand(rest_, {reinterpret_cast<const char*>(bytes.data()), bytes.size()})) End(take);
    for (const uint8_t byte : bytes) {
        const bool isEnd = byte == '\r' || byte == '\n' || byte == '\0';
        if (!isEnd) rest_ += static_cast<char>(byte);
        const bool isCut = rest_.size() == kLongestLine;
        if (isCut) platform::DropCutCharacter(rest_);
        if (isEnd || isCut) End(take);
    }
}

void UecpLineReader::End(const Take& take) {
    const std::string line = std::exchange(rest_, {});
    if (!line.empty()) take(line);
}
