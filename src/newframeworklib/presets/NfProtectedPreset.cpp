#include "newframeworklib/presets/NfProtectedPreset.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <map>
#include <mutex>
#include <optional>
#include <span>
#include <vector>

#include <openssl/evp.h>
#include <openssl/hmac.h>

#include "newframeworklib/settings/VirtualPreset.h"
#include "nfcommonlib/data/encodings/BufferEncryption.h"
#include "nfcommonlib/data/encodings/Compression.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/NeverDestroyed.h"
#include "platform/system/Secrets.h"

namespace {

constexpr int kSaltBytes = 16, kCheckBytes = 32, kKeyBytes = 32, kRounds = 200000;
constexpr int kMaxTextBytes = 16 << 20;
constexpr size_t kMaxKnownKeys = 256;
constexpr const char *kMark = "EncryptedSection", *kSalt = "Salt", *kData = "Data", *kCheck = "Check";
constexpr const char* kHead[] = {"presetname",    "preset_tags",  "preset_author", "preset_description",
                                 "FactoryPreset", "pp_protected", kMark,           kSalt,
                                 kData,           kCheck};

using Bytes = std::vector<uint8_t>;

struct Keys {
    std::array<uint8_t, kKeyBytes> encryption, check;
};

// Finding a key takes about a tenth of a second, and a folder is read again and again.
struct KnownKeys {
    std::mutex lock;
    std::map<std::pair<std::string, Bytes>, Keys> keys;
};

std::optional<Keys> DeriveKeys(const std::string& password, const Bytes& salt) {
    static CNeverDestroyed<KnownKeys> known;
    const std::pair<std::string, Bytes> id(password, salt);
    const std::lock_guard guard(known.Get().lock);
    if (const auto found = known.Get().keys.find(id); found != known.Get().keys.end()) return found->second;

    std::array<uint8_t, 2 * kKeyBytes> derived;
    const bool isDone =
        PKCS5_PBKDF2_HMAC(password.data(), static_cast<int>(password.size()), salt.data(),
                          static_cast<int>(salt.size()), kRounds, EVP_sha256(), derived.size(), derived.data()) == 1;
    if (!isDone) return std::nullopt;
    Keys keys;
    std::copy_n(derived.begin(), kKeyBytes, keys.encryption.begin());
    std::copy_n(derived.begin() + kKeyBytes, kKeyBytes, keys.check.begin());
    platform::WipeMemory(derived);
    if (known.Get().keys.size() >= kMaxKnownKeys) known.Get().keys.clear();
    known.Get().keys.emplace(id, keys);
    return keys;
}

Bytes Sign(const Keys& keys, const Bytes& salt, const Bytes& data) {
    Bytes signedBytes = salt;
    signedBytes.insert(signedBytes.end(), data.begin(), data.end());
    Bytes out(kCheckBytes);
    const bool isDone = HMAC(EVP_sha256(), keys.check.data(), kKeyBytes, signedBytes.data(), signedBytes.size(),
                             out.data(), nullptr) != nullptr;
    return isDone ? out : Bytes();
}

Bytes ReadBinary(CVirtualPreset_section& section, const char* key) {
    const CVirtualPreset_item* const item = section.FindItem(key);
    Bytes bytes(CVirtualPreset_item::GetValueText(item).size() / 2);
    return CVirtualPreset_item::GetBinary(item, bytes.data(), static_cast<int>(bytes.size())) ? bytes : Bytes();
}

void WriteBinary(CVirtualPreset_section& section, const char* key, const Bytes& bytes) {
    CVirtualPreset_item::SetBinary(section.FindOrAddItem(key), bytes.data(), static_cast<int>(bytes.size()));
}

bool IsHead(const std::string& key) {
    return std::any_of(std::begin(kHead), std::end(kHead), [&](const char* head) { return EqualNoCase(key, head); });
}

void CopyItems(CVirtualPreset_SectionContainer& from, CVirtualPreset_SectionContainer& to) {
    for (int i = 0; i < from.GetItemCount(); ++i) {
        const CVirtualPreset_item* const item = from.GetItem(i);
        if (IsHead(item->GetKey())) continue;
        CVirtualPreset_item::SetValue(to.FindOrAddItem(item->GetKey().c_str()),
                                      CVirtualPreset_item::GetValueText(item));
    }
}

// The keys, when the password is the right one and nothing was changed.
std::optional<Keys> Verify(CVirtualPreset_section& section, const std::string& password) {
    const Bytes salt = ReadBinary(section, kSalt);
    if (password.empty() || salt.size() != kSaltBytes) return std::nullopt;
    const std::optional<Keys> keys = DeriveKeys(password, salt);
    if (!keys) return std::nullopt;
    const Bytes check = ReadBinary(section, kCheck), expected = Sign(*keys, salt, ReadBinary(section, kData));
    return NfProtectedPreset::SameSecret(std::as_bytes(std::span(check)), std::as_bytes(std::span(expected)))
               ? keys
               : std::nullopt;
}

}  // namespace

namespace NfProtectedPreset {

bool IsEncrypted(CVirtualPreset_file& file, const char* section) {
    return CVirtualPreset_item::GetInt(file.FindItem(section, kMark)) != 0;
}

bool CanDecrypt(CVirtualPreset_file& file, const char* section, const std::string& password) {
    CVirtualPreset_section* const found = file.FindSection(section);
    return found && Verify(*found, password);
}

bool Encrypt(CVirtualPreset_file& file, const char* section, const std::string& password) {
    CVirtualPreset_section* const found = file.FindSection(section);
    if (!found || password.empty()) return false;
    CVirtualPreset_file secret;
    CopyItems(*found, secret);
    const std::string text = secret.GetText();
    ZlibUtility zlib;
    if (!zlib.Compress(text.data(), static_cast<int>(text.size()))) return false;
    if (zlib.GetOutputLength() > static_cast<int>(CEncryption::kMaxDataBytes)) return false;

    Bytes salt(kSaltBytes);
    platform::RandomBytes(salt);
    const std::optional<Keys> keys = DeriveKeys(password, salt);
    CEncryption encryption;
    if (!keys || !encryption.SetKey(keys->encryption.data(), 8 * kKeyBytes) ||
        !encryption.Encrypt(zlib.GetOutput(), static_cast<size_t>(zlib.GetOutputLength()))) {
        return false;
    }
    const Bytes data(encryption.GetEncrypted(), encryption.GetEncrypted() + encryption.GetEncryptedLength());
    for (int i = 0; i < secret.GetItemCount(); ++i) found->RemoveItem(secret.GetItem(i)->GetKey().c_str());
    CVirtualPreset_item::SetInt(found->FindOrAddItem("pp_protected"), 1);
    CVirtualPreset_item::SetInt(found->FindOrAddItem(kMark), 1);
    WriteBinary(*found, kSalt, salt);
    WriteBinary(*found, kData, data);
    WriteBinary(*found, kCheck, Sign(*keys, salt, data));
    return true;
}

bool Decrypt(CVirtualPreset_file& file, const char* section, const std::string& password) {
    CVirtualPreset_section* const found = file.FindSection(section);
    const std::optional<Keys> keys = found ? Verify(*found, password) : std::nullopt;
    if (!keys) return false;
    const Bytes data = ReadBinary(*found, kData);
    CEncryption encryption;
    ZlibUtility zlib;
    zlib.SetMaxOutput(kMaxTextBytes);
    CVirtualPreset_file secret;
    if (!encryption.SetKey(keys->encryption.data(), 8 * kKeyBytes) || !encryption.Decrypt(data.data(), data.size()) ||
        !zlib.Decompress(encryption.GetDecrypted(), static_cast<int>(encryption.GetDecryptedLength())) ||
        !secret.LoadFromMemory(reinterpret_cast<const char*>(zlib.GetOutput()), zlib.GetOutputLength())) {
        return false;
    }
    CopyItems(secret, *found);
    for (const char* const key : {kMark, kSalt, kData, kCheck}) found->RemoveItem(key);
    CVirtualPreset_item::SetInt(found->FindOrAddItem("pp_protected"), 1);  // anybody can change what is not encrypted
    return true;
}

bool SameSecret(std::span<const std::byte> entered, std::span<const std::byte> secret) {
    if (secret.empty()) return false;
    auto difference = static_cast<std::byte>(entered.size() != secret.size());
    for (size_t i = 0; i < entered.size(); ++i) difference |= entered[i] ^ secret[i % secret.size()];
    return difference == std::byte{0};
}

}  // namespace NfProtectedPreset
