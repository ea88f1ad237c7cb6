#include <gmock/gmock.h>

#include "desktop/idle/SimulatedDesktop.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nfprocbase/software/NfPbFirmwareUpdater.h"
#include "platform/system/Process.h"
#include "progress/ProgressPrograms.h"
#include "support/UniqueName.h"
#include "support/WaitUntil.h"
#include "textwindow/TextWindow.h"

namespace progress {
namespace {

using testing::ElementsAre;

// The senders are the real ones, and the window is the test's.
class Progress : public testing::Test {
protected:
    void Listen(CProgressDisplay& display) {
        ASSERT_TRUE(window.Create(name, [&display](const auto& message) { return display.OnMessage(message), 0; }));
    }
    void Shimview(const std::string& options) { CProgressProgram(options, name).RunShimview(); }
    void Notemsg(const std::string& options) { CProgressProgram(options, name).RunNotemsg(); }

    // As the engine does.
    std::string TakeRecord() {
        uint8_t* const data = block.Lock();
        std::string record(data, data + 120);
        std::fill_n(data + 4, 4, 0);
        block.Unlock();
        return record;
    }
    std::vector<std::string> TakeTexts() {
        const std::string record = TakeRecord();
        return {&record[8], &record[56], &record[88], &record[108]};
    }

    const std::string name = UniqueName("Progress");
    CSharedMemory block{1024, SharedKind::Create, name.c_str()};
    platform::CMessageWindow window;
};

TEST_F(Progress, ShimviewTellsTheEngineInFourLengths) {
    CShimDisplay display(name.c_str());
    Listen(display);
    Shimview("message=\" Copying files to the card \"");
    EXPECT_THAT(TakeTexts(), ElementsAre("Copying files to the card", "Copying files to the card",
                                         "Copying files to th", "Copying fil"));
    Shimview("descr0=\"Upload \" descr2=Up message=\"12000 bytes of 48000 remaining\"");
    EXPECT_THAT(TakeTexts(), ElementsAre("Upload 75.00%", "75.00%", "Up75.0%", "75"));
    EXPECT_EQ(display.GetLine(), "Upload 12000 bytes of 48000 remaining");
    Shimview("message=\"3000000000 bytes of 6000000000 remaining\"");
    EXPECT_EQ(TakeTexts()[1], "50.00%");
    Shimview("message=\"0 bytes of 0 remaining\"");
    EXPECT_EQ(TakeTexts()[1], "0 bytes of 0 remaining");

    Shimview("message=Done status=2 ignore_messages=1 descr1=never");
    EXPECT_EQ(TakeRecord().substr(0, 8), std::string("\x78\0\0\0\2\0\0\0", 8));
    Shimview("message=Later");
    EXPECT_EQ(TakeRecord()[4], 0);
    Shimview("descr3=!");
    EXPECT_THAT(TakeTexts(), ElementsAre("Upload Done", "Done", "UpDone", "!Done"));
}

TEST_F(Progress, TheEngineShowsTheResultInItsColour) {
    const auto status = NfMakeParameter(NfLabel("update_status", ""));
    CNfPbRemoteUpdater_Firmware engine(*status, name + "-engine");
    CShimDisplay display((name + "-engine").c_str());
    Listen(display);
    Shimview("message=\"0 bytes of 10 remaining\" status=2");
    engine.Poll();
    EXPECT_EQ(status->GetTitle().first.GetLongestText(), "100.00%%");
    EXPECT_EQ(status->GetColour(), 0xA0FFA0U);
}

TEST_F(Progress, NotemsgTakesOneThingInEachRun) {
    CNoteDisplay display;
    Listen(display);
    Notemsg("prefix=never message=one");
    Shimview("descr1=never status=3");
    EXPECT_EQ(display.GetLine(), "one");
    Notemsg("prefix=\"Step \"");
    Notemsg("ignore_messages=1");
    Notemsg("prefix=never");
    Notemsg("message=never");
    EXPECT_EQ(display.GetLine(), "Step one");
    Notemsg("ignore_messages");
    Notemsg("message=" + std::string(300, 'x'));
    EXPECT_EQ(display.GetLine(), "Step " + std::string(250, 'x'));
}

TEST(ProgressPrograms, EitherClosesTheWindowsOfBoth) {
    const auto start = [](std::vector<std::string> arguments) {
        platform::CProcess process;
        EXPECT_TRUE(process.Start({.arguments = std::move(arguments), .environment = {"DISPLAY="}}));
        return process;
    };
    platform::CProcess shim = start({SHIMVIEW_PROGRAM, "start"}), note = start({NOTEMSG_PROGRAM});
    EXPECT_EQ(start({NOTEMSG_PROGRAM, "wait"}).Wait(60000), 0);
    EXPECT_TRUE(WaitUntil([&] {
        return platform::FindWindowOfProcess(kWindowTitle, shim.GetId()) &&
               platform::FindWindowOfProcess(kWindowTitle, note.GetId());
    }));
    EXPECT_EQ(start({SHIMVIEW_PROGRAM, "message=Do not \"ever close it\""}).Wait(60000), 0);
    EXPECT_NE(platform::FindWindowByTitle(kWindowTitle), 0U) << "A quoted word was taken for an option";
    EXPECT_EQ(start({SHIMVIEW_PROGRAM, "close"}).Wait(60000), 0);
    for (platform::CProcess* const window : {&shim, &note}) {
        EXPECT_EQ(window->Wait(60000), 0);
        window->Terminate(true);
    }
}

TEST(TextWindow, ALongLineStaysInsideAndInTheMiddle) {
    platform::CSimulatedDesktop desktop;
    const platform::Rect rect = {10, 20, 244, 68};
    textwindow::CTextWindow window(desktop, {.rect = rect});
    window.SetText("Upload 12000 bytes of 48000 remaining");
    desktop.RunPending();
    const platform::Image shown = desktop.TakeScreenshot(rect);
    platform::Rect ink;
    for (int i = 0; i < std::ssize(shown.pixels); ++i) {
        if ((shown.pixels[i] & 0xFFFFFF) != 0xFFFFFF) ink = ink.Union({i % rect.width, i / rect.width, 1, 1});
    }
    EXPECT_THAT(ink.width, testing::AllOf(testing::Gt(200), testing::Lt(240)));
    EXPECT_NEAR(ink.Centre().x, 122, 2);
    EXPECT_NEAR(ink.Centre().y, 34, 3);
}

}  // namespace
}  // namespace progress
