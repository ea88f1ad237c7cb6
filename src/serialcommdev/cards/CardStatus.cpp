#include "serialcommdev/cards/CardStatus.h"

namespace serialcommdev {

std::string AcmodName(int mode, bool withLfe) {
    constexpr std::array kNames = {"1+1", "1/0", "2/0", "3/0", "2/1", "3/1", "2/2", "3/2"};
    constexpr int kFirstWithLfe = 3, kSevenChannels = 21;
    if (mode != kSevenChannels && (mode < 0 || mode >= std::ssize(kNames))) return "N/A";
    const std::string name = mode == kSevenChannels ? "3/4" : kNames[static_cast<size_t>(mode)];
    return withLfe && mode >= kFirstWithLfe ? name + "L" : name;
}

int CardStatus::GetAesInputState() const {
    constexpr int kStates[] = {1, 3, 2, 4};
    return aesInputs == kUnread ? 0 : kStates[aesInputs >> 2 & 3];
}

ProgramStatus CardStatus::GetProgram(int slot) const {
    const uint32_t configuration = metadata >> 8 & 63;
    const bool hasOnlyOne = configuration == 11 || configuration == 18 || configuration >= 22;
    if (!HasProgramMetadata() || slot < 0 || slot > (hasOnlyOne ? 0 : 1)) return {};
    const auto byte = static_cast<int>(metadata >> (16 + 8 * slot) & 0xFF);
    return {.isPresent = true, .dialnorm = byte >> 3, .codingMode = byte & 7};
}

}  // namespace serialcommdev
