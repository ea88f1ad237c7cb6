#include <atomic>
#include <mutex>
#include <optional>

#include <gtest/gtest.h>

#include "RawPeer.h"
#include "nfcommonlib/net/TcpThrottle.h"
#include "nfcommonlib/net/packages/PackageReader.h"
#include "nfcommonlib/net/packages/ThreadServer.h"
#include "nfcommonlib/threads/Body.h"
#include "support/NoDescriptors.h"

namespace SimpleComm {
namespace {

using std::chrono::steady_clock;

constexpr int kHeldUpMs = 15000;  // an end that waits for its peer takes longer

int64_t MsSince(steady_clock::time_point start) {
    return std::chrono::duration_cast<std::chrono::milliseconds>(steady_clock::now() - start).count();
}

enum PackageType { kEcho = 1, kFlood = 2, kLeave = 3, kUnsendable = 4 };
constexpr WireProtocol kEchoes{"Echoes", WireProtocol::Kind::Messages, 1, 1, "\1\2\3\4"};

struct Counts {
    std::atomic<int> connected{0};
    std::atomic<int> disconnected{0};
    std::atomic<int> sendErrors{0};
};

// Sends back what it gets, and may leave then.
class CEchoConnection : public CClientThread {
public:
    CEchoConnection(std::unique_ptr<CClient> client, Counts& counts)
        : CClientThread(std::move(client)), counts_(counts) {}
    ~CEchoConnection() override { Stop(); }

    void OnSendError() override { ++counts_.sendErrors; }

protected:
    bool OnConnected() override {
        ++counts_.connected;
        return true;
    }
    void OnDisconnected() override { ++counts_.disconnected; }
    bool HandlePackage(CPackage& package) override {
        for (int i = 0; package.type == kFlood && i < 16; ++i) {
            CPackage large(kFlood, 1 << 20);
            large.Append(std::vector<uint8_t>(1 << 20));
            large.SetHandOver(true);
            sendPackage(large);
        }
        if (package.type == kUnsendable) package.type = -1;
        return sendPackage(package) && package.type != kLeave;
    }

private:
    Counts& counts_;
};

class PackageServer : public testing::Test {
protected:
    PackageServer() { Start(0); }
    ~PackageServer() override { Stop(); }

    void Start(int port, int maxConnections = 0) {
        server = std::make_unique<CThreadServer<CEchoConnection, Counts>>(kEchoes, counts);
        server->SetUseSendThread(true);
        server->SetMaxConnections(maxConnections);
        ASSERT_TRUE(server->Bind(port) && server->Listen()) << server->GetErrorText();
        thread.SetHandler(server.get());
        thread.Start();
    }
    void Stop() {
        thread.Stop();
        server.reset();
    }
    bool Echoes(CRawPeer& peer) {
        peer.Send({"\3\1abc", 5});
        return peer.Receive(5) == std::string_view("\3\1abc", 5);
    }

    Counts counts;
    std::unique_ptr<CThreadServer<CEchoConnection, Counts>> server;
    CSimpleThread thread{"PackageServer::thread"};
};

TEST_F(PackageServer, ServesWhateverOtherPeersDo) {
    const int port = server->GetPort();
    CRawPeer silent(port);
    CRawPeer deaf(port);
    deaf.Send({"\0\2", 2});  // asks for 16 MB and reads nothing
    CRawPeer slow(port);
    CRawPeer browser(port);
    browser.Send("GET / HTTP/1.1\r\n\r\n");
    EXPECT_TRUE(browser.IsClosedByPeer());
    for (int i = 0; i < 100; ++i) CRawPeer gone(port);
    for (const char c : {'\3', '\1', 'a', 'b', 'c'}) {
        slow.Send({&c, 1});
        CRawPeer other(port);
        EXPECT_TRUE(Echoes(other));
    }
    EXPECT_EQ(slow.Receive(5), std::string_view("\3\1abc", 5));
    EXPECT_TRUE(WaitUntil([&] { return counts.connected == counts.disconnected + 3; }));

    const auto start = steady_clock::now();
    Stop();
    EXPECT_LT(MsSince(start), kHeldUpMs);
    EXPECT_EQ(counts.connected, counts.disconnected);
    EXPECT_TRUE(silent.IsClosedByPeer());
    Start(port);
    CRawPeer again(port);
    EXPECT_TRUE(Echoes(again));
}

TEST_F(PackageServer, HearsItsClientsOnceThereAreDescriptorsAgain) {
    Stop();
    CSimpleThread another{"another"};  // whose event has not heard a socket yet
    server = std::make_unique<CThreadServer<CEchoConnection, Counts>>(kEchoes, counts);
    ASSERT_TRUE(server->Bind(0) && server->Listen());
    another.SetHandler(server.get());
    std::optional<CNoDescriptors> noDescriptors(std::in_place);
    another.Start();
    platform::SleepMs(20);
    noDescriptors.reset();
    CRawPeer peer(server->GetPort());
    EXPECT_TRUE(Echoes(peer));
    another.Stop();
}

TEST_F(PackageServer, ClosesClientsAboveTheLimit) {
    Stop();
    Start(0, 2);
    const int port = server->GetPort();
    CRawPeer first(port);
    CRawPeer second(port);
    EXPECT_TRUE(Echoes(first) && Echoes(second));
    EXPECT_TRUE(server->hasConnectionTo("127.0.0.1", first.socket.GetLocalAddress().port));
    EXPECT_FALSE(server->hasConnectionTo("127.0.0.1", port));
    CRawPeer third(port);
    EXPECT_TRUE(third.IsClosedByPeer());
    first.Send({"\0\3", 2});
    EXPECT_EQ(first.Receive(2).size(), 2);
    EXPECT_TRUE(first.IsClosedByPeer());
    CRawPeer fourth(port);
    EXPECT_TRUE(Echoes(fourth));
    server->primeKill();
    EXPECT_TRUE(second.IsClosedByPeer());
    EXPECT_GE(counts.sendErrors, 2);
}

TEST_F(PackageServer, TellsOfSendErrorsButNotOfPeersThatHangUp) {
    testing::internal::CaptureStderr();
    for (int i = 0; i < 10; ++i) {
        CRawPeer peer(server->GetPort());
        peer.Send({"\0\2", 2});
        EXPECT_EQ(peer.Receive(1).size(), 1);  // of 16 MB
    }
    EXPECT_TRUE(WaitUntil([&] { return counts.connected == 10 && counts.disconnected == 10; }));
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "");

    testing::internal::CaptureStderr();
    CRawPeer peer(server->GetPort());
    peer.Send({"\0\4", 2});
    EXPECT_TRUE(peer.IsClosedByPeer());
    Stop();
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "Client 127.0.0.1 send thread error: sendPackage failed\n");
}

TEST_F(PackageServer, AnswersBeforeItLeaves) {
    for (int i = 0; i < 20; ++i) {
        CRawPeer peer(server->GetPort());
        peer.Send({"\3\3why", 5});
        ASSERT_EQ(peer.Receive(5), std::string_view("\3\3why", 5));
    }
}

class CCaller : public CClientThread {
public:
    using CClientThread::CClientThread;
    ~CCaller() override { Stop(); }

    std::atomic<int> received{0};
    std::atomic<bool> connected{false};
    std::atomic<bool> disconnected{false};
    std::string error;

protected:
    bool IsClientAllowed(const std::string& host, int) override { return host == "127.0.0.1"; }
    bool OnConnected() override {
        connected = true;
        return true;
    }
    void OnConnectFailed(const std::string& text) override { error = text; }
    void OnDisconnected() override { disconnected = true; }
    bool HandlePackage(CPackage& package) override {
        EXPECT_EQ(CPackageReader(package).ReadU32(), static_cast<uint32_t>(received));
        ++received;
        return true;
    }
};

TEST_F(PackageServer, OutgoingConnectionKeepsTheOrder) {
    CCaller caller("localhost", server->GetPort());
    ASSERT_TRUE(caller.StartSendThread());
    constexpr int kPackages = 2000;
    for (int i = 0; i < kPackages; ++i) {
        // The first ones wait until it is connected.
        if (i == 10) {
            ASSERT_TRUE(caller.StartSimpleThread());
        }
        CPackage package(kEcho, 4 + i);
        package.AppendU32(static_cast<uint32_t>(i));
        package.Append(std::vector<uint8_t>(static_cast<size_t>(i)));
        caller.sendPackage(package);
    }
    EXPECT_TRUE(WaitUntil([&] { return caller.received == kPackages; })) << caller.received;
    EXPECT_TRUE(WaitUntil([&] { return caller.GetQueuedBytes() == 0 && caller.GetQueuedPackages() == 0; }));
    Stop();
    EXPECT_TRUE(WaitUntil([&] { return caller.IsFinished(); }));
    EXPECT_TRUE(caller.disconnected);
}

// Without it the freeze watchdog would end the process, since a snapshot on a thin line takes minutes.
TEST(Client, EachPieceThatGetsThroughIsASignOfLife) {
    platform::CSocket listener;
    ASSERT_TRUE(listener.Open(platform::CSocket::Kind::Tcp) && listener.Bind({kLoopback, 0}) && listener.Listen());
    const CRawPeer peer(listener.GetLocalAddress().port);
    CClient client(listener.Accept(), "127.0.0.1", 0, HeaderForm::Compact, CClient::Origin::Accepted);
    CBody body([&client](CSimpleThread&) {
        CPackage package(kEcho);
        package.AppendU32(0);
        EXPECT_TRUE(client.SendPackage(package));
    });
    platform::CEvent mayGo;  // one piece, which is a byte
    SetTcpThrottle(&mayGo, 1, 1, kPatienceMs, true);
    platform::StopTicksForTest(true);
    CSimpleThread sender("Test::thread", &body);
    EXPECT_EQ(sender.Start(), 0);
    for (const uint32_t atMs : {60000u, 120000u}) {
        platform::SetTickOffsetForTest(atMs);
        mayGo.Set();
        EXPECT_TRUE(WaitUntil([&sender] { return sender.GetHeartbeat() == platform::TickCount(); })) << atMs;
    }
    SetTcpThrottle(nullptr, 0x7FFFFFFF, 0, 1, false);
    mayGo.Set();
    sender.Stop();
    platform::SetTickOffsetForTest(0);
    platform::StopTicksForTest(false);
}

TEST(ClientThread, FailedConnectionTellsWhy) {
    platform::CSocket unused;
    ASSERT_TRUE(unused.Open(platform::CSocket::Kind::Tcp) && unused.Bind({kLoopback, 0}));
    CCaller caller("127.0.0.1", unused.GetLocalAddress().port);
    ASSERT_TRUE(caller.StartSimpleThread());
    EXPECT_TRUE(WaitUntil([&] { return caller.IsFinished(); }));
    EXPECT_EQ(caller.error, "No connection could be made because the target machine actively refused it.");
    EXPECT_FALSE(caller.disconnected);
}

TEST(ClientThread, StopsWhileTheHostDoesNotAnswer) {
    // With its queue full the system answers no further connection.
    platform::CSocket listener;
    ASSERT_TRUE(listener.Open(platform::CSocket::Kind::Tcp) && listener.Bind({kLoopback, 0}) && listener.Listen(0));
    const int port = listener.GetLocalAddress().port;
    CRawPeer inQueue(port);
    CCaller caller("127.0.0.1", port);
    ASSERT_TRUE(caller.StartSimpleThread());
    platform::SleepMs(50);
    EXPECT_FALSE(caller.connected);
    const auto start = steady_clock::now();
    caller.Stop();
    EXPECT_LT(MsSince(start), kHeldUpMs);
    EXPECT_EQ(caller.error, "");
}

TEST(ClientThread, ListenModeTakesTheFirstAllowedCaller) {
    platform::CSocket probe;
    ASSERT_TRUE(probe.Open(platform::CSocket::Kind::Tcp) && probe.Bind({kLoopback, 0}));
    const int port = probe.GetLocalAddress().port;
    probe.Close();
    CCaller listening("", port);
    listening.SetListenMode(kEchoes);
    ASSERT_TRUE(listening.StartSimpleThread());
    EXPECT_TRUE(WaitUntil([&] { return CRawPeer(port, kForeign).isConnected; }));
    CRawPeer foreign(port, kForeign);
    EXPECT_TRUE(foreign.IsClosedByPeer());
    CRawPeer peer(port);
    peer.Send({"\4\1\0\0\0\0", 6});
    EXPECT_TRUE(WaitUntil([&] { return listening.received == 1; }));
    EXPECT_FALSE(CRawPeer(port).isConnected);
}

}  // namespace
}  // namespace SimpleComm
