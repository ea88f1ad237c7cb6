#include "nfcommonlib/archive/ZipScript.h"

#include <cstdarg>

#include "nfcommonlib/archive/ZipWriter.h"
#include "nfcommonlib/system/files/ProgramFolders.h"
#include "nfcommonlib/system/files/ReadDirectory.h"
#include "nfcommonlib/system/programs/ProcessLaunch.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "platform/files/File.h"
#include "platform/files/KnownFolders.h"
#include "platform/net/Socket.h"
#include "platform/text/Console.h"
#include "platform/text/Format.h"
#include "platform/text/TextCodec.h"
#include "platform/threads/Clock.h"

void CZipScript::Print(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    const std::string text = platform::FormatTextV(format, arguments);
    va_end(arguments);
    if (output_.debugConsole) DebugPrintf("%s", text.c_str());
    if (output_.standardOutput) platform::WriteStandardOutput(text);
}

bool CZipScript::RunFromCommandLine(std::string_view commandLine) {
    const std::string scriptFile = GetOptionString(commandLine, "zipscript");
    return !scriptFile.empty() && RunScript(scriptFile);
}

bool CZipScript::RunScript(const std::string& scriptFile) {
    Print("Opening zip script file %s...", scriptFile.c_str());
    auto text = platform::ReadWholeFile(scriptFile);
    Print(text ? "OK\n" : "ERROR\n");
    if (!text) return false;
    text = platform::TextFromOutside(platform::DropByteOrderMark(*text));
    BuildVariables();
    Script script;
    for (size_t at = 0; at < text->size();) {
        const size_t end = std::min(text->find('\n', at), text->size());
        std::string line = text->substr(at, end - at);
        CutAtLineEnd(line);
        ReadLine(line, script);
        at = end + 1;
    }
    return !script.sources.empty() && !script.destination.empty() && WriteArchive(script);
}

void CZipScript::BuildVariables() {
    const platform::SystemTime now = platform::LocalTimeNow();
    const platform::KnownFolders folders = platform::GetKnownFolders();
    variables_ = {{"%time%", FormatString("%04i-%02i-%02i_%02i-%02i-%02i", now.year, now.month, now.day, now.hour,
                                          now.minute, now.second)},
                  {"%localappdata%", folders.localData},
                  {"%roamingappdata%", folders.roamingData},
                  {"%commonappdata%", folders.commonData},
                  {"%programfiles%", folders.programs},
                  {"%windows%", folders.system},
                  {"%system%", folders.systemPrograms},
                  {"%mydocuments%", folders.documents},
                  {"%desktop%", folders.desktop},
                  {"%temp%", platform::TempFolder() + "/"},
                  {"%computername%", platform::HostName()}};
}

std::string CZipScript::ReplaceVariables(std::string text) const {
    for (const auto& [name, value] : variables_) SearchReplace(text, name, value);
    return text;
}

void CZipScript::ReadLine(std::string_view line, Script& script) {
    if (HasOption(line, "open_in_explorer")) script.openFolder = true;
    const std::string in = ReplaceVariables(GetOptionString(line, "in"));
    if (!in.empty()) {
        const std::string destFolder = ReplaceVariables(GetOptionString(line, "destfolder"));
        script.sources.push_back({in, destFolder});
        Print("Source path: \"%s\" - Dest path: \"%s\"\n", in.c_str(), destFolder.c_str());
    }
    const std::string destination = ReplaceVariables(GetOptionString(line, "destination"));
    if (!destination.empty()) {
        script.destination = destination;
        Print("Destination File: \"%s\"\n", destination.c_str());
    }
}

bool CZipScript::WriteArchive(const Script& script) {
    std::string folder;
    SplitPath(script.destination, &folder, nullptr);
    CreateDirectoryPath(folder);
    Print("Creating ZIP file at %s...", script.destination.c_str());
    ZipHandle zip = ZipWriterOpen(ZipFileName{script.destination});
    Print(zip ? "OK\n" : "Failed\n");
    if (!zip) return false;
    for (const Source& source : script.sources) AddFiles(zip, source, script.destination);
    const ZipResult result = ZipWriterClose(zip);
    Print(result == ZipResult::Ok ? "Done!\n" : "Failed\n");
    if (script.openFolder) OpenFolder(folder);
    return result == ZipResult::Ok;
}

void CZipScript::AddFiles(const ZipHandle& zip, const Source& source, const std::string& archive) {
    std::string folder, pattern;
    SplitPath(source.in, &folder, &pattern);
    std::vector<DirectoryEntry> files;
    CReadDirectory list;
    list.folder = folder;
    if (pattern != "*.*") list.patterns = {pattern};  // which means all files, also those without a dot
    list.entryVector = &files;
    Print("Scanning wildcard %s...", source.in.c_str());
    const int count = list.Read();
    if (count == 0) Print("No files found.\n");
    if (count == 1) Print("found.\n");
    if (count > 1) Print("%i files found.\n", count);

    const std::string ownPath = platform::NativePath(archive);
    for (const DirectoryEntry& file : files) {
        const std::string name = source.destFolder + file.path.substr(folder.size());
        Print("Compressing %s - Size: %llu...", name.c_str(), static_cast<unsigned long long>(file.findData.size));
        // The archive would grow with every byte that is read from it.
        const bool isAdded = platform::NativePath(file.path) != ownPath &&
                             ZipWriterAdd(zip, name, ZipFileName{file.path}) == ZipResult::Ok;
        Print(isAdded ? "OK\n" : "Failed\n");
    }
}

void CZipScript::OpenFolder(const std::string& folder) {
    Print("Opening folder %s in Explorer\n", folder.c_str());
    if (!platform::HasDisplay()) return;
    CreateProcessHelperInfo explorer;
    explorer.path = "xdg-open";
    explorer.searchPath = true;
    explorer.parameters = JoinCommandLine({folder});
    // A convenience: the archive is there all the same.
    (void)!CreateProcessHelper(explorer);
}
