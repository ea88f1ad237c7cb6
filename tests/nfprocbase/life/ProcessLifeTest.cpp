#include "nfprocbase/RunningHost.h"
#include "nfprocbase/life/NfProcBaseIpc.h"
#include "nfprocbase/service/ServiceMgr.h"
#include "platform/system/MessageWindow.h"

namespace {

class ProcessLife : public CRunningHostTest {
protected:
    using CRunningHostTest::Start;
    platform::CProcess& Start(std::vector<std::string> options) { return Start(TEST_HOST, std::move(options)); }

    void Order(const std::string& what) const {
        const std::string order = folder_ + "/order.txt";
        ASSERT_TRUE(platform::WriteWholeFile(order, what));
        ASSERT_TRUE(Await([&] { return !platform::FileExists(order); }));
    }
    std::string GetSavedLevel() const {
        const std::string text = ReadFile(name_ + " - Processing.ini");
        const size_t at = text.find("level=");
        return at == std::string::npos ? "" : text.substr(at + 6, text.find_first_of("\r\n", at) - at - 6);
    }
};

TEST_F(ProcessLife, StopRequestKeepsTheLastChange) {
    platform::CProcess& host = Start({"run"});
    ASSERT_TRUE(AwaitStart());
    Order("42");
    host.Terminate(false);
    EXPECT_EQ(host.Wait(kPatienceMs), 0);
    EXPECT_EQ(GetSavedLevel(), "42");
    EXPECT_EQ(Count(GetLog(), "NfProcBase shutdown completed."), 1);
    EXPECT_EQ(GetStates(), "Starting Running Ending Down ");

    // An engineer reads from the last of them where a stop has hung.
    const std::string log = GetLog();
    size_t at = 0;
    for (const char* const step :
         {"PrimeKill done", "DestroyGui", "pNf->SaveState", "pNfCfg->SaveState", "pVPM->WriteToDisk",
          "pVPM_Config->WriteToDisk", "Save State completed", "delete DevUpdate", "delete DevUpdate done",
          "pNfTcpServer deleted", "pNfConfigTcpServer deleted"}) {
        at = log.find(step, at);
        ASSERT_NE(at, std::string::npos) << step << " is missing in\n" << log;
    }
}

TEST_F(ProcessLife, StopRequestDuringTheStartEndsItInOrder) {
    for (const char* const mode : {"run", "app"})
        EXPECT_EQ(Start({mode, "stop_in_start"}).Wait(kPatienceMs), 0) << mode;
    EXPECT_EQ(GetStates(), "Starting Running Ending Down Starting Running Ending Down ");
}

TEST_F(ProcessLife, HangingDriverLosesNoChange) {
    platform::CProcess& host = Start({"run", "hanging_driver"});
    ASSERT_TRUE(AwaitStart());
    Order("43");
    host.Terminate(false);
    ASSERT_TRUE(Await([&] { return Count(GetLog(), "State: Ending") == 1; }));
    host.Terminate(false);  // an impatient operator; two requests at once would arrive as one
    EXPECT_EQ(host.Wait(kPatienceMs), 692 & 0xFF);
    EXPECT_EQ(GetSavedLevel(), "43");
    EXPECT_EQ(Count(GetLog(), "FORCE TERMINATE: Audio watchdog stalled"), 1);
}

// A name server or a network drive that gives no answer holds up whoever asks for a minute and more.
TEST_F(ProcessLife, StopIsDoneInFiveSecondsWhateverHangs) {
    platform::CProcess& host = Start({"run", "hanging_end", "stop_limit=4700"});
    ASSERT_TRUE(AwaitStart());
    Order("45");
    const platform::TickMs start = platform::TickCount();
    host.Terminate(false);
    EXPECT_EQ(host.Wait(kPatienceMs), 0);
    EXPECT_LT(platform::TickCount() - start, 10000);  // 5000 for a machine that does nothing else
    EXPECT_EQ(GetSavedLevel(), "45");
    EXPECT_EQ(Count(GetLog(), "what hangs: CTestHost::resolver"), 1);
    EXPECT_EQ(Count(GetLog(), "Saving State..."), 2);  // and not once more from what is being destroyed
}

TEST_F(ProcessLife, ChangeOlderThanTheFlushDelaySurvivesAKill) {
    ASSERT_TRUE(
        platform::WriteWholeFile(folder_ + "/" + name_ + " - CfgOpt.ini", "[Inst 1: settings]\nflush_delay=200\n"));
    platform::CProcess& host = Start({"run"});
    ASSERT_TRUE(AwaitStart());
    Order("44");
    ASSERT_TRUE(Await([&] { return GetSavedLevel() == "44"; }));
    host.Terminate(true);
    EXPECT_EQ(host.Wait(kPatienceMs), 128 + 9);

    platform::CProcess& next = Start({"run"});  // the lock has gone with its holder
    ASSERT_TRUE(AwaitStart(2));
    next.Terminate(false);
    EXPECT_EQ(next.Wait(kPatienceMs), 0);
    EXPECT_EQ(GetSavedLevel(), "44");
}

TEST_F(ProcessLife, FailedStartLeavesTheSettingsAlone) {
    const std::string settings = "[: ]\nlevel=7\nother=8\n";
    ASSERT_TRUE(platform::WriteWholeFile(folder_ + "/" + name_ + " - Processing.ini", settings));
    for (const char* const fault : {"failing_start", "throwing_start"}) {
        EXPECT_EQ(Start({"run", fault}).Wait(kPatienceMs), 5) << fault;
        EXPECT_EQ(ReadFile(name_ + " - Processing.ini"), settings) << fault;
    }
    EXPECT_EQ(Count(GetLog(), "OnInitFramework error: as ordered"), 1);
    EXPECT_EQ(Count(GetLog(), "ExceptionOccured"), 1);
    EXPECT_EQ(GetStates(), "Starting Ending Down Starting Ending Down ");
}

// The service host would not even start it, but it may lose a race for the lock.
TEST_F(ProcessLife, SecondCopyGivesUpAndLeavesTheSettingsAlone) {
    platform::CProcess& host = Start({"run"});
    ASSERT_TRUE(AwaitStart());
    Order("48");
    EXPECT_EQ(Start({"app"}).Wait(kPatienceMs), 7);
    EXPECT_EQ(Count(GetLog(), "UNM acquisition failed (try "), 10);
    EXPECT_EQ(Count(GetLog(), "Unable to acquire UNM, giving up after 10 tries"), 1);
    EXPECT_EQ(Count(GetLog(), "State: Locked out"), 1);
    host.Terminate(false);
    EXPECT_EQ(host.Wait(kPatienceMs), 0);
    EXPECT_EQ(GetSavedLevel(), "48");
}

TEST_F(ProcessLife, VisitorsReachTheRunningHost) {
    using Block = NfProcBaseIpcBlock;
    platform::CProcess& host = Start({"run"});
    std::unique_ptr<CNfProcBaseIpcView> view;
    ASSERT_TRUE(Await([&] { return (view = OpenNfProcBaseIpc(name_, "1.2")) != nullptr; }));
    EXPECT_EQ(OpenNfProcBaseIpc(name_, "1.3"), nullptr);
    EXPECT_EQ(view->GetText(Block::kProgramPath, Block::kProgramPathBytes), TEST_HOST);
    EXPECT_EQ(view->GetByte(Block::kIsCommandLineTest), 1);

    const auto askToHaltWhile = [&](uint32_t id) {
        for (int i = 3; i >= 0; --i) view->SetByte(Block::kHaltWhilePID + i, static_cast<uint8_t>(id >> 8 * i));
    };
    platform::CProcess ended, updater;
    ASSERT_TRUE(ended.Start({.arguments = {platform::FindProgram("true")}}));
    EXPECT_EQ(ended.Wait(kPatienceMs), 0);
    askToHaltWhile(ended.GetId());
    const std::string request = "HaltWhilePID " + std::to_string(ended.GetId());
    EXPECT_EQ(host.Wait(600), std::nullopt);

    ASSERT_TRUE(updater.Start({.arguments = {platform::FindProgram("sleep"), "600"}}));
    askToHaltWhile(updater.GetId());
    EXPECT_TRUE(Await([&] { return Count(GetLog(), "NfProcBase shutdown completed.") == 1; }));
    EXPECT_EQ(host.Wait(500), std::nullopt);
    updater.Terminate(true);
    EXPECT_EQ(host.Wait(kPatienceMs), ServiceStatus::kRestart);
    EXPECT_LE(Count(GetLog(), request), 1);  // not again with every look at the block
}

TEST_F(ProcessLife, PrimeKillStopsTheWorkAndLeavesTheProcess) {
    platform::CProcess& host = Start({"run"});
    std::unique_ptr<CNfProcBaseIpcView> view;
    ASSERT_TRUE(Await([&] { return (view = OpenNfProcBaseIpc(name_, "1.2")) != nullptr; }));
    EXPECT_EQ(Start({"primekill_running_instance"}).Wait(kPatienceMs), 0);
    EXPECT_TRUE(Await([&] { return Count(GetLog(), "PrimeKill done") == 1; }));
    EXPECT_EQ(view->GetByte(NfProcBaseIpcBlock::kPrimeKillNow), 0);
    ASSERT_TRUE(platform::WriteWholeFile(folder_ + "/order.txt", "49"));
    EXPECT_EQ(host.Wait(500), std::nullopt);
    EXPECT_EQ(ReadFile("order.txt"), "49") << "it works on";
    host.Terminate(false);
    EXPECT_EQ(host.Wait(kPatienceMs), 0);
}

// The computer may not be switched off by a program that is not installed.
TEST_F(ProcessLife, SleepsOnceAndOutlivesARefusedReboot) {
    platform::CProcess& host = Start({"run"});
    ASSERT_TRUE(AwaitStart());
    for (const char* const order : {"sleep", "sleep", "wake", "wake", "reboot", "47"}) Order(order);
    host.Terminate(false);
    EXPECT_EQ(host.Wait(kPatienceMs), 0);
    EXPECT_EQ(GetSavedLevel(), "47");
    EXPECT_EQ(Count(GetLog(), "Going to sleep!"), 1);
    EXPECT_EQ(Count(GetLog(), "Resuming from sleep!"), 1);
    EXPECT_EQ(Count(GetLog(), "The computer refuses to restart"), 1);
    EXPECT_EQ(Count(GetLog(), "Refused to restart the computer: this program is not installed"), 1);
}

// With an empty search path, so that a gate that fails finds nothing to change this computer with.
TEST_F(ProcessLife, ServiceCommandsChangeNothingUnlessInstalled) {
    const std::vector<std::string> commands[] = {{"-i", "-run"}, {"-u"}, {"-system_restart", "-force"}};
    for (std::vector<std::string> arguments : commands) {
        arguments.insert(arguments.begin(), TEST_HOST);
        platform::CProcess host;
        ASSERT_TRUE(host.Start({.arguments = arguments,
                                .environment = {"XDG_DATA_HOME=" + folder_, "PATH=" + folder_},
                                .captureOutput = true}));
        std::string output;
        for (std::string more; host.ReadOutput(more, kPatienceMs);) output += more;
        EXPECT_EQ(host.Wait(kPatienceMs), 1) << arguments[1];
        EXPECT_EQ(Count(output, "this program is not installed"), 1) << output;
    }
}

TEST_F(ProcessLife, ApplicationRestartsInItsProcess) {
    platform::CProcess& host = Start({"app"});
    platform::WindowHandle window = 0;
    const auto send = [&](uint32_t message) {
        const auto number = static_cast<int32_t>(message);
        ASSERT_TRUE(Await([&] { return (window = platform::FindWindowByTitle(name_)) != 0; }));
        EXPECT_TRUE(platform::PostWindowMessage(window, {message, number, number}));
    };
    ASSERT_TRUE(AwaitStart(1));
    Order("45");
    send(5466);
    ASSERT_TRUE(AwaitStart(2));
    Order("46");  // timers and threads work again
    send(3957);
    EXPECT_EQ(host.Wait(kPatienceMs), 0);
    EXPECT_EQ(GetSavedLevel(), "46");
    EXPECT_EQ(GetStates(), "Starting Running Restarting Starting Running Ending Down ");
}

}  // namespace
