// Monitoring audio from the real server to the real client.

#include <gmock/gmock.h>

#include "../link/LinkTools.h"
#include "AudioTools.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "nftcp/protocol/audio/NfTcpAudioProtocol.h"
#include "support/Composite.h"
#include "support/Signals.h"

namespace {

using testing::ElementsAre;
constexpr int kInput = 0, kComposite = 1, kLinkToInput = 2;  // the sets of the test engine
constexpr int kKiB = 1024, kFastLink = 2000 * kKiB, kSlowLink = 200 * kKiB;

CNfAudioSet& SetOf(CNfObjectServer& tree, int number) {
    return *tree.GetMasterAudioList()->GetAudioSet(number);
}

class Monitoring : public CLinkTest {
protected:
    Monitoring() {
        SetOf(engine.tree, kInput).SetDelay(0);
        // No limit, since a client may have to stall for minutes while a sanitizer slows the others.
        engine.settings.hasOwnTimeout = true;
        engine.Start();
    }

    bool LogIn(CTestClient& client, int bytesPerSecond, int wish = 0) {
        return client.Connect({.port = engine.server.GetPort(),
                               .password = kAdminPassword,
                               .audioCodecWish = wish,
                               .forcedBandwidth = bytesPerSecond}) == NfTcpLinkState::Connected;
    }

    // Until the engine has handled requests that make so many listeners of each channel.
    bool AwaitListeners(CTestClient& lastToAsk, int set, std::vector<int> counts) {
        const auto hasThem = [&] {
            int channel = 0;
            return std::ranges::all_of(counts, [&](int count) {
                return SetOf(engine.tree, set).GetChannel(kNfAudioGroupAll, channel++)->GetClientCount() == count;
            });
        };
        return WaitUntil(hasThem) && lastToAsk.Sync();
    }

    // No faster than it arrives, so that nothing overflows on a busy machine. A codec holds some frames back.
    void FeedComposite(std::span<const int32_t> composite, CChannelTape& tape) {
        constexpr int kPieceFrames = 8192, kHeldBack = 6000;
        const auto before = std::ssize(tape.Arrived());
        for (int done = 0; done + kPieceFrames <= std::ssize(composite); done += kPieceFrames) {
            const int32_t* const piece = &composite[done];
            SetOf(engine.tree, kComposite).ApplyDelay(&piece, kPieceFrames);
            ASSERT_TRUE(
                WaitUntil([&] { return std::ssize(tape.Arrived()) - before > done + kPieceFrames - kHeldBack; }));
        }
    }
};

TEST_F(Monitoring, SixteenBitsArriveAndPlayBitForBit) {
    CTestClient both, rightOnly;
    ASSERT_TRUE(LogIn(both, kFastLink) && LogIn(rightOnly, kFastLink));
    constexpr int kFrames = 40 * 256;  // more than the buffer time
    const Samples left = signals::ToInt(signals::Noise(kFrames, 32767, 1));
    const Samples right = signals::ToInt(signals::Noise(kFrames, 32767, 2));
    const int32_t* const buffers[] = {left.data(), right.data()};

    CChannelTape leftTape(SetOf(both.tree, kInput), 0), rightTape(SetOf(both.tree, kLinkToInput), 1);
    CChannelTape otherTape(SetOf(rightOnly.tree, kInput), 1);
    ASSERT_TRUE(AwaitListeners(both, kInput, {1, 2}) && rightOnly.Sync());
    SetOf(engine.tree, kInput).ApplyDelay(buffers, kFrames);

    EXPECT_TRUE(WaitUntil([&] { return leftTape.Arrived() == left && rightTape.Arrived() == right; }));
    EXPECT_TRUE(WaitUntil([&] { return otherTape.Arrived() == right; }));
    EXPECT_TRUE(WaitUntil([&] {
        const Samples played = leftTape.Played();
        return !std::ranges::search(played, left).empty();
    }));

    // One leaves with its link, the other stays, then stops listening.
    both.tree.Close();
    ASSERT_TRUE(AwaitListeners(rightOnly, kInput, {0, 1}));
    SetOf(engine.tree, kInput).ApplyDelay(buffers, kFrames);
    EXPECT_TRUE(WaitUntil([&] { return otherTape.Arrived().size() == 2 * right.size(); }));
    otherTape.Disconnect();
    EXPECT_TRUE(AwaitListeners(rightOnly, kInput, {0, 0}));
}

TEST_F(Monitoring, ALossyCompositeKeepsItsSubcarriersAlsoForALateJoiner) {
    CTestClient early, late;
    ASSERT_TRUE(LogIn(early, kSlowLink) && LogIn(late, kSlowLink));
    Samples composite = signals::LeftOnlyComposite({.seconds = 1.3});
    for (int32_t& sample : composite) sample /= 256;  // the set has 16 bits
    const size_t joinAt = 8 * 8192;

    CChannelTape earlyTape(SetOf(early.tree, kComposite), 0);
    ASSERT_TRUE(AwaitListeners(early, kComposite, {1}));
    FeedComposite(std::span(composite).first(joinAt), earlyTape);

    CNfAudioSet& set = SetOf(late.tree, kComposite);
    CChannelTape lateTape(set, 0), left(set, 0, kNfAudioGroupListening), right(set, 1, kNfAudioGroupListening);
    ASSERT_TRUE(AwaitListeners(late, kComposite, {2}));
    FeedComposite(std::span(composite).subspan(joinAt), lateTape);

    const auto levelDb = [](const Samples& samples, double hz, int rate) {
        const Samples lastTenth(samples.end() - rate / 10, samples.end());
        return signals::Db(std::abs(signals::Line(lastTenth, hz, rate)) / 31744);
    };
    EXPECT_NEAR(levelDb(lateTape.Arrived(), 19000, 192000), signals::Db(0.09), 0.2);
    EXPECT_GT(levelDb(left.Arrived(), 1000, 48000) - levelDb(right.Arrived(), 1000, 48000), 40);
    const Samples lateSamples = lateTape.Arrived();
    EXPECT_TRUE(WaitUntil([&] {
        const Samples earlySamples = earlyTape.Arrived();
        return !std::ranges::search(earlySamples, lateSamples).empty();
    }));
}

TEST_F(Monitoring, MetadataAndRateFollowTheEngine) {
    CTestClient client;
    ASSERT_TRUE(LogIn(client, kFastLink));
    SetOf(engine.tree, kComposite).SetMetadata(kNfAudioPreEmphasis, 75);
    SetOf(engine.tree, kComposite).SetSampleRate(176400);
    const CNfAudioSet& set = SetOf(client.tree, kComposite);
    EXPECT_TRUE(WaitUntil([&] { return set.GetChannel(kNfAudioGroupListening, 0)->GetRate() == 44100; }));
    EXPECT_THAT(set.GetMetadata(), ElementsAre(CNfAudioMetadata{kNfAudioPreEmphasis, 75}));
}

TEST_F(Monitoring, TheLinkDecidesWhatIsOffered) {
    struct Case {
        int kib, wish;
        const char* format;
        bool hasComposite;
    };
    for (const Case& row : {Case{50, 0, "None", false},
                            {51, 0, "Lossy", false},
                            {150, 0, "Lossy", false},
                            {151, 0, "Lossy", true},
                            {1500, 0, "Lossy", true},
                            {1501, 0, "Lossless", true},
                            {29, kNfTcpNicam, "None", false},
                            {30, kNfTcpNicam, "Lossless", true},
                            {5000, kNfTcpVorbis, "Lossy", true}}) {
        SCOPED_TRACE(row.kib);
        CTestClient client;
        ASSERT_TRUE(LogIn(client, row.kib * kKiB, row.wish));
        EXPECT_THAT(client.reports.Get(), testing::Contains(testing::EndsWith(std::string("Audio: ") + row.format)));
        const CNfAudioSet* const composite = client.tree.GetMasterAudioList()->GetAudioSet(kComposite);
        EXPECT_EQ(composite != nullptr, row.format != std::string("None"));
        EXPECT_EQ(composite && composite->IsAvailable(), row.hasComposite);
    }
}

TEST_F(Monitoring, TheBufferTimeIsKeptInTheSettings) {
    CVirtualPreset_file settings;
    CTestClient client;
    client.tree.LoadSettings(settings);
    ASSERT_TRUE(LogIn(client, kFastLink));
    EXPECT_EQ(client.tree.GetAudioBufferMs(), 200);
    client.tree.GetAudioBufferParameter()->SetRaw(20, NF_CLIENT);
    ASSERT_TRUE(LogIn(client, kFastLink));
    EXPECT_EQ(client.tree.GetAudioBufferMs(), 500);
    EXPECT_EQ(CVirtualPreset_item::GetInt(settings.FindOrAddItem("NfTcpAudioClient", "AudioBuffer")), 20);
}

CPackage Options(int format) {
    CSerialize options;
    options.AddInt32(kNfTcpAudioFormatTag, format);
    return NfTcpPackage(eNfTcp_SetAudioOptions, options);
}

CPackage Control(uint32_t set, uint32_t mask) {
    CPackage package(eNfTcp_ControlAudio);
    package.AppendU16(1);
    package.AppendU32(set);
    package.AppendU32(mask);
    return package;
}

TEST_F(Monitoring, RequestsAreChecked) {
    CRawPeer peer(engine.server.GetPort());
    peer.LogIn();
    const CNfAudioSet& input = SetOf(engine.tree, kInput);
    EXPECT_TRUE(peer.Send(Options(1)) && peer.Send(Control(kInput, 3)) && peer.Sync());
    EXPECT_FALSE(input.IsInUse());
    EXPECT_TRUE(peer.Send(Options(kNfTcpVorbis)) && peer.Send(Control(kInput, ~0U)) &&
                peer.Await(eNfTcp_AudioVorbisHeader));
    EXPECT_TRUE(peer.Send(Options(kNfTcpNicam)) && peer.Send(Control(kLinkToInput, 1)) && peer.Sync());
    EXPECT_FALSE(input.IsInUse());
    peer.Send(Control(99, 1));
    EXPECT_FALSE(peer.Sync());
}

TEST_F(Monitoring, AClientThatFallsBehindLosesAudioAndNothingElse) {
    CRawPeer stalled(engine.server.GetPort());
    stalled.LogIn();
    ASSERT_TRUE(stalled.Send(Options(kNfTcpNicam)) && stalled.Send(Control(kComposite, 1)) && stalled.Sync());
    CTestClient client;
    ASSERT_TRUE(LogIn(client, kFastLink));
    struct CCounter : CNfAudioClient {
        ~CCounter() override { Disconnect(); }
        void OnAudio(const int32_t* const*, int, int count) override { frames += count; }
        std::atomic<int> frames = 0;
    } counter;
    counter.ConnectToAudioSet(&SetOf(client.tree, kComposite));
    ASSERT_TRUE(AwaitListeners(client, kComposite, {2}));

    // More than the socket's buffers and the limit of the send queue hold together.
    constexpr int kPieces = 170, kPieceFrames = 180 * 256;
    for (int piece = 1; piece <= kPieces; ++piece) {
        SetOf(engine.tree, kComposite).PushSilence(kPieceFrames);
        ASSERT_TRUE(WaitUntil([&] { return counter.frames == piece * kPieceFrames; }));
    }
    const auto received = stalled.Sync();
    ASSERT_TRUE(received);
    EXPECT_LT(std::ranges::count(*received, eNfTcp_AudioNicam), kPieces * kPieceFrames / 256);
}

}  // namespace
