#include "newframeworklib/tree/NfCoreDescriptor.h"

#include <algorithm>
#include <set>

#include "newframeworklib/params/NfLocks.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/presets/NfPresetIO.h"
#include "newframeworklib/presets/NfPresetManager.h"
#include "newframeworklib/presets/NfPresetProtection.h"
#include "newframeworklib/presets/NfProtectedPreset.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "newframeworklib/tree/NfObjectServer.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/NeverDestroyed.h"
#include "platform/text/TextCodec.h"
#include "platform/threads/Clock.h"

namespace {

constexpr std::string_view kModifiedMark = " (M)";
constexpr const char *kAllTags = "all", *kUserTag = "user", *kFactoryTag = "factory", *kProtectedTag = "protected";

CRWLock& CallbackListLock() {
    static CNeverDestroyed<CRWLock> lock("mutexNfCoreDescriptorCbList");
    return lock.Get();
}

// Tags of an entry in the form in which they are compared.
std::set<std::string> TagsOf(const CNfPresetEntry& entry) {
    std::set<std::string> out;
    for (const std::string& tag : SplitCommaList(entry.tags)) {
        const std::string name = MakeSafeFileNameLower(TrimmedCopy(tag));
        if (!name.empty()) out.insert(name);
    }
    return out;
}

}  // namespace

CNfCoreDescriptorCallbackList::CNfCoreDescriptorCallbackList() : listeners_(CallbackListLock()) {}

bool PresetNameHasModifiedMark(const std::string& name) {
    return name.size() >= kModifiedMark.size() && name.ends_with(kModifiedMark);
}

void SetPresetNameModifiedMark(std::string& name, bool on) {
    if (PresetNameHasModifiedMark(name) == on) return;
    if (on) {
        name += kModifiedMark;
    } else {
        name.resize(name.size() - kModifiedMark.size());
    }
}

CNfCoreDescriptor::CNfCoreDescriptor(CNfObjectServer& tree, int instance, int core)
    : tree_(tree), instance_(instance), core_(core) {}
CNfCoreDescriptor::~CNfCoreDescriptor() = default;

std::string CNfCoreDescriptor::GetName() const {
    const CNfTextGuard guard("GetName");
    return title.first.GetIdentifier();
}

void CNfCoreDescriptor::FindParameters() {
    parameters = tree_.GetCoreParameterList(instance_, core_);
    if (!parameters) return;
    presetName = parameters->FindByName("presetname");
    adjustmentLevel = parameters->FindByName("preset_adjustment_level");
    description = parameters->FindByName("preset_description");
    author = parameters->FindByName("preset_author");
    tags = parameters->FindByName("preset_tags");
    if (presetName) OnPresetNameChanged();
}

void CNfCoreDescriptor::Notify(CNfParameterCallback* source, int kind) {
    callbacks.listeners_.ForEach(
        [&](CNfCoreDescriptorCallback* callback) { callback->OnCoreDescriptorEvent(source, this, kind); });
    if (kind == CNfCoreDescriptorCallback::PresetListChanged) RenewTagFilter();
    if (kind == CNfCoreDescriptorCallback::PresetApplied) tree_.OnCoreDescriptorChanged(this);
}

void CNfCoreDescriptor::NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void*) {
    const bool isValue = kind == NfKind::Changed || kind == NfKind::ClientChanged;
    if (parameter && parameter == tagFilter && isValue) Notify(source, CNfCoreDescriptorCallback::TagFilterChanged);
}

// --- The backup preset -----------------------------------------------------------------------------------------------

void CNfCoreDescriptor::GatherPresetParameters(CNfParameterList& out) const {
    out.Clear();
    if (!parameters) return;
    for (CNfParameter* const parameter : *parameters) {
        if (parameter == presetName || parameter->Has(NfFlag::xPreset) || parameter->Has(NfFlag::ReadOnly)) continue;
        out.Add(parameter);
    }
}

std::vector<CNfParameter*> CNfCoreDescriptor::KeepBackup() {
    std::vector<CNfParameter*> changed;
    if (!presetName) return changed;
    // Other changes wait meanwhile, so that the backup is the preset as it was before the first of them.
    const CGrabSimpleMutex grab(&backupLock_, "KeepBackup");
    RestoreName();
    if (touched_ || isInAct_) return changed;
    touched_ = true;
    CNfParameterList list;
    GatherPresetParameters(list);
    list.Add(presetName);
    for (CNfParameter* const parameter : list) {
        if (parameter->CopyToStored()) changed.push_back(parameter);
    }
    return changed;
}

std::string CNfCoreDescriptor::GetMarkedName() const {
    std::string name = presetName->GetValueText();
    if (PresetNameHasModifiedMark(name)) return name;
    name = platform::FirstLetters(name, presetName->maxTextLength - static_cast<int>(kModifiedMark.size()));
    SetPresetNameModifiedMark(name, true);
    return name;
}

void CNfCoreDescriptor::NoteChange() {
    const CGrabSimpleMutex grab(&backupLock_, "NoteChange");
    touched_ = true;
}

// Under the lock, or the name could be that of a preset before the one in use.
void CNfCoreDescriptor::MarkName() {
    const CGrabSimpleMutex grab(&backupLock_, "MarkName");
    // Somebody set what was set already; or the end of the act does it, or the next change after a failed save.
    if (!touched_ || isInAct_ || !nameInUse_.empty()) return;
    if (presetName && !presetName->GetValueText().empty()) presetName->SetValueText(this, GetMarkedName());
}

void CNfCoreDescriptor::BeginPresetAct() {
    const CGrabSimpleMutex grab(&backupLock_, "BeginPresetAct");
    RestoreName();
    MarkName();  // where somebody has changed something just now
    isInAct_ = true;
    touched_ = false;
}

void CNfCoreDescriptor::EndPresetAct() {
    const CGrabSimpleMutex grab(&backupLock_, "EndPresetAct");
    isInAct_ = false;
    if (!presetName) return;
    if (!touched_) return OnPresetNameChanged();
    std::string backupName = presetName->GetStoredValueText();  // it may have the change, too
    SetPresetNameModifiedMark(backupName, !backupName.empty());
    presetName->SetStoredText(backupName);
    MarkName();
}

void CNfCoreDescriptor::OnPresetNameChanged() {
    const std::string name = presetName->GetValueText();
    const CGrabSimpleMutex grab(&backupLock_, "OnPresetNameChanged");
    if (name.starts_with(kNfPresetNotSaved) && !nameInUse_.empty()) {
        if (PresetNameHasModifiedMark(name)) SetPresetNameModifiedMark(nameInUse_, true);  // by "Diff Preset"
        return;
    }
    nameInUse_.clear();
    if (tree_.IsMirror() && name == kNfPresetNotSaved) return;  // only the engine knows the name behind it
    if (!isInAct_) touched_ = PresetNameHasModifiedMark(name);
}

void CNfCoreDescriptor::TellNotSaved() {
    if (!presetName) return;
    const CGrabSimpleMutex grab(&backupLock_, "TellNotSaved");
    if (nameInUse_.empty()) nameInUse_ = presetName->GetValueText();
    presetName->SetValueText(this, kNfPresetNotSaved);
}

std::string CNfCoreDescriptor::GetHiddenName() {
    const CGrabSimpleMutex grab(&backupLock_, "GetHiddenName");
    return nameInUse_;
}

void CNfCoreDescriptor::RestoreName() {
    if (!nameInUse_.empty()) presetName->SetValueText(this, std::string(nameInUse_));
}

bool CNfCoreDescriptor::IsBackupAvailable() const {
    return presetName && !presetName->GetStoredValueText().empty();
}

void CNfCoreDescriptor::RecallBackup() {
    if (!IsBackupAvailable()) return;
    manager ? manager->RecallBackup(*this) : SwapWithBackup();
}

void CNfCoreDescriptor::SwapWithBackup() {
    const std::string backupName = presetName->GetStoredValueText();
    const bool returnsToModified = GetMarkedName() == backupName;

    CNfParameterList list;
    GatherPresetParameters(list);
    ChangePreset(list, backupName, protection && protection->IsBackupLocked(), [&] {
        for (CNfParameter* const parameter : list) {
            if (parameter->GetLinkMaster()) continue;
            const std::string stored = parameter->GetStoredValueText();
            const bool isMarked = returnsToModified && stored != parameter->GetValueText();
            const int setFlags = NF_KEEP_OLD | (isMarked ? NF_SET_MODIFIED : NF_CLEAR_MODIFIED);
            parameter->SetFromFile(this, stored, setFlags);
        }
    });
}

void CNfCoreDescriptor::ShowDiff() {
    if (IsPresetProtected() || IsPresetLocked()) return;
    CNfParameterList list;
    GatherPresetParameters(list);
    for (CNfParameter* const parameter : list) {
        if (!parameter->GetLinkMaster()) parameter->SetModified(this, true);
    }
}

bool CNfCoreDescriptor::IsPresetProtected() const {
    return parameters && parameters->GetInt("pp_protected") != 0;
}
bool CNfCoreDescriptor::IsPresetLocked() const {
    return parameters && parameters->GetInt("pp_locked") != 0;
}

// --- Presets ---------------------------------------------------------------------------------------------------------

std::vector<CNfPresetEntry> CNfCoreDescriptor::GetPresetList() {
    return manager ? manager->GetEntries() : std::vector<CNfPresetEntry>();
}

bool CNfCoreDescriptor::FindPresetName(const std::string& name, std::string& out) {
    const std::string safeName = MakeSafeFileName(name);
    out.clear();
    if (!manager) return false;
    for (const CNfPresetEntry& entry : manager->GetEntries()) {
        if (!EqualNoCase(MakeSafeFileName(entry.name), safeName)) continue;
        out = entry.name;
        return true;
    }
    return false;
}

bool CNfCoreDescriptor::LoadPreset(const std::string& name) {
    CNfParameterList list;
    GatherPresetParameters(list);
    return manager && manager->LoadPreset(name, list);
}

bool CNfCoreDescriptor::SavePresetWithFlag(const std::string& name, bool factory) {
    CNfParameterList list;
    GatherPresetParameters(list);
    if (!manager || !manager->SavePreset(name, factory, list)) {
        TellNotSaved();
        return false;
    }
    for (CNfParameter* const parameter : list) parameter->SetModified(this, false);
    return true;
}

bool CNfCoreDescriptor::SaveCustomPreset() {
    if (tags) tags->SetValueText(this, FormatString("custom_cat_%x", platform::TickCount()));
    // Ticks repeat after a restart of the machine.
    const auto nameOf = [](uint32_t number) { return FormatString("custom_name_%x", number); };
    uint32_t number = platform::TickCount();
    for (std::string taken; FindPresetName(nameOf(number), taken);) ++number;
    return SavePresetWithFlag(nameOf(number), false);
}

bool CNfCoreDescriptor::DeletePreset(const std::string& name, bool factory) {
    return manager && manager->DeletePreset(name, factory);
}

bool CNfCoreDescriptor::WritePresetFile(const char* path, std::string& error) {
    if (IsPresetProtected() || IsPresetLocked()) {
        error = "Cannot save protected preset";
        return false;
    }
    CNfParameterList list;
    GatherPresetParameters(list);
    CVirtualPreset_file file;
    file.ConstructFromPath(path);
    if (!manager || !CNfPresetIO::Write(file, manager->sectionName.c_str(), list)) {
        error = "Unable to gather parameters";
        return false;
    }
    CVirtualPreset_item::SetValue(file.FindOrAddItem(manager->sectionName.c_str(), "presetname"),
                                  StripExtension(GetFileNamePart(path)));
    if (file.Save()) return true;
    error = "Unable to write file";
    return false;
}

bool CNfCoreDescriptor::LoadPresetFile(const char* path, std::string& error) {
    CVirtualPreset_file file;
    file.ConstructFromPath(path);
    if (!file.Load()) {
        error = "Unable to read file";
        return false;
    }
    const char* const section = manager ? manager->sectionName.c_str() : "";
    if (!manager || !file.HasSection(section)) {
        error = "No preset section";
        return false;
    }
    const bool isSecret = NfProtectedPreset::IsEncrypted(file, section);
    const bool isReadable =
        !isSecret || (protection && NfProtectedPreset::Decrypt(file, section, protection->GetPassword()));
    if (!isReadable) {
        error = protection
                    ? kNfPresetDenied
                    : "A protected preset is loaded by the engine: upload it on the web page \"Preset Manager\".";
        return false;
    }
    CNfParameterList list;
    GatherPresetParameters(list);
    const std::string name = CVirtualPreset_item::GetValueText(file.FindItem(section, "presetname"));
    manager->DoInOneAct(
        *this, [&] { ApplyPreset(file, list, name.empty() ? StripExtension(GetFileNamePart(path)) : name, isSecret); });
    return true;
}

void CNfCoreDescriptor::ApplyPreset(CVirtualPreset_file& file, CNfParameterList& list, const std::string& name,
                                    bool isSecret) {
    ChangePreset(list, name, isSecret,
                 [&] { (void)CNfPresetIO::Read(file, manager->sectionName.c_str(), list, this); });
}

void CNfCoreDescriptor::ChangePreset(const CNfParameterList& list, const std::string& name, bool isSecret,
                                     const std::function<void()>& setValues) {
    const bool wasLocked = IsPresetLocked();
    if (protection && isSecret) protection->SetLocked(true);
    setValues();
    if (presetName) {
        presetName->SetValueText(this, name, NF_KEEP_OLD);
        OnPresetNameChanged();
    }
    if (protection && !isSecret) {
        // What was hidden must not come to light as the backup preset.
        if (wasLocked) {
            for (CNfParameter* const parameter : list) parameter->CopyToStored();
            if (presetName) presetName->CopyToStored();
        }
        protection->SetLocked(false);
    }
    Notify(this, CNfCoreDescriptorCallback::PresetApplied);
}

// --- The tag filter of a client --------------------------------------------------------------------------------------

bool CNfCoreDescriptor::PresetMatchesTagFilter(const CNfPresetEntry& entry) {
    if (!tagFilter || !(flags & TagFilter)) return true;
    const std::string tag = tagFilter->GetValueText();
    if (tag.empty() || tag == kAllTags) return true;
    if (tag == kUserTag) return !entry.isFactory;
    if (tag == kFactoryTag) return entry.isFactory;
    if (tag == kProtectedTag) return entry.isProtected || entry.accessDenied;
    return TagsOf(entry).contains(tag);
}

std::unique_ptr<CNfParameter> CNfCoreDescriptor::CreateTagFilter() {
    auto parameter = CNfParameter::Create(this);
    parameter->key = "guipage_load_category";
    parameter->title = MakeTitle("Category|Cat");
    parameter->controlType = nfmultistring;
    parameter->Set(NfFlag::StoreByIdentifier | NfFlag::NotInMenu);
    tagFilter = parameter.get();
    RenewTagFilter();
    return parameter;
}

void CNfCoreDescriptor::RenewTagFilter() {
    if (!tagFilter) return;
    std::vector<CNfParameterMultistringItem> items = {{MakeTitle("All Presets|All"), 0, kAllTags},
                                                      {MakeTitle("User"), 1, kUserTag},
                                                      {MakeTitle("Factory"), 2, kFactoryTag},
                                                      {MakeTitle("Protected"), 3, kProtectedTag}};
    std::set<std::string> known = {kAllTags, kUserTag, kFactoryTag, kProtectedTag};
    std::set<std::pair<std::string, std::string>> found;  // by title
    for (const CNfPresetEntry& entry : manager ? manager->GetEntries() : std::vector<CNfPresetEntry>()) {
        for (const std::string& text : SplitCommaList(entry.tags)) {
            const std::string tag = MakeSafeFileNameLower(TrimmedCopy(text));
            if (!tag.empty() && known.insert(tag).second) found.emplace(TrimmedCopy(text), tag);
        }
    }
    for (const auto& [text, tag] : found) {
        items.emplace_back(MakeTitle(text.c_str()), static_cast<int>(items.size()), tag.c_str());
    }
    tagFilter->UpdateMultiStringListTo(&items, this);
}
