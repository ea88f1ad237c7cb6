#include "nfprocbase/backup/NfPbDownloadLogs.h"

#include <algorithm>
#include <map>
#include <vector>

#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "nfcommonlib/archive/ZipWriter.h"
#include "nfcommonlib/logs/LogMgr.h"
#include "nfcommonlib/net/TcpConsole.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/text/TimeTexts.h"
#include "nfprocbase/NfPbProcess.h"
#include "nfprocbase/NfProcBaseInitStruct.h"
#include "platform/files/File.h"

namespace {

constexpr size_t kCrashFilesOfAKind = 8, kFilesOfALog = 10;
constexpr size_t kFirstLogArchiveBytes = 8 << 20;
// Unpacked. A backup must stay small enough to be uploaded and restored again, whatever has filled the logs.
constexpr uint64_t kBytesInBackup = 8 << 20, kBytesInDownload = 128 << 20;

struct CNfPbLogFileEntry {
    std::string path, archiveName;
    uint64_t bytes = 0;
    size_t age = 0;  // 0 for the newest of its kind
};

// Their names hold their dates.
void CollectFiles(std::vector<CNfPbLogFileEntry>& list, size_t most, const std::string& folder,
                  const std::string& archiveFolder, const std::string& pattern) {
    std::vector<platform::FileInfo> files = platform::ListFolder(folder);
    std::erase_if(files, [&](const auto& file) { return file.isFolder || !WildcardMatchNoCase(pattern, file.name); });
    std::ranges::sort(files, [](const auto& a, const auto& b) { return CompareNoCase(a.name, b.name) > 0; });
    for (size_t i = 0; i < std::min(most, files.size()); ++i) {
        list.push_back({folder + files[i].name, archiveFolder + files[i].name, files[i].size, i});
    }
}

}  // namespace

void CNfPbDownloadLogs::Init(CNfBuilder& tree) {
    if (!process_.setup->offerLogDownload) return;
    tree_ = &tree;
    auto button = tree.GetFileTransfer()->CreateRequestParameter(this, {.title = MakeTitle("Download Logs|D/l Logs"),
                                                                        .filters = {"ZIP file;*.zip"},
                                                                        .extension = "zip",
                                                                        .kb = 16,
                                                                        .binary = 1});
    button->userMask = 0;  // a memory dump may hold passwords
    tree.splitter.Add(button.get());
    tree.AddParameter(std::move(button));
}

void CNfPbDownloadLogs::Shutdown() {
    if (tree_) tree_->GetFileTransfer()->RemoveClient(this);
    tree_ = nullptr;
}

bool CNfPbDownloadLogs::AddTo(const ZipHandle& archive) {
    return AddLogs(archive, "logs/", kBytesInBackup);
}

bool CNfPbDownloadLogs::ProvideFile(CNfFileTransferJob& job) {
    const CNfProductInfo& product = tree_->GetProductInfo();
    job.fileName = MakeSafeFileName("logdata_" + product.productName.GetLongestText() + "_" + product.hostName + "_" +
                                    GetLocalTimeString()) +
                   ".zip";
    const ZipHandle archive = ZipWriterOpen(ZipMemory{kFirstLogArchiveBytes});
    AddLogs(archive, "", kBytesInDownload);
    std::span<const uint8_t> bytes;
    if (ZipWriterGetMemory(archive, bytes) == ZipResult::Ok) job.data.assign(bytes.begin(), bytes.end());
    return true;
}

bool CNfPbDownloadLogs::AddLogs(const ZipHandle& archive, const std::string& prefix, uint64_t maxBytes) const {
    if (CLogMgr* const logs = GetLogMgr()) logs->Flush();
    const std::string program = StripExtension(GetFileNamePart(platform::ProgramPath()));
    const std::string dumps = process_.GetDumpFolder(), logs = process_.GetLogFolder();
    std::vector<CNfPbLogFileEntry> files;
    // The appliance's front panel runs as the engine's user, and has its home folder beside ours.
    const std::pair<std::string, std::string> crashFiles[] = {
        {dumps, "panel_crash*"},
        {process_.homeFolder + "../Farview/dump/", "Farview_crash*"},
        {dumps, program + "_crash*"}};
    const auto collectCrashFiles = [&](const char* extension) {
        for (const auto& [folder, name] : crashFiles) {
            CollectFiles(files, kCrashFilesOfAKind, folder, "dump/", name + extension);
        }
    };
    collectCrashFiles(".txt");
    CollectFiles(files, kCrashFilesOfAKind, dumps, "dump/", program + "_freeze.log.txt");
    for (const platform::FileInfo& log : platform::ListFolder(logs)) {
        if (log.isFolder) CollectFiles(files, kFilesOfALog, logs + log.name + "/", prefix, "*.log.txt");
    }
    std::ranges::stable_sort(files, {}, &CNfPbLogFileEntry::age);
    collectCrashFiles(".dmp");  // the largest

    bool areAllAdded = true;
    for (const CNfPbLogFileEntry& file : files) {
        const bool isAdded =
            file.bytes <= maxBytes && ZipWriterAdd(archive, file.archiveName, ZipFileName{file.path}) == ZipResult::Ok;
        if (isAdded) maxBytes -= file.bytes;
        areAllAdded = areAllAdded && isAdded;
    }
    return areAllAdded;
}

bool CNfPbRemoteBackup_Consoles::AddTo(const ZipHandle& archive) {
    std::map<std::string, std::string> texts;  // by file name; an archive with a name twice would be refused
    LockConsoleList();
    for (const TcpConsoleEntry& entry : GetTcpConsoleList()) {
        const bool isEcho = entry.title.find("(log echo)") != std::string::npos;  // the log itself is there
        if (entry.console && !isEcho) texts[MakeSafeFileName(entry.title)] += entry.console->GetBackBuffer();
    }
    UnlockConsoleList();
    for (const auto& [name, text] : texts) {
        (void)ZipWriterAdd(archive, "logs/console_dump/" + name + ".txt", std::as_bytes(std::span(text)));
    }
    return true;
}
