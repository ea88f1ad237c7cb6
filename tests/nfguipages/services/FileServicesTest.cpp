#include <gmock/gmock.h>

#include "newframeworklib/tree/NfParameterTable.h"
#include "nfguipages/fixture/MainWindowBench.h"
#include "nfguipages/services/files/VoDivFileTransfer.h"
#include "nfguipages/services/files/VoDivRemoteBackup.h"
#include "nfguipages/services/update/VoDivSoftwareUpdate.h"
#include "nfguipages/services/update/VoDivUploader.h"
#include "nftcp/protocol/NfTcpBackupRequest.h"
#include "platform/files/File.h"
#include "platform/files/FileRights.h"
#include "platform/system/Process.h"

namespace nfgui {
namespace {

using testing::ElementsAre;
using Status = NfTcpFileStatus;

// Keeps what is sent, and lets a test play the engine.
class CPlayedLink : public CNfTcpClientInterface {
public:
    bool SendFile(CNfTcpOutgoingFile file, std::string&) override { return files.push_back(std::move(file)), true; }
    bool SendPackage(SimpleComm::CPackage) override { return ++packageCount, true; }
    int GetLinkRate() const override { return 0; }
    void AddPackageHandler(CNfTcpPackageHandler* handler) override { handlers_.Add(handler); }
    void RemovePackageHandler(CNfTcpPackageHandler* handler) override { handlers_.Remove(handler); }
    void AddFileCallback(CNfTcpFile_Callback* callback) override { callbacks_.AddCallback(callback); }
    void RemoveFileCallback(CNfTcpFile_Callback* callback) override { callbacks_.RemoveCallback(callback); }
    int GetRoundTripMs() const override { return 0; }
    int GetAccessLevel() const override { return 0; }

    void Answer(const CNfTcpBackupRequest& answer) {
        std::string error;
        (void)handlers_.Offer(*this, EncodeBackupRequest(answer), error);
    }
    void SendArchive(const std::string& content, Status status = Status::Complete) {
        CNfTcpIncomingFile file;
        file.kind = NfTcpBackup::kFileKind;
        file.data.assign(content.begin(), content.end());
        EXPECT_TRUE(callbacks_.IsWanted(file));
        callbacks_.NotifyReceived(file, status);
    }
    void Report(Status status) { files.back().callback->OnSendProgress(files.back(), status); }

    std::vector<CNfTcpOutgoingFile> files;
    int packageCount = 0;

private:
    CNfTcpPackageHandlerList handlers_;
    CNfTcpFileCallbackManager callbacks_;
};

class FileServices : public CMainWindowBench {
protected:
    FileServices() {
        EXPECT_TRUE(platform::MakeFolders(folder));
        Open();
    }
    ~FileServices() override { EXPECT_TRUE(platform::RemoveFolderTree(folder)); }

    ServiceSite GetSite() { return {client, link, main->GetPhysicalWindow()}; }

    std::string MakeFile(const std::string& start, uint64_t size) {
        const std::string path = folder + "file";
        platform::CFile file;
        EXPECT_TRUE(file.Open(path, platform::CFile::Mode::Write) && file.Write(start) && file.Truncate(size));
        return path;
    }

    void Press(CNfParameter* button) {
        button->TriggerCommand(nullptr);
        Advance(10);
    }

    const std::string folder =
        platform::TempFolder() + "/corvex-services-" + std::to_string(platform::CurrentProcessId()) + "/";
    const std::unique_ptr<CNfParameter> placeholder = NfMakeParameter(NfLabel("placeholder", "Logs"));
    CPlayedLink link;
};

class RemoteBackup : public FileServices {
protected:
    std::string GetStatus() {
        Advance(10);
        CStringAbbr shown;
        statusLine.GetTitleWithValue(shown);
        return shown.Get(0);
    }
    bool IsBusy() const { return backupButton.IsGrayed() && restoreButton.IsGrayed(); }

    CVoDivRemoteBackup otherWindows{GetSite()};  // is offered everything first
    CVoDivRemoteBackup backup{GetSite()};
    CNfParameter& backupButton = *backup.MakeItem(CVoDivRemoteBackup::kBackupButton, *placeholder);
    CNfParameter& restoreButton = *backup.MakeItem(CVoDivRemoteBackup::kRestoreButton, *placeholder);
    CNfParameter& statusLine = *backup.MakeItem(CVoDivRemoteBackup::kStatusLine, *placeholder);
    std::string reason;
};

TEST_F(RemoteBackup, WritesOnlyTheArchiveThatWasAskedFor) {
    AnswerBox(kKeyEscape);
    Press(&backupButton);
    EXPECT_EQ(link.packageCount, 0);
    EXPECT_FALSE(IsBusy());

    AnswerBox(kKeyReturn, [this] { Type(folder + "studio"); });
    Press(&backupButton);
    EXPECT_EQ(link.packageCount, 1);
    EXPECT_TRUE(IsBusy());
    link.Answer({NfTcpBackup::kPreparing});
    EXPECT_EQ(GetStatus(), "Preparing Data");
    link.SendArchive("PK first");
    link.SendArchive("PK hard on its heels");
    EXPECT_EQ(GetStatus(), "Receive Complete");
    EXPECT_FALSE(IsBusy());

    link.SendArchive("PK later");
    Advance(10);
    EXPECT_EQ(platform::ReadWholeFile(folder + "studio.zip"), "PK first");
    EXPECT_EQ(platform::ListFolder(folder).size(), 1U);
}

TEST_F(RemoteBackup, EveryFailureIsToldAndFreesTheButtons) {
    const std::pair<const char*, std::function<void()>> kFailures[] = {
        {"Error creating backup", [this] { link.Answer({NfTcpBackup::kBackupFailed}); }},
        {"Receive Failed", [this] { link.SendArchive("PK", Status::Failed); }},
        {"Error Writing File", [this] { link.SendArchive("PK"); }}};
    for (const auto& [text, fail] : kFailures) {
        backup.RequestBackup(folder + "missing/backup.zip");
        fail();
        EXPECT_EQ(GetStatus(), text);
        EXPECT_FALSE(IsBusy()) << text;
    }
}

TEST_F(RemoteBackup, SendsOnlyWhatCanBeAnArchive) {
    const std::tuple<const char*, uint64_t, const char*> kCases[] = {{"P", 1, "File has no data"},
                                                                     {"MZ", 100, "File is corrupt or invalid"},
                                                                     {"PK", (64 << 20) + 1, "File too large"}};
    for (const auto& [start, size, expected] : kCases) {
        EXPECT_FALSE(backup.SendRestoreFile(MakeFile(start, size), reason));
        EXPECT_EQ(reason, expected);
    }
    EXPECT_TRUE(link.files.empty());
    EXPECT_TRUE(backup.SendRestoreFile(MakeFile("PK", 64 << 20), reason));
}

TEST_F(RemoteBackup, ARestoreLastsUntilTheEngineAnswers) {
    const std::tuple<int, const char*, const char*> kAnswers[] = {
        {0, "", "File Rejected"}, {0, "100%s wrong", "100%s wrong"}, {1, "", "Applying Configuration"}};
    for (const auto& [result, text, expected] : kAnswers) {
        ASSERT_TRUE(backup.SendRestoreFile(MakeFile("PK", 2), reason));
        link.Report(Status::Complete);
        EXPECT_EQ(GetStatus(), "Upload Successful");
        EXPECT_TRUE(IsBusy());
        link.Answer({NfTcpBackup::kRestoreResult, result, text});
        EXPECT_EQ(GetStatus(), expected);
        EXPECT_FALSE(IsBusy());
    }
}

TEST_F(FileServices, AnUploadOutlivesItsWindow) {
    int reports = 0;
    auto upload = std::make_unique<CFileUpload>(link, [&](Status, const CStringAbbr&) { ++reports; });
    std::string reason;
    ASSERT_TRUE(upload->Start("file", 1, reason));
    link.Report(Status::InProgress);
    Advance(10);
    link.Report(Status::InProgress);
    upload.reset();
    link.Report(Status::Complete);
    Advance(10);
    EXPECT_EQ(reports, 1);
}

TEST_F(FileServices, WhatIsNoUpdatePackageIsNeitherSentNorRun) {
    CVoDivUploader uploader(GetSite(), *placeholder);
    const std::string script = "#!/bin/sh\ntouch " + folder + "ran\n";
    const std::pair<uint64_t, const char*> kCases[] = {
        {0, "File has no data"}, {script.size(), "File Invalid (Code 4)"}, {(128 << 20) + 1, "File too large"}};
    for (const auto& [size, expected] : kCases) {
        const std::string path = MakeFile(script, size);
        ASSERT_TRUE(platform::MakeExecutable(path));
        std::string reason;
        EXPECT_FALSE(uploader.StartUpload(path, reason));
        EXPECT_EQ(reason, expected);
    }
    EXPECT_TRUE(link.files.empty());
    EXPECT_FALSE(platform::FileExists(folder + "ran") || uploader.GetParameter()->IsGrayed());
}

TEST_F(FileServices, TheUpdaterRunsOnlyWithAWatchdogAndAYes) {
    struct Watchdog final : CWatchdogLink {
        bool IsReachable() const override { return isReachable; }
        void RequestUpdater() override { ++requests; }
        bool isReachable = false;
        int requests = 0;
    } watchdog;
    const CVoDivSoftwareUpdate update(main->GetPhysicalWindow(), &watchdog, *placeholder);
    AnswerBox(kKeyReturn);
    Press(update.GetParameter());
    watchdog.isReachable = true;
    AnswerBox(kKeyEscape);
    Press(update.GetParameter());
    EXPECT_THAT(questions, ElementsAre("Updater not found", "Run Updater"));
    EXPECT_EQ(watchdog.requests, 0);

    AnswerBox(kKeyReturn);
    Press(update.GetParameter());
    Advance(10);
    EXPECT_EQ(watchdog.requests, 1);
    EXPECT_THAT(events, ElementsAre(Event::CloseRequested));
}

// Both ends of a transfer button: the engine behind the service, and the operator's disk.
struct TransferEnds : CNfFileTransfer, CVoDivFileTransferCallback {
    bool SendRequestToPeer(const std::string& name, CNfFileTransferJob&, const std::string& answer) override {
        return log.push_back("ask " + name + " for " + answer), true;
    }
    bool SendFileToPeer(const std::string& name, CNfFileTransferJob& job) override {
        return log.push_back("send " + job.fileName + " to " + name), true;
    }
    bool OnFileToSend(const CNfFileTransferDescriptor& request, CNfFileTransferJob& job) override {
        job.fileName = request.filters.back() + " " + std::to_string(request.kb);
        return true;
    }
    void OnFileReceived(const CNfFileTransferDescriptor&, const CNfFileTransferJob& job) override {
        log.push_back("save " + job.fileName);
    }

    std::vector<std::string> log;
};

TEST_F(FileServices, ATransferButtonMovesOneFileForEachPress) {
    TransferEnds ends;
    placeholder->optionText = R"(id="cfg" dir=UP dx="txt" kb=5 wc="Text file;*.txt|All files;*.*")";
    const CVoDivFileTransfer upload(ends, ends, *placeholder, 0);
    placeholder->optionText = R"(id="cfg" dir=dn)";
    const CVoDivFileTransfer download(ends, ends, *placeholder, 0);
    const auto deliver = [&](const char* fileName) {
        CNfFileTransferJob job{.fileName = fileName};
        ends.AcceptPeerFile(download.GetClientName(), job, true);
        Advance(10);
    };

    Press(upload.GetParameter());
    deliver("early");
    Press(download.GetParameter());
    deliver("wanted");
    deliver("late");
    EXPECT_THAT(ends.log, ElementsAre("send All files;*.* 5 to cfg", "ask cfg for gui1_cfg", "save wanted"));
}

}  // namespace
}  // namespace nfgui
