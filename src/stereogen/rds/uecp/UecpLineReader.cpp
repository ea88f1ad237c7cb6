#include "stereogen/rds/uecp/UecpLineReader.h"

#include <utility>

#include "platform/text/TextCodec.h"
#include "stereogen/rds/uecp/UecpTextCommands.h"

namespace {

constexpr size_t kLongestLine = 8300;

// Whether the next command begins here, though the line before it has no end. The rest of a text can look like one:
// behind "RT SAN", "TA CLAUS" would switch car radios over to traffic news. But no text has "PS=" in it, and a client
// without line ends sends whole commands, all with the same separator.
bool IsNextCommand(std::string_view line, std::string_view piece, bool hasLineEnds) {
    constexpr std::string_view kSeparators = "= :", kLineEnds("\r\n\0", 3);
    const size_t wordEnd = line.find_first_of(kSeparators);
    if (wordEnd == line.npos || !UecpTextCommands::IsCommand(piece)) return false;  // "D" and "PS=" are one word
    const char separator = piece[piece.find_first_of(kSeparators)];
    const bool isText = wordEnd + 1 == line.size() || piece.find_first_of(kLineEnds) != piece.npos;
    return separator == '=' || (separator == line[wordEnd] && !isText && !hasLineEnds);
}

}  // namespace

void UecpLineReader::Read(std::span<const uint8_t> bytes, const Take& take) {
    const std::string_view piece(reinterpret_cast<const char*>(bytes.data()), bytes.size());
    if (IsNextCommand(rest_, piece, hasLineEnds_)) End(take);
    for (const uint8_t byte : bytes) {
        const bool isEnd = byte == '\r' || byte == '\n' || byte == '\0';
        if (!isEnd) rest_ += static_cast<char>(byte);
        const bool isCut = rest_.size() == kLongestLine;
        if (isCut) platform::DropCutCharacter(rest_);
        if (isEnd || isCut) End(take, isEnd);
    }
}

void UecpLineReader::End(const Take& take, bool hasLineEnd) {
    const std::string line = std::exchange(rest_, {});
    if (line.empty()) return;
    hasLineEnds_ = hasLineEnd;
    take(line);
}
