#include <atomic>
#include <set>
#include <thread>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "stereogen/rds/DemoStation.h"
#include "stereogen/rds/RdsEncoder.h"
#include "stereogen/rds/RdsTestBench.h"
#include "support/WaitUntil.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;

namespace {

constexpr int k0A = 0, k1A = 2, k2A = 4, k3A = 6, k4A = 8, k10A = 20, k11A = 22, k12A = 24, k14A = 28, k14B = 29,
              k15B = 31;

class Listener : public TessalineCorvex::RdsCallbacks {
public:
    void OnTaChanged(bool ta) override { heard.push_back(ta); }
    std::vector<bool> heard;
};

std::string TakeDistinct(RdsTestBench& bench, int count) {
    std::set<std::string> distinct;
    for (const RdsGroup& group : bench.Take(count)) distinct.insert(TextOf(group));
    std::string text;
    for (const std::string& group : distinct) text += group + "\n";
    return text;
}

}  // namespace

// Read by two independent decoders (devtools/rds_stream) as the station that was set.
TEST(RdsEncoder, SendsTheGroupsThatOtherDecodersUnderstand) {
    RdsTestBench bench;
    SetUpDemoStation(bench.rds);
    EXPECT_EQ(TakeDistinct(bench, 1000),
              "D314 0548 E3B2 2043\n"
              "D314 054A E3B2 5645\n"
              "D314 054D AD19 4F52\n"
              "D314 054F AD19 5820\n"
              "D314 1540 00E0 6D1E\n"
              "D314 1540 3008 6D1E\n"
              "D314 2540 4E6F 773A\n"
              "D314 2541 2041 6461\n"
              "D314 2542 2051 7569\n"
              "D314 2543 6C6C 2077\n"
              "D314 2544 6974 6820\n"
              "D314 2545 4576 656E\n"
              "D314 2546 696E 6720\n"
              "D314 2547 536F 6E67\n"
              "D314 2548 0D0D 0D0D\n"
              "D314 3558 0000 4BD7\n"
              "D314 4541 DD57 7ECB\n"
              "D314 A550 504F 5020\n"
              "D314 A551 4849 5453\n"
              "D314 C558 2A16 20A8\n"
              "D314 E550 4F54 D318\n"
              "D314 E551 4845 D318\n"
              "D314 E552 5220 D318\n"
              "D314 E553 464D D318\n"
              "D314 E554 AD4B D318\n"
              "D314 E554 E3B2 D318\n"
              "D314 E555 B27C D318\n"
              "D314 E55C 0000 D318\n"
              "D314 E55D 0800 D318\n");
    StartDemoTraffic(bench.rds);
    EXPECT_EQ(TakeDistinct(bench, 12),
              "D314 055D AD19 4F52\n"
              "D314 2547 536F 6E67\n"
              "D314 A550 504F 5020\n"
              "D314 ED58 D314 D318\n"
              "D314 FD58 D314 FD5D\n"
              "D314 FD5A D314 FD5F\n");
}

// The check bits are those of the standard's example matrix: any single information bit gives its row of it.
TEST(RdsEncoder, ProtectsEachBlock) {
    EXPECT_EQ(RdsMakeBlock(0x0001, 0), 0x0001u << 10 | 0x1B9);
    EXPECT_EQ(RdsMakeBlock(0x8000, 0), 0x8000u << 10 | 0x077);
    EXPECT_EQ(RdsMakeBlock(0, kRdsOffsetD), 0x1B4u);
}

TEST(RdsEncoder, SendsANewStationNameMoreOften) {
    RdsTestBench bench;
    StGen_SetClockTimeEnabled(bench.rds, false);
    StGen_SetPsText(bench.rds, "OLD", true);
    StGen_SetRtText(bench.rds, "A long message that does not end within a few groups.", true);
    bench.Take(200);
    EXPECT_EQ(bench.TakeTypes(6), "2A 0A 2A 0A 2A 0A");

    StGen_SetPsText(bench.rds, "NEW", true);
    bench.Take(4);
    const std::string types = bench.TakeTypes(60);
    EXPECT_THAT(types, HasSubstr("2A 0A 0A 0A 0A 0A 0A 0A 2A"));
    EXPECT_THAT(types, HasSubstr("2A 0A 0A 0A 2A 0A 0A 0A 2A"));
    EXPECT_THAT(types, testing::EndsWith("0A 2A 0A 2A 0A 2A"));
}

TEST(RdsEncoder, SendsTheClockOnceAtEachFullMinute) {
    struct Case {
        int offsetMinutes;
        std::string shown;
    };
    const Case cases[] = {
        {345, "2026/02/28  23:59 + 05:30"}, {-210, "2026/02/28  23:59 - 03:30"}, {120, "2026/02/28  23:59 + 02:00"}};
    for (const auto& [offsetMinutes, shown] : cases) {
        RdsTestBench bench(30, offsetMinutes);
        std::vector<int> sentAt;
        std::string text;
        bool changed;
        for (int i = 0; i < 685 + 400; ++i) {
            if (TypeOf(bench.Next()) != k4A) continue;
            sentAt.push_back(i);
            if (sentAt.size() == 1) StGen_GetCurrentCtText(bench.rds, text, changed);
        }
        EXPECT_EQ(text, shown);
        EXPECT_THAT(sentAt, ElementsAre(341, 341 + 685));  // the first to end after 30 and 90 seconds
    }
    RdsTestBench bench(59);
    bench.NextOfType(k4A);
    bench.SetClockBack(2);
    EXPECT_THAT(bench.TakeTypes(100), testing::Not(HasSubstr("4A"))) << "the same minute";
    bench.SetClockBack(3608);
    EXPECT_THAT(bench.TakeTypes(100), HasSubstr("4A")) << "the same minute of another hour";
}

TEST(RdsEncoder, EndsAForgottenTrafficAnnouncement) {
    RdsTestBench bench;
    Listener listener;
    StGen_SetRdsCallbacks(bench.rds, &listener);
    StGen_SetTaTimeout(bench.rds, 2.0f);
    StGen_SetTaTimeoutEnabled(bench.rds, true);
    StGen_SetTa(bench.rds, true, RdsCaller::Operator, &listener);
    EXPECT_THAT(listener.heard, ElementsAre()) << "its own change";
    EXPECT_THAT(bench.TakeTypes(5), StartsWith("15B 15B 15B 15B "));

    bool bit;
    for (int i = 0; i < 2374; ++i) bench.rds.encoder->NextBit(bit);
    EXPECT_THAT(listener.heard, ElementsAre());
    bench.rds.encoder->NextBit(bit);
    EXPECT_THAT(listener.heard, ElementsAre(false));
    EXPECT_THAT(bench.TakeTypes(5), StartsWith("15B 15B 15B 15B "));

    StGen_SetTaTimeoutEnabled(bench.rds, false);
    StGen_SetTa(bench.rds, true, RdsCaller::Uecp);
    EXPECT_THAT(listener.heard, ElementsAre(false, true));
    for (int i = 0; i < 10000; ++i) bench.rds.encoder->NextBit(bit);
    EXPECT_EQ(listener.heard.size(), 2u) << "without the time-out it stays on";

    StGen_SetTaTimeout(bench.rds, 5.0f);
    StGen_SetTaTimeoutEnabled(bench.rds, true);
    for (int i = 0; i < 5900; ++i) bench.rds.encoder->NextBit(bit);
    EXPECT_EQ(listener.heard.size(), 2u) << "a new time-out counts from its change";
}

TEST(RdsEncoder, AnnouncesTrafficOfAnotherNetworkInABurst) {
    RdsTestBench bench;
    SetUpDemoStation(bench.rds);
    StGen_SetPsText(bench.rds, "X", true);
    StGen_SetEonTa(bench.rds, 0, true);
    while (TypeOf(bench.Next()) != k14B) {
    }
    EXPECT_THAT(bench.TakeTypes(8), StartsWith("14B 14B 14B 14B 14B 14B 14B 14A"));
}

TEST(RdsEncoder, FollowsAGroupSequence) {
    RdsTestBench bench;
    SetUpDemoStation(bench.rds);
    StGen_SetTa(bench.rds, false);
    StGen_SetClockTimeEnabled(bench.rds, false);
    StGen_SetPtynEnabled(bench.rds, false);
    StGen_SetCustomGroupSequence(bench.rds, true);
    ASSERT_EQ(StGen_SetGroupSequence(bench.rds, "0A 11A,10A:15B 1a"), 5);
    EXPECT_EQ(bench.TakeTypes(4), "0A 1A 0A 1A") << "11A has nothing, 10A is off, 15B is not for sequences";

    ASSERT_EQ(StGen_SetExtGroupSequence(bench.rds, "11A 5A 14A/10A 0A"), 6);
    EXPECT_EQ(bench.TakeTypes(4), "0A 14A 0A 1A");

    StGen_SetCustomGroupSequence(bench.rds, false);
    EXPECT_THAT(bench.TakeTypes(20), HasSubstr("2A"));
}

TEST(RdsEncoder, SendsOpenDataOnceOrForEver) {
    RdsTestBench bench;
    StGen_SetPsText(bench.rds, "X", true);
    StGen_QueueOdaGroup(bench.rds, 11, 0, OdaMessage::SendOnce, 0x11, 0x1234, 0x5678);
    EXPECT_EQ(TextOf(bench.NextOfType(k11A)), "FFFF B011 1234 5678");
    EXPECT_THAT(bench.TakeTypes(50), testing::Not(HasSubstr("11A")));

    StGen_QueueOdaRegistration(bench.rds, 22, 0xCD46, OdaMessage::Repeat, 0x0007);
    for (int i = 0; i < 3; ++i) EXPECT_EQ(TextOf(bench.NextOfType(k3A, 20)), "FFFF 3016 0007 CD46");
    StGen_QueueOdaGroup(bench.rds, 3, 0, OdaMessage::ForgetRepeats, 0, 0, 0);
    bench.Take(4);
    EXPECT_THAT(bench.TakeTypes(50), testing::Not(HasSubstr("3A")));

    // Automation that comes anew sends the same again, and what it repeats ends when the operator's settings return.
    std::vector<int> sent;
    for (const int d : {1, 1, 2}) StGen_QueueOdaGroup(bench.rds, 11, 0, OdaMessage::Repeat, 0, 0, d);
    for (int i = 0; i < 7; ++i) sent.push_back(WordOf(bench.NextOfType(k11A), 3));
    EXPECT_THAT(sent, ElementsAre(1, 1, 2, 1, 2, 1, 2));
    StGen_ApplyStoredSettings(bench.rds);
    EXPECT_THAT(bench.TakeTypes(50), testing::Not(HasSubstr("11A")));

    // The newest 1024 stay.
    for (int i = 0; i < 1100; ++i) StGen_QueueOdaGroup(bench.rds, 11, 0, OdaMessage::SendOnce, 0, i, 0);
    EXPECT_EQ(WordOf(bench.NextOfType(k11A), 2), 76);
}

TEST(RdsEncoder, RepeatsAChangedItemNumberFast) {
    RdsTestBench bench;
    StGen_SetPsText(bench.rds, "X", true);
    StGen_SetProgrammeItemNumber(bench.rds, 0x1234);
    EXPECT_EQ(TextOf(bench.NextOfType(k1A)), "FFFF 1000 3000 1234") << "with an unknown language";
    EXPECT_EQ(bench.TakeTypes(12), "0A 0A 0A 1A 0A 2A 0A 1A 0A 0A 0A 1A");
}

TEST(RdsEncoder, TellsNewRadioTextsAndItemsFromRepeatedOnes) {
    RdsTestBench bench;
    StGen_SetRdsGroupOption(bench.rds, false);
    StGen_SetPsText(bench.rds, "X", true);
    const auto nextTags = [&] { return WordOf(bench.NextOfType(k12A), 1) >> 4 & 1; };
    const auto nextTextFlag = [&] { return WordOf(bench.NextOfType(k2A), 1) >> 4 & 1; };

    StGen_SetRtText(bench.rds, "\\+04Ada\\- sings", false);
    const int firstItem = nextTags();
    const int firstText = nextTextFlag();
    EXPECT_EQ(nextTags(), firstItem);
    EXPECT_EQ(nextTextFlag(), firstText);

    // A plain text gives way at the end of its message, not after its thirty seconds.
    StGen_SetRtText(bench.rds, "\\+04Bob\\- sings", false);
    bench.Take(30);
    EXPECT_EQ(nextTags(), !firstItem);
    EXPECT_EQ(nextTextFlag(), !firstText);
    std::string text;
    bool changed;
    StGen_GetCurrentRtText(bench.rds, text, changed);
    EXPECT_THAT(text, StartsWith("Bob sings "));
    EXPECT_TRUE(changed);
    StGen_GetCurrentRtText(bench.rds, text, changed);
    EXPECT_FALSE(changed);

    StGen_SetRtText(bench.rds, "1s:On air\\: \\+04Bob\\-/1s:Radio One/1s:\\+04Bob\\- sings", true);
    for (int i = 0; i < 30; ++i) ASSERT_EQ(nextTags(), !firstItem) << "one item, whatever stands around it";
}

// Receivers live on what its groups carry besides.
TEST(RdsEncoder, SendsTheStationNameWhateverItsScriptGives) {
    for (const char* script : {"\\R\"/no/such/file\"", "2s:", "//"}) {
        RdsTestBench bench;
        const auto shown = [&] {
            for (const RdsGroup& group : bench.Take(100)) EXPECT_EQ(WordOf(group, 0), 0xFFFF) << script;
            std::string text;
            bool changed;
            StGen_GetCurrentPsText(bench.rds, text, changed);
            return text;
        };
        StGen_SetPsText(bench.rds, script, true);
        EXPECT_EQ(shown(), "        ");
        StGen_SetPsText(bench.rds, "NAME", true);
        EXPECT_TRUE(WaitUntil([&] { return shown() == "  NAME  "; }));  // once the files have been looked for
        StGen_SetPsText(bench.rds, script, true);
        EXPECT_EQ(shown(), "  NAME  ") << "until there is another one";
    }
}

TEST(RdsEncoder, ClearsTheRadioTextWhenItsFileIsEmpty) {
    RdsTestBench bench;
    StGen_SetRtText(bench.rds, "\\R\"/no/such/file\"", true);
    StGen_SetGroupSequence(bench.rds, "2A 2A");
    StGen_SetCustomGroupSequence(bench.rds, true);
    std::string group;
    EXPECT_TRUE(WaitUntil([&] {
        group = TextOf(bench.Next());
        EXPECT_THAT(group, StartsWith("FFFF")) << "no gap while the file is being read";
        return group.ends_with("2020 0D0D");
    })) << group;
}

TEST(RdsEncoder, SharesNetworkEntriesBetweenSlotsAndAutomation) {
    RdsTestBench bench;
    RdsGenerator& rds = bench.rds;
    EonGroupGenerator& eon = rds.encoder->eon;
    StGen_SetEonPi(rds, 0, 0x1111);
    StGen_SetEonPi(rds, 1, 0x2222);
    EXPECT_EQ(eon.GetEntry(256).pi, 0x1111);

    StGen_SetEonSlotPsn(rds, 0, 7);
    StGen_SetEonSlotPsn(rds, 1, 7);
    EXPECT_EQ(eon.GetEntry(256).pi, -1);
    EXPECT_EQ(eon.GetEntry(7).pi, 0x2222);
    StGen_SetEonSlotPsn(rds, 1, -1);
    EXPECT_EQ(eon.GetEntry(7).pi, 0x1111) << "the slot that still has the number";
    EXPECT_EQ(eon.GetEntry(257).pi, 0x2222);

    StGen_UecpSetEonPi(rds, 7, 0x3333);
    StGen_UecpSetEonPi(rds, 8, 0x4444);
    StGen_SetPi(rds, 0x5555);
    StGen_SetPi(rds, 0x6666, RdsCaller::Uecp);
    StGen_ApplyStoredSettings(rds);
    EXPECT_EQ(eon.GetEntry(7).pi, 0x1111);
    EXPECT_EQ(eon.GetEntry(8).pi, -1);
    EXPECT_EQ(WordOf(bench.Next(), 0), 0x5555);
}

TEST(RdsEncoder, IgnoresValuesThatDoNotFit) {
    RdsTestBench bench;
    RdsGenerator& rds = bench.rds;
    StGen_SetPi(rds, 0x12345);
    StGen_SetPty(rds, 32);
    StGen_SetAf(rds, 25, 1);
    StGen_SetAf(rds, 0, 400);
    StGen_SetEonPi(rds, 10, 1);
    StGen_UecpSetEonPi(rds, 256, 1);
    StGen_SetUecpAfByte(rds, 8192, 1);
    StGen_SetSlowLabeling(rds, 8, 1);
    StGen_QueueOdaGroup(rds, 16, 0, 0, 0, 0, 0);
    StGen_SetAfMethodBList(rds, 20, 0, "100");
    StGen_SetPsText(rds, "", true);
    EXPECT_EQ(TextOf(bench.Next()), "FFFF 0008 E0CD 2020");
}

// Has its use under the thread sanitizer.
TEST(RdsEncoder, IsChangedWhileItSends) {
    RdsTestBench bench;
    SetUpDemoStation(bench.rds);
    std::atomic<bool> stop{false};
    std::thread operatorThread([&] {
        for (int i = 0; !stop; ++i) {
            const std::string text = i % 2 ? "1s:ONE/1s:TWO" : "SOMETHING ELSE\\R\"/no/such/file\"";
            StGen_SetPsText(bench.rds, text, i % 3);
            StGen_SetRtText(bench.rds, "\\+TI" + text + "\\-", i % 5);
            StGen_SetTa(bench.rds, i % 2);
            StGen_SetEonPs(bench.rds, 0, text);
            StGen_SetEonAfList(bench.rds, 0, i % 2 ? "4 100.1 100.2 100.3" : "5 100.1 100.2");
            StGen_SetEonSlotPsn(bench.rds, 0, i % 4);
            StGen_SetGroupSequence(bench.rds, i % 2 ? "0A 2A 11A" : "0A 14A");
            StGen_SetCustomGroupSequence(bench.rds, i % 7);
            StGen_SetAfMethodBList(bench.rds, 0, 1, "99.1 99.2");
            bool changed;
            std::string shown;
            StGen_GetCurrentRtText(bench.rds, shown, changed);
        }
    });
    std::thread automationThread([&] {
        for (int i = 0; !stop; ++i) StGen_QueueOdaGroup(bench.rds, 11, 0, i % 4, 1, i, ~i);
    });
    int built = 0;
    for (int i = 0; i < 20000; ++i) {
        const RdsGroup group = bench.Next();
        built += WordOf(group, 0) == 0xD314;
        ASSERT_TRUE(TypeOf(group) != k11A || WordOf(group, 2) == (WordOf(group, 3) ^ 0xFFFF));
    }
    stop = true;
    operatorThread.join();
    automationThread.join();
    EXPECT_EQ(built, 20000);
}
