#include "nfcommonlib/data/encodings/BufferEncryption.h"

#include <array>
#include <cstring>

#include <mbedtls/aes.h>

#include "platform/system/Secrets.h"

namespace {

// The plain block: random bytes, the length of the data (32 bits, little-endian), the data, random filler.
constexpr size_t kRandomBytes = 64;
constexpr size_t kLengthBytes = 4;
constexpr size_t kTailBytes = 8;  // at least this much filler
constexpr size_t kBlockUnit = 64;
constexpr size_t kCipherBytes = 16;

// Files of all installations are read with it. The random bytes before the data do what a random one would.
constexpr std::array<uint8_t, kCipherBytes> kInitialVector = {0x3C, 0xA1, 0x5E, 0x97, 0x08, 0xD2, 0x6B, 0xF4,
                                                              0x41, 0x7D, 0xE9, 0x12, 0xB6, 0x2F, 0x83, 0xCA};

size_t BlockLength(size_t dataBytes) {
    const size_t needed = kRandomBytes + kLengthBytes + dataBytes + kTailBytes;
    return (needed + kBlockUnit - 1) / kBlockUnit * kBlockUnit;
}

}  // namespace

CEncryption::~CEncryption() {
    platform::WipeMemory(key_);
    platform::WipeMemory(decrypted_);
}

bool CEncryption::SetKey(const uint8_t* key, int bits) {
    platform::WipeMemory(key_);
    key_.clear();
    if (bits != 128 && bits != 192 && bits != 256) return false;
    key_.assign(key, key + bits / 8);
    return true;
}

void CEncryption::Run(int mode, std::span<uint8_t> bytes) const {
    mbedtls_aes_context context;
    mbedtls_aes_init(&context);
    const unsigned bits = static_cast<unsigned>(key_.size() * 8);
    if (mode == MBEDTLS_AES_ENCRYPT)
        mbedtls_aes_setkey_enc(&context, key_.data(), bits);
    else
        mbedtls_aes_setkey_dec(&context, key_.data(), bits);
    std::array<uint8_t, kCipherBytes> chain = kInitialVector;
    mbedtls_aes_crypt_cbc(&context, mode, bytes.size(), chain.data(), bytes.data(), bytes.data());
    mbedtls_aes_free(&context);
}

bool CEncryption::Encrypt(const void* data, size_t length) {
    encrypted_.clear();
    if (key_.empty() || length > UINT32_MAX / 2) return false;
    encrypted_.resize(BlockLength(length));
    platform::RandomBytes(encrypted_);
    for (size_t i = 0; i < kLengthBytes; i++) encrypted_[kRandomBytes + i] = static_cast<uint8_t>(length >> (8 * i));
    if (length > 0) memcpy(&encrypted_[kRandomBytes + kLengthBytes], data, length);
    Run(MBEDTLS_AES_ENCRYPT, encrypted_);
    return true;
}

bool CEncryption::Decrypt(const void* data, size_t length) {
    platform::WipeMemory(decrypted_);
    decrypted_.assign(kMaxDataBytes, 1);
    constexpr size_t headBytes = kRandomBytes + kLengthBytes;
    if (key_.empty() || length < headBytes || length % kCipherBytes != 0) return false;

    const auto* first = static_cast<const uint8_t*>(data);
    std::vector<uint8_t> plain(first, first + length);
    Run(MBEDTLS_AES_DECRYPT, plain);
    size_t dataBytes = 0;
    for (size_t i = 0; i < kLengthBytes; i++) dataBytes |= size_t{plain[kRandomBytes + i]} << (8 * i);
    const bool valid = dataBytes <= kMaxDataBytes && dataBytes <= length - headBytes;
    if (valid)
        decrypted_.assign(plain.begin() + headBytes, plain.begin() + headBytes + static_cast<ptrdiff_t>(dataBytes));
    platform::WipeMemory(plain);
    return valid;
}
