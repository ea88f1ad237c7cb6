#include "nfcommonlib/data/encodings/PhraseCipher.h"

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include <openssl/evp.h>

#include "platform/system/Secrets.h"

namespace {

constexpr size_t kSaltBytes = 16, kNonceBytes = 12, kTagBytes = 16, kHeadBytes = kSaltBytes + kNonceBytes;
constexpr uint64_t kCost = 32768, kBlockSize = 8, kLanes = 1, kMaxMemoryBytes = 64 << 20;

// Works on the stored form in place: writes the tag when it encrypts, and checks it otherwise.
bool RunCipher(std::span<uint8_t> stored, std::string_view phrase, bool encrypts) {
    const std::span<uint8_t> text = stored.subspan(kHeadBytes, stored.size() - kHeadBytes - kTagBytes);
    uint8_t* const tag = stored.last(kTagBytes).data();
    const std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> owner(EVP_CIPHER_CTX_new(),
                                                                                EVP_CIPHER_CTX_free);
    EVP_CIPHER_CTX* const cipher = owner.get();
    std::array<uint8_t, 32> key{};
    int written = 0;
    const bool isDone =
        cipher &&
        EVP_PBE_scrypt(phrase.data(), phrase.size(), stored.data(), kSaltBytes, kCost, kBlockSize, kLanes,
                       kMaxMemoryBytes, key.data(), key.size()) == 1 &&
        EVP_CipherInit_ex(cipher, EVP_aes_256_gcm(), nullptr, key.data(), &stored[kSaltBytes], encrypts) == 1 &&
        EVP_CipherUpdate(cipher, text.data(), &written, text.data(), static_cast<int>(text.size())) == 1 &&
        (encrypts || EVP_CIPHER_CTX_ctrl(cipher, EVP_CTRL_GCM_SET_TAG, kTagBytes, tag) == 1) &&
        EVP_CipherFinal_ex(cipher, tag, &written) == 1 &&
        (!encrypts || EVP_CIPHER_CTX_ctrl(cipher, EVP_CTRL_GCM_GET_TAG, kTagBytes, tag) == 1);
    platform::WipeMemory(key);
    return isDone;
}

}  // namespace

std::optional<std::string> EncryptWithPhrase(std::string_view secret, std::string_view phrase) {
    std::vector<uint8_t> bytes(kHeadBytes);
    platform::RandomBytes(bytes);
    bytes.insert(bytes.end(), secret.begin(), secret.end());
    bytes.resize(bytes.size() + kTagBytes);
    if (!RunCipher(bytes, phrase, true)) return std::nullopt;
    return std::string(bytes.begin(), bytes.end());
}

std::optional<std::string> DecryptWithPhrase(std::string_view stored, std::string_view phrase) {
    std::vector<uint8_t> bytes(stored.begin(), stored.end());
    if (bytes.size() < kHeadBytes + kTagBytes || !RunCipher(bytes, phrase, false)) return std::nullopt;
    return std::string(bytes.begin() + kHeadBytes, bytes.end() - kTagBytes);
}
