#include "glisseo/noise/NoiseMaker.h"

#include <algorithm>
#include <vector>

#include "platform/signal/TargetClones.h"

namespace {

constexpr int kTableLength = 32768;

std::vector<int16_t> MakeTable() {
    std::minstd_rand random;
    std::vector<int16_t> table(kTableLength);
    for (int16_t& value : table) value = static_cast<int16_t>(random() >> 8 & 0x7FFF);
    return table;
}

CORVEX_TARGET_CLONES void Add(const int32_t* source, const int16_t* noise, int32_t* destination, int bits, int count) {
    const int32_t mask = (1 << bits) - 1, half = 1 << (bits - 1);
    for (int i = 0; i < count; ++i)
        destination[i] =
            static_cast<int32_t>(static_cast<uint32_t>(source[i]) + static_cast<uint32_t>((noise[i] & mask) - half));
}

}  // namespace

CNoiseMaker::CNoiseMaker() {
    static const std::vector<int16_t> table = MakeTable();
    table_ = table;
}

void CNoiseMaker::AddNoise(const int32_t* source, int32_t* destination, int bits, int count) {
    constexpr int kLongestRun = kTableLength / 2;
    bits = std::clamp(bits, 1, 15);
    for (int done = 0; done < count; done += kLongestRun) {
        const int length = std::min(kLongestRun, count - done);
        const auto start = random_() % static_cast<unsigned>(kTableLength - 1 - length);
        Add(source + done, table_.data() + start, destination + done, bits, length);
    }
}
