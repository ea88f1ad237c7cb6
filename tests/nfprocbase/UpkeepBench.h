#pragma once

#include <atomic>
#include <map>
#include <mutex>
#include <string>

#include "nfcommonlib/logs/LogMgrClient.h"
#include "nfprocbase/DemoHost.h"
#include "nfprocbase/life/NfPbUpkeepCalls.h"
#include "nftcp/client/NfTcpClient.h"
#include "nftcp/protocol/NfTcpBackupRequest.h"
#include "nftcp/protocol/files/NfTcpFile.h"
#include "nftcp/server/NfTcpServer.h"
#include "platform/system/SystemControl.h"
#include "support/TempFolder.h"
#include "support/WaitUntil.h"

// What the blocks for backups, software, clock and network need around them. The computer is never really asked.
class CUpkeepTest : public CTempFolderTest {
protected:
    CUpkeepTest() {
        host.process.log = &log;
        tree.usesVisualisation = false;
        tree.SetProductInfo({.productName = MakeTitle("Corvex")});
        tree.SetContext({.instance = 0, .core = 0});
    }
    ~CUpkeepTest() override { platform::SetSystemControl({}); }

    CNfParameter& operator[](const char* key) { return *tree.FindParameterByName(key); }
    CNfParameter& Get(const char* key) { return (*this)[key]; }
    std::string TitleOf(const char* key) { return Get(key).GetTitle().first.GetLongestText(); }

    // Level 0 logs in with "abc", level 1 with "guest".
    void StartServer() {
        tree.Finalize();
        CNfTcpServerInitStruct settings;
        settings.passwords = {"abc", "guest"};
        settings.objectMgr = &tree;
        settings.basePort = 0;
        settings.handshakeSettleMs = 0;
        ASSERT_TRUE(server.Init(settings));
    }

    static void Write(const std::string& name, const std::string& content) {
        ASSERT_TRUE(platform::MakeFolders(name.substr(0, name.rfind('/') + 1) + ".") &&
                    platform::WriteWholeFile(name, content));
    }
    static std::string Read(const std::string& name) { return platform::ReadWholeFile(name).value_or("(none)"); }

    CLogMgrClient log;
    CDemoHost host{folder_};
    std::atomic<bool> isSavingHeld{false};
    std::atomic<int> restarts{0};
    const CNfPbUpkeepCalls calls{[] {}, [this](bool isHeld) { isSavingHeld = isHeld; }, [] {}, [this] { ++restarts; }};
    CNfTcpServer server;
    CNfBuilder tree;
};

// The operator's end of the link, as far as backups and software go.
class CUpkeepClient : private CNfTcpPackageHandler, private CNfTcpFile_Callback {
public:
    ~CUpkeepClient() override { tree.Close(); }

    bool LogIn(int port, const std::string& password) {
        tree.AddPackageHandler(this);
        tree.AddFileCallback(this);
        tree.Connect({.port = port, .password = password, .forcedBandwidth = 100'000'000});
        WaitUntil([this] { return !IsUnderWay(tree.CheckHandshakeTimeout()); });
        return tree.GetState() == NfTcpLinkState::Connected;
    }
    void Send(int32_t kind, const std::string& content) {
        CNfTcpOutgoingFile file;
        file.kind = kind;
        file.data.assign(content.begin(), content.end());
        std::string error;
        EXPECT_TRUE(tree.SendFile(std::move(file), error)) << error;
    }

    // The archive, or the engine's last word: "COMMAND ARGUMENT TEXT".
    std::string Backup() {
        tree.SendPackage(EncodeBackupRequest({CNfTcpBackupRequest::kStartBackup}));
        return TakeAnswer();
    }
    std::string Restore(const std::string& archive) {
        Send(NfTcpBackup::kFileKind, archive);
        return TakeAnswer();
    }

    CNfTcpClient tree;

private:
    bool HandlePackage(CNfTcpClientInterface&, const SimpleComm::CPackage& package, bool&, std::string&) override {
        if (package.type != eNfTcp_Backup) return false;
        CNfTcpBackupRequest answer;
        DecodeBackupRequest(package.GetPayload(), answer);
        if (answer.command == NfTcpBackup::kPreparing) return true;
        return Note(std::to_string(answer.command) + " " + std::to_string(answer.argument) + " " + answer.text);
    }
    bool WantsFile(const CNfTcpIncomingFile& file) override { return file.kind == NfTcpBackup::kFileKind; }
    bool OnFileReceived(CNfTcpIncomingFile& file, NfTcpFileStatus status) override {
        return status != NfTcpFileStatus::Complete || Note({file.data.begin(), file.data.end()});
    }
    bool Note(const std::string& answer) {
        const std::scoped_lock lock(lock_);
        answer_ = answer;
        return true;
    }
    std::string TakeAnswer() {
        std::string answer;
        WaitUntil([&] {
            const std::scoped_lock lock(lock_);
            answer = std::exchange(answer_, "");
            return !answer.empty();
        });
        return answer;
    }

    std::mutex lock_;
    std::string answer_;
};
