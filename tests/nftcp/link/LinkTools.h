#pragma once

#include <memory>
#include <mutex>
#include <optional>
#include <random>
#include <string>
#include <vector>

#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/presets/NfPresetProtection.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "nfcommonlib/data/encodings/Serialize.h"
#include "nfcommonlib/net/packages/Client.h"
#include "nftcp/client/NfTcpClient.h"
#include "nftcp/server/NfTcpServer.h"
#include "support/TempFolder.h"
#include "support/WaitUntil.h"

using SimpleComm::CPackage;
using Bytes = std::vector<uint8_t>;

constexpr const char *kAdminPassword = "abc", *kOperatorPassword = "operator";  // levels 0 and 2; level 1 has none

// Lines that one thread writes and another reads.
class CNotes {
public:
    void Add(const std::string& note);
    std::vector<std::string> Get();
    bool WaitFor(const std::string& note);

private:
    std::mutex lock_;
    std::vector<std::string> notes_;
};

// Offers a file and notes those it gets as "name:content".
class CFileShelf : public CNfFileTransfer_Client {
public:
    explicit CFileShelf(std::string name) : name_(std::move(name)) {}
    void GetClientName(std::string& name) override { name = name_; }
    void DeliverFile(const std::string&, CNfFileTransferJob& job) override;
    bool ProvideFile(CNfFileTransferJob& job) override;

    std::string offeredName = "log.txt", offeredContent = "lines";
    CNotes files;

private:
    const std::string name_;
};

// A small engine that has something of everything that travels. It notes the commands that are run.
class CTestEngine : public CNfParameterCallback {
public:
    CTestEngine();
    ~CTestEngine() override { tree.Stop(); }

    void Start();  // with the settings
    CNfParameter& operator[](const char* key) { return *tree.FindParameterByName(key); }
    void NfParameterCallback(CNfParameterCallback*, CNfParameter* parameter, int kind, void* data) override;

    CNotes commands;
    CFileShelf downloads{"logs"}, uploads{"config"};  // uploads: 1 KiB, for the administrator alone
    CNfPresetProtection protection;
    CNfBuilder tree;
    CNfTcpServerInitStruct settings;
    CNfTcpServer server;
};

// The real client, and what it reports.
class CTestClient : public CNfTcpClient_callback {
public:
    CTestClient() { tree.SetCallback(this); }

    NfTcpLinkState Connect(CNfTcpConnectInfo info);  // waits for the outcome
    bool LogIn(const CTestEngine& engine, const char* password = kAdminPassword);
    bool Sync();  // waits until the engine has handled all that was sent
    CNfParameter& operator[](const char* key) { return *tree.FindParameterByName(key); }

    int OnStatusReport(CNfTcpClient&, const CNfTcpStatusReport& report) override;
    void OnGetAnswer(int status, int id, const std::string& key, const std::string& value) override;
    void OnSetAnswer(int status, int id, const std::string& key) override;
    bool OnCollectSettings(std::vector<std::string>& texts) override;

    CNotes reports, answers;
    CNfTcpClient tree;

private:
    int lastSync_ = 1000;
};

// Either end of a link, package by package.
class CRawPeer {
public:
    explicit CRawPeer(int port, uint32_t fromAddress = 0x7F000001);
    explicit CRawPeer(std::unique_ptr<SimpleComm::CClient> client) : client_(std::move(client)) {}

    bool Send(CPackage package) { return client_->SendPackage(package); }
    std::unique_ptr<CPackage> Receive();  // null when the connection has ended
    std::unique_ptr<CPackage> Await(int type);
    std::vector<int> ReceiveToEnd();  // the types

    // As a client without compression. The login gives the snapshot, empty after a refusal.
    void Answer(const std::string& password);
    Bytes LogIn(const std::string& password = kAdminPassword);
    // What arrives until the engine has handled all that was sent; none when the connection ends instead.
    std::optional<std::vector<int>> Sync();
    // As an engine: false when the client has ended the link.
    bool Ping() { return Send({eNfTcp_PingRequest, Bytes{1}}) && Await(eNfTcp_PingReply); }

private:
    std::unique_ptr<SimpleComm::CClient> client_;
};

// A port on which the test plays the engine.
class CPlayedEngine {
public:
    int GetPort() const { return listener_.GetLocalAddress().port; }
    CRawPeer Accept(CNfTcpClient& client);  // lets it connect

private:
    platform::CSocket listener_ = SimpleComm::CClient::CreateListener("127.0.0.1", 0, nullptr);
};

// Spoils packages; in the same way every time unless the tests are shuffled.
class CDamager {
public:
    size_t Below(size_t limit) { return random_() % limit; }
    CPackage Damaged(const CPackage& package);
    CPackage AnyDamaged(const std::vector<CPackage>& samples) { return Damaged(samples[Below(samples.size())]); }

private:
    std::minstd_rand random_{GTEST_FLAG_GET(shuffle) ? std::random_device()() : 1};
};

Bytes SnapshotOf(CNfObjectServer& tree, int level = 0);
// Compares every field that travels. Empty for equal trees, else the bytes at which they part.
std::string Difference(CNfObjectServer& copy, CNfObjectServer& original);
bool Contains(const Bytes& bytes, const std::string& text);
CPackage ValuePackage(const CNfParameter& parameter, int value);

class CLinkTest : public CTempFolderTest {
protected:
    ~CLinkTest() override { platform::SetTickOffsetForTest(0); }
    CTestEngine engine;
};
