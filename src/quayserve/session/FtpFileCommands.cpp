#include "quayserve/session/FtpFileCommands.h"

#include <algorithm>

#include "platform/threads/Clock.h"

namespace quayserve {
namespace {

constexpr size_t kTimeDigits = 14;

std::optional<platform::SystemTime> ReadLeadingTime(const std::string& text) {
    if (text.size() <= kTimeDigits || text[kTimeDigits] != ' ') return {};
    if (!std::all_of(text.begin(), text.begin() + kTimeDigits, IsDigit)) return {};
    const auto number = [&](size_t at, size_t digits = 2) { return std::stoi(text.substr(at, digits)); };
    return platform::SystemTime{.year = number(0, 4),
                                .month = number(4),
                                .day = number(6),
                                .hour = number(8),
                                .minute = number(10),
                                .second = number(12)};
}

bool IsOnTheCalendar(const platform::SystemTime& time) {
    return time.year >= 1601 && time.month >= 1 && time.month <= 12 && time.day >= 1 && time.day <= 31 &&
           time.hour < 24 && time.minute < 60 && time.second <= 60;
}

}  // namespace

void CFtpFileCommands::ChangeDirectory(const std::string& argument) {
    const std::string path = dialogue_.PathOf(argument);
    if (argument != ".." && !VfsIsDirectory(Mounts(), path)) return dialogue_.Reply(550, path, "Path not found.");
    dialogue_.directory = path;
    dialogue_.Reply("250 " + Quoted(path) + " is now current directory.");
}

std::optional<platform::FileInfo> CFtpFileCommands::RequireFile(Permission permission, const std::string& path) {
    if (!dialogue_.Require(permission, path)) return {};
    platform::CFile file;
    const std::optional<platform::FileInfo> info =
        VfsOpenFile(Mounts(), path, platform::CFile::Mode::Read, file) ? file.GetInfo() : std::nullopt;
    if (!info) dialogue_.Reply(550, path, "File not found.");
    return info;
}

void CFtpFileCommands::Size(const std::string& argument) {
    if (const auto info = RequireFile(Permission::Read, dialogue_.PathOf(argument))) {
        dialogue_.Reply("213 " + std::to_string(info->size));
    }
}

void CFtpFileCommands::ModificationTime(const std::string& argument) {
    if (const std::optional<platform::SystemTime> wanted = ReadLeadingTime(argument)) {
        if (!IsOnTheCalendar(*wanted)) return dialogue_.Reply(kSyntaxError);
        const std::string path = dialogue_.PathOf(argument.substr(kTimeDigits + 1));
        if (!RequireFile(Permission::Write, path)) return;
        if (!platform::SetFileTimes(dialogue_.LocalPathOf(path), platform::SystemTimeToFileTime(*wanted))) {
            return dialogue_.Reply(550, path, "Write permission denied.");
        }
        dialogue_.Reply("250 MDTM command successful.");
    } else if (const auto info = RequireFile(Permission::Read, dialogue_.PathOf(argument))) {
        const platform::SystemTime time = platform::FileTimeToSystemTime(info->writeTime);
        dialogue_.Reply(FormatString("213 %04i%02i%02i%02i%02i%02i", time.year, time.month, time.day, time.hour,
                                     time.minute, time.second));
    }
}

void CFtpFileCommands::Delete(const std::string& argument) {
    const std::string path = dialogue_.PathOf(argument);
    if (!dialogue_.Require(Permission::Admin, path, FtpEvent::MayDelete)) return;
    if (!VfsExists(Mounts(), path)) return dialogue_.Reply(550, path, "File not found.");
    const std::string localPath = dialogue_.LocalPathOf(path);
    if (!VfsDeleteFile(Mounts(), path)) return dialogue_.Reply(550, path, "Unable to delete file.");
    dialogue_.service.Tell(FtpEvent::Deleted, localPath);
    dialogue_.Reply("250 " + Quoted(path) + " deleted successfully.");
    dialogue_.LogAct("deleted " + Quoted(path));
}

void CFtpFileCommands::RenameFrom(const std::string& argument) {
    const std::string path = dialogue_.PathOf(argument);
    if (!dialogue_.Require(Permission::Admin, path, FtpEvent::MayRenameFrom)) return;
    if (!VfsExists(Mounts(), path)) return dialogue_.Reply(550, path, "File not found.");
    renameSource_ = path;
    dialogue_.Reply(350, path, "File exists; proceed with RNTO.");
}

void CFtpFileCommands::RenameTo(const std::string& argument) {
    if (renameSource_.empty()) return dialogue_.Reply("503 Bad sequence of commands. Send RNFR first.");
    const std::string path = dialogue_.PathOf(argument);
    const std::string from = dialogue_.LocalPathOf(renameSource_), to = dialogue_.LocalPathOf(path);
    if (!dialogue_.May(Permission::Admin, path) || !dialogue_.service.Ask(FtpEvent::MayRenameTo, to, from)) {
        return dialogue_.Reply("550 Admin permission denied.");
    }
    dialogue_.service.Tell(FtpEvent::AboutToRename, from, to);
    if (!VfsRename(Mounts(), renameSource_, path)) {
        dialogue_.service.Tell(FtpEvent::Renamed, from, from);
        return dialogue_.Reply(553, path, "Unable to rename file.");
    }
    dialogue_.service.Tell(FtpEvent::Renamed, from, to);
    dialogue_.Reply("250 RNTO command successful.");
    dialogue_.LogAct("renamed " + Quoted(renameSource_) + " to " + Quoted(path));
    renameSource_.clear();
}

void CFtpFileCommands::MakeDirectory(const std::string& argument) {
    const std::string path = dialogue_.PathOf(argument);
    if (!dialogue_.Require(Permission::Write, path, FtpEvent::MayCreateFolder)) return;
    if (!VfsCreateDirectory(Mounts(), path)) return dialogue_.Reply(550, path, "Unable to create directory.");
    dialogue_.service.Tell(FtpEvent::FolderCreated, dialogue_.LocalPathOf(path));
    dialogue_.Reply("250 " + Quoted(path) + " created successfully.");
    dialogue_.LogAct("created directory " + Quoted(path));
}

void CFtpFileCommands::RemoveDirectory(const std::string& argument) {
    const std::string path = dialogue_.PathOf(argument);
    if (!dialogue_.Require(Permission::Admin, path)) return;
    if (!VfsRemoveDirectory(Mounts(), path)) return dialogue_.Reply(550, path, "Unable to remove directory.");
    dialogue_.Reply("250 " + Quoted(path) + " removed successfully.");
    dialogue_.LogAct("removed directory " + Quoted(path));
}

}  // namespace quayserve
