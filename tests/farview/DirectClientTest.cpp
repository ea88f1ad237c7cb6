#include <future>

#include <gmock/gmock.h>

#include "ProgramBench.h"
#include "farview/client/TcpTestMain.h"
#include "farview/client/UrlLaunch.h"
#include "nfcommonlib/system/settings/ProfileFile.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "platform/files/File.h"

namespace farview {
namespace {

using namespace nfgui;
using Event = VoDivWindowEvent::Type;

class DirectClient : public CProgramBench {
protected:
    int Run(const std::string& options, const std::string& password = "") {
        program.options = FormatString("host=127.0.0.1 port=%i force_bw=1000000 ", server.GetPort()) + options;
        return RunClient(program, password);
    }
    void WhenOpened(int count, std::function<void()> act) {
        When([this, count] { return openedCount == count; }, std::move(act));
    }
    void CloseWhenOpened(int count) {
        WhenOpened(count, [this] { windows.front()->Report(Event::CloseRequested); });
    }
    int ReadSaveCount(const std::string& name) {
        return ReadProfileInt(program.homeFolder + name, "Test", "saves", -1);
    }
};

TEST_F(DirectClient, WindowsShareOneLinkAndComeBackAfterARestartWithTheirOwnSettings) {
    StartEngine();
    ASSERT_TRUE(platform::WriteWholeFile(program.homeFolder + "Engine - ..-tx1 - Remote.ini",
                                         "[Version]\nVersion=1\n[Test]\nsaves=50\n"));
    WhenOpened(2, [&] {
        EXPECT_EQ(server.GetRemoteConnectionCount(), 1);
        EXPECT_EQ(windows[0]->GetSaveCount(), 0) << "too old";
        EXPECT_EQ(windows[0]->params.rect, (Rect{0, 0, 1280, 800}));
        EXPECT_EQ(windows[0]->batteryPercent, 73);
        EXPECT_TRUE(windows[0]->params.localParameters.FindByName("local_cpu"));
        HitKey(kKeyF2);
        desktop.RunPending();
        EXPECT_EQ(windows[0]->toggleCount + windows[1]->toggleCount, 2);
        windows[1]->Report(Event::NewWindow);
    });
    WhenOpened(3, [&] {
        windows[2]->SaveGuiSettings();
        windows[0]->Report(Event::CloseRequested);
    });
    When([&] { return windows.size() == 2; }, [&] { windows[0]->Report(Event::Reconnect); });
    WhenOpened(5, [&] {
        EXPECT_EQ(std::pair(windows[0]->GetSaveCount(), windows[1]->GetSaveCount()), std::pair(1, 2));
        windows[0]->Report(Event::ConnectionLost);
    });
    EXPECT_EQ(Run("multi=2 simulate_battery"), 0);
    EXPECT_EQ(ReadSaveCount("Engine - ..-tx1 - Remote.ini"), 1);
    EXPECT_EQ(ReadSaveCount("Engine - ..-tx1 - Remote (3).ini"), 3);
}

TEST_F(DirectClient, WithRetryItWaitsForTheEngineWithoutAQuestionAndReturnsAfterALoss) {
    StartEngine();
    serverSettings.basePort = server.GetPort();
    WhenOpened(1, [&] {
        EXPECT_FALSE(windows[0]->params.askBeforeReconnect);
        server.Shutdown();
        windows[0]->Report(Event::ConnectionLost);
        desktop.After(1500, [&] { EXPECT_TRUE(server.Init(serverSettings)); });
    });
    CloseWhenOpened(2);
    EXPECT_EQ(Run("retry"), 0);
}

TEST_F(DirectClient, AFailureIsShownAndCanBeRetriedUnlessThePasswordWasWrong) {
    serverSettings.passwords = {kPassword};
    StartEngine();
    AnswerBox("Farview Connection Failed", 1);  // there is no second button, so this is "Close"
    EXPECT_EQ(Run("", "wrong"), 0);

    serverSettings.basePort = server.GetPort();
    program.options = FormatString("host=127.0.0.1 port=%i force_bw=1000000", server.GetPort());
    server.Shutdown();
    When([&] { return HasBox("Farview Connection Failed"); }, [&] { EXPECT_TRUE(server.Init(serverSettings)); });
    AnswerBox("Farview Connection Failed", 1);
    CloseWhenOpened(1);
    EXPECT_EQ(RunClient(program, kPassword), 0);
}

TEST_F(DirectClient, NothingIsWrittenWhenTheEngineForbidsIt) {
    tree.SetProductInfo({.productName = MakeTitle("Engine"), .flags = NfProduct::DoNotSave});
    StartEngine();
    WhenOpened(1, [&] { windows[0]->Report(Event::SaveSettings); });
    CloseWhenOpened(1);
    Run("");
    EXPECT_THAT(platform::ListFolder(program.homeFolder), testing::IsEmpty());
}

TEST_F(DirectClient, OldSettingsAreEmptiedButNotAFileOfSavedConnections) {
    StartEngine();
    const std::string file = program.homeFolder + "own.ini";
    for (const std::string section : {"[Old]", "[ItemList][Item0]"}) {
        ASSERT_TRUE(platform::WriteWholeFile(file, section + "\nHost=hilltop\n"));
        CloseWhenOpened(openedCount + 1);
        Run("ini_file=own.ini");
        EXPECT_EQ(platform::ReadWholeFile(file)->find("hilltop") != std::string::npos, section != "[Old]") << section;
    }
}

TEST_F(DirectClient, AFrontPanelSurvivesACrashLoopChangesItsUserAndTakesPartInBackups) {
    StartEngine();
    const std::string file = program.homeFolder + "Engine - FrontPanel.ini";
    ASSERT_TRUE(platform::WriteWholeFile(file, "[Version]\nVersion=2\n[Test]\nsaves=50\n"));
    const int64_t start = platform::FileTimeNow() + platform::LocalOffsetFileTime();  // so that no two get one name
    const auto crash = [&](int secondsAgo) {
        const auto t = platform::FileTimeToSystemTime(start - secondsAgo * int64_t{10'000'000});
        ASSERT_TRUE(platform::MakeFolders(program.homeFolder + "dump"));
        ASSERT_TRUE(platform::WriteWholeFile(
            program.GetCrashReportBase() + FormatString("_crash_%04i-%02i-%02i_%02i-%02i-%02i.dmp", t.year, t.month,
                                                        t.day, t.hour, t.minute, t.second),
            ""));
    };
    for (const int secondsAgo : {0, 2, 40}) crash(secondsAgo);
    WhenOpened(1, [&] {
        EXPECT_EQ(windows[0]->GetSaveCount(), 50);
        EXPECT_EQ(windows[0]->params.rect, (Rect{0, 0, 800, 480}));
        windows[0]->Report(Event::UserChosen, 2);
    });
    WhenOpened(2, [&] { windows[0]->Report(Event::DpiChanged); });
    WhenOpened(3, [&] {
        EXPECT_EQ(std::pair(windows[0]->params.accessLevel, windows[0]->params.startUnlocked), std::pair(2, true));
        std::vector<std::string> paths;
        auto asked = std::async(std::launch::async, [&] {
            return server.GetFrontPanelSettings(30000, paths) && server.ReloadFrontPanel(30000);
        });
        RunUntil([&] { return asked.wait_for(std::chrono::seconds(0)) == std::future_status::ready; });
        EXPECT_TRUE(asked.get());
        EXPECT_THAT(paths, testing::ElementsAre(file));
        windows[0]->Report(Event::Shutdown);
    });
    Run("fp SizeX=800");
    EXPECT_EQ(ReadSaveCount("Engine - FrontPanel.ini"), 53) << "not again after the engine has restored it";

    crash(4);
    WhenOpened(4, [&] { EXPECT_EQ(windows[0]->GetSaveCount(), 0); });
    CloseWhenOpened(4);
    Run("fp");
}

TEST_F(DirectClient, ALinkAsksForThePasswordAndRemembersItEncrypted) {
    serverSettings.passwords = {"Hilltop-7"};
    StartEngine();
    const std::string url = FormatString("farview://127.0.0.2:%i/", server.GetPort());
    When([&] { return HasBox("Farview"); }, [&] { Advance(500), Type("Hilltop-7"), HitKey(kKeyReturn); });
    CloseWhenOpened(1);
    EXPECT_EQ(LaunchUrl(program, url), 0);
    EXPECT_THAT(platform::ReadWholeFile(program.GetUrlPasswordFile()).value(), Not(testing::HasSubstr("Hilltop")));

    AnswerBox("Farview", 0);
    CloseWhenOpened(2);
    EXPECT_EQ(LaunchUrl(program, url), 0);

    AnswerBox("Farview URL command line error", 0);
    EXPECT_EQ(LaunchUrl(program, "farview://tx%20fp"), 1);
}

}  // namespace
}  // namespace farview
