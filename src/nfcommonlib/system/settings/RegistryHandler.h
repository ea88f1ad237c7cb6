#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "platform/system/Registry.h"
#include "platform/threads/NamedObjects.h"

inline constexpr uint32_t kRegistryReadAccess = 0x20019;
inline constexpr uint32_t kRegistryFullAccess = 0xF003F;

// An open key of the registry, with typed values. It belongs to one thread at a time. Without an open key reads give
// their defaults and writes fail.
class CRegistryHandler {
public:
    CRegistryHandler() = default;
    virtual ~CRegistryHandler() = default;
    CRegistryHandler(const CRegistryHandler&) = delete;
    CRegistryHandler& operator=(const CRegistryHandler&) = delete;

    // For keys opened later.
    void SetRootKey(platform::RegistryRoot root) { rootKey_ = root; }  // the user's at first
    void SetVolatile(bool isVolatile) { volatile_ = isVolatile; }      // new keys are gone after a reboot

    // Below the parent's open key or, without one, below the root key. Makes the key when it is missing.
    [[nodiscard]] bool OpenKey(const CRegistryHandler* parent, const std::string& subKey);
    void Close();
    bool IsOpen() const { return key_.has_value(); }

    int32_t ReadDword(const std::string& name, int32_t defaultValue) const;
    bool ReadString(const std::string& name, std::string& out) const;

    bool WriteDword(const std::string& name, int32_t value);
    bool WriteString(const std::string& name, const std::string& text);

    // True only when the value was another one and has been written.
    bool WriteDwordIfChanged(const std::string& name, int32_t value);

    // One value of any key, which is not made. False leaves the number as it is and empties the text.
    static bool ReadDwordAt(platform::RegistryRoot root, const std::string& subKey, const std::string& name,
                            int32_t& out);
    static bool ReadStringAt(platform::RegistryRoot root, const std::string& subKey, const std::string& name,
                             std::string& out);

    // --- Idle: no program switches these on ---
    // The first free one of "name", "name (2)" ... "name (256)", held until it is closed, so that copies of a program
    // that run together each have a key of their own.
    [[nodiscard]] bool OpenUniqueKey(const CRegistryHandler* parent, const std::string& name);
    void AttachKey(const platform::RegistryKey& key);

    // Appends; an empty list clears.
    bool ReadMultiString(const std::string& name, std::vector<std::string>& out) const;
    // Without storedBytes the value must have exactly this length, with it at most this one.
    bool ReadBinary(const std::string& name, void* buffer, size_t bytes, size_t* storedBytes = nullptr) const;
    size_t GetBinarySize(const std::string& name) const;
    bool WriteBinary(const std::string& name, const void* data, size_t bytes);
    bool WriteStringIfChanged(const std::string& name, const std::string& text);
    void SetAccessRights(uint32_t mask) { access_ = mask; }  // full at first; read access opens what exists
    void SetExtraAccessFlags(uint32_t bits) { extraAccess_ = bits; }
    const std::string& GetSubKeyName() const { return subKeyName_; }

private:
    platform::RegistryKey KeyBelow(const CRegistryHandler* parent, const std::string& subKey) const;
    bool OpenOrMake(const platform::RegistryKey& key, const std::string& subKey);
    bool Write(const std::string& name, const platform::RegistryValue& value);

    platform::RegistryRoot rootKey_ = platform::RegistryRoot::CurrentUser;
    std::optional<platform::RegistryKey> key_;
    std::string subKeyName_;
    uint32_t access_ = kRegistryFullAccess;
    uint32_t extraAccess_ = 0;
    bool volatile_ = false;
    platform::CUniqueName uniqueName_;  // of a key opened by OpenUniqueKey
};
