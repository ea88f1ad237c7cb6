#include "stereogen/rds/uecp/UecpLineReader.h"

#include <utility>

#include "platform/text/TextCodec.h"

namespace {

constexpr size_t kLongestLine = 8300;

}  // namespace

void UecpLineReader::Read(std::span<const uint8_t> bytes, const Take& take) {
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
