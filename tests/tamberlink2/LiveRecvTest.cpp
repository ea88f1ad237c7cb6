#include <mutex>

#include <gmock/gmock.h>

#include "Bytes.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "support/WaitUntil.h"
#include "tamberlink2/LiveRecvNf.h"

using namespace tamberlink2;
using testing::ElementsAre;

namespace {

constexpr int kAudio = 0x52776901, kResent = kAudio + 1, kPoll = kAudio + 2, kPresence = kAudio + 3,
              kResend = kAudio + 4;

// Each channel holds one value, with a scale factor of 256.
Bytes Datagram(int number, int frames, const std::vector<int>& levels, int rateCode = 48, int magic = kAudio) {
    const int channels = static_cast<int>(levels.size());
    Bytes bytes = Numbers(4, {magic, number * frames}) + Numbers(1, {2, channels}) + Numbers(2, {frames, number}) +
                  Numbers(1, {rateCode, 16 + 2 * channels}) + Numbers(2, std::vector<int>(channels, 256));
    for (const int level : levels) bytes = bytes + Numbers(2, std::vector<int>(frames, level));
    return bytes;
}

TEST(LiveDatagram, IsReadOrRefused) {
    for (const auto& [code, rate] : {std::pair{11, 11025}, {44, 44100}, {48, 48000}, {176, 176400}, {192, 192000}}) {
        EXPECT_EQ(LiveAudio::Read(Datagram(0, 512, {1, 2}, code)).value().format, (LiveFormat{rate, 2, 512}));
    }
    Bytes good = Datagram(0, 2, {-3, 32767});
    for (size_t size = 0; size < good.size(); ++size)
        EXPECT_FALSE(LiveAudio::Read(Bytes(good.begin(), good.begin() + size)));
    for (const auto& [offset, value] : {std::pair{0, 3}, {8, 3}, {9, 0}, {9, 9}, {10, 0}, {14, 0}, {15, 21}}) {
        Bytes bad = good;
        bad[offset] = static_cast<uint8_t>(value);
        EXPECT_FALSE(LiveAudio::Read(bad)) << offset;
    }
    good[18] = good[19] = 255;
    std::array<int32_t, 4> samples{};
    for (int c : {0, 1}) LiveAudio::Read(good)->CopyChannel(c, &samples[2 * c]);
    EXPECT_THAT(samples, ElementsAre(-768, -768, 1 << 25, 1 << 25));
}

// With ticks that stand still, so that a busy machine makes no pause in the stream.
class CSenderTest : public testing::Test {
protected:
    CSenderTest() {
        platform::StopTicksForTest(true);
        EXPECT_TRUE(socket_.Open(platform::CSocket::Kind::Udp) && socket_.Bind({kLoopback, 0}));
        socket_.SetTimeouts(0, 20000);
    }
    ~CSenderTest() override {
        platform::StopTicksForTest(false);
        platform::SetTickOffsetForTest(0);
    }
    void Send(const Bytes& datagram) { socket_.SendTo(datagram, {kLoopback, static_cast<uint16_t>(port_)}); }
    Bytes Receive() {
        Bytes bytes(100);
        bytes.resize(std::max(socket_.ReceiveFrom(bytes, nullptr), 0));
        return bytes;
    }
    // What the receiver has said until it has dealt with all that was sent.
    std::vector<Bytes> Settle() {
        platform::CSocket asker;
        std::array<uint8_t, 8> answer{};
        EXPECT_TRUE(asker.Open(platform::CSocket::Kind::Udp));
        asker.SendTo(Numbers(4, {kPoll}), {kLoopback, static_cast<uint16_t>(port_)});
        EXPECT_TRUE(asker.WaitReadable(20000) && asker.ReceiveFrom(answer, nullptr) == 4);
        std::vector<Bytes> said;
        while (socket_.WaitReadable(0)) said.push_back(Receive());
        return said;
    }

    platform::CSocket socket_;
    int port_ = 0;
};

class LiveRecv : public CSenderTest, public CLiveRecv {
protected:
    void SetUp() override {
        ASSERT_TRUE(Start(0));
        CSenderTest::port_ = GetPort();
    }
    void TearDown() override { Stop(); }
    void OnBlock(const int32_t* const* channels, const LiveFormat& format) override {
        const std::scoped_lock lock(lock_);
        played_.push_back(channels[1][format.frames - 1] / 256);
    }
    std::vector<int> Played() {
        const std::scoped_lock lock(lock_);
        return played_;
    }
    // The sequence number wraps after the third. So long that the usual ring would never fill.
    static Bytes Packet(int n, int magic = kAudio) { return Datagram(65532 + n, 1000, {0, n}, 48, magic); }

    std::mutex lock_;
    std::vector<int> played_;
};

TEST_F(LiveRecv, OrdersPacketsAndAsksForThoseThatCanStillComeInTime) {
    for (const int n : {1, 2, 4, 3, 3, 12}) Send(Packet(n));
    EXPECT_THAT(Settle(), ElementsAre(Numbers(4, {kPresence}), Numbers(4, {kResend}) + Numbers(2, {65535, 65535}),
                                      Numbers(4, {kResend}) + Numbers(2, {1, 7})));
    for (const int n : {5, 6, 8, 9, 10, 11}) Send(Packet(n, kResent));
    for (const int n : {21, 7, 22}) Send(Packet(n));
    EXPECT_THAT(Settle(), ElementsAre());
    EXPECT_THAT(Played(), ElementsAre(1, 2, 3, 4, 5, 6, 0, 8, 9, 10, 11, 12));
    EXPECT_THAT((std::array{GetLateCount(), GetResentCount(), GetDiscardedCount(), GetLostCount()}),
                ElementsAre(1, 6, 1, 1));
}

TEST_F(LiveRecv, AStrangerIsNeitherHeardNorAnswered) {
    SetDepth(0);
    ASSERT_TRUE(CSenderTest::socket_.Open(platform::CSocket::Kind::Udp) && CSenderTest::socket_.Bind({kStranger, 0}));
    Send(Packet(1));
    Send(Numbers(4, {kPoll}));
    EXPECT_THAT(Settle(), ElementsAre());
    EXPECT_THAT(Played(), ElementsAre());
    EXPECT_FALSE(IsReceiving());
}

class LiveInput : public CSenderTest {
protected:
    static constexpr int kFrames = 96;

    ~LiveInput() override {
        input_.Stop();
        tree_.Destroy();
    }
    void Start(int port = 0) {
        tree_.primaryFile = &file_;
        tree_.SetContext({MakeTitle("Engine"), MakeTitle("Tamberlink", "tamberlink"), {}, 0, 0, 0});
        input_.Setup(tree_, {{.port = port, .silenceWhenIdle = false}, "_main"});
        tree_.Finalize();
        port_ = input_.GetPort();
    }
    // The last left and right sample after a third of a second, in steps of 16 bits.
    std::array<double, 2> Play(const std::vector<int>& levels, int rateCode = 48) {
        for (int i = 0; i < 160; ++i) {
            Send(Datagram(sent_++, 2 * rateCode, levels, rateCode));
            Settle();
            Read();
        }
        return {left_.back() / 256.0, right_.back() / 256.0};
    }
    bool Read() { return input_.Read(std::array{left_.data(), right_.data()}.data(), kFrames); }
    CNfParameter& Find(const char* key) { return *tree_.FindParameterByName(key); }
    std::string Shown(const char* key) { return Find(key).GetTitle().first.GetLongestText(); }

    CVirtualPreset_file file_;
    CLiveRecvNf input_;
    CNfBuilder tree_;
    std::array<int32_t, kFrames> left_{}, right_{};
    int sent_ = 0;
};

auto AreNear(double left, double right) {
    return ElementsAre(testing::DoubleNear(left, 10), testing::DoubleNear(right, 10));
}

TEST_F(LiveInput, PlaysWhatFitsAtTheSetGainAndGivesWayAfterAPause) {
    Start();
    left_.fill(7);
    EXPECT_FALSE(Read());
    EXPECT_EQ(left_[0], 7);
    EXPECT_THAT(Play({1000, -2000}), AreNear(1000, -2000));
    EXPECT_THAT(Play({1000, -2000, 5000}, 96), AreNear(1000, -2000));
    EXPECT_THAT(Play({1000, 0, 1000, 9999, 0, 1000}), AreNear(1707, 1414));
    EXPECT_THAT(Play({1000}), AreNear(0, 0));
    Find("liverecv_gain__main").SetValue(nullptr, 132);
    EXPECT_THAT(Play({1000, 0}), AreNear(4001, 0));

    platform::SetTickOffsetForTest(300);
    EXPECT_TRUE(WaitUntil([&] { return Shown("status_3__main").ends_with("96 samples, 127.0.0.1"); }));
    platform::SetTickOffsetForTest(800);
    EXPECT_TRUE(WaitUntil([&] { return !input_.IsDelivering(); }));
    sent_ = 30000;  // a sender that has started anew
    EXPECT_THAT(Play({0, 1000}), AreNear(0, 4001));
}

TEST_F(LiveInput, SaysSoWhenItsPortIsTaken) {
    Start(socket_.GetLocalAddress().port);
    EXPECT_EQ(Shown("liverecv_info_main"), "Error Initializing");
    EXPECT_FALSE(Read());
}

}  // namespace
