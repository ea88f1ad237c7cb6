#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

// Nothing that was uploaded or found on a medium runs before it has passed here. A signed file is its content, an
// Ed25519 signature of that content (64 bytes) and the word "CVXSIGN1". Keys are 32 raw bytes; none is shipped, so a
// station takes no software until its owner has installed a public key.
namespace update {

inline constexpr size_t kKeyBytes = 32;
inline constexpr size_t kMaxFileBytes = 128 << 20;

// "update_key.pub" beside the running program.
std::string GetInstalledKeyPath();

// False with "No update key installed" or "Signature invalid". Check the bytes that will run, not a file that somebody
// else can still exchange: see StoreIfSigned.
[[nodiscard]] bool CheckSignature(std::string_view file, const std::string& keyPath, std::string& error);

// Checks the signature and writes these very bytes as a program that only this user can reach.
[[nodiscard]] bool StoreIfSigned(std::string_view file, const std::string& keyPath, const std::string& targetPath,
                                 std::string& error);

// The same for a file that somebody else could exchange after the check: only the copy may run.
[[nodiscard]] bool CopyIfSigned(const std::string& path, const std::string& keyPath, const std::string& targetPath,
                                std::string& error);

// The content of a signed file; empty for any other. Checks nothing.
std::string_view GetSignedContent(std::string_view file);

// --- Idle: no program switches these on; devtools/update_package signs with them ---

struct KeyPair {
    std::string secretKey, publicKey;
};
std::optional<KeyPair> MakeKeyPair();

// The signed file. None for a key that is none.
std::optional<std::string> Sign(std::string content, std::string_view secretKey);

}  // namespace update
