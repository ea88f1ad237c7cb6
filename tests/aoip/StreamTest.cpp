#include "StreamBench.h"
#include "aoip/receive/BlockPace.h"
#include "aoip/texts/RecvTexts.h"
#include "aoip/texts/SendTexts.h"
#include "support/AllocationCounter.h"

namespace aoip {

namespace {

TEST_F(Streams, StereoCrossesAForeignClockWithoutAGap) {
    Connect(kStreamStandard, 240);
    Run(500, 100);
    heard.clear();
    Run(20000, 100);
    ExpectUnbrokenTone();
    EXPECT_EQ(GetRecvState(receiver.GetStatus()), RecvState::Good);
    EXPECT_EQ(SendStatusText(sender.GetStatus(), kind, false).colour, colour::kGood);

    const long allocations = AllocationCount();
    sender.FeedAudio(rows.Get(), 240);
    receiver.ReadAudio(rows.Get(), false, 240);
    EXPECT_EQ(AllocationCount(), allocations);
}

TEST_F(Streams, ACompositeSurvivesAChangeOfEmphasisAndDeepPacketBuffers) {
    Connect(kStreamMpx, 720);
    receiver.SetPacketBuffers(20);
    Run(500);
    heard.clear();
    sender.SetEmphasis(50);
    Run(1000);
    ExpectUnbrokenTone();
    EXPECT_THAT(DescribeStream(receiver.GetStatus(), kind, 50).GetLongestText(), testing::StartsWith("MPX 50us "));
}

TEST_F(Streams, LongBuffersBridgeRepeatedStallsOfTheSendThread) {
    Connect(kStreamMpx, 720);
    sender.SetLatency(110 * kMediaSamplesPerMs);
    receiver.SetFifoBuffer(150 * kMediaSamplesPerMs);
    Run(1000);
    heard.clear();
    for (int i = 0; i < 3; ++i) {
        isSenderStalled = true;
        Run(90);
        isSenderStalled = false;
        Run(500);
    }
    ExpectUnbrokenTone();
}

TEST_F(Streams, TheLongestBufferIsAsLongAsItSays) {
    constexpr int kLatencyMs = 256, kSenderMs = 20;
    Connect(kStreamStandard, 48);
    receiver.SetFifoBuffer(kLatencyMs * kMediaSamplesPerMs);
    Run(2000);
    heard.clear();
    amplitude = 0;
    Run(500);
    const auto lastSound =
        std::ranges::find_if(heard.rbegin(), heard.rend(), [](double x) { return std::abs(x) > 99; });
    EXPECT_NEAR((heard.rend() - lastSound) / kMediaSamplesPerMs, kLatencyMs + kSenderMs, 10);
}

TEST_F(Streams, LostAndLatePacketsAreCounted) {
    Connect(kStreamStandard, 48);
    receiver.SetPacketBuffers(4);
    Run(200);
    sender.GetSocket().SetDelayPacket(3);
    sender.SetPreRtpDrop(3);
    Run(100);
    sender.GetSocket().SetDropPacketCount(2);
    Run(100);
    EXPECT_EQ(RecvStatisticsLines(receiver.GetStatus(), {.isCompactLoss = true})[1].text.GetLongestText(),
              "Discarded: 0, Lost: 2, Late: 1, Resyncs: 0");
    EXPECT_EQ(GetRecvState(receiver.GetStatus()), RecvState::PacketWarning);
}

TEST_F(Streams, OnlyTheOwnGroupTypeAndSourceAreHeard) {
    Connect(kStreamStandard, 48);
    const auto hears = [&](const SxStreamAddress& address) {
        receiver.SetStream({address, {}});
        Run(300);
        return receiver.GetStatus().isReceiving;
    };
    SxStreamAddress filtered = Address(1);
    EXPECT_FALSE(hears(Address(3)));
    filtered.sources = {0x0A000001};
    EXPECT_FALSE(hears(filtered));
    filtered.payloadType = 98;
    filtered.sources = {kLoopback};
    EXPECT_FALSE(hears(filtered));
    EXPECT_EQ(GetRecvState(receiver.GetStatus()), RecvState::Unsupported) << "and not \"No Data\"";
    sender.SetPayloadType(98);
    EXPECT_TRUE(hears(filtered));
    sender.SetPacketSize(66);
    EXPECT_FALSE(hears(filtered));
    EXPECT_EQ(GetRecvState(receiver.GetStatus()), RecvState::Unsupported);
}

TEST(RecvSocket, FindsTheFormatOfAnAddressWithoutSdp) {
    constexpr std::array kLengths = {48, 48, 16, 48, 48, 16};  // as of a program that cuts up longer blocks
    const std::array<int32_t, kLengths[0]> silence{};
    std::array<const int32_t*, kMaxStreamChannels> rows;
    rows.fill(silence.data());
    CSxRecvSocket socket;
    socket.Configure({.kind = kStreamStandard, .maxPacketSamples = 999});
    std::string error;
    socket.OpenRecv({{.group = 0xEFC00001, .channels = 2, .sampleRate = 48000, .bits = 24}, {}}, error);
    RtpHeader header{97, 0xFFF0, 0xFFFFFFC0U};
    for (const PcmFormat& sent : {PcmFormat{8, 24}, {2, 24}, {2, 16}, {1, 24}, {1, 16}}) {
        header.sequence += 999;  // the sender has started anew
        for (size_t i = 0; i < kLengths.size(); ++i, ++header.sequence) {
            std::array<uint8_t, kMaxDatagramBytes> bytes{};
            const size_t length = WriteRtpPacket(bytes, header, sent, rows.data(), kLengths[i]);
            const auto packet = socket.HandleDatagram(Bytes(bytes).first(length), 0, platform::TickCount());
            header.timestamp += kLengths[i];
            ASSERT_EQ(packet.has_value(), i > 0 && sent.channels <= 2) << i;
            if (!packet) continue;
            EXPECT_EQ(std::tuple(packet->samples, packet->format.channels, packet->format.bits),
                      std::tuple(kLengths[i], sent.channels, sent.bits));
        }
        EXPECT_EQ(socket.HasMalformedPackets(), sent.channels > 2);
    }
}

TEST_F(Streams, ASenderWaitsForTheClockOnceAndPausesInSilence) {
    Connect(kStreamStandard, 48);
    hold = true;
    Run(1000);
    EXPECT_THAT(SendStatusText(sender.GetStatus(), kind, false).text.GetLongestText(),
                testing::EndsWith("Awaiting Sync"));
    hold = false;
    Run(500);
    hold = true;
    Run(500);
    EXPECT_EQ(GetRecvState(receiver.GetStatus()), RecvState::Good);
    EXPECT_EQ(sender.GetStatus().buffer.overruns, 0);

    sender.SetSilenceLimit(4800);
    amplitude = 0;
    Run(1000);
    EXPECT_EQ(GetRecvState(receiver.GetStatus()), RecvState::NoData);
    rows[0][0] = 7;
    EXPECT_FALSE(receiver.ReadAudio(rows.Get(), true, 240));
    EXPECT_EQ(rows[0][0], 7) << "the caller keeps its own signal";
    amplitude = kAmplitude;
    Run(500);
    heard.clear();
    Run(500);
    ExpectUnbrokenTone();
}

TEST(BlockPace, FetchesOnceShortlyBeforeEachBlockAndGoesOnWhenNoneComes) {
    constexpr int64_t kMs = 1'000'000, kBeginNs = 1000 * kMs, kLengthNs = 5 * kMs;
    CBlockPace pace;
    pace.BeginBlock(kBeginNs, kLengthNs);
    int64_t fetchNs = kBeginNs;
    for (int block = 1; block < 100; ++block) {
        fetchNs = pace.GetNextFetchNs(fetchNs);
        const int64_t leadNs = kBeginNs + block * kLengthNs - fetchNs;
        EXPECT_TRUE(leadNs > 0 && leadNs < kMs) << block;
    }
}

TEST(PacketPacer, CatchesUpButMakesNoBurstOfAJump) {
    CPacketPacer pacer;
    pacer.Configure({.rateFactor = 4, .maxClockJump = 4096});
    const auto due = [&](uint32_t time) {
        std::vector<uint32_t> timestamps;
        while (const auto timestamp = pacer.TakeDue({time, 1000}, 192)) timestamps.push_back(*timestamp);
        return timestamps;
    };
    EXPECT_TRUE(due(1000).empty());
    EXPECT_TRUE(due(1010).empty());
    EXPECT_EQ(pacer.GetSamplesToNext({1010, 1000}, 192), 38);
    EXPECT_THAT(due(1150), testing::ElementsAre(192 + 30, 384 + 30, 576 + 30));
    EXPECT_TRUE(due(11000).empty());
    EXPECT_TRUE(due(2000).empty());
    EXPECT_THAT(due(2048), testing::ElementsAre(4 * 1048 + 30));
}

}  // namespace

}  // namespace aoip
