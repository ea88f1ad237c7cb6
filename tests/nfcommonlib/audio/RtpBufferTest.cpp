#include <map>
#include <random>
#include <thread>

#include <gtest/gtest.h>

#include "nfcommonlib/audio/streams/RtpBuffer.h"

namespace {

// Every packet carries numbered samples, so each sample that comes out tells where it belongs.
class CNumberedReceiver : public CRtpBufferCallback {
public:
    explicit CNumberedReceiver(int samplesPerPacket) : packetSamples(samplesPerPacket) {}

    void OnCopySamples(const RtpPacketEvent& event, int32_t* const* channels) override {
        const int64_t packet = *static_cast<const int64_t*>(event.data);
        for (int i = 0; i < packetSamples; ++i) {
            channels[0][i] = static_cast<int32_t>(packet * packetSamples + i + 1);
            channels[1][i] = -channels[0][i];
        }
    }
    void OnGap(const RtpGapEvent& gap) override { gaps.push_back(gap); }
    void OnPacketMissing(uint16_t sequence) override { missing.push_back(sequence); }

    const int packetSamples;
    std::vector<RtpGapEvent> gaps;
    std::vector<uint16_t> missing;
};

void StartBuffer(CRtpBuffer& buffer, CNumberedReceiver& receiver, int packetSamples, int blockSize, int depth,
                 int ringLength) {
    buffer.samplesPerPacket = packetSamples;
    buffer.blockSize = blockSize;
    buffer.depth = depth;
    buffer.ringLength = ringLength;
    buffer.channelCount = 2;
    buffer.owner = &receiver;
    ASSERT_TRUE(buffer.Start());
}

}  // namespace

TEST(RtpBuffer, PlaysWhatCameAndZerosWhereItDidNot) {
    constexpr int kDepth = 8, kPackets = 100000;
    constexpr int kFirstSequence = 65000;  // wraps soon
    const struct { int packetSamples, blockSize; } cases[] = {{48, 64}, {48, 512}, {192, 64}, {64, 64}};
    for (const auto& c : cases) {
        SCOPED_TRACE(::testing::Message() << c.packetSamples << " in " << c.blockSize);
        CNumberedReceiver receiver(c.packetSamples);
        CRtpBuffer buffer;
        StartBuffer(buffer, receiver, c.packetSamples, c.blockSize, kDepth, 4800);

        // 2 % lost, 5 % late by up to the depth less one, 3 % doubled.
        std::mt19937 random(c.packetSamples + c.blockSize);
        const auto chance = [&](int percent) { return static_cast<int>(random() % 100) < percent; };
        std::multimap<int64_t, int64_t> arrivals;  // time: packet
        std::vector<bool> lost(kPackets);
        for (int64_t packet = 0; packet < kPackets; ++packet) {
            lost[packet] = packet > kDepth && chance(2);
            if (lost[packet]) continue;
            const int64_t delay = packet > kDepth && chance(5) ? 1 + random() % (kDepth - 1) : 0;
            arrivals.emplace(packet + delay, packet);
            if (chance(3)) arrivals.emplace(packet + delay, packet);
        }
        int64_t read = 0, errors = 0;
        for (const auto& [time, packet] : arrivals) {
            buffer.CheckPacket(static_cast<uint16_t>(kFirstSequence + packet),
                               static_cast<uint32_t>(packet * c.packetSamples), &packet);
            while (buffer.ReadBlock()) {
                for (int i = 0; i < c.blockSize; ++i, ++read) {
                    const int32_t expected = lost[read / c.packetSamples] ? 0 : static_cast<int32_t>(read + 1);
                    errors += buffer.GetReadPointers()[0][i] != expected;
                    errors += buffer.GetReadPointers()[1][i] != -expected;
                }
            }
        }
        EXPECT_EQ(errors, 0);
        EXPECT_GT(read, int64_t{kPackets - 2 * kDepth} * c.packetSamples - 2 * c.blockSize);
        std::vector<uint16_t> expectedMissing;
        for (int64_t packet = 0; packet * c.packetSamples < read; ++packet) {
            if (lost[packet]) expectedMissing.push_back(static_cast<uint16_t>(kFirstSequence + packet));
        }
        EXPECT_EQ(receiver.missing, expectedMissing);
        EXPECT_EQ(buffer.GetCounts().missing, static_cast<int>(expectedMissing.size()));
        EXPECT_EQ(buffer.GetResyncs(), 0);
    }
}

TEST(RtpBuffer, JudgesPacketsAndFollowsASenderThatStartedAnew) {
    CNumberedReceiver receiver(48);
    CRtpBuffer buffer;
    StartBuffer(buffer, receiver, 48, 64, 4, 480);
    EXPECT_EQ(buffer.GetRingLength(), 576);
    const int64_t packet = 0;
    using Verdict = CRtpBufferLogic::Verdict;
    EXPECT_TRUE(buffer.CheckPacket(1000, 48000, &packet)) << "the first one is taken as it comes";
    const struct {
        int sequence, time;
        Verdict verdict;
    } cases[] = {{1001, 1, Verdict::Valid},        {996, -4, Verdict::SeqTooOld},   {1103, 2, Verdict::SeqTooNew},
                 {1002, 103, Verdict::TimeTooNew}, {1002, -3, Verdict::TimeTooOld}, {1005, 5, Verdict::Valid},
                 {1003, 3, Verdict::Valid}};
    for (const auto& c : cases) {
        EXPECT_EQ(buffer.CheckPacket(c.sequence, 48000 + 48 * c.time, &packet), c.verdict == Verdict::Valid);
        EXPECT_EQ(buffer.GetLastVerdict(), c.verdict) << c.sequence << " " << c.time;
    }
    ASSERT_EQ(receiver.gaps.size(), 1u);
    EXPECT_EQ(receiver.gaps[0].firstMissing, 1002);
    EXPECT_EQ(receiver.gaps[0].lastMissing, 1004);

    buffer.SetLossWindow(50);
    for (int i = 0; i < 40; ++i) EXPECT_FALSE(buffer.CheckPacket(30000 + i, 7, &packet));
    EXPECT_EQ(buffer.GetResyncs(), 0);
    EXPECT_TRUE(buffer.CheckPacket(30040, 7, &packet)) << "41 of the last 50 were bad";
    EXPECT_EQ(buffer.GetResyncs(), 1);
    EXPECT_TRUE(buffer.CheckPacket(30041, 55, &packet));
}

TEST(RtpBuffer, PrimedReadingHoldsItsLatency) {
    CNumberedReceiver receiver(16);
    CRtpBuffer buffer;
    buffer.priming = true;
    buffer.extraLatency = 32;
    StartBuffer(buffer, receiver, 16, 64, 1, 480);
    int64_t packet = 0;
    const auto insert = [&](int packets) {
        for (int i = 0; i < packets; ++i, ++packet) buffer.InsertNext(&packet);
    };
    insert(4);
    EXPECT_FALSE(buffer.ReadBlockPrimed());
    EXPECT_EQ(buffer.GetReadPointers()[1][63], 0);
    insert(1);
    ASSERT_TRUE(buffer.ReadBlockPrimed());
    EXPECT_EQ(buffer.GetReadPointers()[0][0], 1);
    insert(12);  // the reader stalled: it goes on near the newest data
    ASSERT_TRUE(buffer.ReadBlockPrimed());
    EXPECT_EQ(buffer.GetReadPointers()[0][0], 193);
    EXPECT_EQ(buffer.GetCounts().excess, 1);
    EXPECT_FALSE(buffer.ReadBlockPrimed());
    EXPECT_EQ(buffer.GetCounts().underruns, 1);
    EXPECT_FALSE(buffer.IsPrimed());
}

TEST(RtpBuffer, NeverPlaysOldSamplesAfterALongGap) {
    CNumberedReceiver receiver(48);
    CRtpBuffer buffer;
    StartBuffer(buffer, receiver, 48, 64, 4, 480);
    int32_t newest = 0;
    for (int64_t packet = 0; packet < 200; ++packet) {
        if (packet >= 100 && packet < 130) continue;  // far more than the ring holds
        buffer.CheckPacket(static_cast<uint16_t>(packet), static_cast<uint32_t>(packet * 48), &packet);
        if (packet > 95 && packet < 100) continue;  // the reader is slow just then
        while (buffer.ReadBlock()) {
            for (int i = 0; i < 64; ++i) {
                const int32_t sample = buffer.GetReadPointers()[0][i];
                if (sample == 0) continue;
                ASSERT_GT(sample, newest) << packet;
                newest = sample;
            }
        }
    }
    EXPECT_GT(newest, 190 * 48);
}

TEST(RtpBuffer, NetworkAndAudioThreadMeetWithoutLock) {
    constexpr int kPackets = 20000;
    CNumberedReceiver receiver(48);
    CRtpBuffer buffer;
    StartBuffer(buffer, receiver, 48, 64, 4, 4800);
    std::atomic<int64_t> samplesRead{0};
    std::thread network([&] {
        for (int64_t packet = 0; packet < kPackets; ++packet) {
            while (packet * 48 - samplesRead > 2000) std::this_thread::yield();
            buffer.CheckPacket(static_cast<uint16_t>(packet), static_cast<uint32_t>(packet * 48), &packet);
        }
    });
    int64_t errors = 0;
    while (samplesRead < int64_t{kPackets - 10} * 48) {
        if (!buffer.ReadBlock()) {
            std::this_thread::yield();
            continue;
        }
        for (int i = 0; i < 64; ++i) errors += buffer.GetReadPointers()[0][i] != samplesRead + i + 1;
        samplesRead += 64;
    }
    network.join();
    EXPECT_EQ(errors, 0);
}
