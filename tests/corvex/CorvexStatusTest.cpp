#include <functional>

#include <gtest/gtest.h>

#include "corvex/CorvexStatus.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "nfcommonlib/logs/LogMgr.h"
#include "platform/files/File.h"
#include "support/TempFolder.h"

namespace {

void BuildTree(CNfBuilder& tree, CCorvexStatus& status) {
    tree.SetContext({.instance = 0, .core = 0});
    status.Declare(tree, false);
    status.DeclareSystemInfo(tree);
    status.DeclareIoStatus(tree);
    tree.usesVisualisation = false;
    tree.Finalize();
}

// Half a day in the life of an engine. Each part lasts so many ticks of the timer.
TEST(CorvexStatus, TellsWhetherCompositeGoesOut) {
    CNfBuilder tree;
    CCorvexStatus status;
    BuildTree(tree, status);

    const CNfPbAudioReport whole{"Card", "", 192000, {{0, "mpx_out_1", "MPX"}}};
    const CNfPbAudioReport missing{"Card", "No such device", 0, {}};
    const CNfPbAudioReport slow{"Card", "", 48000, whole.outputs}, unconnected{"Card", "", 192000, {}};
    const CNfPbAudioReport other{"Card", "", 176400, whole.outputs}, shaky{"Card", "", 192000, whole.outputs, 2};
    enum Flow { kAsleep, kNothing, kRestarts, kProgramme, kComposite, kSlowClock, kLostBlocks };
    struct Part {
        const char* name;
        int ticks;
        CNfPbAudioReport device;
        Flow flow;
        int lateBlocks;
        int alarms;  // in how many of the ticks
        const char* composite;
    };
    const Part parts[] = {
        {"no sound card yet", 40, missing, kNothing, 0, 28, "Off"},
        {"first programme", 5, whole, kProgramme, 0, 4, "OK"},
        {"on the air", 40, whole, kComposite, 0, 0, "OK"},
        {"card loses blocks", 60, whole, kLostBlocks, 0, 0, "Dropouts (60)"},
        {"clock changed under the card", 80, whole, kSlowClock, 0, 38, "Wrong clock"},
        {"and back", 50, whole, kComposite, 0, 30, "OK"},
        {"card too slow", 4, slow, kComposite, 0, 0, "Mono only (48000 Hz)"},
        {"no cable", 4, unconnected, kComposite, 0, 4, "Not on an output"},
        {"studio clock changed", 4, other, kComposite, 0, 4, "Wrong rate (176400 Hz)"},
        {"late once", 4, whole, kComposite, 1, 0, "Late (1)"},
        {"asleep", 100000, whole, kAsleep, 1, 0, "Off"},
        {"awake", 5, whole, kProgramme, 1, 0, "Late (1)"},
        {"card stopped", 100, whole, kNothing, 1, 89, "Off"},
        {"on the air again", 40, shaky, kComposite, 1, 4, "Late (1), Dropouts (2)"},
        {"card dies after each new start", 100, whole, kRestarts, 1, 86, "Off"},
        {"card repaired", 40, whole, kComposite, 1, 4, "Late (1)"},
        {"generator stopped", 20, whole, kProgramme, 1, 9, "Off"},
        {"healed", 4, whole, kComposite, 1, 0, "Late (1)"},
        {"no sound card chosen", 40, {}, kAsleep, 0, 29, "Off"},
        {"no generator", 4, whole, kProgramme, 1, 4, "No generator"},
    };
    CCorvexStatus::Figures figures;
    platform::TickMs now = 0xFFFFF000;
    const auto find = [&](const char* key) { return tree.FindParameter(0, 0, key); };
    for (const Part& part : parts) {
        figures.device = part.device;
        figures.isAudioExpected = part.flow != kAsleep;
        figures.isRateWrong = part.device.rateHz == 176400;
        figures.lateBlocks = part.lateBlocks;
        figures.hasGenerator = part.composite != std::string("No generator");
        const int framesPerTick = part.flow < kProgramme ? 0 : part.flow <= kComposite ? 12000 : 11025;
        int alarms = 0;
        for (int tick = 0; tick < part.ticks; ++tick, now += 250) {
            figures.frames += part.flow == kRestarts && tick % 10 == 0 ? 1024 : framesPerTick;
            if (part.flow >= kComposite) figures.compositeSamples += 4 * framesPerTick;
            if (part.flow == kLostBlocks) ++figures.device.dropouts;
            status.Update(figures, now);
            alarms += find("alarm_mpx_output")->GetValue();
        }
        EXPECT_EQ(alarms, part.alarms) << part.name;
        EXPECT_EQ(status.IsClockWrong(), part.composite == std::string("Wrong clock")) << part.name;
        EXPECT_EQ(find("status_composite")->GetValueText(), part.composite) << part.name;
        EXPECT_EQ(find("status_input_rate")->GetValue(), 4 * framesPerTick) << part.name;
    }
    EXPECT_EQ(find("status_device")->GetValueText(), "Card, 192000 Hz");
    figures.frames += 12 * 48000;
    status.Update(figures, now += 12000);
    EXPECT_FALSE(status.IsClockWrong()) << "the timer was late, not the card";
    figures.lacksPriority = true;
    status.Update(figures, now);
    EXPECT_EQ(find("status_device")->GetValueText(), "Card, 192000 Hz, no real-time priority");
    figures.device = missing;
    status.Update(figures, now);
    EXPECT_EQ(find("status_device")->GetValueText(), "Card: No such device");
}

// The composite itself is whole all the time. Whoever looks must see that nobody hears the programme, and a healthy
// station must not be disturbed.
TEST(CorvexStatus, TellsWhyListenersHearNothing) {
    using Figures = CCorvexStatus::Figures;
    struct Case {
        const char* composite;
        bool isAlarm;
        int seconds;
        std::function<void(Figures&)> set;
    };
    const auto silent = [](int limitS) {
        return [limitS](Figures& f) { f.loudnessLufs = -90, f.silenceLimitS = limitS; };
    };
    const std::vector<CNfPbAudioReport::Output> programme{{0, "pgm_out_l", ""}};
    const Case cases[] = {
        {"Off (test)", true, 1, [](Figures& f) { f.device.isTest = true; }},
        {"Muted", true, 1, [](Figures& f) { f.levels.isMuted = true, f.device.rateHz = 48000; }},
        {"Turned down", true, 1, [](Figures& f) { f.levels.programmeDb = -30; }},
        {"OK", false, 1, [](Figures& f) { f.levels.programmeDb = -10, f.levels.compositeDb = -6; }},
        {"OK, lowest level", false, 1, [](Figures& f) { f.levels.compositeDb = -12; }},
        {"OK", false, 19, silent(15)},
        {"Silent", true, 21, silent(15)},
        {"OK", false, 119, silent(0)},
        {"Silent", true, 121, silent(0)},
        {"MPX Input 1", false, 10, [](Figures& f) { f.otherSource = "MPX Input 1", f.levels.isMuted = true; }},
        {"MPX Input 1 silent", true, 10, [](Figures& f) { f.otherSource = "MPX Input 1", f.isOtherSilent = true; }},
        {"No sound card", true, 1, [](Figures& f) { f.hasSoundCard = false; }},
        {"OK", false, 1, [](Figures& f) { f.hasSoundCard = false, f.hasOtherWays = true; }},
        {"Not on an output", true, 1, [&](Figures& f) { f.device.outputs = programme; }},
    };
    for (const Case& c : cases) {
        CNfBuilder tree;
        CCorvexStatus status;
        BuildTree(tree, status);
        Figures figures;
        figures.device = {"Card", "", 192000, {{0, "mpx_out_1", "MPX"}}};
        platform::TickMs now = 0xFFFFF000;
        const auto tick = [&] {
            figures.frames += 12000, figures.compositeSamples += 48000;
            status.Update(figures, now += 250);
        };
        tick();
        const Figures healthy = figures;
        c.set(figures);
        for (int i = 0; i < 4 * c.seconds; ++i) tick();
        EXPECT_EQ(tree.FindParameter(0, 0, "status_composite")->GetValueText(), c.composite);
        EXPECT_EQ(tree.FindParameter(0, 0, "alarm_mpx_output")->GetValue(), c.isAlarm) << c.composite;
        EXPECT_EQ(status.GetOffAirText(), c.isAlarm ? std::string("Composite: ") + c.composite : "");
        // Over at once, though the loudness of what comes again takes its time.
        const int64_t frames = figures.frames, samples = figures.compositeSamples;
        const bool wasSilent = figures.loudnessLufs < 0;
        figures = healthy;
        figures.frames = frames, figures.compositeSamples = samples;
        if (!wasSilent) figures.loudnessLufs = -90;
        tick();
        EXPECT_EQ(status.GetOffAirText(), "") << c.composite;
    }
}

TEST(CorvexStatus, LeavesAStationWithItsOwnStereoCoderInPeace) {
    for (const bool hasProgrammeOutput : {true, false}) {
        CNfBuilder tree;
        CCorvexStatus status;
        BuildTree(tree, status);
        CCorvexStatus::Figures figures;
        figures.device = {"Card", "", 192000, {}};
        if (hasProgrammeOutput) figures.device.outputs = {{0, "pgm_out_l", ""}};
        figures.frames = 1;
        status.Update(figures, 1000);
        EXPECT_EQ(status.GetOffAirText(), hasProgrammeOutput ? "" : "Composite: Not on an output");
    }
}

class CorvexStatusLog : public CTempFolderTest {};

TEST_F(CorvexStatusLog, EndsWithWhatHoldsAfterTroubleThatCameAndWent) {
    static int64_t nowUs;
    nowUs = 1'000'000;
    CLogMgr logs;
    logs.Configure({.logs = {{.name = "Event"}}, .programName = "Corvex", .folder = folder_});
    SetGlobalLogMgr(&logs);
    CNfBuilder tree;
    CCorvexStatus status([] { return nowUs; });
    BuildTree(tree, status);

    CCorvexStatus::Figures figures;
    const auto runFor = [&](int seconds, int rateHz) {
        figures.device = {"Card", rateHz ? "" : "Unplugged", rateHz, {{0, "mpx_out_1", "MPX"}}};
        for (int i = 0; i < seconds; ++i, nowUs += 1'000'000) {
            if (rateHz) figures.frames += 48000, figures.compositeSamples += 192000;
            status.Update(figures, static_cast<platform::TickMs>(nowUs / 1000));
        }
    };
    runFor(10, 48000);
    for (int i = 0; i < 20; ++i) {
        runFor(10, 0);
        runFor(10, 192000);
    }
    runFor(3600, 192000);
    logs.Flush();
    SetGlobalLogMgr(nullptr);
    std::string text;
    for (const auto& file : platform::ListFolder(folder_ + "/Event logs")) {
        text += platform::ReadWholeFile(folder_ + "/Event logs/" + file.name).value_or("");
    }
    const auto isLast = [&](const char* line, const char* contrary) {
        return text.rfind(line) != text.npos && text.rfind(line) > text.rfind(contrary);
    };
    EXPECT_TRUE(isLast("The whole composite goes out", "the composite is silent")) << text;
    EXPECT_TRUE(isLast("Sound device: Card, 192000 Hz", "Sound device: Card: Unplugged")) << text;
    EXPECT_LT(std::ranges::count(text, '\n'), 45) << "trouble that lasts must not fill the disk";
}

}  // namespace
