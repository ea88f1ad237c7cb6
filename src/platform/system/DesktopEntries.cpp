#include "platform/system/DesktopEntries.h"

#include <cctype>
#include <cstdlib>
#include <sstream>
#include <utility>

#include "platform/files/File.h"
#include "platform/files/FileRights.h"
#include "platform/files/KnownFolders.h"
#include "platform/system/Process.h"
#include "platform/text/TextCodec.h"

namespace platform {
namespace {

constexpr std::string_view kDefaultsHeader = "[Default Applications]";

std::string MenuFolder() {
    return UserDataFolder() + "/applications/";
}

std::string ConfigFolder() {
    const char* const chosen = std::getenv("XDG_CONFIG_HOME");
    const char* const home = std::getenv("HOME");
    return TextFromName(chosen && *chosen == '/' ? chosen : std::string(home ? home : "") + "/.config");
}

// Desktops take no blanks in the name of an entry.
std::string FileNameOf(const DesktopEntry& entry) {
    std::string name = entry.name;
    for (char& c : name) c = std::isalnum(static_cast<unsigned char>(c)) ? c : '_';
    return name + ".desktop";
}

std::string EscapedValue(const std::string& text) {
    std::string out;
    for (const char c : Utf8FromText(text)) out += c == '\\' ? "\\\\" : c == '\n' ? "\\n" : std::string(1, c);
    return out;
}

// Quoted only when it must be, since xdg-open without a desktop environment does not understand quotes.
std::string ExecLineOf(const DesktopEntry& entry) {
    std::string word;
    for (const char c : entry.program) {
        if (c == '%') word += '%';
        if (c == '"' || c == '`' || c == '$' || c == '\\') word += '\\';
        word += c;
    }
    const bool isPlain = word.find_first_of(" \t\n\"'\\><~|&;$*?#()`") == std::string::npos;
    return "Exec=" + EscapedValue(isPlain ? word : '"' + word + '"') + " ";
}

std::string TextOf(const DesktopEntry& entry) {
    std::string text = "[Desktop Entry]\nType=Application\nName=" + EscapedValue(entry.name) +
                       "\nComment=" + EscapedValue(entry.comment) + "\nIcon=" + EscapedValue(entry.icon) +
                       "\nCategories=AudioVideo;Audio;\nActions=uninstall;\n" + ExecLineOf(entry) + entry.argument;
    if (!entry.urlScheme.empty()) text += " %u\nMimeType=x-scheme-handler/" + entry.urlScheme + ";";
    return text + "\n\n[Desktop Action uninstall]\nName=Uninstall\n" + ExecLineOf(entry) + entry.uninstallArgument +
           "\n";
}

// Changes the scheme's line among the user's default applications, and no other.
void SetDefaultForScheme(const DesktopEntry& entry, bool isDefault) {
    const std::string path = ConfigFolder() + "/mimeapps.list";
    const std::string key = "x-scheme-handler/" + entry.urlScheme + "=", ownLine = key + FileNameOf(entry);
    const std::optional<std::string> before = ReadWholeFile(path);
    if (!before && FileExists(path)) return;

    std::string after, section;
    bool isMissing = isDefault;
    std::istringstream lines(before.value_or(""));
    for (std::string line; std::getline(lines, line);) {
        if (line.starts_with('[')) section = line;
        if (section == kDefaultsHeader && line.starts_with(isDefault ? key : ownLine)) continue;
        after += line + "\n";
        if (line == kDefaultsHeader && std::exchange(isMissing, false)) after += ownLine + "\n";
    }
    if (isMissing) after += std::string(kDefaultsHeader) + "\n" + ownLine + "\n";
    if (after != before.value_or("") && MakeFolders(ConfigFolder())) (void)!WriteWholeFile(path, after);
}

// True when it was ours.
bool RemoveIfOwn(const std::string& path, const DesktopEntry& entry) {
    return ReadWholeFile(path).value_or("").find(ExecLineOf(entry)) != std::string::npos && DeleteFile(path);
}

}  // namespace

bool AddDesktopEntry(const DesktopEntry& entry) {
    if (!MakeFolders(MenuFolder()) || !WriteWholeFile(MenuFolder() + FileNameOf(entry), TextOf(entry))) return false;
    if (!entry.urlScheme.empty()) SetDefaultForScheme(entry, true);
    // A desktop starts only those of its icons that may be executed.
    const std::string onDesktop = GetKnownFolders().desktop + "/" + FileNameOf(entry);
    if (WriteWholeFile(onDesktop, TextOf(entry))) (void)!MakeExecutable(onDesktop);
    return true;
}

void RemoveDesktopEntry(const DesktopEntry& entry) {
    RemoveIfOwn(GetKnownFolders().desktop + "/" + FileNameOf(entry), entry);
    if (RemoveIfOwn(MenuFolder() + FileNameOf(entry), entry) && !entry.urlScheme.empty()) {
        SetDefaultForScheme(entry, false);
    }
}

bool OpenDocument(const std::string& path) {
    const std::string opener = HasDisplay() ? FindProgram("xdg-open") : "";
    return !opener.empty() && CProcess().Start({.arguments = {opener, path}, .newSession = true});
}

}  // namespace platform
