#pragma once

#include <array>
#include <cstdint>

// SHA-1 (FIPS 180-4) and MD5 (RFC 1321), as the remote-control login and the preset and settings files use them.
// Neither protects anything against forgery today; new formats take something else.

class CSHA1 {
public:
    static constexpr int kDigestBytes = 20;

    CSHA1() { Reset(); }

    void Reset();
    void Update(const void* data, unsigned length);

    // Ends the message. The next one needs a Reset.
    void Final();

    // Copies the 20 bytes; false when out is null.
    bool GetHash(unsigned char* out) const;

private:
    std::array<uint32_t, 5> state_;
    uint64_t messageBytes_;
    std::array<uint8_t, 64> block_;
    std::array<uint8_t, kDigestBytes> digest_;
};

struct Md5Context {
    std::array<uint32_t, 4> state;
    uint64_t messageBytes;
    std::array<uint8_t, 64> block;
    std::array<uint8_t, 16> digest;  // after Md5Final
};

void Md5Init(Md5Context& context);
void Md5Update(Md5Context& context, const void* data, unsigned length);
void Md5Final(Md5Context& context);  // leaves nothing but the digest
