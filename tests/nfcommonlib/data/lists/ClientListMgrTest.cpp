#include <array>
#include <random>
#include <thread>

#include <gmock/gmock.h>

#include "nfcommonlib/data/lists/ClientListMgr.h"

namespace {

struct Client : CClientListClient {
    std::atomic<bool> mayBeCalled{false};
};

}  // namespace

TEST(ClientListMgr, KeepsEachClientOnceInOrder) {
    CClientListMgr manager;
    CClientListSrvThread reader;
    manager.RegisterSrvThread(&reader);
    Client a, b;
    EXPECT_EQ(reader.BeginPass(), 0);
    EXPECT_EQ(reader.EndPass(), 1);
    EXPECT_EQ(reader.EndPass(), 0);
    EXPECT_TRUE(manager.AddClient(&a));
    EXPECT_TRUE(manager.AddClient(&b));
    EXPECT_FALSE(manager.AddClient(&a));
    EXPECT_EQ(reader.BeginPass(), 2);
    ASSERT_EQ(reader.GetCount(), 2);
    EXPECT_EQ(reader.GetClient(0), &a);
    EXPECT_EQ(reader.GetClient(1), &b);
    reader.EndPass();
    EXPECT_TRUE(manager.RemoveClient(&a));
    EXPECT_FALSE(manager.RemoveClient(&a));
    EXPECT_EQ(reader.BeginPass(), 2);
    EXPECT_EQ(reader.GetCount(), 1);
    reader.EndPass();
}

TEST(ClientListMgr, NeverDeliversToARemovedClient) {
    CClientListMgr manager;
    std::array<CClientListSrvThread, 4> readers;
    for (CClientListSrvThread& reader : readers) manager.RegisterSrvThread(&reader);
    std::atomic<bool> running{true};
    std::atomic<int> wrongCalls{0};
    std::atomic<int> passes{0};
    const auto deliver = [&](CClientListSrvThread& reader) {
        while (running) {
            reader.BeginPass();
            for (int i = 0; i < reader.GetCount(); i++)
                wrongCalls += !static_cast<Client*>(reader.GetClient(i))->mayBeCalled;
            reader.EndPass();
            passes++;
            std::this_thread::yield();
        }
    };
    std::vector<std::thread> threads;
    for (CClientListSrvThread& reader : readers) threads.emplace_back(deliver, std::ref(reader));

    std::array<Client, 8> clients;
    std::minstd_rand random;
    while (passes < 100) std::this_thread::yield();
    for (int i = 0; i < 2000 || passes < 10000; i++) {
        Client& client = clients[random() % clients.size()];
        if (client.mayBeCalled) {
            ASSERT_TRUE(manager.RemoveClient(&client));
            client.mayBeCalled = false;
        } else {
            client.mayBeCalled = true;
            ASSERT_TRUE(manager.AddClient(&client));
        }
    }
    running = false;
    for (std::thread& thread : threads) thread.join();
    EXPECT_EQ(wrongCalls, 0);
}
