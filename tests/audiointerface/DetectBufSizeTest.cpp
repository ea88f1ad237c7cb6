#include <cstring>

#include <gtest/gtest.h>

#include "audiointerface/DetectBufSize.h"
#include "nfcommonlib/data/buffers/SharedMemory.h"
#include "support/SimulatedRoom.h"
#include "support/UniqueName.h"
#include "support/WaitUntil.h"

namespace audiointerface {
namespace {

using Result = DetectBufSizeResult;

TEST(BufSizes, AreChosenByJitter) {
    const struct {
        const char* why;
        int rate;
        std::vector<BufSizeMeasurement> measured;  // size, valid, peak, mean
        Result::Verdict verdict;
        int main, lowLatency, large;
    } cases[] = {{"the tighter limits come before the order of sizes",
                  48000,
                  {{384, true, 12, 1}, {480, true, 8, 4}, {512, true, 1, 1}},
                  Result::kFound,
                  480,
                  0,
                  0},
                 {"small and large sizes go by least jitter, and all are doubled",
                  96000,
                  {{48, true, 9, 5},
                   {96, true, 9, 1},
                   {128, true, 1, 0.1F},
                   {384, true, 3, 2},
                   {960, true, 4, 3},
                   {1024, true, 40, 1}},
                  Result::kFound,
                  768,
                  192,
                  2048},
                 {"a large size is not the main one again",
                  48000,
                  {{256, true, 25, 20}, {960, true, 15, 8}},
                  Result::kFound,
                  960,
                  256,
                  0},
                 {"one that stalled is only a fallback",
                  48000,
                  {{480, false, 0, 0}, {64, true, 1, 1}},
                  Result::kNoGoodSize,
                  480,
                  0,
                  0},
                 {"no candidate", 192000, {{480, true, 50, 1}}, Result::kNoGoodSize, 8192, 0, 0}};
    for (const auto& each : cases) {
        Result result{.sampleRate = each.rate};
        ChooseBufSizes(each.measured, result);
        EXPECT_EQ(std::tuple(result.verdict, result.main.frames, result.lowLatency.frames, result.large.frames),
                  std::tuple(each.verdict, each.main, each.lowLatency, each.large))
            << each.why;
    }
}

TEST(BufSizes, TheRecordHasItsFieldsWhereOtherProgramsReadThem) {
    const auto bytes =
        Result{true, std::string(70, 'x'), Result::kFound, {1, 0, 480}, {0, 0, 64}, {0, 2, 1024}, 48000}.ToBytes();
    const auto word = [&](size_t at) {
        return bytes[at] | bytes[at + 1] << 8 | bytes[at + 2] << 16 | bytes[at + 3] << 24;
    };
    EXPECT_EQ(std::tuple(bytes[0], bytes[63], bytes[64]), std::tuple(1, 'x', 0));
    EXPECT_EQ(std::tuple(word(68), word(72), word(80), word(92), word(100), word(104), word(108)),
              std::tuple(1, 0x3F800000, 480, 64, 0x40000000, 1024, 48000));
}

TEST(BufSizes, ATestThatIsEndedEarlyStillHasAResult) {
    CSimulatedRoom room;
    Result last;
    {
        CDetectBufSize test;
        test.Start({.device = platform::kSimulatedSoundName,
                    .sampleRate = 96000,
                    .onProgress = [&](const Result& result) { last = result; }});
        ASSERT_TRUE(WaitUntil([&] { return room.starts >= 3; }));
    }
    EXPECT_TRUE(last.isDone);
    EXPECT_TRUE(last.status.starts_with("Analyzing BS "));
    EXPECT_EQ(last.sampleRate, 96000);
    EXPECT_GE(last.main.frames, 96);
    EXPECT_EQ(room.runningStreams, 0);
}

TEST(BufSizes, TheProbeTriesTheNeighbouringRateAndReportsInSharedMemory) {
    EXPECT_FALSE(RunBufferSizeProbe("run ipc=x"));
    EXPECT_TRUE(RunBufferSizeProbe("NfPbAudioAI_DBS"));

    const std::string name = UniqueName("probe");
    CSharedMemory block(Result::kBytes, SharedKind::Create, name.c_str());
    EXPECT_TRUE(RunBufferSizeProbe("NfPbAudioAI_DBS aitype=3 device=Gone sr=48000 nc=2 ipc=" + name));
    const uint8_t* const record = block.Lock();
    ASSERT_TRUE(record);
    EXPECT_EQ(std::tuple(record[0], std::string(record + 1, record + 17), record[68]),
              std::tuple(1, "Testing 44100 hz", Result::kNoRate));
    block.Unlock();
}

}  // namespace
}  // namespace audiointerface
