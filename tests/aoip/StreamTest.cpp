// Senders and receivers joined by the loopback interface, on stepped clocks.

#include <gmock/gmock.h>

#include "SteppedTime.h"
#include "aoip/send/MellanoxSend.h"
#include "aoip/texts/RecvTexts.h"
#include "aoip/texts/SendTexts.h"
#include "aoip/wire/Sdp.h"
#include "platform/threads/Event.h"
#include "support/AllocationCounter.h"
#include "support/SineAnalysis.h"

namespace aoip {

namespace {

constexpr uint32_t kLoopback = 0x7F000001;
constexpr double kAmplitude = 1 << 21;

class Streams : public CSteppedTimeTest {
protected:
    Streams() { EXPECT_TRUE(portHolder_.Open(platform::CSocket::Kind::Udp) && portHolder_.Bind({kLoopback, 0})); }
    Endpoint Group(int channel) const { return {0xEFC00000 + channel, portHolder_.GetLocalAddress().port}; }
    SxStreamAddress Address(int channel) const { return {.group = Group(channel).ip, .port = Group(channel).port}; }

    void Connect(int streamKind, int packetSamples, bool isDual = false) {
        kind = streamKind;
        std::string error;
        sender.Setup(
            {.kind = kind, .engineRate = StreamKindSampleRate(kind), .detectsSilence = true, .hasSecondary = isDual});
        sender.SetPacketSize(packetSamples);
        sender.SetLatency(960);
        sender.SetDestination({Group(1), Group(2)});
        ASSERT_TRUE(sender.OpenSockets(kLoopback, kLoopback, error));
        receiver.Setup(
            {.kind = kind, .engineRate = StreamKindSampleRate(kind), .hasSecondary = isDual, .readEvent = &wake});
        receiver.SetFifoBuffer(1440);
        receiver.SetPacketBuffers(isDual ? 2 : 0);
        receiver.SetInterfaces(kLoopback, kLoopback);
        receiver.SetStreams(Address(1), Address(2));
    }

    // Both sound cards take blocks of 5 ms; the network's clock may be off theirs.
    void Run(int ms, double networkPpm = 0, int receiveEveryMs = 1) {
        const int frames = 240 * StreamKindRateFactor(kind);
        for (int i = 1; i <= ms; ++i, Pass(1)) {
            networkTime += 48 * (1 + networkPpm * 1e-6);
            while (!isSenderStalled && sender.OnClockTick({static_cast<uint32_t>(networkTime), 0, hold})) {
            }
            if (i % receiveEveryMs == 0) receiver.DoRecv(Now());
            if (i % 5 != 0) continue;
            for (int n = 0; n < frames; ++n, ++position) {
                rows[0][n] = rows[1][n] =
                    static_cast<int32_t>(amplitude * std::sin(2 * std::numbers::pi * kTone * position));
            }
            sender.FeedAudio(rows.Get(), frames);
            receiver.ReadAudio(rows.Get(), false, frames);
            heard.insert(heard.end(), rows[0], rows[0] + frames);
        }
    }

    // A gap or a jump breaks the rule by which each sample of a sine follows from the two before.
    void ExpectUnbrokenTone() {
        double worst = 0;
        const double factor = 2 * std::cos(2 * std::numbers::pi * kTone);
        for (size_t i = 2; i < heard.size(); ++i)
            worst = std::max(worst, std::abs(heard[i] - factor * heard[i - 1] + heard[i - 2]));
        EXPECT_LT(worst / kAmplitude, 0.002);
        EXPECT_NEAR(ToDb(Rms(heard) * std::numbers::sqrt2 / kAmplitude), 0, 0.02);
    }

    static constexpr double kTone = 1000.0 / 48000;  // cycles for each sample
    platform::CEvent wake;
    CSxSend sender;
    CSxRecv receiver;
    int kind = kStreamStandard;
    bool hold = false, isSenderStalled = false;
    double amplitude = kAmplitude, networkTime = 0;
    int64_t position = 0;
    CChannelRows rows{2, 960};
    std::vector<double> heard;

private:
    platform::CSocket portHolder_;
};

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

TEST_F(Streams, TheSecondaryFillsTheGapsOfThePrimaryEvenForALateReader) {
    Connect(kStreamStandard, 48, true);
    Run(500, 0, 10);
    heard.clear();
    for (int i = 0; i < 20; ++i) {
        sender.GetSocket(i % 2 ? kPrimary : kSecondary).SetDropPacketCount(5);
        Run(50, 0, 10);
    }
    ExpectUnbrokenTone();
    const SxRecvStatus status = receiver.GetStatus();
    EXPECT_EQ(status.lost, 0);
    EXPECT_EQ(status.sockets[kPrimary].warnings, 10);
    EXPECT_EQ(GetRecvState(status), RecvState::BackupWarning);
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
    sender.GetSocket(kPrimary).SetDelayPacket(3);
    sender.SetPreRtpDrop(3);
    Run(100);
    sender.GetSocket(kPrimary).SetDropPacketCount(2);
    Run(100);
    EXPECT_EQ(RecvStatisticsLines(receiver.GetStatus(), {.isCompactLoss = true})[1].text.GetLongestText(),
              "Discarded: 0, Lost: 2, Late: 1, Resyncs: 0");
    EXPECT_EQ(GetRecvState(receiver.GetStatus()), RecvState::PacketWarning);
}

TEST_F(Streams, OnlyTheOwnGroupTypeAndSourceAreHeard) {
    Connect(kStreamStandard, 48);
    const auto hears = [&](const SxStreamAddress& address) {
        receiver.SetStreams(address, {});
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
    sender.SetPayloadType(kPrimary, 98);
    EXPECT_TRUE(hears(filtered));
    sender.SetPacketSize(66);
    EXPECT_FALSE(hears(filtered));
    EXPECT_EQ(GetRecvState(receiver.GetStatus()), RecvState::Unsupported);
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

TEST_F(Streams, TheRivermaxSenderWaitsForItsAdapterAndForPtpAndSendsWholeChunks) {
    CSoftwareRivermax adapter;
    CMellanoxSend fast(adapter, [&] { return WriteSdp({.name = "x", .media = {{Group(3), kLoopback, 96}}}, 1); });
    std::string error;
    fast.Setup({});
    fast.SetPacketSize(48);
    fast.SetDestination({Group(3)});
    ASSERT_TRUE(fast.OpenSockets(kLoopback, 0, error));
    CSxMulticastSocket listener;
    ASSERT_FALSE(listener.Open({Group(3), kLoopback}));
    auto count = [&, time = 0U](int ms) mutable {
        fast.Maintenance();
        for (int i = 0; i < ms; ++i) fast.OnClockTick({time += 48});
        int packets = 0;
        while (listener.Receive()) ++packets;
        return packets;
    };
    adapter.isPtpLocked = true;
    EXPECT_EQ(count(25), 0);
    Pass(30000);
    EXPECT_EQ(count(25), 20);
    adapter.isPtpLocked = false;
    EXPECT_EQ(count(25), 0);
    EXPECT_TRUE(fast.GetStatus().isAwaitingSync);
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
    EXPECT_THAT(due(1150), testing::ElementsAre(192 + 30, 384 + 30, 576 + 30));
    EXPECT_TRUE(due(11000).empty());
    EXPECT_TRUE(due(2000).empty());
    EXPECT_THAT(due(2048), testing::ElementsAre(4 * 1048 + 30));
}

}  // namespace

}  // namespace aoip
