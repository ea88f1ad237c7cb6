#include "nfprocbase/backup/BackupPasswords.h"

#include <algorithm>
#include <functional>
#include <sstream>

#include "newframeworklib/settings/NfStoredValue.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "nfcommonlib/data/encodings/PhraseCipher.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace {

using Place = std::vector<std::string>;
using Item = CVirtualPreset_item;

bool Parse(const BackupFile& settings, CVirtualPreset_file& file) {
    file.ConstructEmpty();
    return file.LoadFromMemory(settings.content.data(), static_cast<int>(settings.content.size()));
}

// Removes the items for which the call answers true.
void RemoveItems(CVirtualPreset_SectionContainer& section, Place place,
                 const std::function<bool(const Place& place, const std::string& value)>& takes) {
    place.emplace_back();
    for (int i = section.GetItemCount() - 1; i >= 0; --i) {
        const Item* const item = section.GetItem(i);
        place.back() = item->GetKey();
        if (takes(place, Item::GetValueText(item))) section.RemoveItem(place.back().c_str());
    }
    for (int i = 0; i < section.GetSectionCount(); ++i) {
        place.back() = section.GetSection(i)->GetName();
        RemoveItems(*section.GetSection(i), place, takes);
    }
}

}  // namespace

void CBackupPasswords::TakeFrom(BackupFile& settings, const std::vector<std::string>& passwordKeys) {
    CVirtualPreset_file file;
    if (!Parse(settings, file)) return;
    RemoveItems(file, {settings.name}, [&](const Place& place, const std::string& value) {
        const auto isItsKey = [&](const std::string& key) { return WildcardMatchNoCase(key, place.back()); };
        if (!NfIsProtectedPassword(value) && std::ranges::none_of(passwordKeys, isItsKey)) return false;
        const std::optional<std::string> password = NfReadStoredPassword(value);
        entries_.push_back({place, password.value_or(value), password.has_value()});
        return true;
    });
    settings.content = file.GetText();
}

void CBackupPasswords::GiveTo(BackupFile& settings) const {
    CVirtualPreset_file file;
    if (!Parse(settings, file)) return;
    for (const Entry& entry : entries_) {
        if (!EqualNoCase(entry.place.front(), settings.name)) continue;
        CVirtualPreset_SectionContainer* section = &file;
        for (size_t i = 1; section && i + 1 < entry.place.size(); ++i) {
            section = section->FindOrAddSection(entry.place[i].c_str());
        }
        Item* const item = section ? section->FindOrAddItem(entry.place.back().c_str()) : nullptr;
        if (!Item::GetValueText(item).empty()) continue;
        const std::optional<std::string> stored = entry.isClear ? NfProtectPassword(entry.value) : entry.value;
        if (stored) Item::SetValue(item, *stored);
    }
    settings.content = file.GetText();
}

// A line for each password: the parts of its place and its value, each behind a "=" and with a blank after it.
std::optional<std::string> CBackupPasswords::Seal(const std::string& passPhrase) const {
    std::string text;
    for (const Entry& entry : entries_) {
        if (!entry.isClear) continue;
        for (const std::string& part : entry.place) text += "=" + UrlEncode(part) + " ";
        text += "=" + UrlEncode(entry.value) + " \n";
    }
    return EncryptWithPhrase(text, passPhrase);
}

bool CBackupPasswords::Unseal(std::string_view sealed, const std::string& passPhrase) {
    const std::optional<std::string> text = DecryptWithPhrase(sealed, passPhrase);
    if (!text) return false;
    std::istringstream lines(*text);
    for (std::string line; std::getline(lines, line);) {
        Entry entry;
        std::istringstream parts(line);
        for (std::string part; parts >> part;) entry.place.push_back(UrlDecode(part.substr(1)));
        if (entry.place.size() < 3) continue;
        entry.value = entry.place.back();
        entry.place.pop_back();
        std::erase_if(entries_,
                      [&](const Entry& old) { return std::ranges::equal(old.place, entry.place, EqualNoCase); });
        entries_.push_back(std::move(entry));
    }
    return true;
}
