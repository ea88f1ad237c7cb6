#include <gtest/gtest.h>

#include "platform/sound/HangProofSoundStream.h"
#include "platform/threads/Clock.h"
#include "support/WaitUntil.h"

namespace platform {
namespace {

// The sound server behind it, which answers when the test lets it.
struct Server {
    CEvent answers{ResetMode::Manual};
    std::atomic<bool> accepts{true}, isGone{false};
};

class CServedStream : public CSoundStream {
public:
    explicit CServedStream(std::shared_ptr<Server> server) : server_(std::move(server)) {}
    ~CServedStream() override {
        thread_.Stop();
        server_->isGone = true;
    }
    bool Start(const SoundStreamFormat& format, ISoundStreamCallback& callback) override {
        server_->answers.Wait();
        errorText_ = "refused";
        return server_->accepts && StartThread(format.priority, [&] {
                   std::vector<uint8_t> buffer(4, 1);
                   for (; !thread_.IsStopping(); thread_.WaitForStop(1)) {
                       server_->answers.Wait();
                       callback.OnStreamBuffer(buffer);
                   }
                   return true;
               });
    }

private:
    const std::shared_ptr<Server> server_;
};

struct Player : ISoundStreamCallback {
    void OnStreamBuffer(std::span<uint8_t>) override { ++buffers; }
    std::atomic<int> buffers{0};
};

TEST(HangProofSoundStream, AServerThatHangsHoldsNobodyUp) {
    constexpr uint32_t kPatienceMs = 20;
    const auto server = std::make_shared<Server>();
    const auto make = [&] {
        return std::make_unique<CHangProofSoundStream>(std::make_unique<CServedStream>(server), kPatienceMs);
    };
    Player player, late;
    auto abandoned = make(), stream = make();
    EXPECT_TRUE(abandoned->Start({.priority = 0}, late));
    EXPECT_TRUE(stream->Start({.priority = 0}, player));
    EXPECT_FALSE(stream->HasFailed());
    abandoned.reset();
    EXPECT_FALSE(server->isGone);

    server->answers.Set();
    EXPECT_TRUE(WaitUntil([&] { return player.buffers > 0 && server->isGone; }));
    EXPECT_EQ(late.buffers, 0);
    stream.reset();
    const int heard = player.buffers;

    server->accepts = false;
    stream = make();
    EXPECT_TRUE(!stream->Start({.priority = 0}, player) || WaitUntil([&] { return stream->HasFailed(); }));
    EXPECT_EQ(player.buffers, heard);
}

TEST(HangProofSoundStream, HasFailedWhenItsServerHangsLater) {
    const auto server = std::make_shared<Server>();
    server->answers.Set();
    Player player;
    CHangProofSoundStream stream(std::make_unique<CServedStream>(server));
    ASSERT_TRUE(stream.Start({.priority = 0}, player));
    SetTickOffsetForTest(10000);
    const int heard = player.buffers;
    EXPECT_TRUE(WaitUntil([&] { return player.buffers > heard + 1; }));
    EXPECT_FALSE(stream.HasFailed());

    server->answers.Reset();
    TickMs offset = 10000;
    EXPECT_TRUE(WaitUntil([&] {
        SetTickOffsetForTest(offset += 100);
        return stream.HasFailed();
    }));
    server->answers.Set();
    SetTickOffsetForTest(0);
}

}  // namespace
}  // namespace platform
