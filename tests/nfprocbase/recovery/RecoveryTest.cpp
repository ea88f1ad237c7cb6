#include "nfcommonlib/text/StringHelpers.h"
#include "nfprocbase/RunningHost.h"
#include "nfprocbase/UpkeepBench.h"
#include "nfprocbase/recovery/NfPbStartTimes.h"
#include "platform/system/MessageWindow.h"

namespace {

using StartTimes = CUpkeepTest;
using Verdict = CNfPbStartTimes::Verdict;

TEST_F(StartTimes, FourStartsWithinThirtySecondsAreTooRapid) {
    CNfPbStartTimes times(host.process);
    const auto startAt = [&](int64_t second) { return times.NoteStart((13'400'000'000 + second) * 10'000'000); };
    const std::pair<std::array<int, 4>, Verdict> cases[] = {{{0, 10, 20, 29}, Verdict::TooRapid},
                                                            {{0, 10, 20, 30}, Verdict::Normal},
                                                            {{5, 5, 5, 5}, Verdict::Normal},
                                                            {{100, 110, 0, 5}, Verdict::Normal}};  // the clock was set
    for (const auto& [seconds, verdict] : cases) {
        times.Forget();
        for (size_t i = 0; i < seconds.size(); ++i) EXPECT_EQ(startAt(seconds[i]), i == 3 ? verdict : Verdict::Normal);
    }
    times.ForceRecovery();
    for (int start = 1; start <= 21; ++start)
        EXPECT_EQ(startAt(start * 100), start <= 20 ? Verdict::Forced : Verdict::Normal);
}

class Recovery : public CRunningHostTest {
protected:
    Recovery() {
        platform::CSocket socket;
        EXPECT_TRUE(socket.Open(platform::CSocket::Kind::Tcp) && socket.Bind({}));
        port_ = socket.GetLocalAddress().port;
    }
    // As its supervisor would.
    platform::CProcess& StartService(const std::string& option = "plain") {
        return Start(TEST_HOST, {"servicerun", option, "recovery_port=" + std::to_string(port_),
                                 "supervisor=" + std::to_string(platform::CurrentProcessId())});
    }
    void Write(const std::string& name, const std::string& text) const {
        ASSERT_TRUE(platform::WriteWholeFile(folder_ + "/" + name_ + " - " + name, text));
    }
    bool AwaitPort() const {
        return Await([&] {
            platform::CSocket socket;
            return socket.Open(platform::CSocket::Kind::Tcp) && socket.Connect({0x7F000001, port_});
        });
    }

    uint16_t port_ = 0;
};

TEST_F(Recovery, ServiceThatCannotStartAsksForThePasswordAndARestoreHealsIt) {
    Write("CfgOpt.ini", "[Inst 1: Settings]\nremote_ask_local=1\n");
    ASSERT_TRUE(platform::MakeFolders(folder_ + "/corvex/registry"));
    ASSERT_TRUE(platform::WriteWholeFile(folder_ + "/corvex/registry/machine",
                                         "[SOFTWARE\\ZiVudidu]\nUserMedia=text:/media/usb\n"));
    platform::CProcess& healthy = StartService();
    ASSERT_TRUE(AwaitStart());
    {
        CUpkeepClient client;
        ASSERT_TRUE(client.LogIn(port_, ""));
        ASSERT_TRUE(platform::MakeFolders("d:/recovery/auto_backup"));
        ASSERT_TRUE(platform::WriteWholeFile("d:/recovery/auto_backup/2024-03-01_142530.zip", client.Backup()));
        ASSERT_TRUE(platform::WriteWholeFile("d:/recovery/auto_backup/2024-03-02_000000.zip", "PK, but damaged"));
        client.tree.FindParameterByName("security_password")->SetText("sesame", NF_CLIENT);
        client.tree.FindParameterByName("level")->SetRaw(13, NF_CLIENT);
        ASSERT_TRUE(Await([&] {
            client.Backup();  // saves
            return Count(ReadFile(name_ + " - Processing.ini"), "level=13") == 1;
        }));
    }
    healthy.Terminate(false);
    ASSERT_EQ(healthy.Wait(kPatienceMs), 0);

    platform::CProcess& broken = StartService();
    ASSERT_TRUE(AwaitPort());
    CUpkeepClient stranger, admin;
    EXPECT_FALSE(stranger.LogIn(port_, ""));
    ASSERT_TRUE(admin.LogIn(port_, "sesame"));
    EXPECT_EQ(admin.tree.GetProductInfo().productName.GetLongestText(), "Test Host Recovery Mode");
    EXPECT_FALSE(admin.tree.FindParameterByName("restore0"));
    EXPECT_TRUE(admin.tree.FindParameterByName("pb_user_save_config"));
    EXPECT_EQ(Count(GetLog("Event"), "or restart the service after 30 s"), 1);
    admin.tree.FindParameterByName("restore1")->TriggerCommand(nullptr);
    ASSERT_EQ(broken.Wait(kPatienceMs), 75);
    EXPECT_EQ(GetStates(), "Starting Running Ending Down Starting Failed Recovery ");

    StartService();
    ASSERT_TRUE(AwaitStart(2));
    CUpkeepClient again;
    EXPECT_FALSE(CUpkeepClient().LogIn(port_, ""));
    ASSERT_TRUE(again.LogIn(port_, "sesame"));
    EXPECT_EQ(again.tree.FindParameterByName("level")->GetValue(), 0);
}

TEST_F(Recovery, OnlyRunsThatAreKilledSoonCountTowardsIt) {
    const auto startTimes = [this] { return ReadFile(name_ + " - start_times.log"); };
    int starts = 0;
    for (const bool isKilled : {true, false}) {
        platform::CProcess& service = StartService();
        ASSERT_TRUE(AwaitStart(++starts));
        service.Terminate(isKilled);
        ASSERT_TRUE(service.Wait(kPatienceMs));
        EXPECT_EQ(Count(startTimes(), "\n"), isKilled ? 1 : 0);
    }
    platform::CProcess& lasting = StartService("trial_seconds=1");
    ASSERT_TRUE(AwaitStart(++starts));
    EXPECT_TRUE(Await([&] { return startTimes().empty(); }));
    lasting.Terminate(true);
    ASSERT_TRUE(lasting.Wait(kPatienceMs));

    platform::CProcess& service = StartService();
    ASSERT_TRUE(AwaitStart(++starts));
    CUpkeepClient admin;
    ASSERT_TRUE(admin.LogIn(port_, ""));
    CNfParameter* const force = admin.tree.FindParameterByName("force_recovery_mode");
    ASSERT_TRUE(force);
    force->TriggerCommand(nullptr);
    ASSERT_EQ(service.Wait(kPatienceMs), 75);
    EXPECT_EQ(startTimes(), "force_recovery");
}

TEST_F(Recovery, ObeysAStopWhileItsPortIsTaken) {
    platform::CSocket other;
    ASSERT_TRUE(other.Open(platform::CSocket::Kind::Tcp) && other.Bind({0, port_}) && other.Listen());
    Write("start_times.log", "force_recovery");
    platform::CProcess& service = StartService();
    ASSERT_TRUE(Await([&] { return Count(GetLog("Event"), "Recovery mode") == 1; }));
    EXPECT_EQ(Count(GetLog("Event"), "or restart the service"), 0) << "which would not end it";
    service.Terminate(false);
    EXPECT_EQ(service.Wait(kPatienceMs), 0);
    EXPECT_EQ(Count(GetLog("Event"), "shutdown completed"), 1);
}

class MetaConfig : public CRunningHostTest {
protected:
    // Runs the application until its window is there. Gives the number of whole starts that the folder has seen.
    int RunApplication(std::vector<std::string> options) {
        options.insert(options.begin(), {"app", "with_meta"});
        platform::CProcess& application = Start(TEST_HOST, options);
        EXPECT_TRUE(Await([&] {
            constexpr uint32_t kQuit = 3957;
            const platform::WindowHandle window = platform::FindWindowByTitle(name_);
            return window != 0 && platform::PostWindowMessage(window, {kQuit, 0, 0});
        }));
        EXPECT_EQ(application.Wait(kPatienceMs), 0);
        return Count(ReadFile(name_ + " - startup.log"), "PBI: done");
    }
};

TEST_F(MetaConfig, ServiceNeedsItsFileAndTheApplicationWritesOne) {
    EXPECT_EQ(Start(TEST_HOST, {"run", "with_meta"}).Wait(kPatienceMs), 10);
    EXPECT_EQ(RunApplication({}), 0);
    std::string text = ReadFile(name_ + " - MetaCfgOpt.ini");
    ASSERT_TRUE(SearchReplace(text, "cores=2", "cores=3"));
    ASSERT_TRUE(platform::WriteWholeFile(name_ + " - MetaCfgOpt.ini", text));

    platform::CProcess& service = Start(TEST_HOST, {"run", "with_meta"});
    ASSERT_TRUE(AwaitStart());
    service.Terminate(false);
    EXPECT_EQ(service.Wait(kPatienceMs), 0);
    EXPECT_EQ(Count(GetLog(), "Cores: 3"), 1);
}

TEST_F(MetaConfig, HeldKeysAskAnApplicationForItsConfigurationButNoService) {
    ASSERT_EQ(RunApplication({}), 0);
    EXPECT_EQ(RunApplication({"hold_ctrl", "hold_alt"}), 0);
    EXPECT_EQ(RunApplication({"hold_ctrl"}), 1);  // and leaves the option file
    EXPECT_EQ(Start(TEST_HOST, {"app", "with_meta", "with_config_mode", "hold_ctrl"}).Wait(kPatienceMs), 7);
    EXPECT_EQ(RunApplication({"with_config_mode", "hold_alt"}), 2);

    platform::CProcess& service = Start(TEST_HOST, {"run", "with_meta", "with_config_mode", "hold_ctrl", "hold_alt"});
    ASSERT_TRUE(AwaitStart(3));
    service.Terminate(false);
    EXPECT_EQ(service.Wait(kPatienceMs), 0);
}

}  // namespace
