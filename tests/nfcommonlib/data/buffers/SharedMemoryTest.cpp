#include <algorithm>
#include <atomic>
#include <cstring>
#include <thread>

#include <gmock/gmock.h>

#include "nfcommonlib/data/buffers/CircularBuffer.h"
#include "nfcommonlib/data/buffers/SharedMemory.h"
#include "nfcommonlib/data/numbers/CommonMultiple.h"
#include "support/UniqueName.h"

TEST(SharedMemory, IsOneBlockForAllWhoOpenIt) {
    CSharedMemory created(1328, SharedKind::Create, UniqueName("SharedMemoryTest").c_str());
    uint8_t* data = created.Lock();
    ASSERT_NE(data, nullptr);
    memcpy(data + 1320, "restart", 8);
    created.Unlock();

    CSharedMemory opened(1328, SharedKind::Open, UniqueName("SharedMemoryTest").c_str());
    ASSERT_TRUE(opened.IsValid());
    EXPECT_EQ(opened.GetSize(), 1328);
    EXPECT_STREQ(static_cast<const char*>(static_cast<void*>(opened.Lock() + 1320)), "restart");
    opened.Unlock();

    platform::CSharedSection section;
    ASSERT_TRUE(section.Open(UniqueName("Global\\SharedMemory_SharedMemoryTest")));
    uint32_t sizeWord = 0;
    memcpy(&sizeWord, section.GetData(), 4);
    EXPECT_EQ(sizeWord, 1336u);

    EXPECT_FALSE(CSharedMemory(1329, SharedKind::Open, UniqueName("SharedMemoryTest").c_str()).IsValid());
    memset(section.GetData(), 0xFF, 4);
    EXPECT_FALSE(CSharedMemory(0, SharedKind::Open, UniqueName("SharedMemoryTest").c_str()).IsValid());
    CSharedMemory missing(10, SharedKind::Open, "SharedMemoryMissingTest");
    EXPECT_EQ(missing.Lock(), nullptr);
    missing.Unlock();
}

TEST(CommonMultiple, HoldsWholeBlocksOfBothSizes) {
    constexpr CommonMultiple near1000 = FindCommonMultiple(1000, 256, 480);
    EXPECT_EQ(near1000.length, 3840);
    EXPECT_EQ(near1000.countA, 15);
    EXPECT_EQ(near1000.countB, 8);
    EXPECT_EQ(FindCommonMultiple(10, 256, 256).length, 256);
    EXPECT_EQ(FindCommonMultiple(1000, 0, 480).length, 0);
}

class CircularBufferTest : public testing::TestWithParam<bool> {
protected:
    static CCircularBufferSettings Settings(int processBlock, int deviceBlock, int latency) {
        CCircularBufferSettings settings;
        settings.processBlock = processBlock;
        settings.deviceBlock = deviceBlock;
        settings.idle.latency = latency;
        settings.wantedLength = 4096;
        settings.ringChannels = 2;
        settings.idle.blockChannels = 1;
        settings.multipliers = {1, 2, 1};
        settings.idle.checkSlots = true;
        settings.idle.name = UniqueName("CircularBufferTest");
        settings.idle.shared = GetParam();
        return settings;
    }
};
INSTANTIATE_TEST_SUITE_P(, CircularBufferTest, testing::Bool(),
                         [](const auto& info) { return info.param ? "Shared" : "Heap"; });

// An audio routine with 480 frames and a processing thread with 256, taking turns: what comes out is what went in,
// processed, a fixed time later. Processing that falls behind shows in the counters.
TEST_P(CircularBufferTest, ProcessesInPlaceAtAFixedLatency) {
    CCircularBuffer buffer;
    ASSERT_TRUE(buffer.Create(Settings(256, 480, 1000)));
    const CCircularBufferHeader& header = *buffer.GetHeader();
    EXPECT_EQ(header.ringLength, 7680);
    EXPECT_EQ(header.slots, 240);
    EXPECT_EQ(header.totalBytes, 156 + 3 * 4 + 2 * 240 + 7680 * 4 * 3 + 256 * 4);
    EXPECT_FALSE(buffer.BeginFill(256));
    EXPECT_FALSE(buffer.BeginProcess());

    constexpr int kDelay = 1440;  // the latency in whole device blocks
    int frame = 0, wrong = 0;
    const auto processAll = [&] {
        while (buffer.BeginProcess()) {
            int32_t* const* channels = buffer.GetProcessPointers();
            for (int k = 0; k < 256; k++) channels[0][k] = -channels[0][k];
            for (int k = 0; k < 512; k++) channels[1][k] += 1;
            buffer.EndProcess();
        }
    };
    const auto playBlock = [&] {
        ASSERT_TRUE(buffer.BeginFill(480));
        for (int k = 0; k < 480; k++, frame++) {
            const int expected = frame < kDelay ? 0 : frame - kDelay + 1;
            wrong += buffer.GetOutputPointers()[0][k] != -expected;
            wrong += buffer.GetOutputPointers()[1][2 * k + 1] != (expected ? expected + 1 : 0);
            buffer.GetFillPointers()[0][k] = buffer.GetFillPointers()[1][2 * k + 1] = frame + 1;
        }
        buffer.CommitFill();
    };
    for (int block = 0; block < 100; block++) {
        playBlock();
        processAll();
    }
    EXPECT_EQ(wrong, 0);
    EXPECT_EQ(header.outputErrors + header.fillErrors, 0);
    for (int block = 0; block < 5; block++) playBlock();
    EXPECT_GT(header.outputErrors, 0);
    EXPECT_EQ(header.errorEvents, 1);
}

// Both sides on threads of their own, kept in step by a counter that orders nothing else.
TEST_P(CircularBufferTest, HandsSamplesBetweenThreads) {
    constexpr int kBlocks = 300;
    auto settings = Settings(256, 480, 1000);
    settings.idle.checkSlots = false;
    CCircularBuffer buffer;
    ASSERT_TRUE(buffer.Create(settings));
    std::atomic<int> processed{0};
    std::atomic<bool> running{true};
    std::thread processing([&] {
        while (running) {
            if (!buffer.BeginProcess()) {
                std::this_thread::yield();
                continue;
            }
            for (int k = 0; k < 256; k++) buffer.GetProcessPointers()[0][k] *= 2;
            buffer.EndProcess();
            processed.fetch_add(256, std::memory_order_relaxed);
        }
    });
    while (std::atomic_ref(buffer.GetHeader()->processingStarted) == 0) std::this_thread::yield();
    int wrong = 0;
    for (int played = 0; played < kBlocks * 480; played += 480) {
        while (processed.load(std::memory_order_relaxed) < played - 960) std::this_thread::yield();
        ASSERT_TRUE(buffer.BeginFill(480));
        for (int k = 0; k < 480; k++) {
            wrong += buffer.GetOutputPointers()[0][k] != std::max(0, 2 * (played - 1440 + k));
            buffer.GetFillPointers()[0][k] = played + k;
        }
        buffer.CommitFill();
    }
    running = false;
    processing.join();
    EXPECT_EQ(wrong, 0);
}

TEST_P(CircularBufferTest, RefusesWhatItCannotHold) {
    auto settings = Settings(256, 480, 1000);
    CCircularBuffer buffer;
    settings.multipliers = {1, 65, 1};
    EXPECT_FALSE(buffer.Create(settings));
    settings.multipliers = {1, 1};
    EXPECT_FALSE(buffer.Create(settings));
    EXPECT_FALSE(buffer.Create(Settings(256, 480, 7680)));
    EXPECT_FALSE(buffer.Create(Settings(0, 480, 100)));
    EXPECT_FALSE(buffer.BeginProcess());
    EXPECT_EQ(buffer.GetLatency(), 0);
    // An odd number of slots must not push the samples off their alignment.
    ASSERT_TRUE(buffer.Create(Settings(4095, 4095, 1)));
    EXPECT_EQ(buffer.GetHeader()->slots % 2, 0);
}
