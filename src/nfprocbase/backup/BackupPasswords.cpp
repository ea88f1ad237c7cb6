#include "nfprocbase/backup/BackupPasswords.h"

#include <algorithm>
#include <functional>
#include <sstream>

#include "newframeworklib/settings/NfSavedValue.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "nfcommonlib/data/encodings/PhraseCipher.h"
#include "nfcommonlib/net/MaskLogins.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace {

using Place = std::vector<std::string>;
using Item = CVirtualPreset_item;

bool Parse(const BackupFile& settings, CVirtualPreset_file& file) {
    file.ConstructEmpty();
    return file.LoadFromMemory(settings.content.data(), static_cast<int>(settings.content.size()));
}

// Gives the items the values that the call answers, and removes those for which it answers none.
void ChangeItems(
    CVirtualPreset_SectionContainer& section, Place place,
    const std::function<std::optional<std::string>(const Place& place, const std::string& value)>& change) {
    place.emplace_back();
    for (int i = section.GetItemCount() - 1; i >= 0; --i) {
        Item* const item = section.GetItem(i);
        const std::string before = Item::GetValueText(item);
        place.back() = item->GetKey();
        const std::optional<std::string> after = change(place, before);
        if (!after) {
            section.RemoveItem(place.back().c_str());
        } else if (*after != before) {
            Item::SetValue(item, *after);
        }
    }
    for (int i = 0; i < section.GetSectionCount(); ++i) {
        place.back() = section.GetSection(i)->GetName();
        ChangeItems(*section.GetSection(i), place, change);
    }
}

// Also when another engine made the backup, whose files begin with its own name.
bool IsSameFile(const std::string& a, const std::string& b) {
    return EqualNoCase(GetBackupFilePart(a), GetBackupFilePart(b));
}

bool IsSamePlace(const Place& a, const Place& b) {
    return IsSameFile(a.front(), b.front()) &&
           std::ranges::equal(a.begin() + 1, a.end(), b.begin() + 1, b.end(), EqualNoCase);
}

}  // namespace

NfSecret CBackupPasswords::KindOf(const std::string& key) const {
    const auto secret =
        std::ranges::find_if(secrets_, [&](const BackupSecret& known) { return WildcardMatchNoCase(known.key, key); });
    return secret != secrets_.end() ? secret->kind : NfSecret::None;
}

void CBackupPasswords::TakeFrom(BackupFile& settings) {
    CVirtualPreset_file file;
    if (!Parse(settings, file)) return;
    const size_t before = entries_.size();
    ChangeItems(file, {settings.name}, [&](const Place& place, const std::string& value) -> std::optional<std::string> {
        const NfSecret kind = NfIsProtectedPassword(value) ? NfSecret::Password : KindOf(place.back());
        const std::string masked = MaskLogins(value);
        if (kind == NfSecret::None || (kind == NfSecret::Login && masked == value)) return value;
        // One that is protected is unreadable when it comes from elsewhere; empty and old clear ones read as they are.
        const std::optional<std::string> clear = kind == NfSecret::Password ? NfReadSavedPassword(value) : value;
        entries_.push_back({place, clear.value_or(value), kind, clear.has_value()});
        return kind == NfSecret::Login ? std::optional(masked) : std::nullopt;
    });
    if (entries_.size() > before) settings.content = file.GetText();
}

void CBackupPasswords::GiveTo(BackupFile& settings) const {
    CVirtualPreset_file file;
    if (!Parse(settings, file)) return;
    bool isChanged = false;
    for (const Entry& entry : entries_) {
        if (!IsSameFile(entry.place.front(), settings.name)) continue;
        CVirtualPreset_SectionContainer* section = &file;
        for (size_t i = 1; section && i + 1 < entry.place.size(); ++i) {
            section = section->FindOrAddSection(entry.place[i].c_str());
        }
        Item* const item = section ? section->FindOrAddItem(entry.place.back().c_str()) : nullptr;
        const std::string left = entry.kind == NfSecret::Login ? MaskLogins(entry.value) : "";
        if (Item::GetValueText(item) != left) continue;
        const bool isBound = entry.kind == NfSecret::Password && entry.isClear;
        const std::optional<std::string> stored = isBound ? NfProtectPassword(entry.value) : entry.value;
        if (stored) Item::SetValue(item, *stored);
        isChanged = true;
    }
    if (isChanged) settings.content = file.GetText();
}

void CBackupPasswords::ListMissingLogins(const BackupFile& settings, std::set<std::string>& addresses) const {
    CVirtualPreset_file file;
    if (!Parse(settings, file)) return;
    ChangeItems(file, {settings.name}, [&](const Place& place, const std::string& value) {
        if (KindOf(place.back()) != NfSecret::Login) return value;
        for (const std::string& address : SplitString(value, ' ')) {
            if (address.find("***@") != std::string::npos) addresses.insert(address);
        }
        return value;
    });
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
        if (const NfSecret kind = KindOf(entry.place.back()); kind != NfSecret::None) entry.kind = kind;
        std::erase_if(entries_, [&](const Entry& old) { return IsSamePlace(old.place, entry.place); });
        entries_.push_back(std::move(entry));
    }
    return true;
}
