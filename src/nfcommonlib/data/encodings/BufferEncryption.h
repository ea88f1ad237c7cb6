#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

// Encrypts a piece of data with AES-CBC into a block that carries its length, as the protected sections of preset files
// hold it. A block says nothing about being genuine: a wrong key gives garbage or the invalid result, and who must know
// signs the block.
class CEncryption {
public:
    static constexpr size_t kMaxDataBytes = 65536;

    CEncryption() = default;
    virtual ~CEncryption();  // wipes key and results
    CEncryption(const CEncryption&) = delete;
    CEncryption& operator=(const CEncryption&) = delete;

    [[nodiscard]] bool SetKey(const uint8_t* key, int bits);  // 128, 192 or 256

    // More than kMaxDataBytes encrypts, but no reader takes it. False without a key.
    bool Encrypt(const void* data, size_t length);
    const uint8_t* GetEncrypted() const { return encrypted_.data(); }
    size_t GetEncryptedLength() const { return encrypted_.size(); }

    // False when the block is invalid; the result is then kMaxDataBytes bytes of value 1, which no content check takes.
    bool Decrypt(const void* data, size_t length);
    const uint8_t* GetDecrypted() const { return decrypted_.data(); }
    size_t GetDecryptedLength() const { return decrypted_.size(); }

private:
    void Run(int mode, std::span<uint8_t> bytes) const;

    std::vector<uint8_t> key_;
    std::vector<uint8_t> encrypted_;
    std::vector<uint8_t> decrypted_;
};
