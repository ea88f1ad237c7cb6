#include <gmock/gmock.h>

#include "SteppedTime.h"
#include "aoip/SxRecvRetake.h"
#include "aoip/clock/SxClock.h"
#include "aoip/texts/ClockTexts.h"

namespace aoip {

namespace {

class MediaClock : public CSteppedTimeTest {
protected:
    MediaClock() { clock.Restart(Now()); }
    void Run(int ms, double ppm, bool isHeard = true) {
        for (int i = 1; i <= ms; ++i) {
            Pass(1);
            clock.Tick();
            master += 48 * (1 + ppm * 1e-6);
            if (isHeard && i % 25 == 0) clock.Steer({.timestamp = MasterTime()}, Now());
        }
    }
    uint32_t MasterTime() const { return static_cast<uint32_t>(static_cast<uint64_t>(master)); }
    int Error() const { return static_cast<int32_t>(MasterTime() - (clock.GetSampleTime() - clock.GetOffset())); }

    CMediaClock clock;
    double master = 4294967296.0 - 480000;  // it wraps after ten seconds
};

TEST_F(MediaClock, LocksAfterFiveSecondsAndFollowsDriftEitherWay) {
    Run(4900, 20);
    EXPECT_FALSE(clock.IsLocked(Now()));
    Run(200, 20);
    EXPECT_TRUE(clock.IsLocked(Now()));
    const uint32_t offset = clock.GetOffset();
    Run(60000, 400);
    EXPECT_NEAR(Error(), 49, 3);
    Run(60000, -400);
    EXPECT_NEAR(Error(), -49, 3);
    EXPECT_TRUE(clock.IsLocked(Now()));
    EXPECT_EQ(clock.GetOffset(), offset);
    Run(300, 0, false);
    EXPECT_FALSE(clock.IsLocked(Now()));
}

TEST_F(MediaClock, TakesAStepOfTheMasterAtItsSixteenthPacket) {
    Run(1000, 0);
    master += 300 * 48;
    Run(15 * 25, 0);
    EXPECT_GT(Error(), 14000);
    Run(25, 0);
    EXPECT_EQ(Error(), 0);
}

TEST(SxClock, SleepsUntilTheFirstTickAtWhichTheTimeHasCome) {
    constexpr int kSamples = 5 * kMediaSamplesPerMs;
    CSxClock clock;
    clock.Start({});
    int64_t shortestNs = INT64_MAX;
    for (int i = 0; i < 20; ++i) {  // a busy machine may wake it late
        const uint32_t begin = clock.GetSampleTime();
        const int64_t beginNs = platform::MonotonicNs();
        clock.SleepUntil(begin + kSamples);
        EXPECT_GE(clock.GetSampleTime() - begin, kSamples);
        shortestNs = std::min(shortestNs, platform::MonotonicNs() - beginNs);
    }
    EXPECT_LT(shortestNs, 5'800'000);
}

class SonaplexClock : public CSteppedTimeTest, private CSxClockListener {
protected:
    void OnMasterTime(const SxMasterTime& time) override { times.push_back(time); }
    void OnNewMaster() override {}

    CSxClockVeltra receiver{*this};
    std::vector<SxMasterTime> times;
};

TEST_F(SonaplexClock, ReadsOnlyDatagramsOfItsOwnLengthAndNoticesSilence) {
    std::vector<uint8_t> bytes{0xEE, 0xEE, 0x12, 0x34, 0x89, 0xAB, 0xCD, 0xEF};
    bytes.resize(37, 0xEE);
    bytes[27] = 7;
    for (const size_t length : {0, 35, 37}) receiver.HandleDatagram(Bytes(bytes).first(length), 0x0A000009);
    EXPECT_FALSE(receiver.IsReceiving());

    receiver.HandleDatagram(Bytes(bytes).first(36), 0x0A000001);
    ASSERT_EQ(times.size(), 1U);
    EXPECT_EQ(times[0].sequence, 0x1234);
    EXPECT_EQ(times[0].timestamp, 0x89ABCDEFU);
    EXPECT_EQ(receiver.GetStatusLines().at(0).text.GetLongestText(), "Source: 10.0.0.1 (Prio 7)");
    Pass(300);
    EXPECT_EQ(receiver.GetStatusLines().at(0).text.GetLongestText(), "No Packets");
    EXPECT_TRUE(receiver.IsReceiving());
    Pass(800);
    EXPECT_FALSE(receiver.IsReceiving());
}

class Ptp : public CSteppedTimeTest, private CSxClockListener {
protected:
    std::vector<uint8_t> Message(int type, int clock, int logInterval, size_t length = 44) {
        std::vector<uint8_t> bytes(length);
        bytes[0] = static_cast<uint8_t>(type);
        bytes[1] = 2;
        bytes[27] = static_cast<uint8_t>(clock);
        bytes[33] = static_cast<uint8_t>(logInterval);
        bytes[39] = 2;                                         // seconds
        bytes[41] = 0x0F, bytes[42] = 0x42, bytes[43] = 0x40;  // and one millisecond
        return bytes;
    }
    void Sync(int clock, int logInterval = -3) { slave.HandleDatagram(Message(0, clock, logInterval), {.port = 319}); }
    void Appear(int clock, int priority, int logInterval = -3, int logAnnounceInterval = 0) {
        Sync(clock, logInterval);
        Announce(clock, priority, logAnnounceInterval);
    }
    void Announce(int clock, int priority, int logInterval = 0) {
        std::vector<uint8_t> announce = Message(11, clock, logInterval, 76);  // with a TLV
        announce[47] = static_cast<uint8_t>(priority);
        announce[60] = static_cast<uint8_t>(clock);
        slave.HandleDatagram(announce, {.port = 320});
    }
    int Master() const { return slave.GetList().GetMaster() ? slave.GetList().GetMaster()->key.clockIdentity : 0; }
    void OnMasterTime(const SxMasterTime& time) override {
        times.push_back(time.timestamp);
        last = time;
    }
    void OnNewMaster() override { ++changes; }

    CSxClockPTP slave{*this};
    std::vector<uint32_t> times;
    SxMasterTime last;
    int changes = 0;
};

TEST_F(Ptp, FollowsTheBestFastClockAndTheNextWhenThatIsGone) {
    Appear(1, 1, 0);
    Appear(3, 200);
    EXPECT_EQ(Master(), 3) << "one Sync a second is too slow, whatever its priority";
    Appear(2, 200);
    EXPECT_EQ(Master(), 2);
    Sync(3);
    EXPECT_TRUE(times.empty());
    Pass(2100);
    Sync(3);
    slave.Retake(false);
    EXPECT_EQ(Master(), 3);
    EXPECT_EQ(changes, 4);
    EXPECT_EQ(slave.GetStatusLines().at(4).text.GetShortest(), "Slow: 00:00:00:00:00:00:00:01");

    for (int clock = 10; clock < 30; ++clock) Appear(clock, 130 - clock);
    EXPECT_EQ(slave.GetList().GetClocks().size(), 8U);
    EXPECT_EQ(Master(), 29);
    slave.SetDomain(1);
    Appear(1, 1);
    EXPECT_EQ(Master(), 0);
}

TEST_F(Ptp, AMasterThatOnlyAnnouncesGivesWayToABackup) {
    Appear(1, 1);
    for (int i = 0; i < 5; ++i) {
        Appear(2, 2);
        slave.Retake(false);
        Pass(3000);
        Announce(1, 1);
    }
    EXPECT_EQ(Master(), 2);
}

TEST_F(Ptp, AClockThatNamesNoIntervalOrAnAbsurdOneIsFollowedAndForgottenLikeOthers) {
    for (const auto& [sync, announce] : {std::pair(127, 127), {30, 30}, {-128, -128}, {-3, 127}}) {
        Appear(1, 1, sync, announce);
        EXPECT_EQ(Master(), 1);
        Sync(1, sync);
        CMediaClock clock;
        clock.Steer(last, Now());
        EXPECT_TRUE(clock.HasCurrentPackets()) << sync;
        Pass(6000);
        slave.Retake(false);
        EXPECT_EQ(Master(), 0) << sync << " " << announce;
    }
}

TEST_F(Ptp, AFollowUpCountsFromItsOwnSync) {
    Appear(1, 1);
    Sync(1);
    std::vector<uint8_t> sync = Message(0, 1, -3), followUp = Message(8, 1, -3);
    sync[6] = 2;
    sync[31] = 5;
    slave.HandleDatagram(sync, {.port = 319, .timeUs = 1000});
    slave.HandleDatagram(followUp, {.port = 320, .timeUs = 2000});
    followUp[31] = 5;
    slave.HandleDatagram(followUp, {.port = 320, .timeUs = 3000});
    slave.HandleDatagram(followUp, {.port = 320, .timeUs = 1'002'000});  // long after: a time off by a second is no use
    EXPECT_THAT(times, testing::ElementsAre(96048, 96048 + 96));
}

TEST_F(Ptp, DelayRequestsComeAtTheMastersRateAndCountUp) {
    for (const auto& [asked, expected] : {std::pair(0, 80), {127, 10}, {-7, 80000 / 31}}) {
        CSxClockPTP_DelayReq requests;
        requests.SetLogInterval(asked);
        int count = 0;
        for (const TickMs end = Now() + 80000; Now() < end; Pass(requests.GetMsToNext(Now()).value_or(1000))) {
            requests.Prepare({.domain = 4}, 0x0A000001, 1, Now());
            const auto request = requests.TakeDue(Now());
            if (!request) continue;
            const PtpMessage message = ReadPtpMessage(*request).value();
            ASSERT_EQ(message.sequence, 0x8000 + count++);
            ASSERT_EQ(message.clockIdentity, 0x0A00000100000000U);
            ASSERT_EQ(message.domain, 4);
        }
        EXPECT_NEAR(count, expected, 2);
    }
}

TEST(ClockText, ShowsSteeringAndError) {
    CSxClockStatus status{.hasCurrentPackets = true, .mode = kClockSonaplex, .averageError = 456};
    status.recent.spedUp = true;
    EXPECT_EQ(ClockStatusText(status).text.GetShortest(),
              "SX:   SYNC+ \xB1"
              "9.5ms");
    status = {.hasCurrentPackets = true, .mode = kClockPtp, .ptpVersion = 2, .isTwoStep = true, .averageError = 624};
    EXPECT_EQ(ClockStatusText(status).text.GetLongestText(),
              "PTPv2 (2-step) Clock:   SYNC  \xB1"
              "13ms");
}

TEST(Retake, BacksOffWhileAllIsSilentAndSparesChannelsThatRun) {
    const auto listSeconds = [](const CSxRecvRetake::Observation& observation, CSxRecvRetake::Action wanted) {
        CSxRecvRetake supervisor("Primary");
        std::vector<int> seconds;
        for (int s = 1; s < 300; ++s) {
            if (supervisor.Tick(observation, s * 1000) == wanted) seconds.push_back(s);
        }
        return seconds;
    };
    using enum CSxRecvRetake::Action;
    EXPECT_THAT(listSeconds({true, false, false}, RetakeAll), testing::ElementsAre(11, 32, 63, 104, 155, 216, 277));
    EXPECT_TRUE(listSeconds({true, false, true}, RetakeAll).empty());
    EXPECT_EQ(listSeconds({true, true, false}, RetakeSilent).size(), 27U);
}

}  // namespace

}  // namespace aoip
