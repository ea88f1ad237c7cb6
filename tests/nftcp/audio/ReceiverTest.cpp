// The codecs and the receivers, without a link. For a long run of the damaged packages under the address sanitizer:
//
//     nftcp_tests --gtest_filter='AudioReceiver.Outlives*' --gtest_repeat=300 --gtest_shuffle

#include <numeric>
#include <random>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "AudioTools.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "nftcp/client/audio/NfTcpAudioRecvFormats.h"
#include "nftcp/protocol/NfTcpLink.h"
#include "nftcp/protocol/NfTcpProtocol.h"
#include "nftcp/protocol/audio/NicamCodec.h"
#include "nftcp/server/audio/NfTcpAudioSrvFormats.h"
#include "support/AllocationCounter.h"
#include "support/Signals.h"

namespace {

using SimpleComm::CPackage;
using testing::ElementsAre;
using Bytes = std::vector<uint8_t>;

TEST(NicamCodec, ScalesEachBlockToItsPeak) {
    struct Case {
        int32_t sample;
        int scale;
        int32_t decoded;
    };
    for (const Case& row : {Case{32767, 16, 32767},
                            {-32768, 16, -32768},
                            {32768, 17, 32767},
                            {8388607, 4097, 8388351},
                            {INT32_MAX, 65535, 134211584},
                            {INT32_MIN, 65535, -134215680}}) {
        Bytes block;
        nicam::EncodeBlock(258, std::array{row.sample}, block);
        EXPECT_THAT(block, ElementsAre(2, 1, row.scale & 255, row.scale >> 8, testing::_, testing::_));
        int32_t decoded = 0;
        nicam::DecodeBlock(block, &decoded);
        EXPECT_EQ(decoded, row.decoded);
    }
}

// The same sets at both ends: stereo, composite and mono.
struct CSets {
    CSets() {
        for (const int kind : {eNfAudioSet_Stereo, eNfAudioSet_MPX, eNfAudioSet_Mono}) {
            tree.GetCurrentAudioList()->CreateAudioSet(
                {.title = MakeTitle("Set"), .type = kind, .sampleRate = kind == eNfAudioSet_MPX ? 192000 : 48000});
        }
    }
    CNfAudioList& List() { return *tree.GetMasterAudioList(); }
    CNfAudioSet& operator[](int number) { return *List().GetAudioSet(number); }
    CNfBuilder tree;
};

// What a listener of one set is sent for a stretch of noise.
template <class Server>
std::vector<CPackage> Stream(int setNumber) {
    CSets sets;
    Server server;
    server.Init(sets.List());
    CNfTcpAudioSrv_Set& set = *server.GetSet(setNumber);
    set.ChangeUse(0, 3);
    const Samples noise = signals::ToInt(signals::Noise(8192, 10000));
    const int32_t* const buffers[] = {noise.data(), noise.data()};
    const long allocations = AllocationCount();
    sets[setNumber].ApplyDelay(buffers, 8192);
    EXPECT_EQ(AllocationCount(), allocations);

    std::vector<CPackage> packages;
    const auto keep = [&packages](std::optional<CPackage> package) {
        if (package) packages.push_back(std::move(*package));
    };
    keep(set.BuildHeaders());
    while (set.PullBlock([&] { keep(set.BuildPackage(3)); })) {
    }
    set.ChangeUse(3, 0);
    return packages;
}

std::string ErrorOf(CNfTcpAudioRecv& receiver, const CPackage& package) {
    std::string error;
    receiver.HandlePackage(package, error);
    return error;
}

Bytes PayloadOf(const CPackage& package) {
    return {package.GetPayload().begin(), package.GetPayload().end()};
}

TEST(AudioReceiver, TakesAChunkWholeOrNotAtAll) {
    struct Case {
        Bytes payload;
        bool isDamaged;
        Samples left;
    };
    const Case kCases[] = {
        {{1, 0, 0, 0, 2, 0, 1, 0, /**/ 0, 0, 32, 0, 1, 0, 0, 128}, false, {2, -65536}},
        {{1, 0, 0, 0, 2, 0, 0, 0}, false, {0, 0}},
        {{2, 0, 0, 0, 2, 0, 0, 0}, false, {}},                                            // another version
        {{1, 0, 3, 0, 2, 0, 0, 0}, true, {}},                                             // no such set
        {{1, 0, 0, 0, 1, 0, 2, 0, /**/ 0, 0, 16, 0, 1, 0, 2, 0, 16, 0, 1, 0}, true, {}},  // no such channel
        {{1, 0, 0, 0, 2, 0, 1, 0, /**/ 0, 0, 16, 0, 1, 0}, true, {}},                     // cut off
    };
    CSets sets;
    CNfTcpAudioRecvNicam receiver(sets.List());
    for (const Case& row : kCases) {
        CChannelTape left(sets[0], 0);
        EXPECT_EQ(ErrorOf(receiver, {eNfTcp_AudioNicam, row.payload}),
                  row.isDamaged ? "Nicam Audio chunk parsing error" : "");
        EXPECT_EQ(left.Arrived(), row.left);
    }
    EXPECT_EQ(ErrorOf(receiver, NfTcpPackage(eNfTcp_AudioStatus, {3, 48000})),
              "AudioSetMetadata: iMasterSetListIdx invalid!");
}

TEST(AudioReceiver, DecodesVorbisOnlyAfterSoundHeaders) {
    const std::vector<CPackage> stream = Stream<CNfTcpAudioSrvVorbis>(0);
    CSets sets;
    CNfTcpAudioRecvVorbis receiver(sets.List());
    CChannelTape left(sets[0], 0);
    const auto playData = [&] {
        for (size_t i = 1; i < stream.size(); ++i) EXPECT_EQ(ErrorOf(receiver, stream[i]), "");
        return left.Arrived().size();
    };
    EXPECT_EQ(playData(), 0U);
    EXPECT_EQ(ErrorOf(receiver, stream[0]), "");
    const size_t frames = playData();
    EXPECT_GT(frames, 4000U);

    Bytes cutOff = PayloadOf(stream[0]), forTheMonoSet = cutOff;
    cutOff.pop_back();
    forTheMonoSet[1] = 2;
    for (const Bytes& headers : {cutOff, forTheMonoSet}) {
        EXPECT_EQ(ErrorOf(receiver, {eNfTcp_AudioVorbisHeader, headers}), "Vorbis audio chunk V1 parsing error");
    }
    EXPECT_EQ(playData(), frames);
}

TEST(AudioReceiver, OutlivesDamagedPackages) {
    std::minstd_rand random(GTEST_FLAG_GET(shuffle) ? std::random_device()() : 1);
    const auto damaged = [&random](const CPackage& package) {
        Bytes payload = PayloadOf(package);
        for (size_t hits = random() % 3; hits > 0; --hits) {
            const size_t reach = random() % 2 ? std::min<size_t>(payload.size(), 12) : payload.size();
            payload[random() % reach] = static_cast<uint8_t>(random() % 2 ? random() % 4 : random());
        }
        if (random() % 10 == 0) payload.resize(random() % payload.size());
        return CPackage(package.type, payload);
    };
    for (const int setNumber : {0, 1}) {
        for (const int format : {kNfTcpNicam, kNfTcpVorbis}) {
            std::vector<CPackage> stream = format == kNfTcpNicam ? Stream<CNfTcpAudioSrvNicam>(setNumber)
                                                                 : Stream<CNfTcpAudioSrvVorbis>(setNumber);
            const auto number = static_cast<uint32_t>(setNumber);
            CSets sets;
            const auto receiver = CNfTcpAudioRecv::Create(format, sets.List());
            receiver->SetUsage(sets[setNumber], 3);
            CChannelTape tape(sets[setNumber], 1, kNfAudioGroupListening);
            for (int round = 0; round < 20; ++round) {
                ErrorOf(*receiver, damaged(NfTcpPackage(eNfTcp_AudioStatus, {number, 192000})));
                ErrorOf(*receiver, damaged(NfTcpPackage(eNfTcp_AudioMetadata, {number, 0, 0})));
                for (const CPackage& package : stream) ErrorOf(*receiver, damaged(package));
            }
            const size_t before = tape.Arrived().size();
            for (const CPackage& package : stream) EXPECT_EQ(ErrorOf(*receiver, package), "");
            EXPECT_GT(tape.Arrived().size(), before);
        }
    }
}

// Ten minutes on a clock of the test's own, with a network that holds blocks back for up to 50 ms.
TEST(AudioReceiver, PlaysWithoutAGapFromAClockThatIsOff) {
    struct CPlayer : CStreamBufferCallback {
        void OnStreamBlock(CStreamBuffer&, int32_t* const* channels, int frames, bool active) override {
            if (!active && next == 0) return;
            if (channels[0][0] != next || channels[0][frames - 1] != next + frames - 1) ++gaps;
            next += frames;
        }
        int next = 0, gaps = 0;
    };
    constexpr int kRate = 48000, kBlockFrames = 256, kBufferMs = 200;
    for (const double ppm : {-100, 100}) {
        CPlayer player;
        CStreamBuffer buffer(&player);
        CStreamBufferSettings settings = CNfTcpAudioRecv_Set::PlayOutSettings(kRate, 1, kBufferMs, 0);
        settings.timerDriven = false;
        buffer.Configure(settings);
        CTimerSyncRef clock;
        clock.Setup(kRate, settings.outputBlockSize, CTimerSyncRef::Mode::AdjustedBlocks);
        clock.Stop();
        clock.SetConsumer(&buffer);

        std::minstd_rand random;
        int sent = 0;
        for (int ms = 1, nextBurstMs = 0; ms <= 600'000; ++ms) {
            for (; ms >= nextBurstMs && sent + kBlockFrames <= ms * (kRate / 1000.0) * (1 + ppm / 1e6);
                 sent += kBlockFrames) {
                auto block = std::make_unique<CStreamBufferBlock>(kBlockFrames, 1);
                std::iota(block->GetChannel(0), block->GetChannel(0) + kBlockFrames, sent);
                buffer.AddBlock(std::move(block));
            }
            if (ms >= nextBurstMs) nextBurstMs = ms + static_cast<int>(random() % 50);
            clock.Deliver(ms * int64_t{1000});
        }
        EXPECT_EQ(player.gaps, 0);
        EXPECT_NEAR((sent - player.next) * 1000.0 / kRate, kBufferMs, 45);  // unsteered it would be 60 ms off
    }
}

}  // namespace
