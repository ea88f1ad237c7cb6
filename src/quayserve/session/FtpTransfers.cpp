#include "quayserve/session/FtpTransfers.h"

#include <cstdlib>
#include <utility>
#include <vector>

namespace quayserve {
namespace {

using platform::CFile;

constexpr size_t kPieceBytes = 128 << 10;
constexpr uint64_t kMiB = 1 << 20;
constexpr uint64_t kBytesBetweenDiskChecks = 16 * kMiB;

}  // namespace

CFtpTransfers::CFtpTransfers(CFtpDialogue& dialogue)
    : dialogue_(dialogue), link_(dialogue.control.GetSocket().GetPeerAddress().ip, dialogue.patience) {}

// --- Preparing ---

void CFtpTransfers::Port(const std::string& argument) {
    dialogue_.Reply(link_.SetActiveAddress(argument) ? "200 PORT command successful." : kSyntaxError);
}

void CFtpTransfers::Passive() {
    const FtpSettings& settings = dialogue_.service.settings;
    const std::optional<uint16_t> port = link_.Listen(settings.firstPassivePort, settings.lastPassivePort);
    if (!port) return dialogue_.Reply("425 No passive ports currently available.");
    const uint32_t ip = dialogue_.control.GetSocket().GetLocalAddress().ip;
    dialogue_.Reply(FormatString("227 Entering Passive Mode (%u,%u,%u,%u,%i,%i)", ip >> 24, ip >> 16 & 0xFF,
                                 ip >> 8 & 0xFF, ip & 0xFF, *port >> 8, *port & 0xFF));
}

void CFtpTransfers::Restart(const std::string& argument) {
    if (!IsDigit(argument.front())) return dialogue_.Reply(kSyntaxError);
    restartOffset_ = std::strtoull(argument.c_str(), nullptr, 10);
    dialogue_.Reply("350 Ready to resume transfer at " + std::to_string(restartOffset_) + " bytes.");
}

void CFtpTransfers::Forget() {
    link_.StopListening();
    restartOffset_ = 0;
}

std::optional<CFtpStream> CFtpTransfers::Open(const std::string& subject) {
    dialogue_.Reply(std::string("150 Opening ") + link_.GetModeName() + " mode data connection for " + subject + ".");
    std::optional<CFtpStream> data = link_.OpenDataConnection();
    if (!data) dialogue_.Reply("425 Can't open data connection.");
    isAborted_ = false;
    if (data) data->SetInterrupt([this] { return IsAborted(); });
    return data;
}

// --- Files ---

void CFtpTransfers::Retrieve(const std::string& argument) {
    const std::string path = dialogue_.PathOf(argument);
    const uint64_t offset = std::exchange(restartOffset_, 0);
    if (!dialogue_.Require(Permission::Read, path, FtpEvent::MayDownload)) return;
    CFile file;
    if (!VfsOpenFile(dialogue_.user->mounts, path, CFile::Mode::Read, file) || !file.Seek(offset)) {
        return dialogue_.Reply(550, path, "Unable to open file.");
    }
    std::optional<CFtpStream> data = Open(Quoted(path));
    if (!data) return;
    dialogue_.LogAct("began downloading " + Quoted(path));
    const bool isComplete = Download(file, *data);
    data.reset();
    Report(isComplete, path, "Download");
}

bool CFtpTransfers::Download(CFile& file, CFtpStream& data) {
    std::vector<uint8_t> piece(kPieceBytes);
    for (;;) {
        const int64_t count = file.Read(piece);
        if (count <= 0) return count == 0;
        const bool isSent =
            dialogue_.patience.IsRunning() && data.Send(std::span(piece).first(static_cast<size_t>(count)));
        if (IsAborted() || !isSent) return false;
        // Reading on here could find the ABOR, whose first bytes come alone when they are urgent.
        if (dialogue_.control.TakeLine()) dialogue_.Reply("500 Only command allowed at this time is ABOR.");
    }
}

void CFtpTransfers::Store(const std::string& argument, bool appends) {
    const std::string path = dialogue_.PathOf(argument), localPath = dialogue_.LocalPathOf(path);
    const uint64_t offset = std::exchange(restartOffset_, 0);
    if (IsDiskFull(localPath)) return dialogue_.Reply(550, path, "Disk full.");
    if (!dialogue_.Require(Permission::Write, path, FtpEvent::MayUpload)) return;

    // Until the client has really come, an old file stays whole, and a new one is only tried. It goes before the wait:
    // after it, the same name may be a song that the client has sent through another session.
    const bool isNew = !VfsExists(dialogue_.user->mounts, path);
    CFile file;
    const auto openFile = [&] { return VfsOpenFile(dialogue_.user->mounts, path, CFile::Mode::ReadWrite, file); };
    const bool isOpen = openFile();
    const uint64_t start = appends ? file.GetSize() : offset;
    const bool isReady = isOpen && start <= file.GetSize();
    if (isOpen && isNew) static_cast<void>(platform::DeleteFile(localPath));
    if (!isReady) dialogue_.Reply(550, path, "Unable to open file.");
    std::optional<CFtpStream> data = isReady ? Open(Quoted(path)) : std::nullopt;
    if (!data) return dialogue_.service.Tell(FtpEvent::Uploaded, localPath);

    dialogue_.LogAct("began uploading " + Quoted(path));
    const bool isComplete =
        (!isNew || openFile()) && file.Truncate(start) && file.Seek(start) && Upload(*data, file, localPath);
    data.reset();
    file.Close();
    if (isComplete) dialogue_.service.Tell(FtpEvent::Uploaded, localPath);
    Report(isComplete, path, "Upload");
}

// Half a file ends like a whole one. What tells is that the client has sent ABOR, or has gone altogether.
bool CFtpTransfers::Upload(CFtpStream& data, CFile& file, const std::string& localPath) {
    std::vector<uint8_t> piece(kPieceBytes);
    for (uint64_t unchecked = 0;;) {
        const int count = data.Receive(piece);
        if (IsAborted() || count <= 0) return count == 0 && !isAborted_ && !dialogue_.control.HasEnded();
        if (!file.Write(std::span(piece).first(static_cast<size_t>(count)))) return false;
        unchecked += static_cast<uint64_t>(count);
        if (unchecked < kBytesBetweenDiskChecks) continue;
        unchecked = 0;
        if (IsDiskFull(localPath)) return false;
    }
}

bool CFtpTransfers::IsDiskFull(const std::string& localPath) const {
    const std::optional<platform::DiskSpace> space =
        localPath.empty() ? std::nullopt : platform::GetDiskSpace(localPath.substr(0, localPath.rfind('/') + 1));
    return space && space->freeBytes / kMiB < dialogue_.service.config.minimumFreeMiB;
}

void CFtpTransfers::Report(bool isComplete, const std::string& path, const char* direction) {
    if (isComplete) {
        dialogue_.Reply("226 " + Quoted(path) + " transferred successfully.");
    } else {
        ReplyAborted();
    }
    dialogue_.Log(direction + std::string(isComplete ? " completed." : " aborted."));
}

void CFtpTransfers::ReplyAborted() {
    dialogue_.Reply("426 Connection closed; transfer aborted.");
    if (isAborted_) dialogue_.Reply("226 ABOR command successful.");
}

// --- Listings ---

// Clients put options of ls before the path.
std::string CFtpTransfers::PathToList(const std::string& argument) const {
    const size_t blank = argument.find(' ');
    const std::string path = !argument.starts_with('-') ? argument
                             : blank == argument.npos   ? ""
                                                        : argument.substr(blank + 1);
    return path.empty() ? dialogue_.directory : dialogue_.PathOf(path);
}

std::optional<std::string> CFtpTransfers::FindListing(const std::string& path, bool namesOnly) {
    if (!dialogue_.Require(Permission::List, path)) return {};
    std::optional<std::string> lines = BuildListing(dialogue_.user->mounts, path, namesOnly);
    if (!lines) dialogue_.Reply(550, path, "Path not found.");
    return lines;
}

void CFtpTransfers::List(const std::string& argument, bool namesOnly) {
    const std::string path = PathToList(argument);
    const std::optional<std::string> lines = FindListing(path, namesOnly);
    std::optional<CFtpStream> data = lines ? Open("listing of " + Quoted(path)) : std::nullopt;
    if (!data) return;
    const bool isSent = data->Send(platform::Utf8FromText(*lines));
    data.reset();
    if (!isSent) return ReplyAborted();
    dialogue_.Reply(namesOnly ? "226 NLST command successful." : "226 LIST command successful.");
}

void CFtpTransfers::Status(const std::string& argument) {
    const std::string path = PathToList(argument);
    if (const std::optional<std::string> lines = FindListing(path, true)) {
        dialogue_.Reply("212-Sending directory listing of " + Quoted(path) + ".\r\n" + *lines +
                        "212 STAT command successful.");
    }
}

}  // namespace quayserve
