#include <array>
#include <atomic>
#include <thread>
#include <vector>

#include <gtest/gtest.h>

#include "platform/net/Socket.h"
#include "platform/threads/Clock.h"
#include "platform/threads/Event.h"

namespace platform {
namespace {

TEST(Event, AutoResetLetsOneWaiterThroughForEachSet) {
    CEvent event;
    EXPECT_FALSE(event.Wait(0));
    event.Set();
    event.Set();
    EXPECT_TRUE(event.Wait(0));
    EXPECT_FALSE(event.Wait(0));

    std::atomic<int> through{0};
    std::vector<std::thread> waiters;
    for (int i = 0; i < 4; ++i) {
        waiters.emplace_back([&] {
            if (event.Wait(10'000)) ++through;
        });
    }
    for (int expected = 1; expected <= 4; ++expected) {
        event.Set();
        while (through < expected) std::this_thread::yield();
        SleepMs(2);
        EXPECT_EQ(through, expected);
    }
    for (std::thread& waiter : waiters) waiter.join();
}

TEST(Event, ManualResetStaysSignalled) {
    CEvent event(ResetMode::Manual, true);
    EXPECT_TRUE(event.Wait(0));
    EXPECT_TRUE(event.Wait(0));
    event.Reset();
    EXPECT_FALSE(event.Wait(1));
}

TEST(Event, WaitAnyTakesOnlyTheReturnedEvent) {
    CEvent first;
    CEvent second;
    const std::array<CEvent*, 2> events = {&first, &second};
    EXPECT_EQ(WaitAny(events, 1), -1);
    second.Set();
    EXPECT_EQ(WaitAny(events), 1);
    first.Set();
    second.Set();
    EXPECT_EQ(WaitAny(events), 0);
    EXPECT_TRUE(second.Wait(0));
}

struct SocketPair {
    CSocket receiver;
    CSocket sender;
    NetAddress address{0x7F000001, 0};

    SocketPair() {
        EXPECT_TRUE(receiver.Open(CSocket::Kind::Udp) && receiver.Bind(address) && sender.Open(CSocket::Kind::Udp));
        address = receiver.GetLocalAddress();
    }
    void Send() { EXPECT_EQ(sender.SendTo(std::array<uint8_t, 3>{1, 2, 3}, address), 3); }
    void Receive() {
        std::array<uint8_t, 16> buffer;
        EXPECT_EQ(receiver.ReceiveFrom(buffer, nullptr), 3);
    }
};

TEST(Event, WakesForAttachedSockets) {
    for (const ResetMode mode : {ResetMode::Auto, ResetMode::Manual}) {
        CEvent event(mode);
        SocketPair sockets;
        event.Attach(sockets.receiver, kReadable);
        EXPECT_FALSE(event.Wait(0));

        // Ready as long as something is left to read, so no datagram is forgotten.
        sockets.Send();
        sockets.Send();
        EXPECT_TRUE(event.Wait(1000));
        sockets.Receive();
        EXPECT_TRUE(event.Wait(0));
        sockets.Receive();
        EXPECT_FALSE(event.Wait(0));

        event.Attach(sockets.receiver, kReadable | kWritable);
        EXPECT_TRUE(event.Wait(0));
        event.Detach(sockets.receiver);
        sockets.Send();
        EXPECT_FALSE(event.Wait(0));
        event.Set();
        EXPECT_TRUE(event.Wait(0));
    }
}

TEST(Event, SocketAttachedDuringAWaitWakesTheWaiter) {
    for (const ResetMode mode : {ResetMode::Auto, ResetMode::Manual}) {
        CEvent event(mode);
        SocketPair sockets;
        std::atomic<bool> woke{false};
        std::thread waiter([&] { woke = event.Wait(10'000); });
        SleepMs(10);
        event.Attach(sockets.receiver, kReadable);
        SleepMs(10);
        EXPECT_FALSE(woke);
        const int64_t sentUs = MonotonicUs();
        sockets.Send();
        waiter.join();
        EXPECT_TRUE(woke);
        EXPECT_LT(MonotonicUs() - sentUs, 5'000'000);
    }
}

}  // namespace
}  // namespace platform
