#include <atomic>
#include <ranges>
#include <thread>

#include <gmock/gmock.h>

#include "nfguilib/bench/GuiBench.h"
#include "nfguilib/idle/AsyncMessage.h"

using namespace nfgui;
using testing::ElementsAre;

namespace {

std::atomic<int> liveMessages = 0;

struct CNumber : CAsyncMessage {
    explicit CNumber(int value) : number(value) { ++liveMessages; }
    ~CNumber() override { --liveMessages; }
    const int number;
};

struct CReceiver : CAsyncMessageClient {
    explicit CReceiver(CAsyncMessageServer& server) { SetServer(&server); }
    ~CReceiver() override { SetServer(nullptr); }
    bool PostNumber(int number) { return Post(std::make_unique<CNumber>(number)); }
    void OnAsyncMessage(CAsyncMessage& message) override {
        received.push_back(static_cast<CNumber&>(message).number);
        if (const auto hook = std::exchange(onNext, nullptr)) hook();
    }
    std::vector<int> received;
    std::function<void()> onNext;
};

class AsyncMessage : public CGuiBench {
protected:
    AsyncMessage() { window.Create({.rect = kWindowRect}); }
    ~AsyncMessage() override {
        desktop.RunPending();
        EXPECT_EQ(liveMessages, 0);
    }
};

TEST_F(AsyncMessage, AHandlerMayPostRunALoopAndDeleteItsClient) {
    auto client = std::make_unique<CReceiver>(window);
    client->onNext = [&] {
        client->PostNumber(3);
        std::jthread([&] { client->PostNumber(4); }).join();  // does not wait for this handler
        desktop.RunPending();
        EXPECT_THAT(client->received, ElementsAre(1, 2, 3, 4));
        client->PostNumber(5);
        client.reset();
    };
    client->PostNumber(1);
    client->PostNumber(2);
    desktop.RunPending();
    EXPECT_FALSE(client);
}

TEST_F(AsyncMessage, NothingCrossesTheEndOfAWindow) {
    CReceiver client(window);
    client.PostNumber(1);
    window.PostDestroy();
    window.Destroy();
    EXPECT_FALSE(client.PostNumber(2));
    window.Create({.rect = kWindowRect});
    client.PostNumber(3);
    desktop.RunPending();
    EXPECT_THAT(client.received, ElementsAre(3));
    EXPECT_TRUE(window.IsCreated());

    client.SetServer(std::make_unique<CPhysicalWindow>().get());
    EXPECT_FALSE(client.PostNumber(4));
}

TEST_F(AsyncMessage, ThreadsKeepTheirOrderWhileOtherClientsDie) {
    constexpr int kThreads = 4, kCount = 25000;
    std::vector<std::unique_ptr<CReceiver>> lasting;
    std::vector<std::jthread> threads;
    for (int i = 0; i < kThreads; ++i) {
        threads.emplace_back([this, &client = *lasting.emplace_back(std::make_unique<CReceiver>(window))] {
            std::unique_ptr<CReceiver> mortal;
            for (int number = 0; number < kCount; ++number) {
                if (number % 97 == 0) mortal = std::make_unique<CReceiver>(window);
                mortal->PostNumber(number);
                client.PostNumber(number);
            }
        });
    }
    desktop.RunUntil([&] {
        return std::ranges::all_of(lasting, [](const auto& client) { return client->received.size() == kCount; });
    });
    for (const auto& client : lasting) EXPECT_TRUE(std::ranges::equal(client->received, std::views::iota(0, kCount)));
}

TEST_F(AsyncMessage, AnotherThreadGetsTheHandlersResult) {
    window.SetMessageCallback(&owner);
    owner.onMessage = [&](const WindowMessage& message) {
        if (message.code == GM_POSTED)
            message.SetResult(static_cast<int>(message.value + *message.data.As<intptr_t>()));
        return true;
    };
    int answer = 0, lateAnswer = -1;
    std::jthread sender([&] {
        answer = window.SendInternalMessage(43242, 8);
        window.PostDestroy();
        lateAnswer = window.SendInternalMessage(1, 1);
        PostQuit(0);
    });
    RunMessageLoop();
    sender.join();
    EXPECT_EQ(answer, 43250);
    EXPECT_EQ(lateAnswer, 0);
}

}  // namespace
