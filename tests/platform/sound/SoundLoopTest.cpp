#include <atomic>
#include <cerrno>

#include <gtest/gtest.h>

#include "platform/sound/SoundLoop.h"
#include "platform/threads/Clock.h"

namespace platform {
namespace {

// Loses blocks while the machine stands still for longer than a stall, and needs a moment after its restart.
class CStalledDevice : public ISoundLoopDevice {
public:
    explicit CStalledDevice(CSoundThread& thread) : thread_(thread) {}

    int WaitForBlock(int timeoutMs) override {
        if (timeoutMs == 0) return 0;
        switch (waits_++) {
            case 0:
                SleepMs(kStallMs + 50);
                return -EPIPE;
            case 1:
                return 0;
            default:
                return 1;
        }
    }
    int MoveBlock() override {
        ++blocks;
        thread_.RequestStop();
        return 0;
    }
    int GetHeldBlocks() const override { return 3; }
    int Restart() override {
        ++restarts;
        return 0;
    }

    static constexpr int kStallMs = 300;
    int restarts = 0, blocks = 0;

private:
    CSoundThread& thread_;
    int waits_ = 0;
};

TEST(SoundLoop, RecoversAfterAPauseThatIsLongerThanAStall) {
    CSoundThread thread;
    CStalledDevice device(thread);
    const SoundLoopSetup setup = {
        .blockFrames = 48, .rateHz = 48000, .stallNs = CStalledDevice::kStallMs * int64_t{1'000'000}};
    std::atomic<bool> hasFailed{false};
    CEvent done;
    const auto run = [&] {
        const bool isAlive = RunSoundLoop(thread, setup, device);
        done.Set();
        return isAlive;
    };
    ASSERT_TRUE(thread.Start("loop", false, run, [&] { hasFailed = true; }));
    EXPECT_TRUE(done.Wait(20000));
    thread.Stop();
    EXPECT_FALSE(hasFailed);
    EXPECT_EQ(device.restarts, 1);
    EXPECT_EQ(device.blocks, 1);
}

}  // namespace
}  // namespace platform
