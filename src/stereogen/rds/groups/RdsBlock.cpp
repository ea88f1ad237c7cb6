#include "stereogen/rds/groups/RdsBlock.h"

namespace {

constexpr uint32_t kCheckPolynomial = 0x5B9;  // x^10 + x^8 + x^7 + x^5 + x^4 + x^3 + 1
constexpr int kCheckBits = 10;

}  // namespace

uint32_t RdsMakeBlock(uint16_t information, uint32_t offsetWord) {
    const uint32_t shifted = uint32_t{information} << kCheckBits;
    uint32_t remainder = shifted;
    for (int bit = kRdsBlockBits - 1; bit >= kCheckBits; --bit) {
        if (remainder >> bit & 1) remainder ^= kCheckPolynomial << (bit - kCheckBits);
    }
    return shifted | (remainder ^ offsetWord);
}
