#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string_view>

// The login digest: the client proves that it knows a password without sending it.
class CNfTcpAuth {
public:
    using Digest = std::array<uint8_t, 20>;

    void ComputeDigest(std::string_view password, uint32_t challenge);
    const Digest& GetDigest() const { return digest_; }
    bool Matches(const Digest& other) const;  // takes the same time wherever they differ

private:
    Digest digest_{};
};
