#include "newframeworklib/presets/NfPresetFileManager.h"

#include <algorithm>
#include <set>
#include <tuple>

#include "newframeworklib/NfLog.h"
#include "newframeworklib/groups/NfParameterList.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/presets/NfPresetIO.h"
#include "newframeworklib/presets/NfPresetProtection.h"
#include "newframeworklib/presets/NfProtectedPreset.h"
#include "newframeworklib/tree/NfCoreDescriptor.h"
#include "newframeworklib/tree/NfObjectServer.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/SimpleMutex.h"
#include "nfcommonlib/threads/SimpleThread.h"
#include "platform/files/File.h"
#include "platform/text/TextCodec.h"

namespace {

constexpr size_t kMaxNameBytes = 200;
constexpr const char *kNameItem = "presetname", *kFactoryItem = "FactoryPreset", *kProtectedItem = "pp_protected";

std::string PlainName(const std::string& typed) {
    std::string name = TrimmedCopy(typed);
    SetPresetNameModifiedMark(name, false);
    return TrimmedCopy(name);
}

// Letters that Windows-1252 lacks would take five characters each.
std::string PlainFileName(const std::string& name) {
    return MakeSafeFileName(platform::TextInWindows1252(name));
}

}  // namespace

CNfPresetFileManager::CNfPresetFileManager(const CStringAbbr& managerTitle, const char* fileExtension,
                                           const char* section, const char* presetFolder)
    : CNfPresetManager(managerTitle), files_(std::make_unique<CVirtualPresetManager>(presetFolder)) {
    extension = fileExtension;
    sectionName = section;
    folder = presetFolder;
}

CNfPresetFileManager::~CNfPresetFileManager() = default;

void CNfPresetFileManager::SetUpFolder() {
    if (!platform::MakeFolders(files_->GetFolder())) {
        NfLog(kLogError, "The preset folder \"%s\" cannot be made", files_->GetFolder().c_str());
    }
}

// --- Names and files -------------------------------------------------------------------------------------------------

std::string CNfPresetFileManager::FileNameOf(const std::string& name) const {
    std::string safeName = PlainFileName(name);
    if (safeName.empty() || safeName == "." || safeName == ".." || safeName.size() > kMaxNameBytes) return {};
    const std::vector<CNfPresetEntry> entries = GetEntries();
    const auto isTaken = [&](const CNfPresetEntry& entry) { return EqualNoCase(entry.fileName, safeName); };
    while (std::ranges::any_of(entries, isTaken)) safeName += '_';
    return safeName + "." + extension;
}

bool CNfPresetFileManager::FindEntry(const std::string& name, CNfPresetEntry& out) const {
    const std::vector<CNfPresetEntry> entries = GetEntries();
    const auto find = [&](auto&& matches) {
        const auto found = std::find_if(entries.begin(), entries.end(), matches);
        if (found != entries.end()) out = *found;
        return found != entries.end();
    };
    const std::string safeName = MakeSafeFileName(name);
    return find([&](const CNfPresetEntry& entry) { return entry.name == name; }) ||
           find([&](const CNfPresetEntry& entry) { return EqualNoCase(entry.name, name); }) ||
           find([&](const CNfPresetEntry& entry) { return EqualNoCase(MakeSafeFileName(entry.name), safeName); });
}

CNfCoreDescriptor* CNfPresetFileManager::FindCoreOf(const CNfParameterList& list) const {
    const CNfParameter* const first = list.GetItem(0);
    return tree && first ? tree->FindCoreDescriptor(first->instance, first->core) : nullptr;
}

bool CNfPresetFileManager::Unlock(CVirtualPreset_file& file) const {
    const std::vector<CNfCoreDescriptor*> cores = GetCores();
    return std::any_of(cores.begin(), cores.end(), [&](const CNfCoreDescriptor* core) {
        return core->protection &&
               NfProtectedPreset::Decrypt(file, sectionName.c_str(), core->protection->GetPassword());
    });
}

bool CNfPresetFileManager::CanUnlock(CVirtualPreset_file& file) const {
    const std::vector<CNfCoreDescriptor*> cores = GetCores();
    return std::any_of(cores.begin(), cores.end(), [&](const CNfCoreDescriptor* core) {
        return core->protection &&
               NfProtectedPreset::CanDecrypt(file, sectionName.c_str(), core->protection->GetPassword());
    });
}

// --- The list --------------------------------------------------------------------------------------------------------

bool CNfPresetFileManager::ReadEntry(const std::string& fileName, CNfPresetEntry& out) const {
    CVirtualPreset_file file;
    file.ConstructFromPath((files_->GetFolder() + fileName).c_str());
    CVirtualPreset_section* const section = file.Load() ? file.FindSection(sectionName.c_str()) : nullptr;
    if (!section) return false;
    const auto text = [section](const char* key) { return CVirtualPreset_item::GetValueText(section->FindItem(key)); };
    out.fileName = StripExtension(fileName);
    out.name = text(kNameItem).empty() ? out.fileName : text(kNameItem);
    out.tags = text("preset_tags");
    out.author = text("preset_author");
    out.description = text("preset_description");
    out.isFactory = CVirtualPreset_item::GetInt(section->FindItem(kFactoryItem)) != 0;
    out.isProtected = CVirtualPreset_item::GetInt(section->FindItem(kProtectedItem)) != 0;
    out.accessDenied = NfProtectedPreset::IsEncrypted(file, sectionName.c_str()) && !CanUnlock(file);
    if (out.accessDenied) out.isProtected = false;
    return true;
}

// A copy of a preset's file holds that preset's name. The file that is called after the name keeps it, else the first.
void CNfPresetFileManager::NameCopies(std::vector<CNfPresetEntry>& entries) const {
    std::ranges::sort(entries, {}, [](const CNfPresetEntry& entry) {
        return std::tuple(!EqualNoCase(entry.fileName, PlainFileName(entry.name)),
                          !EqualNoCase(entry.fileName, entry.name),  // as a factory preset's file is
                          entry.fileName);
    });
    std::set<std::string> names;
    const auto isFree = [&names](const std::string& name) { return names.insert(MakeSafeFileNameLower(name)).second; };
    std::vector<CNfPresetEntry*> copies;
    for (CNfPresetEntry& entry : entries) {
        if (!isFree(entry.name)) copies.push_back(&entry);
    }
    const std::vector<CNfPresetEntry> before = GetEntries();
    for (CNfPresetEntry* const copy : copies) {
        const std::string fileName = copy->fileName + "." + extension, held = copy->name;
        copy->name = isFree(copy->fileName) ? copy->fileName : fileName;
        if (std::ranges::find(before, *copy) != before.end()) continue;
        NfLog(kLogWarning, "Preset file \"%s\" is listed as \"%s\", since another preset is called \"%s\"",
              fileName.c_str(), copy->name.c_str(), held.c_str());
    }
}

// Reads what is new or has changed; true when the list is another one now.
bool CNfPresetFileManager::ReadFolder(bool isForced) {
    Folder now;
    for (const platform::FileInfo& info : platform::ListFolder(files_->GetFolder())) {
        if (info.isFolder || !EqualNoCase(GetExtensionPart(info.name, 1), extension)) continue;
        const auto old = known_.find(info.name);
        if (!isForced && old != known_.end() && old->second.size == info.size &&
            old->second.writeTime == info.writeTime) {
            now.insert(*old);
            continue;
        }
        KnownFile file{info.size, info.writeTime, false, {}};
        file.isReadable = ReadEntry(info.name, file.entry);
        if (!file.isReadable) NfLog(kLogWarning, "Preset file \"%s\" cannot be read", info.name.c_str());
        files_->OpenFile(info.name.c_str());
        now.emplace(info.name, std::move(file));
    }
    known_ = std::move(now);

    std::vector<CNfPresetEntry> entries;
    for (const auto& [name, file] : known_) {
        if (file.isReadable) entries.push_back(file.entry);
    }
    NameCopies(entries);
    std::stable_sort(entries.begin(), entries.end(),
                     [](const auto& a, const auto& b) { return CompareNoCase(a.name, b.name) < 0; });
    return SetEntries(std::move(entries));
}

void CNfPresetFileManager::Refresh() {
    {
        const CGrabSimpleMutex guard(lock_.get(), "Refresh");
        if (!ReadFolder(true)) return;
    }
    Notify(nullptr, CNfPresetManagerCallback::ListRead);
    Notify(nullptr, CNfPresetManagerCallback::ListChanged);
}

void CNfPresetFileManager::BackgroundStep() {
    if (!lock_->TryLock("BackgroundStep")) return;  // a long load; next time
    bool hasChanged = false;
    RunGuarded([&] { hasChanged = ReadFolder(isStale_.exchange(false)); });
    lock_->Unlock();
    if (!hasChanged) return;
    Notify(nullptr, CNfPresetManagerCallback::ListRead);
    Notify(nullptr, CNfPresetManagerCallback::ListChanged);
}

// --- Load, save, delete ----------------------------------------------------------------------------------------------

bool CNfPresetFileManager::LoadPreset(const std::string& name, CNfParameterList& list) {
    const CGrabSimpleMutex guard(lock_.get(), "LoadPreset");
    CNfPresetEntry entry;
    CNfCoreDescriptor* const core = FindCoreOf(list);
    if (!core || !FindEntry(name, entry)) return false;
    CVirtualPreset_file file;
    file.ConstructFromPath((files_->GetFolder() + entry.fileName + "." + extension).c_str());
    if (!file.Load() || !file.HasSection(sectionName.c_str())) return false;
    const bool isSecret = NfProtectedPreset::IsEncrypted(file, sectionName.c_str());
    if (isSecret && (!core->protection || !Unlock(file))) {
        NfLog(kLogWarning, "Preset \"%s\" is not loaded. %s", entry.name.c_str(), kNfPresetDenied);
        return false;
    }

    Notify(core, CNfPresetManagerCallback::BeforeLoad);
    const bool isLoaded = DoInOneAct(*core, [&] { core->ApplyPreset(file, list, entry.name, isSecret); });
    Notify(core, CNfPresetManagerCallback::Loaded);
    return isLoaded;
}

bool CNfPresetFileManager::SavePreset(const std::string& name, bool factory, CNfParameterList& list) {
    CNfCoreDescriptor* const core = FindCoreOf(list);
    if (!core) return false;
    const std::string plainName = PlainName(name);
    bool isSaved = false;
    DoInOneAct(*core, [&] {
        isSaved = WritePreset(plainName, factory, list, *core);
        if (!isSaved) return;
        if (core->presetName) core->presetName->SetValueText(core, plainName);
        for (CNfParameter* const parameter : list) parameter->SetModified(core, false);
    });
    isSaved ? Notify(core, CNfPresetManagerCallback::ListChanged) : core->TellNotSaved();
    return isSaved;
}

bool CNfPresetFileManager::WritePreset(const std::string& name, bool factory, const CNfParameterList& list,
                                       const CNfCoreDescriptor& core) {
    CNfPresetEntry old;
    const bool isKnown = FindEntry(name, old);
    const std::string fileName = isKnown ? old.fileName + "." + extension : FileNameOf(name);
    if (fileName.empty() || (old.isFactory && !factory)) return false;
    CVirtualPreset_file file;
    file.ConstructFromPath((files_->GetFolder() + fileName).c_str());
    const char* const section = sectionName.c_str();
    if (!CNfPresetIO::Write(file, section, list)) return false;
    CVirtualPreset_item::SetValue(file.FindOrAddItem(section, kNameItem), name);
    if (factory) CVirtualPreset_item::SetInt(file.FindOrAddItem(section, kFactoryItem), 1);
    if (core.protection && core.protection->IsProtectionWanted() &&
        !NfProtectedPreset::Encrypt(file, section, core.protection->GetPassword())) {
        return false;
    }
    if (!file.Save()) {
        NfLog(kLogError, "Preset file \"%s\" cannot be written", fileName.c_str());
        return false;
    }
    known_.erase(fileName);  // its time may read the same as before
    ReadFolder(false);
    return true;
}

bool CNfPresetFileManager::DeletePreset(const std::string& name, bool factory) {
    {
        const CGrabSimpleMutex guard(lock_.get(), "DeletePreset");
        CNfPresetEntry entry;
        if (!FindEntry(name, entry) || (entry.isFactory && !factory)) return false;
        if (!files_->DeleteFile((entry.fileName + "." + extension).c_str())) return false;
        // Copies of it hold its name. They stay in the list as they are, or one would take its place.
        for (const CNfPresetEntry& other : GetEntries()) {
            CVirtualPreset_file file;
            file.ConstructFromPath((files_->GetFolder() + other.fileName + "." + extension).c_str());
            CVirtualPreset_item* const held = file.Load() ? file.FindItem(sectionName.c_str(), kNameItem) : nullptr;
            const std::string safeName = MakeSafeFileName(CVirtualPreset_item::GetValueText(held));
            if (!EqualNoCase(safeName, MakeSafeFileName(entry.name))) continue;
            CVirtualPreset_item::SetValue(held, other.name);
            (void)file.Save();
        }
        ReadFolder(true);
    }
    Notify(nullptr, CNfPresetManagerCallback::Deleted);
    Notify(nullptr, CNfPresetManagerCallback::ListChanged);
    return true;
}

int CNfPresetFileManager::StoreUploadedPreset(CVirtualPreset_file& file, const std::string& name, bool overwriteFactory,
                                              bool& wasNew) {
    {
        const CGrabSimpleMutex guard(lock_.get(), "StoreUploadedPreset");
        const std::string plainName = PlainName(name);
        const char* const section = sectionName.c_str();
        CNfPresetEntry old;
        wasNew = !FindEntry(plainName, old);
        const std::string fileName = wasNew ? FileNameOf(plainName) : old.fileName + "." + extension;
        if (fileName.empty() || !file.HasSection(section)) return Failed;
        if (NfProtectedPreset::IsEncrypted(file, section) && !CanUnlock(file)) return AccessDenied;
        if (!wasNew && old.isFactory && !overwriteFactory) return IsFactory;

        CVirtualPreset_file out;
        out.ConstructFromPath((files_->GetFolder() + fileName).c_str());
        CVirtualPreset_section* const from = file.FindSection(section);
        CVirtualPreset_section* const to = out.FindOrAddSection(section);
        for (int i = 0; i < from->GetItemCount(); ++i) {
            const CVirtualPreset_item* const item = from->GetItem(i);
            CVirtualPreset_item::SetValue(to->FindOrAddItem(item->GetKey().c_str()),
                                          CVirtualPreset_item::GetValueText(item));
        }
        to->RemoveItem(kFactoryItem);
        CVirtualPreset_item::SetValue(to->FindOrAddItem(kNameItem), plainName);
        if (!out.Save()) return Failed;
        known_.erase(fileName);
        ReadFolder(false);
    }
    Notify(nullptr, CNfPresetManagerCallback::ListChanged);
    return Stored;
}
