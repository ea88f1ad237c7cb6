#include "farview/install/FarviewInstall.h"

#include <algorithm>
#include <span>

#include "farview/base/Variant.h"
#include "nfcommonlib/system/files/FileVersion.h"
#include "nfcommonlib/system/files/ProgramFolders.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfcommonlib/system/settings/RegistryHandler.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "platform/files/EmbeddedFile.h"
#include "platform/files/File.h"
#include "platform/files/FileRights.h"
#include "platform/files/KnownFolders.h"

namespace farview {

std::span<const platform::EmbeddedFile> GetInstallerFiles();
std::span<const platform::EmbeddedFile> GetProductPictureFiles();

namespace {

using namespace nfgui;
using platform::RegistryRoot;

enum Answer : int { kInstall = 1, kRemoveSettings = 1, kJustRun = 6, kKeepSettings = 6, kShowHelp = 9 };
constexpr int kQuestionWidth = 500;  // at 96 dpi

std::string_view ContentOf(std::span<const platform::EmbeddedFile> files, std::string_view name) {
    return std::ranges::find(files, name, &platform::EmbeddedFile::name)->bytes;
}

// Empty for a file that is none of our programs.
std::string ReadProductVersion(const std::string& program) {
    CGetFileVersion version;
    return version.Load(program) ? version.GetString("ProductVersion") : "";
}

void DeleteMatching(const std::string& folder, const std::string& pattern) {
    for (const platform::FileInfo& file : platform::ListFolder(folder)) {
        if (WildcardMatchNoCase(pattern, file.name)) (void)!platform::DeleteFile(folder + file.name);
    }
}

std::string Quoted(const std::string& text) {
    return '"' + text + '"';
}

}  // namespace

std::string DisplayNameOf(std::string_view programPath) {
    std::string name = StripExtension(GetFileNamePart(programPath));
    for (const char bracket : {'[', '('}) {
        if (const size_t at = name.rfind(bracket); at != std::string::npos && at > 0) name.erase(at);
    }
    for (const std::string_view word : {" installer", " setup"}) {
        for (int at = 0; (at = FindNoCase(name, word)) >= 0;) name.erase(static_cast<size_t>(at), word.size());
    }
    while (SearchReplace(name, "  ", " ")) continue;
    TrimChars(name, " .");
    return name.empty() ? GetVariant().name : name;
}

CFarviewInstall::CFarviewInstall(std::string programPath, const std::string& options, BoxRunner runBox,
                                 TextReader showText)
    : programPath_(std::move(programPath)),
      isForced_(HasOption(options, "install")),
      isSilent_(HasOption(options, "silent")),
      isSilentUnlessDowngrade_(HasOption(options, "silent_unless_downgrade")),
      runBox_(std::move(runBox)),
      showText_(std::move(showText)),
      name_(DisplayNameOf(programPath_)),
      productKey_{RegistryRoot::CurrentUser, "SOFTWARE\\" + name_},
      uninstallKey_{RegistryRoot::CurrentUser, "Software\\Microsoft\\Windows\\CurrentVersion\\Uninstall\\" + name_},
      folder_(FindFolder(options)) {
    CreateDirectoryPath(folder_);
}

std::string CFarviewInstall::FindFolder(const std::string& options) const {
    std::string folder = GetOptionString(options, "install"), program;
    if (folder.empty() && CRegistryHandler::ReadStringAt(productKey_.root, productKey_.path, "Path", program)) {
        SplitPath(program, &folder, nullptr);
    }
    if (folder.empty()) folder = platform::GetKnownFolders().localData + "/" + name_;
    if (GetPathRoot(folder).empty()) folder = platform::HomeFolder() + "/" + folder;
    AddTrailingBackslash(folder);
    return BackslashesToSlashes(folder);
}

bool CFarviewInstall::IsFromPackage() const {
    return platform::LiesBelow(programPath_, platform::GetKnownFolders().system);
}

bool CFarviewInstall::IsRunningInstalled() const {
    return IsFromPackage() || (GetFileNamePart(programPath_) == name_ && platform::LiesBelow(programPath_, folder_) &&
                               platform::FileExists(GetInstalledProgram()));
}

// --- Installing ------------------------------------------------------------------------------------------------------

std::optional<std::string> CFarviewInstall::GetInstalledVersion() const {
    int32_t isInstalled = 0;
    CRegistryHandler::ReadDwordAt(productKey_.root, productKey_.path, "Installed", isInstalled);
    const std::string version = isInstalled ? ReadProductVersion(GetInstalledProgram()) : "";
    return version.empty() ? std::nullopt : std::optional(version);
}

CFarviewInstall::Next CFarviewInstall::InstallIfNeeded() {
    const std::optional<std::string> installed = GetInstalledVersion();
    const int order = installed ? CompareVersions(*installed, kVersion) : -1;
    if (order == 0 && !isForced_) return Next::RunHere;
    if (isSilent_ || (isSilentUnlessDowngrade_ && order <= 0)) return Install() ? Next::End : Next::Failed;

    CGlMessageBoxParams question = MakeQuestion(installed);
    int answer = runBox_(question);
    for (; answer == kShowHelp; answer = runBox_(question)) showText_(name_ + " Help", MakeHelpText());
    if (answer != kInstall) return answer == kJustRun ? Next::RunHere : Next::End;
    if (!Install()) return Next::Failed;
    return isSilentUnlessDowngrade_ ? Next::End : Next::RunInstalled;
}

CGlMessageBoxParams CFarviewInstall::MakeQuestion(const std::optional<std::string>& installed) const {
    const bool isDowngrade = installed && CompareVersions(*installed, kVersion) > 0;
    const char* const verb = !installed ? "Install" : isDowngrade ? "Downgrade" : "Upgrade";
    CGlMessageBoxParams box;
    box.caption = name_;
    box.rect.width = CDPI::Scaled(kQuestionWidth);
    box.text = installed ? FormatString("%s Installed %s?\n\nExisting version: %s\n%s to: %s", verb, name_.c_str(),
                                        installed->c_str(), verb, kVersion)
                         : FormatString("Install and run %s %s?", name_.c_str(), kVersion);
    box.buttons = {{"Cmd Line Help", kShowHelp}, {"Just Run", kJustRun}};
    if (isSilentUnlessDowngrade_) box.buttons = {{"Cancel", kResultCancel}};
    box.AddButton(verb, kInstall);
    if (!isDowngrade) box.defaultButton = static_cast<int>(box.buttons.size()) - 1;
    return box;
}

// The copy takes the old file's name at one stroke, so a program that runs from that one goes on undisturbed.
bool CFarviewInstall::Install() {
    const std::string program = GetInstalledProgram();
    if (!platform::CopyFile(programPath_, program) || !platform::MakeExecutable(program)) {
        CGlMessageBoxParams box;
        box.SetFromFlags("Installation Failed:\n\nUnable to write " + program, name_.c_str(), kBoxError);
        runBox_(box);
        return false;
    }
    (void)!platform::WriteWholeFile(program + ".txt", AddCarriageReturns(MakeHelpText()));
    (void)!platform::WriteWholeFile(MakeDesktopEntry().icon, ContentOf(GetProductPictureFiles(), "product.png"));
    platform::AddDesktopEntry(MakeDesktopEntry());
    Register();
    return true;
}

platform::DesktopEntry CFarviewInstall::MakeDesktopEntry() const {
    return {.name = name_,
            .comment = "Remote control for broadcast audio processors",
            .program = GetInstalledProgram(),
            .icon = GetInstalledProgram() + ".png",
            .argument = "run",
            .uninstallArgument = "uninstall",
            .urlScheme = IsVariantName(name_) ? ToLowerString(name_) : ""};
}

std::string CFarviewInstall::MakeHelpText() const {
    std::string text(ContentOf(GetInstallerFiles(), "help.txt"));
    SearchReplace(text, "Farview", name_);
    SearchReplace(text, "%DEFAULT_TCP_PORT%", std::to_string(GetVariant().defaultPort));
    return text;
}

// The engine finds the program by "InstallLocation".
void CFarviewInstall::Register() {
    const std::string program = GetInstalledProgram();
    const uint64_t bytes = platform::GetFileInfo(program).value_or(platform::FileInfo()).size;
    CRegistryHandler key;
    if (key.OpenKey(nullptr, uninstallKey_.path)) {
        key.WriteString("DisplayIcon", Quoted(program) + ",0");
        key.WriteString("DisplayName", name_);
        key.WriteString("DisplayVersion", kVersion);
        key.WriteString("InstallLocation", Quoted(folder_));
        key.WriteDword("EstimatedSize", static_cast<int32_t>(bytes / 1024));
        key.WriteDword("NoModify", 1);
        key.WriteDword("NoRepair", 1);
        key.WriteString("Publisher", "Quorvane");
        key.WriteString("UninstallString", Quoted(program) + " uninstall");
    }
    if (key.OpenKey(nullptr, productKey_.path)) {
        key.WriteDword("Installed", 1);
        key.WriteString("Path", program);
    }
}

// --- Uninstalling ----------------------------------------------------------------------------------------------------

void CFarviewInstall::Uninstall() {
    const std::optional<bool> withSettings = isSilent_ ? false : AskToRemoveSettings();
    if (!withSettings) return;
    if (*withSettings) {
        RemoveSettings();
    } else if (platform::RegistryKeyExists(productKey_)) {
        (void)!platform::WriteRegistryValue(productKey_, "Installed", uint32_t{0});
    }
    (void)!platform::DeleteRegistryKey(uninstallKey_);
    platform::RemoveDesktopEntry(MakeDesktopEntry());

    const std::string program = GetInstalledProgram();
    if (!ReadProductVersion(program).empty()) {
        for (const char* extension : {"", ".txt", ".png"}) (void)!platform::DeleteFile(program + extension);
    }
    // Only those that are empty.
    for (const char* folder : {"dump", "local_mic_presets", "local_speaker_presets", "local_copies", "received", ""}) {
        (void)!platform::RemoveFolder(folder_ + folder);
    }
}

std::optional<bool> CFarviewInstall::AskToRemoveSettings() const {
    CGlMessageBoxParams box;
    box.caption = "Uninstall " + name_;
    box.text = "Remove Settings\nor Keep Settings?";
    box.buttons = {{"Remove Settings", kRemoveSettings}, {"Keep Settings", kKeepSettings}};
    const int answer = runBox_(box);
    if (answer != kRemoveSettings) return answer == kKeepSettings ? std::optional(false) : std::nullopt;

    CGlMessageBoxParams confirmation;
    confirmation.SetFromFlags("Any saved connection profiles will be lost.\n\nAre you sure?",
                              ("Complete Uninstall of " + name_).c_str(), kBoxYesNo);
    return runBox_(confirmation) == kResultYes ? std::optional(true) : std::nullopt;
}

// The copies of presets stay: they may be the last ones.
void CFarviewInstall::RemoveSettings() const {
    (void)!platform::DeleteRegistryKey(productKey_);
    for (const std::string& name : {name_ + ".ini", name_ + "_url_auth.ini", std::string("MainWindow.ini")}) {
        (void)!platform::DeleteFile(folder_ + name);
    }
    for (const char* pattern : {"* - * - Remote.ini", "* - * - Remote (*).ini", "* - FrontPanel.ini"}) {
        DeleteMatching(folder_, pattern);
    }
    DeleteMatching(folder_ + "dump/", name_ + "_crash_*");
}

}  // namespace farview
