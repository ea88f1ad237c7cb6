#include "update/Signature.h"

#include <memory>

#include <openssl/evp.h>

#include "nfcommonlib/system/files/ProgramFolders.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "platform/files/File.h"
#include "platform/files/FileRights.h"
#include "platform/text/ErrorNumbers.h"

namespace update {
namespace {

constexpr std::string_view kMark = "CVXSIGN1";
constexpr size_t kSignatureBytes = 64;

using Key = std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)>;
using Context = std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)>;

const unsigned char* BytesOf(std::string_view text) {
    return reinterpret_cast<const unsigned char*>(text.data());
}
unsigned char* RoomOf(std::string& text) {
    return reinterpret_cast<unsigned char*>(text.data());
}

bool IsSignedBy(std::string_view file, std::string_view publicKey) {
    const std::string_view content = GetSignedContent(file);
    const Key key(EVP_PKEY_new_raw_public_key(EVP_PKEY_ED25519, nullptr, BytesOf(publicKey), publicKey.size()),
                  EVP_PKEY_free);
    const Context context(EVP_MD_CTX_new(), EVP_MD_CTX_free);
    return !content.empty() && key && context &&
           EVP_DigestVerifyInit(context.get(), nullptr, nullptr, nullptr, key.get()) == 1 &&
           EVP_DigestVerify(context.get(), BytesOf(file.substr(content.size())), kSignatureBytes, BytesOf(content),
                            content.size()) == 1;
}

}  // namespace

std::string GetInstalledKeyPath() {
    return GetModuleFolder() + "update_key.pub";
}

bool CheckSignature(std::string_view file, const std::string& keyPath, std::string& error) {
    const std::string key = platform::ReadWholeFile(keyPath, kKeyBytes).value_or("");
    if (key.size() != kKeyBytes) {
        error = "No update key installed";
        return false;
    }
    if (IsSignedBy(file, key)) return true;
    error = "Signature invalid";
    return false;
}

bool StoreIfSigned(std::string_view file, const std::string& keyPath, const std::string& targetPath,
                   std::string& error) {
    if (!CheckSignature(file, keyPath, error)) return false;
    std::string folder;
    SplitPath(targetPath, &folder, nullptr);
    if (platform::MakeFolderPrivate(folder) && platform::WriteWholeFile(targetPath, file) &&
        platform::MakeExecutable(targetPath)) {
        return true;
    }
    error = FormatString("Error writing file %s (%zu bytes)", targetPath.c_str(), file.size());
    return false;
}

bool CopyIfSigned(const std::string& path, const std::string& keyPath, const std::string& targetPath,
                  std::string& error) {
    const std::optional<std::string> file = platform::ReadWholeFile(path, kMaxFileBytes);
    if (file) return StoreIfSigned(*file, keyPath, targetPath, error);
    error = "Error reading file: " + platform::ErrorText(platform::LastError());
    return false;
}

std::string_view GetSignedContent(std::string_view file) {
    constexpr size_t kTrailerBytes = kSignatureBytes + kMark.size();
    if (file.size() < kTrailerBytes || !file.ends_with(kMark)) return {};
    return file.substr(0, file.size() - kTrailerBytes);
}

// --- Idle: no program switches these on ---

std::optional<KeyPair> MakeKeyPair() {
    const Key key(EVP_PKEY_Q_keygen(nullptr, nullptr, "ED25519"), EVP_PKEY_free);
    KeyPair pair{std::string(kKeyBytes, '\0'), std::string(kKeyBytes, '\0')};
    size_t bytes = kKeyBytes;
    const bool isMade = key && EVP_PKEY_get_raw_private_key(key.get(), RoomOf(pair.secretKey), &bytes) == 1 &&
                        EVP_PKEY_get_raw_public_key(key.get(), RoomOf(pair.publicKey), &bytes) == 1;
    return isMade ? std::optional(pair) : std::nullopt;
}

std::optional<std::string> Sign(std::string content, std::string_view secretKey) {
    const Key key(EVP_PKEY_new_raw_private_key(EVP_PKEY_ED25519, nullptr, BytesOf(secretKey), secretKey.size()),
                  EVP_PKEY_free);
    const Context context(EVP_MD_CTX_new(), EVP_MD_CTX_free);
    std::string signature(kSignatureBytes, '\0');
    size_t bytes = signature.size();
    const bool isSigned =
        key && context && EVP_DigestSignInit(context.get(), nullptr, nullptr, nullptr, key.get()) == 1 &&
        EVP_DigestSign(context.get(), RoomOf(signature), &bytes, BytesOf(content), content.size()) == 1;
    if (!isSigned) return std::nullopt;
    content.append(signature).append(kMark);
    return content;
}

}  // namespace update
