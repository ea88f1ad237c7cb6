#include "nfcommonlib/net/packages/PackageReader.h"

#include <algorithm>

namespace SimpleComm {

std::span<const uint8_t> CPackageReader::Take(size_t bytes) {
    if (bytes > remaining_.size()) {
        remaining_ = {};
        return {};
    }
    const auto taken = remaining_.first(bytes);
    remaining_ = remaining_.subspan(bytes);
    return taken;
}

uint32_t CPackageReader::ReadInteger(size_t bytes) {
    uint32_t value = 0;
    for (const uint8_t byte : Take(bytes)) value = value << 8 | byte;
    return value;
}

void CPackageReader::ReadBytes(std::span<uint8_t> destination) {
    const auto taken = Take(destination.size());
    std::fill(std::copy(taken.begin(), taken.end(), destination.begin()), destination.end(), uint8_t{0});
}

}  // namespace SimpleComm
