#include "farview/launcher/ConnectionStore.h"

#include <algorithm>
#include <utility>

#include "farview/base/StoredPassword.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "platform/files/File.h"

namespace farview {
namespace {

using StoredItem = CVirtualPreset_item;
using Bytes = std::vector<uint8_t>;

// The keys under which an entry of the list, or the launcher's fields, keep their texts.
struct TextKeys {
    const char *host, *name, *password;
};
constexpr TextKeys kEntryKeys = {"Host", "Name", "Password"};
constexpr TextKeys kFieldKeys = {"edit_host", "edit_name", "edit_password"};

CConnectionItem ReadItem(CVirtualPreset_section& section, const TextKeys& keys) {
    const auto text = [&](const char* key) { return StoredItem::GetValueText(section.FindItem(key)); };
    const auto choice = [&](const char* key, int highest) {
        const int value = StoredItem::GetInt(section.FindItem(key));
        return value >= 0 && value <= highest ? value : 0;
    };
    const std::optional<std::string> password = ReadStoredPassword(text(keys.password));
    CConnectionItem item = {.name = text(keys.name),
                            .host = text(keys.host),
                            .password = password.value_or(""),
                            .audioMode = static_cast<AudioMode>(choice("AudioMode", 3)),
                            .connectionMode = static_cast<ConnectionMode>(choice("ConnectionMode", 1)),
                            .storedPassword = text(keys.password)};
    item.product.SerializeInFromString(text("Product"));
    return item;
}

// False when the password could not be encrypted.
bool WriteItem(CVirtualPreset_section& section, const TextKeys& keys, CConnectionItem& item) {
    const bool isWhole = StorePassword(item.storedPassword, item.password);
    StoredItem::SetValue(section.FindOrAddItem(keys.host), item.host);
    StoredItem::SetValue(section.FindOrAddItem(keys.name), item.name);
    StoredItem::SetValue(section.FindOrAddItem(keys.password), item.storedPassword);
    StoredItem::SetInt(section.FindOrAddItem("AudioMode"), static_cast<int>(item.audioMode));
    StoredItem::SetInt(section.FindOrAddItem("ConnectionMode"), static_cast<int>(item.connectionMode));
    return isWhole;
}

template <class Value>
Value ReadValue(const platform::RegistryKey& key, const std::string& name) {
    const std::optional<platform::RegistryValue> value = platform::ReadRegistryValue(key, name);
    return value && std::holds_alternative<Value>(*value) ? std::get<Value>(*value) : Value();
}

std::string SuffixOf(const std::string& key) {
    return key.empty() ? "" : "_" + key;
}

}  // namespace

CConnectionStore::CConnectionStore(const Program& program)
    : file_(program.GetChosenSettingsFile()),
      lockPath_(IsFileMode() ? file_ : program.homeFolder + "connections"),
      dumpPath_(GetOptionString(program.options, "dump")),
      key_{platform::RegistryRoot::CurrentUser, "SOFTWARE\\" + program.displayName},
      valueSuffix_(SuffixOf(GetOptionString(program.options, "key"))) {
    if (IsFileMode()) {
        text_.ConstructFromPath(file_.c_str());
        windowFile_.ConstructFromPath((program.homeFolder + "MainWindow.ini").c_str());
        windowFile_.Load();
    }
    ReloadSettings();
}

// --- Reading ---------------------------------------------------------------------------------------------------------

bool CConnectionStore::ReloadSettings() {
    if (!(IsFileMode() ? text_.Load() : LoadFromRegistry())) return false;
    ConnectionList theirs = LoadItemList();
    const ConnectionList before = std::exchange(items, MergeConnections(stored_, items, theirs));
    stored_ = std::move(theirs);
    return items != before;
}

// The stamp is written after the text and read before it, so a text is never taken for newer than it is.
bool CConnectionStore::LoadFromRegistry() {
    const auto revision = ReadValue<uint32_t>(key_, "Timestamp" + valueSuffix_);
    if (std::exchange(revision_, revision) == revision) return false;
    const auto bytes = ReadValue<Bytes>(key_, "Data" + valueSuffix_);
    const std::string text(bytes.begin(), bytes.end());
    if (!dumpPath_.empty()) (void)!platform::WriteWholeFile(dumpPath_, text);
    return !text.empty() && text_.LoadFromMemory(text.data(), static_cast<int>(text.size()));
}

ConnectionList CConnectionStore::LoadItemList() {
    ConnectionList list;
    CVirtualPreset_section* const section = text_.FindSection("ItemList");
    hasClearPassword_ = false;
    for (int i = 0; section && i < section->GetSectionCount(); ++i) {
        CVirtualPreset_section& entry = *section->GetSection(i);
        const std::string& password = list.emplace_back(ReadItem(entry, kEntryKeys)).password;
        hasClearPassword_ |=
            !password.empty() && password == StoredItem::GetValueText(entry.FindItem(kEntryKeys.password));
    }
    return list;
}

CVirtualPreset_SectionContainer& CConnectionStore::GetWindowSettings() {
    if (IsFileMode()) return GetMain();
    return text_;
}

UiState CConnectionStore::RestoreUiState() {
    CVirtualPreset_section& main = GetMain();
    return {StoredItem::GetInt(main.FindItem("TouchMode2"), -1), ReadItem(main, kFieldKeys)};
}

// --- Writing ---------------------------------------------------------------------------------------------------------

bool CConnectionStore::Save(const UiState& state, const std::function<void()>& saveWindow) {
    const platform::CFileLock lock(lockPath_);
    ReloadSettings();
    if (saveWindow) saveWindow();
    hasSavedPasswords_ = true;
    if (items != stored_ || hasClearPassword_ || !text_.HasSection("ItemList")) SaveItemList();
    SaveUiState(state);
    if (!(IsFileMode() ? text_.Save() : SaveToRegistry())) return false;
    stored_ = items;
    hasClearPassword_ = false;
    return (!IsFileMode() || windowFile_.Save()) && hasSavedPasswords_;
}

bool CConnectionStore::SaveToRegistry() {
    const std::string text = text_.GetText();
    const uint32_t revision = revision_.value_or(0) + 1;
    const bool isWritten = platform::CreateRegistryKey(key_, false) &&
                           platform::WriteRegistryValue(key_, "Data" + valueSuffix_, Bytes(text.begin(), text.end())) &&
                           platform::WriteRegistryValue(key_, "Timestamp" + valueSuffix_, revision);
    if (isWritten) revision_ = revision;
    return isWritten;
}

void CConnectionStore::SaveItemList() {
    CVirtualPreset_section& list = *text_.FindOrAddSection("ItemList");
    list.RemoveAll();
    int i = 0;
    for (CConnectionItem& item : items) {
        CVirtualPreset_section& entry = *list.FindOrAddSection(FormatString("Item%i", i++).c_str());
        hasSavedPasswords_ &= WriteItem(entry, kEntryKeys, item);
        StoredItem::SetValue(entry.FindOrAddItem("Product"), item.product.SerializeOutAsString());
    }
}

// The controls know nothing of a stored password. It goes with its engine.
void CConnectionStore::SaveUiState(const UiState& state) {
    CVirtualPreset_section& main = GetMain();
    StoredItem::SetInt(main.FindOrAddItem("TouchMode2"), state.controlMode);
    const CConnectionItem before = ReadItem(main, kFieldKeys);
    CConnectionItem fields = state.fields;
    fields.storedPassword = before.host == fields.host ? before.storedPassword : "";
    hasSavedPasswords_ &= WriteItem(main, kFieldKeys, fields);
}

}  // namespace farview
