#include "farview/session/SessionSettings.h"

#include <optional>

#include "desktop/Desktop.h"
#include "newframeworklib/tree/base/NfProductInfo.h"
#include "nfcommonlib/system/files/ProgramFolders.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfguilib/dialogs/GlMessageBox.h"
#include "nfguilib/messages/GuiSession.h"
#include "platform/files/File.h"

namespace farview {
namespace {

constexpr int kSettingsVersion = 2;
constexpr const char* kConnections = "ItemList";  // the launcher's

std::string NamePart(const std::string& fromEngine) {
    constexpr size_t kLongest = 80;
    return MakeSafeFileName(fromEngine.substr(0, kLongest));
}

void CopyContents(CVirtualPreset_SectionContainer& from, CVirtualPreset_SectionContainer& to) {
    to.RemoveAll();
    for (int i = 0; i < from.GetItemCount(); ++i) {
        const CVirtualPreset_item* const item = from.GetItem(i);
        CVirtualPreset_item::SetValue(to.FindOrAddItem(item->GetKey().c_str()),
                                      CVirtualPreset_item::GetValueText(item));
    }
    for (int i = 0; i < from.GetSectionCount(); ++i) {
        CVirtualPreset_section& section = *from.GetSection(i);
        CopyContents(section, *to.FindOrAddSection(section.GetName().c_str()));
    }
}

// A launcher may have changed them since this file was read, if it was read at all.
void TakeConnectionsFromDisk(CVirtualPreset_file& settings) {
    const std::optional<std::string> text = platform::ReadWholeFile(settings.GetPath(), CVirtualPreset_file::kMaxBytes);
    CVirtualPreset_file onDisk;
    if (!text || !onDisk.LoadFromMemory(text->data(), static_cast<int>(text->size()))) return;
    if (CVirtualPreset_section* const connections = onDisk.FindSection(kConnections)) {
        CopyContents(*connections, *settings.FindOrAddSection(kConnections));
    }
}

}  // namespace

std::string RemoteSettingsName(const CNfProductInfo& product) {
    return NamePart(product.productName.GetLongestText()) + " - " + NamePart(product.hostName) + " - Remote.ini";
}

std::string FrontPanelSettingsName(const CNfProductInfo& product) {
    return NamePart(product.productName.GetLongestText()) + " - FrontPanel.ini";
}

void CheckSettingsVersion(CVirtualPreset_file& settings) {
    if (CVirtualPreset_item::GetInt(settings.FindItem("Version", "Version")) >= kSettingsVersion) return;
    // A file that only the launcher has written has no version.
    if (!settings.HasSection(kConnections)) settings.RemoveAllSections();
    CVirtualPreset_item::SetInt(settings.FindOrAddItem("Version", "Version"), kSettingsVersion);
}

bool AskToUseSavedSettings(const std::string& caption) {
    return !nfgui::Desktop().IsLeftShiftHeld() ||
           nfgui::GlMessageBox("Left SHIFT key held down.\n\nUse previously saved settings?", caption.c_str(),
                               nfgui::kBoxYesNo) == nfgui::kResultYes;
}

CVirtualPreset_file& CSessionSettings::Open(int number, bool useSaved) {
    const auto [entry, isNew] = files_.try_emplace(number);
    CVirtualPreset_file& file = entry->second;
    if (!isNew) return file;
    file.ConstructFromPath(GetPath(number).c_str());
    if (useSaved) file.Load();
    CheckSettingsVersion(file);
    return file;
}

std::string CSessionSettings::GetPath(int number) const {
    if (number == 0) return firstPath_;
    const std::string base = StripFileExtension(firstPath_);
    return base + FormatString(" (%i)", number + 1) + firstPath_.substr(base.size());
}

void CSessionSettings::SaveAll() {
    for (auto& [number, file] : files_) {
        if (!file.IsDirty()) continue;
        const platform::CFileLock lock(file.GetPath());
        TakeConnectionsFromDisk(file);
        if (!file.Save()) DebugPrintf("Unable to write %s\n", file.GetPath().c_str());
    }
}

std::vector<std::string> CSessionSettings::GetPaths() const {
    std::vector<std::string> paths;
    for (const auto& [number, file] : files_) paths.push_back(file.GetPath());
    return paths;
}

bool CSessionSettings::HasChangeOlderThan(uint32_t ageMs) {
    for (auto& [number, file] : files_) {
        if (file.IsDirty() && platform::TickCount() - file.GetChangeTime() > ageMs) return true;
    }
    return false;
}

}  // namespace farview
