#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "nfguilib/dialogs/GlMessageBoxParams.h"
#include "platform/system/DesktopEntries.h"
#include "platform/system/Registry.h"

namespace farview {

// "Farview Setup (2).exe" is "Farview".
std::string DisplayNameOf(std::string_view programPath);

// The program as its own installer: for this user alone, into a folder of his own, without any rights. It writes and
// removes only files that bear its name, so the folder may be one that holds other things too.
class CFarviewInstall {
public:
    using BoxRunner = std::function<int(nfgui::CGlMessageBoxParams&)>;
    using TextReader = std::function<void(const std::string& title, const std::string& text)>;
    enum class Next { RunHere, RunInstalled, End, Failed };

    // Takes the options "install", "silent" and "silent_unless_downgrade". `showText` returns when the user has read
    // it.
    CFarviewInstall(std::string programPath, const std::string& options, BoxRunner runBox, TextReader showText = {});

    const std::string& GetDisplayName() const { return name_; }
    const std::string& GetFolder() const { return folder_; }  // ends with "/"
    std::string GetInstalledProgram() const { return folder_ + name_; }
    bool IsFromPackage() const;  // of the system, which looks after installing
    bool IsRunningInstalled() const;

    Next InstallIfNeeded();
    [[nodiscard]] bool Install();
    void Uninstall();

private:
    std::string FindFolder(const std::string& options) const;
    std::optional<std::string> GetInstalledVersion() const;
    nfgui::CGlMessageBoxParams MakeQuestion(const std::optional<std::string>& installedVersion) const;
    platform::DesktopEntry MakeDesktopEntry() const;
    std::string MakeHelpText() const;
    void Register();
    std::optional<bool> AskToRemoveSettings() const;  // none: not to uninstall at all
    void RemoveSettings() const;

    const std::string programPath_;
    const bool isForced_, isSilent_, isSilentUnlessDowngrade_;
    const BoxRunner runBox_;
    const TextReader showText_;
    const std::string name_;
    const platform::RegistryKey productKey_, uninstallKey_;
    const std::string folder_;
};

}  // namespace farview
