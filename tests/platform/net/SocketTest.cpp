#include <array>
#include <thread>

#include <gtest/gtest.h>
#include <resolv.h>
#include <unistd.h>

#include "platform/net/Socket.h"
#include "platform/threads/Clock.h"
#include "platform/threads/Event.h"

namespace platform {
namespace {

constexpr uint32_t kLoopback = 0x7F000001;
constexpr std::array<uint8_t, 4> kData = {1, 2, 3, 4};

CSocket Listen(uint16_t port = 0) {
    CSocket listener;
    EXPECT_TRUE(listener.Open(CSocket::Kind::Tcp));
    EXPECT_TRUE(listener.Bind({kLoopback, port})) << listener.GetLastError();
    EXPECT_TRUE(listener.Listen());
    return listener;
}

struct Connection {
    CSocket listener = Listen();
    CSocket client;
    CSocket server;
    Connection() {
        EXPECT_TRUE(client.Open(CSocket::Kind::Tcp));
        EXPECT_TRUE(client.Connect(listener.GetLocalAddress(), 1000));
        NetAddress peer;
        server = listener.Accept(&peer);
        EXPECT_EQ(peer, client.GetLocalAddress());
    }
};

TEST(Socket, ServerComesBackOnItsPortAtOnce) {
    Connection connection;
    const uint16_t port = connection.listener.GetLocalAddress().port;
    CSocket second;
    ASSERT_TRUE(second.Open(CSocket::Kind::Tcp));
    EXPECT_FALSE(second.Bind({kLoopback, port}) && second.Listen());
    EXPECT_EQ(second.GetLastError(), socket_error::kAddressInUse);
    // The side that closes first keeps the port in a waiting state for a minute.
    connection.server.Close();
    connection.client.Close();
    connection.listener.Close();
    Listen(port);
}

TEST(Socket, ClosedPeerRaisesNoSignal) {
    Connection connection;
    std::array<uint8_t, 16> buffer;
    EXPECT_EQ(connection.client.Send(kData), 4);
    EXPECT_TRUE(connection.server.WaitReadable(1000));
    EXPECT_EQ(connection.server.GetReadableBytes(), 4);
    EXPECT_EQ(connection.server.Receive(buffer), 4);
    connection.client.Close();
    EXPECT_EQ(connection.server.Receive(buffer), 0);
    int sent = 0;
    for (int i = 0; i < 100 && sent >= 0; ++i) {
        sent = connection.server.Send(kData);
        SleepMs(1);
    }
    EXPECT_EQ(sent, -1);
    EXPECT_TRUE(connection.server.GetLastError() == socket_error::kAborted ||
                connection.server.GetLastError() == socket_error::kReset);
}

TEST(Socket, TimeLimitAndWouldBlockDiffer) {
    Connection connection;
    std::array<uint8_t, 16> buffer;
    connection.client.SetTimeouts(0, 10);
    EXPECT_EQ(connection.client.Receive(buffer), -1);
    EXPECT_EQ(connection.client.GetLastError(), socket_error::kTimedOut);
    connection.client.SetBlocking(false);
    EXPECT_EQ(connection.client.Receive(buffer), -1);
    EXPECT_EQ(connection.client.GetLastError(), socket_error::kWouldBlock);
}

TEST(Socket, ShutdownWakesAReceiver) {
    Connection connection;
    std::thread receiver([&] {
        std::array<uint8_t, 16> buffer;
        EXPECT_EQ(connection.server.Receive(buffer), 0);
    });
    SleepMs(10);
    connection.server.Shutdown();
    receiver.join();
}

TEST(Socket, RefusedConnections) {
    const NetAddress nobody = [] { return Listen().GetLocalAddress(); }();
    CSocket blocking;
    ASSERT_TRUE(blocking.Open(CSocket::Kind::Tcp));
    EXPECT_FALSE(blocking.Connect(nobody, 1000));
    EXPECT_EQ(blocking.GetLastError(), socket_error::kRefused);

    CSocket polled;
    ASSERT_TRUE(polled.Open(CSocket::Kind::Tcp));
    polled.SetBlocking(false);
    EXPECT_FALSE(polled.Connect(nobody));
    CEvent event;
    event.Attach(polled, kWritable);
    if (polled.GetLastError() == socket_error::kWouldBlock) {
        EXPECT_TRUE(event.Wait(1000));
        EXPECT_EQ(polled.GetPendingError(), socket_error::kRefused);
    } else {
        EXPECT_EQ(polled.GetLastError(), socket_error::kRefused);
    }
}

// Two receivers of different streams on one port must each hear only their own.
TEST(Socket, MulticastReachesOnlyItsMembers) {
    CSocket receivers[2];
    const uint32_t groups[2] = {0xEFFF2A01, 0xEFFF2A02};
    uint16_t port = 0;
    for (int i = 0; i < 2; ++i) {
        ASSERT_TRUE(receivers[i].Open(CSocket::Kind::Udp));
        ASSERT_TRUE(receivers[i].Bind({0, port}, true));
        port = receivers[i].GetLocalAddress().port;
        ASSERT_TRUE(receivers[i].JoinMulticast(groups[i], kLoopback)) << receivers[i].GetLastError();
    }
    CSocket sender;
    ASSERT_TRUE(sender.Open(CSocket::Kind::Udp));
    sender.SetMulticastSend(kLoopback, 1, true);
    ASSERT_EQ(sender.SendTo(kData, {groups[1], port}), 4) << sender.GetLastError();
    std::array<uint8_t, 16> buffer;
    NetAddress peer;
    ASSERT_TRUE(receivers[1].WaitReadable(1000));
    EXPECT_EQ(receivers[1].ReceiveFrom(buffer, &peer), 4);
    EXPECT_EQ(peer.port, sender.GetLocalAddress().port);
    EXPECT_FALSE(receivers[0].WaitReadable(10));
}

TEST(Socket, ResolvesNames) {
    EXPECT_EQ(ResolveHost("127.0.0.1"), std::vector<uint32_t>{kLoopback});
    EXPECT_TRUE(ResolveHost("no such host").empty());
}

// In a process of its own, since the system reads this once.
TEST(Socket, ASilentNameServerHoldsUpLookUpsForASecond) {
    const auto readSettings = [] {
        unsetenv("RES_OPTIONS");
        AskNextNameServerSoon();
        struct __res_state resolver {};
        _exit(res_ninit(&resolver) == 0 ? resolver.retrans * 10 + resolver.retry : 0);
    };
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_EXIT(readSettings(), testing::ExitedWithCode(15), "");
}

}  // namespace
}  // namespace platform
