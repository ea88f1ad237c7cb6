#include "farview/session/SessionSettings.h"

#include "desktop/Desktop.h"
#include "newframeworklib/tree/base/NfProductInfo.h"
#include "nfcommonlib/system/files/ProgramFolders.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfguilib/dialogs/GlMessageBox.h"
#include "nfguilib/messages/GuiSession.h"

namespace farview {
namespace {

constexpr int kSettingsVersion = 2;

std::string NamePart(const std::string& fromEngine) {
    constexpr size_t kLongest = 80;
    return MakeSafeFileName(fromEngine.substr(0, kLongest));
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
    // The option "ini_file" may name the file that holds the launcher's connections, which has no version.
    if (!settings.HasSection("ItemList")) settings.RemoveAllSections();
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
