#include "platform/system/Secrets.h"

#include <array>
#include <cstring>
#include <vector>

#include <fcntl.h>
#include <sodium.h>
#include <sys/stat.h>
#include <unistd.h>

#include "platform/files/File.h"
#include "platform/text/ErrorNumbers.h"
#include "platform/text/TextCodec.h"

namespace platform {
namespace {

constexpr std::string_view kMark = "sealed1:";
constexpr int kEncoding = sodium_base64_VARIANT_URLSAFE_NO_PADDING;  // without "=", which settings files could misread

// Before it other threads must not use the library.
bool IsReady() {
    static const bool ready = sodium_init() >= 0;
    return ready;
}

using Key = std::array<uint8_t, crypto_secretbox_KEYBYTES>;

bool ReadKey(const std::string& path, Key& key) {
    const int fd = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    if (fd < 0) return false;
    const bool isWhole = read(fd, key.data(), key.size()) == static_cast<ssize_t>(key.size());
    close(fd);
    return isWhole;
}

// Several programs may start at once for the first time: the first key that gets the name counts for all.
void MakeKeyFile(const std::string& path) {
    if (!MakeFolders(path.substr(0, path.rfind('/')))) return;
    std::string newPath = path + ".XXXXXX";
    const int fd = mkostemp(newPath.data(), O_CLOEXEC);  // readable by this user only
    if (fd < 0) return;
    Key key;
    RandomBytes(key);
    if (write(fd, key.data(), key.size()) == static_cast<ssize_t>(key.size()) && fsync(fd) == 0) {
        [[maybe_unused]] const int taken = link(newPath.c_str(), path.c_str());
    }
    WipeMemory(key);
    close(fd);
    unlink(newPath.c_str());
}

// A key that is damaged is left alone: making another one would lose every stored password for good.
bool GetKey(Key& key) {
    const std::string path = NativePath(InstallationKeyPath());
    if (access(path.c_str(), F_OK) != 0) MakeKeyFile(path);
    if (ReadKey(path, key)) return true;
    SetLastError(kErrorAccessDenied);
    return false;
}

}  // namespace

void RandomBytes(std::span<uint8_t> buffer) {
    (void)IsReady();
    randombytes_buf(buffer.data(), buffer.size());
}

void WipeMemory(std::span<uint8_t> buffer) {
    sodium_memzero(buffer.data(), buffer.size());
}

std::optional<std::string> ProtectText(std::string_view secret) {
    Key key;
    if (!IsReady() || !GetKey(key)) return {};
    std::vector<uint8_t> box(crypto_secretbox_NONCEBYTES + crypto_secretbox_MACBYTES + secret.size());
    RandomBytes(std::span(box).first(crypto_secretbox_NONCEBYTES));
    crypto_secretbox_easy(box.data() + crypto_secretbox_NONCEBYTES, reinterpret_cast<const uint8_t*>(secret.data()),
                          secret.size(), box.data(), key.data());
    WipeMemory(key);

    std::string text(sodium_base64_ENCODED_LEN(box.size(), kEncoding), '\0');
    sodium_bin2base64(text.data(), text.size(), box.data(), box.size(), kEncoding);
    text.pop_back();  // the zero at the end
    return std::string(kMark) + text;
}

std::optional<std::string> UnprotectText(std::string_view stored) {
    if (!IsReady() || !IsProtectedText(stored)) return {};
    stored.remove_prefix(kMark.size());
    if (stored.empty()) return {};
    std::vector<uint8_t> box(stored.size());
    size_t size = 0;
    const bool isDecoded = sodium_base642bin(box.data(), box.size(), stored.data(), stored.size(), nullptr, &size,
                                             nullptr, kEncoding) == 0;
    constexpr size_t kOverhead = crypto_secretbox_NONCEBYTES + crypto_secretbox_MACBYTES;
    Key key;
    if (!isDecoded || size < kOverhead || !GetKey(key)) return {};
    std::string secret(size - kOverhead, '\0');
    const int result =
        crypto_secretbox_open_easy(reinterpret_cast<uint8_t*>(secret.data()), box.data() + crypto_secretbox_NONCEBYTES,
                                   size - crypto_secretbox_NONCEBYTES, box.data(), key.data());
    WipeMemory(key);
    return result == 0 ? std::optional(secret) : std::nullopt;
}

std::string InstallationKeyPath() {
    return TextFromName(NativePath(UserDataFolder() + "/corvex/installation.key"));  // as its folder is really written
}

bool IsProtectedText(std::string_view stored) {
    return stored.starts_with(kMark);
}

}  // namespace platform
