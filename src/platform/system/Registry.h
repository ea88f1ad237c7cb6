#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

// Small facts that several processes share and poll (run counts, flags, hardware choices). Keys form a tree
// ("SOFTWARE\\ZiVudidu"), names ignore case. Every write is whole and at once visible to all processes. Volatile keys
// and all below them are gone after a reboot, but not after a restart of a program.
namespace platform {

enum class RegistryRoot { LocalMachine, CurrentUser };

using RegistryValue = std::variant<uint32_t, uint64_t, std::string, std::vector<std::string>, std::vector<uint8_t>>;

struct RegistryKey {
    RegistryRoot root = RegistryRoot::CurrentUser;
    std::string path;
};

// Makes the key with all missing levels; an existing key keeps its kind. False when the store cannot be written.
[[nodiscard]] bool CreateRegistryKey(const RegistryKey& key, bool isVolatile);
bool RegistryKeyExists(const RegistryKey& key);
[[nodiscard]] bool DeleteRegistryKey(const RegistryKey& key);  // with everything below

std::optional<RegistryValue> ReadRegistryValue(const RegistryKey& key, std::string_view name);
[[nodiscard]] bool WriteRegistryValue(const RegistryKey& key, std::string_view name, const RegistryValue& value);

std::vector<std::string> ListRegistryValues(const RegistryKey& key);

// The folders that hold the store, for tests; the volatile one is on a tmpfs by default.
void SetRegistryFolders(const std::string& lasting, const std::string& volatileFolder);

// --- Idle: no program switches these on ---

[[nodiscard]] bool DeleteRegistryValue(const RegistryKey& key, std::string_view name);
std::vector<std::string> ListRegistryKeys(const RegistryKey& key);

}  // namespace platform
