#pragma once

#include <cstddef>
#include <span>
#include <string>

class CVirtualPreset_file;

// The protected form of a preset: the section keeps its head (name, author, tags, description, factory mark),
// everything else stands encrypted in it. Whoever has the password can use the preset, whoever changes a digit spoils
// it.
namespace NfProtectedPreset {

bool IsEncrypted(CVirtualPreset_file& file, const char* section);
[[nodiscard]] bool CanDecrypt(CVirtualPreset_file& file, const char* section, const std::string& password);
// False, and nothing has changed: no password, or more than fits (64 KiB when packed).
[[nodiscard]] bool Encrypt(CVirtualPreset_file& file, const char* section, const std::string& password);
// False, and nothing has changed: another password, or a damaged file.
[[nodiscard]] bool Decrypt(CVirtualPreset_file& file, const char* section, const std::string& password);

// Takes the same time wherever the two differ. An empty secret equals nothing.
[[nodiscard]] bool SameSecret(std::span<const std::byte> entered, std::span<const std::byte> secret);

}  // namespace NfProtectedPreset
