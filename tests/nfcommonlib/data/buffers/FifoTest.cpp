#include <deque>
#include <numeric>
#include <random>

#include <gmock/gmock.h>

#include "nfcommonlib/data/buffers/Fifo.h"
#include "nfcommonlib/data/buffers/FifoStream.h"
#include "nfcommonlib/data/buffers/MultiFifo.h"

using testing::ElementsAre;

namespace {

std::vector<uint8_t> Count(int from, int n) {
    std::vector<uint8_t> bytes(static_cast<size_t>(n));
    std::iota(bytes.begin(), bytes.end(), static_cast<uint8_t>(from));
    return bytes;
}

}  // namespace

// Random operations, against a plain queue.
TEST(Fifo, BehavesLikeAQueue) {
    constexpr int kSize = 100;
    CFifo fifo(kSize);
    std::deque<uint8_t> queue;
    std::minstd_rand random;
    uint8_t next = 0;
    for (int step = 0; step < 20000; step++) {
        const int n = static_cast<int>(random() % (kSize + 20));
        const int used = static_cast<int>(queue.size());
        ASSERT_EQ(fifo.GetUsed(), used);
        ASSERT_EQ(fifo.GetFree(), kSize - used);
        std::vector<uint8_t> bytes(static_cast<size_t>(n));
        switch (random() % 7) {
            case 0:
            case 1: {
                const bool discard = random() % 2;
                for (uint8_t& byte : bytes) byte = next++;
                const int accepted = std::min(n, discard ? kSize : kSize - used);
                ASSERT_EQ(fifo.Put(bytes.data(), n, discard), accepted);
                while (static_cast<int>(queue.size()) > kSize - accepted) queue.pop_front();
                const auto first = discard ? bytes.end() - accepted : bytes.begin();
                queue.insert(queue.end(), first, first + accepted);
                break;
            }
            case 2:
                ASSERT_EQ(fifo.PutZeros(n / 4), std::min(n / 4, kSize - used));
                queue.resize(static_cast<size_t>(std::min(used + n / 4, kSize)));
                break;
            case 3:
                ASSERT_EQ(fifo.GetNewest(bytes.data(), n), n <= used ? n : 0);
                if (n <= used) {
                    ASSERT_TRUE(std::equal(bytes.begin(), bytes.end(), queue.end() - n));
                }
                break;
            case 4:
                fifo.Skip(n / 2);
                queue.erase(queue.begin(), queue.begin() + std::min(n / 2, used));
                break;
            default: {
                const bool peek = random() % 2;
                const int delivered = peek ? fifo.Peek(bytes.data(), n) : fifo.Get(bytes.data(), n);
                ASSERT_EQ(delivered, std::min(n, used));
                ASSERT_TRUE(std::equal(bytes.begin(), bytes.begin() + delivered, queue.begin()));
                if (!peek) queue.erase(queue.begin(), queue.begin() + delivered);
            }
        }
    }
}

TEST(Fifo, CountsOverrunsAndRepeatsOnUnderrun) {
    CFifo fifo(1000);
    EXPECT_EQ(fifo.Put(Count(0, 1200).data(), 1200), 1000);
    EXPECT_EQ(fifo.GetEvents(), 1);
    EXPECT_EQ(fifo.GetBalance(), 200);
    EXPECT_EQ(fifo.Get(nullptr, 960), 960);

    // 40 bytes wait; the 60 before them come again.
    std::vector<uint8_t> bytes(100);
    EXPECT_EQ(fifo.Peek(bytes.data(), 100, true), 100);
    EXPECT_EQ(fifo.GetEvents(), 1);
    EXPECT_EQ(fifo.Get(bytes.data(), 100, true), 100);
    EXPECT_EQ(bytes, Count(900, 100));
    EXPECT_EQ(fifo.GetEvents(), 2);
    EXPECT_EQ(fifo.GetBalance(), 140);
    EXPECT_EQ(fifo.GetUsed(), 0);
    bytes.resize(3000);
    EXPECT_EQ(fifo.Get(bytes.data(), 3000, true), 1000);  // never more than it holds
    EXPECT_EQ(fifo.GetTotalGot(), 960u + 100 + 100 + 1000);
}

TEST(Fifo, MovesAndSizes) {
    CFifo small(300), large(400);
    small.Put(Count(0, 300).data(), 300);
    small.MoveTo(large);
    EXPECT_EQ(small.GetUsed(), 0);
    EXPECT_EQ(large.GetUsed(), 300);
    EXPECT_EQ(CFifo::ComputeNewSize(&small, 300, false, 64), 0);
    EXPECT_EQ(CFifo::ComputeNewSize(&small, 75, false, 64), 0);
    EXPECT_EQ(CFifo::ComputeNewSize(&small, 74, false, 64), 128);
    EXPECT_EQ(CFifo::ComputeNewSize(&small, 301, false, 64), 384);
    EXPECT_EQ(CFifo::ComputeNewSize(nullptr, 100, true, 64), 100);
    EXPECT_EQ(CFifo::ComputeNewSize(nullptr, INT32_MAX / 2, false, 4), 1288490188);
}

TEST(Fifo, CarriesAStreamBetweenThreadsWithoutALock) {
    CFifo fifo(1001);
    fifo.SetFrameBytes(4);
    EXPECT_EQ(CountWrongWords(fifo, fifo), 0u);
}

TEST(MultiFifo, InterleavesWholeFramesOnly) {
    CMultiFifo fifo;
    EXPECT_EQ(fifo.GetFill(), 0);
    fifo.Create(2, 10, "test");  // room for two frames and a half
    int32_t left[] = {1, 2, 5}, right[] = {3, 4, 6};
    int32_t* channels[] = {left, right};
    EXPECT_EQ(fifo.PutSamples(channels, 12, false), 8);
    EXPECT_EQ(fifo.PutSilence(4), 0);
    int32_t words[4] = {};
    EXPECT_EQ(fifo.GetFifo()->Peek(words, 16), 16);
    EXPECT_THAT(words, ElementsAre(1, 3, 2, 4));
    EXPECT_EQ(fifo.PutSamples(channels, 4, true), 4);  // the oldest frame goes as a whole
    EXPECT_EQ(fifo.GetSamples(channels, 12, false), 8);
    EXPECT_THAT(left, ElementsAre(2, 1, 5));
    EXPECT_THAT(right, ElementsAre(4, 3, 6));

    // Of more than it holds, the newest frames stay.
    EXPECT_EQ(fifo.PutSamples(channels, 12, true), 8);
    EXPECT_EQ(fifo.GetSamples(channels, 8, false), 8);
    EXPECT_THAT(left, ElementsAre(1, 5, 5));
    EXPECT_THAT(right, ElementsAre(3, 6, 6));
}

// Blocks longer than what is interleaved at a time, through a ring that wraps inside samples, into a larger FIFO.
TEST(MultiFifo, KeepsTheChannelsApart) {
    constexpr int kChannels = 6, kFrames = 700;
    CMultiFifo fifo;
    fifo.Create(kChannels, 1000 * 4, "test");
    std::vector<std::vector<int32_t>> in(kChannels, std::vector<int32_t>(kFrames)), out = in;
    std::vector<int32_t*> inPointers, outPointers;
    for (auto& channel : in) inPointers.push_back(channel.data());
    for (auto& channel : out) outPointers.push_back(channel.data());
    for (int round = 0; round < 20; round++) {
        for (int c = 0; c < kChannels; c++)
            for (int k = 0; k < kFrames; k++) in[c][k] = (round * kFrames + k) * 16 + c;
        ASSERT_EQ(fifo.PutSamples(inPointers.data(), kFrames * 4, false), kFrames * 4);
        if (round == 10) {
            EXPECT_EQ(fifo.ReplaceFifo(std::make_unique<CFifo>(kChannels * 1500 * 4))->GetUsed(), 0);
            EXPECT_EQ(fifo.GetSize(), 1500 * 4);
        }
        ASSERT_EQ(fifo.GetSamples(outPointers.data(), kFrames * 4, true), kFrames * 4);
        ASSERT_EQ(in, out);
    }
}
