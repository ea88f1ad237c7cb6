#pragma once

#include <cstdint>
#include <span>

#include "nfcommonlib/net/packages/Package.h"

namespace SimpleComm {

// Reads big-endian values from a package's payload. A read past the end yields zeros and empties the reader, so all
// later ones do too. The package must outlive it.
class CPackageReader {
public:
    explicit CPackageReader(const CPackage& package) : remaining_(package.GetPayload()) {}

    uint8_t ReadByte() { return static_cast<uint8_t>(ReadInteger(1)); }
    uint16_t ReadU16() { return static_cast<uint16_t>(ReadInteger(2)); }
    uint32_t ReadU32() { return ReadInteger(4); }

    std::span<const uint8_t> GetCurrent() const { return remaining_; }  // all that was not read yet
    int GetRemaining() const { return static_cast<int>(remaining_.size()); }

    // --- Idle: no program switches these on ---
    void ReadBytes(std::span<uint8_t> destination);

private:
    uint32_t ReadInteger(size_t bytes);
    std::span<const uint8_t> Take(size_t bytes);  // empty when there are fewer

    std::span<const uint8_t> remaining_;
};

}  // namespace SimpleComm
