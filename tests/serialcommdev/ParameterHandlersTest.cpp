#include <gmock/gmock.h>

#include "nfcommonlib/text/StringHelpers.h"
#include "serialcommdev/cards/CardStatus.h"
#include "serialcommdev/cards/ParameterHandlers.h"

namespace serialcommdev {
namespace {

std::string Describe(const QueueItems& items) {
    std::string text;
    for (const CCommandQueueItem& item : items) {
        if (const auto* write = std::get_if<CFPGA_Command>(&item))
            AppendFormat(text, "%x=%08x ", write->address, write->value);
        if (const auto* order = std::get_if<CQM424_Command>(&item))
            AppendFormat(text, "%c=%x ", order->letter, order->data[0]);
        if (const auto* set = std::get_if<CQM432_SetParameter>(&item)) {
            AppendFormat(text, "%i,%i=%i ", set->record[0], set->record[1], set->record.back());
        }
    }
    return text;
}

TEST(RegisterImage, OfTheProcessorCard) {
    const struct {
        bool isVariant;
        void (*change)(QM424Values&);
        const char* sent;
    } cases[] = {
        {false, [](auto&) {}, ""},
        {false, [](auto& v) { v.metadataBypass = v.motherboardBypass = true; }, "b=c "},
        {false,
         [](auto& v) {
             v.inputSource = {1, 2, 3, 12, 8};
         },
         "8001=08c32148 "},
        {false, [](auto& v) { v.inputSource[4] = 9, v.clockSource = 7, v.aesValidity = false; }, "8001=0000004f "},
        {false, [](auto& v) { v.vancLine = 6, v.sdiEmbed = true; }, "8002=0145218d "},
        {false, [](auto& v) { v.vancLine = 7, v.metadataSource = 1; }, "8002=0145021d "},
        {false, [](auto& v) { v.outputSource = {5, 7, 15, 18, 16, 19, 6, 14}; }, "8003=071f0810 8004=0f110005 "},
        {false, [](auto& v) { v.cardSrcBypass = true, v.simmSource = 15; }, "8005=004f9e8c "},
        {false, [](auto& v) { v.fanSpeed = 51; }, ""},
        {true, [](auto& v) { v.cardSrcBypass = true, v.outputSource[0] = 31; }, "8003=0302011f "},
        {true, [](auto& v) { v.aesSrcBypass[1] = v.auxSrcBypass[3] = true; }, "8009=0000bf82 "},
        {true, [](auto& v) { v.videoDelayMs = 1000, v.videoDelayUs = -500; }, "8010=fe0c03e8 "},
        {true,
         [](auto& v) {
             v.asiPid = {8191, 1, 2, 8191}, v.asiInsertion[3] = true;
         },
         "8011=80003fff 8012=03ffe002 "},
    };
    for (const auto& test : cases) {
        CQM424_ParameterHandler handler;
        handler.SetUp(103, test.isVariant);
        QM424Values values;
        const std::string all = Describe(handler.Propagate(values));
        if (!test.isVariant) {
            ASSERT_EQ(all, "b=0 8001=00000048 8002=0145024d 8003=03020100 8004=0f0e0d04 8005=00009e8c 8006=00670400 ");
        }
        test.change(values);
        EXPECT_EQ(Describe(handler.Propagate(values)), test.sent);
        handler.Forget();
        EXPECT_EQ(Describe(handler.Propagate({})), all);
    }
}

TEST(RegisterImage, OfTheEncoders) {
    CQM432_ParameterHandler handler;
    QM432Values values;
    EXPECT_THAT(
        Describe(handler.Propagate(values)),
        testing::StartsWith("3,0=5 1,10=0 3,49=0 3,50=0 3,51=0 3,52=0 3,53=0 3,54=0 3,20=3 3,21=3 3,24=1 3,25=1 "
                            "3,1=1 3,9=14 3,5=28 3,16=30 8,3=7 8,7=1 8,8=20 8,37=1 8,38=0 8,34=1 8,35=0 6,0=0 "
                            "3,2=1 3,10=14 3,6=28 3,17=30 9,3=7 9,7=1 "));
    values.encoders[0].codingMode = 6;
    values.encoders[1].format = QM432Values::kPulseV1;
    values.encoders[1].rfMode = 5;
    EXPECT_EQ(Describe(handler.Propagate(values)), "8,3=7 8,7=0 3,2=3 9,34=1 9,35=5 ");
}

TEST(RegisterImage, OfTheManagementCard) {
    CQM468_ParameterHandler handler;
    EXPECT_EQ(Describe(handler.Propagate({.use44100 = true, .clockMode = 3})), "8001=00000007 8006=00000000 ");
    EXPECT_EQ(
        Describe(handler.Propagate({.use44100 = true, .fieldA = 7, .fieldB = 2, .flipSampleRate = true, .swap = true})),
        "8001=00002380 ");
    EXPECT_EQ(Describe(handler.Propagate({.flipSampleRate = true, .resetChip = true})), "8001=00000004 8006=00000100 ");
}

TEST(CardStatus, TellsTheProgrammesOfTheMetadata) {
    const auto describe = [](uint32_t metadata) {
        std::string text;
        for (const int slot : {0, 1, 2}) {
            const ProgramStatus programme = CardStatus{.metadata = metadata}.GetProgram(slot);
            AppendFormat(text, "%s %i;", programme.GetCodingModeText().c_str(), programme.dialnorm);
        }
        return text;
    };
    EXPECT_EQ(describe(0xFADF0001), "3/2 27;2/0 31;N/A 0;");
    for (const uint32_t single : {11, 18, 22}) EXPECT_EQ(describe(0xFADF0001 | single << 8), "3/2 27;N/A 0;N/A 0;");
    EXPECT_EQ(describe(0xFADF0000), "N/A 0;N/A 0;N/A 0;");
}

}  // namespace
}  // namespace serialcommdev
