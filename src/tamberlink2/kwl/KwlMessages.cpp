#include "tamberlink2/kwl/KwlMessages.h"

#include <algorithm>
#include <initializer_list>

#include "nfcommonlib/data/numbers/LittleEndian.h"

namespace tamberlink2 {
namespace {

using SimpleComm::CPackage;

constexpr size_t kHostNameBytes = 64;

void AppendWords(CPackage& package, std::initializer_list<int32_t> words) {
    for (const int32_t word : words) {
        std::array<uint8_t, sizeof word> bytes{};
        WriteLittleEndian(bytes, 0, word);
        package.Append(bytes);
    }
}

}  // namespace

std::optional<KwlControl> KwlControl::Read(std::span<const uint8_t> payload) {
    if (payload.size() < 5 * sizeof(int32_t)) return {};
    const auto word = [&](size_t i) { return ReadLittleEndian<int32_t>(payload, i * sizeof(int32_t)); };
    return KwlControl{word(0), word(1), word(2), word(3), word(4)};
}

CPackage KwlControl::ToPackage() const {
    CPackage package(kKwlControl);
    AppendWords(package, {kind, a, b, c, d});
    return package;
}

CPackage KwlDescription::ToPackage() const {
    std::array<uint8_t, kHostNameBytes> text{};
    std::copy_n(name.begin(), std::min(name.size(), text.size() - 1), text.begin());
    CPackage package(kKwlDescription, text);
    AppendWords(package, {inputChannels, outputChannels});
    for (const KwlBuffers& sizes : {input, output}) {
        AppendWords(package,
                    {sizes.minimum, sizes.hints[0], sizes.hints[1], sizes.hints[2], sizes.usual, sizes.maximum});
    }
    AppendWords(package, {sampleRate});
    return package;
}

CPackage KwlChannelDescription::ToPackage() const {
    CPackage package(kKwlChannelDescription);
    AppendWords(package, {index, direction});
    package.Append(details);
    return package;
}

CPackage KwlStatistics::ToPackage() const {
    CPackage package(kKwlStatistics);
    AppendWords(package, {0, rejectedBlocks, 0, underruns, droppedMessages, averageFillPercent});
    package.Append(std::array<uint8_t, 32>{});
    return package;
}

}  // namespace tamberlink2
