#include "nfprocbase/backup/FileExchange.h"

#include <algorithm>
#include <sstream>

#include "nfcommonlib/text/StringHelpers.h"
#include "platform/files/File.h"
#include "platform/files/FileRights.h"

namespace {

constexpr char kNew[] = "restore_new/", kOld[] = "restore_old/", kOlder[] = "restore_older/";
constexpr int kMostOlder = 15;                      // somebody may try all twelve automatic backups in one night
constexpr char kJournal[] = "restore_journal.txt";  // a line for each file: one of these marks, and its name
constexpr char kReplaced = '=', kAdded = '+';

bool MakeFolderOf(const std::string& path) {
    std::string folder;
    SplitPath(path, &folder, nullptr);
    return platform::MakeFolders(folder);
}

bool Move(const std::string& from, const std::string& to) {
    return MakeFolderOf(to) && platform::RenameFile(from, to, true);
}

bool Clear(const std::string& folder) {
    return !platform::FolderExists(folder) || platform::RemoveFolderTree(folder);
}

// What the unit had before an earlier exchange may be nowhere else. The latest is "1", and only the last one goes.
bool KeepOld(const std::string& home) {
    if (!platform::FolderExists(home + kOld)) return true;
    const auto older = [&home](int number) { return home + kOlder + std::to_string(number); };
    int place = 1;
    while (place < kMostOlder && platform::FolderExists(older(place))) ++place;
    if (!Clear(older(place))) return false;
    for (; place > 1; --place) {
        if (!Move(older(place - 1), older(place))) return false;
    }
    return Move(home + kOld, older(1));
}

// Settings hold passwords, so all are for the engine's eyes only.
bool WriteNew(const std::string& path, const std::string& content) {
    return MakeFolderOf(path) && platform::MakePrivateFile(path) && platform::WriteWholeFile(path, content);
}

bool EndJournal(const std::string& home) {
    if (!platform::FlushDisk(home) || !platform::DeleteFile(home + kJournal)) return false;
    (void)platform::FlushDisk(home);  // either state is whole
    return true;
}

// May itself be cut off at any point, and run again.
void Undo(const std::string& home, const std::string& journal) {
    bool isUndone = true;
    std::istringstream lines(journal);
    for (std::string line; std::getline(lines, line);) {
        if (line.size() < 2) continue;
        const std::string name = line.substr(1);
        if (Move(home + kOld + name, home + name)) continue;  // also a relative link, which leads nowhere from there
        if (platform::FileExists(home + kOld + name)) {
            isUndone = false;
        } else if (line.front() == kAdded && platform::FileExists(home + name)) {
            isUndone = platform::DeleteFile(home + name) && isUndone;
        }
    }
    if (isUndone && EndJournal(home)) Clear(home + kOld);  // only empty folders are left there
    Clear(home + kNew);
}

}  // namespace

bool ExchangeFiles(const std::string& homeFolder, const BackupFiles& files,
                   const std::vector<std::string>& namesToRemove) {
    const std::string& home = homeFolder;
    UndoInterruptedExchange(home);
    const platform::CFileLock lock(home + kJournal);
    if (platform::FileExists(home + kJournal) || !Clear(home + kNew)) return false;

    std::vector<std::string> names = namesToRemove;
    for (const BackupFile& file : files) names.push_back(file.name);
    std::string journal;
    for (const std::string& name : names)
        journal += (platform::FileExists(home + name) ? kReplaced : kAdded) + name + "\n";

    const auto write = [&](const BackupFile& file) { return WriteNew(home + kNew + file.name, file.content); };
    const auto putAside = [&](const std::string& name) {
        return !platform::FileExists(home + name) || Move(home + name, home + kOld + name);
    };
    const auto putInPlace = [&](const BackupFile& file) { return Move(home + kNew + file.name, home + file.name); };
    // Once the new files have found room. The restore matters more than a copy that cannot stay, as when restore_older
    // is root's.
    if (!std::ranges::all_of(files, write) || !(KeepOld(home) || Clear(home + kOld))) {
        Clear(home + kNew);
        return false;
    }
    const bool isDone = platform::WriteWholeFile(home + kJournal, journal) && std::ranges::all_of(names, putAside) &&
                        std::ranges::all_of(files, putInPlace) && EndJournal(home);
    if (!isDone) Undo(home, journal);
    Clear(home + kNew);
    return isDone;
}

bool UndoInterruptedExchange(const std::string& homeFolder) {
    if (!platform::FileExists(homeFolder + kJournal)) return false;
    const platform::CFileLock lock(homeFolder + kJournal);  // another copy of the program may be in the middle of it
    const auto journal = platform::ReadWholeFile(homeFolder + kJournal);
    if (journal) Undo(homeFolder, *journal);
    return journal.has_value();
}
