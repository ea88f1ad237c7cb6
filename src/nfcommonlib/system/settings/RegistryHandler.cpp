#include "nfcommonlib/system/settings/RegistryHandler.h"

#include <algorithm>
#include <cstring>

#include "nfcommonlib/text/StringHelpers.h"

namespace {

constexpr uint32_t kSetValueRight = 0x2;
constexpr int kMaxUniqueKeys = 256;

using Bytes = std::vector<uint8_t>;

template <class Type>
std::optional<Type> Read(const std::optional<platform::RegistryKey>& key, const std::string& name) {
    const auto value = key ? platform::ReadRegistryValue(*key, name) : std::nullopt;
    const Type* typed = value ? std::get_if<Type>(&*value) : nullptr;
    return typed ? std::optional(*typed) : std::nullopt;
}

}  // namespace

platform::RegistryKey CRegistryHandler::KeyBelow(const CRegistryHandler* parent, const std::string& subKey) const {
    if (!parent || !parent->key_) return {rootKey_, subKey};
    return {parent->key_->root, parent->key_->path.empty() ? subKey : parent->key_->path + '\\' + subKey};
}

bool CRegistryHandler::OpenOrMake(const platform::RegistryKey& key, const std::string& subKey) {
    // Opening an existing key is the common case and must not wait for others that write.
    if (!platform::RegistryKeyExists(key) && !platform::CreateRegistryKey(key, volatile_)) return false;
    key_ = key;
    subKeyName_ = subKey;
    return true;
}

bool CRegistryHandler::OpenKey(const CRegistryHandler* parent, const std::string& subKey) {
    const platform::RegistryKey key = KeyBelow(parent, subKey);
    const bool isParentOpen = !parent || parent->IsOpen();
    Close();
    return isParentOpen && OpenOrMake(key, subKey);
}

void CRegistryHandler::Close() {
    key_.reset();
    uniqueName_.Release();
}

int32_t CRegistryHandler::ReadDword(const std::string& name, int32_t defaultValue) const {
    return static_cast<int32_t>(Read<uint32_t>(key_, name).value_or(static_cast<uint32_t>(defaultValue)));
}

bool CRegistryHandler::ReadString(const std::string& name, std::string& out) const {
    const auto text = Read<std::string>(key_, name);
    if (text) out = text->c_str();  // up to its first zero
    return text.has_value();
}

bool CRegistryHandler::Write(const std::string& name, const platform::RegistryValue& value) {
    const bool mayWrite = ((access_ | extraAccess_) & kSetValueRight) != 0;
    return key_ && mayWrite && platform::WriteRegistryValue(*key_, name, value);
}

bool CRegistryHandler::WriteDword(const std::string& name, int32_t value) {
    return Write(name, static_cast<uint32_t>(value));
}

bool CRegistryHandler::WriteString(const std::string& name, const std::string& text) {
    return Write(name, text);
}

bool CRegistryHandler::WriteDwordIfChanged(const std::string& name, int32_t value) {
    return Read<uint32_t>(key_, name) != static_cast<uint32_t>(value) && WriteDword(name, value);
}

bool CRegistryHandler::ReadDwordAt(platform::RegistryRoot root, const std::string& subKey, const std::string& name,
                                   int32_t& out) {
    const auto number = Read<uint32_t>(platform::RegistryKey{root, subKey}, name);
    if (number) out = static_cast<int32_t>(*number);
    return number.has_value();
}

bool CRegistryHandler::ReadStringAt(platform::RegistryRoot root, const std::string& subKey, const std::string& name,
                                    std::string& out) {
    const auto text = Read<std::string>(platform::RegistryKey{root, subKey}, name);
    out = text ? text->c_str() : "";
    return text.has_value();
}

// --- Idle: no program switches these on ---

bool CRegistryHandler::OpenUniqueKey(const CRegistryHandler* parent, const std::string& name) {
    const platform::RegistryKey key = KeyBelow(parent, name);
    const bool isParentOpen = !parent || parent->IsOpen();
    Close();
    for (int i = 1; i <= kMaxUniqueKeys && isParentOpen; ++i) {
        const std::string suffix = i == 1 ? "" : FormatString(" (%i)", i);
        std::string lockName = key.path + suffix;
        std::replace(lockName.begin(), lockName.end(), '\\', '/');
        if (!uniqueName_.Acquire(lockName)) continue;
        if (OpenOrMake({key.root, key.path + suffix}, name + suffix)) return true;
        Close();
        return false;
    }
    return false;
}

void CRegistryHandler::AttachKey(const platform::RegistryKey& key) {
    Close();
    key_ = key;
}

bool CRegistryHandler::ReadMultiString(const std::string& name, std::vector<std::string>& out) const {
    const auto list = Read<std::vector<std::string>>(key_, name);
    if (!list) return false;
    if (list->empty()) out.clear();
    out.insert(out.end(), list->begin(), list->end());
    return true;
}

bool CRegistryHandler::ReadBinary(const std::string& name, void* buffer, size_t bytes, size_t* storedBytes) const {
    const auto stored = Read<Bytes>(key_, name);
    if (!stored) return false;
    if (storedBytes) *storedBytes = stored->size();
    if (storedBytes ? stored->size() > bytes : stored->size() != bytes) return false;
    if (!stored->empty()) std::memcpy(buffer, stored->data(), stored->size());
    return true;
}

size_t CRegistryHandler::GetBinarySize(const std::string& name) const {
    return Read<Bytes>(key_, name).value_or(Bytes()).size();
}

bool CRegistryHandler::WriteBinary(const std::string& name, const void* data, size_t bytes) {
    const auto* first = static_cast<const uint8_t*>(data);
    return Write(name, Bytes(first, first + bytes));
}

bool CRegistryHandler::WriteStringIfChanged(const std::string& name, const std::string& text) {
    return Read<std::string>(key_, name) != text && WriteString(name, text);
}
