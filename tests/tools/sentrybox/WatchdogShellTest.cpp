#include <atomic>
#include <future>

#include <gmock/gmock.h>

#include "nfcommonlib/system/settings/ProfileFile.h"
#include "nfcommonlib/system/settings/RegistryHandler.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "platform/files/FileRights.h"
#include "platform/system/SystemControl.h"
#include "sentrybox/WatchdogShell.h"
#include "support/SignedFiles.h"
#include "support/TempFolder.h"
#include "support/UniqueName.h"
#include "support/WaitUntil.h"

namespace sentrybox {
namespace {

using testing::ElementsAre;

// Real processes. Each writes its name into a diary when it starts.
class WatchdogShell : public CTempFolderTest {
protected:
    WatchdogShell() {
        platform::SetRegistryFolders(folder_ + "/registry", folder_ + "/volatile");
        setup.programPath = folder_ + "/Sentrybox";
        setup.stateFolder = folder_ + "/state/";
        setup.title = UniqueName("Sentrybox");
        setup.stopRequested = &stop;
        setup.tickMs = 20;
        setup.restartSelf = [this] { ++restarts; };
    }
    ~WatchdogShell() override {
        platform::SetRegistryFolders("", "");
        platform::SetSystemControl({});
    }

    void Set(const std::string& section, const char* key, const std::string& value) {
        ASSERT_TRUE(WriteProfileString(setup.GetSettingsPath(), section, key, value.c_str()));
    }
    std::string Script(const std::string& name, const std::string& rest = "") const {
        return "#!/bin/sh\necho " + name + " $* >> '" + folder_ + "/diary'\n" + rest + "\nexit\n";
    }
    void Put(const std::string& path, const std::string& content) {
        std::string folder;
        SplitPath(path, &folder, nullptr);
        ASSERT_TRUE((folder.empty() || platform::MakeFolders(folder)) && platform::WriteWholeFile(path, content) &&
                    platform::MakeExecutable(path));
    }
    void Add(const std::string& section, const std::string& name, const std::string& rest = "") {
        Put(name, Script(name, rest));
        Set(section, "LaunchPath", name);
    }
    // What the main program does in each of its lives. It is a child of the script that the shell starts.
    void AddMain(const std::vector<std::string>& lives) {
        std::string rest = "case $(grep -c main diary) in\n";
        for (size_t i = 0; i < lives.size(); ++i) {
            const std::string patient = "'" PATIENT_PROGRAM "' " + setup.title + " " + lives[i];
            rest += std::to_string(i + 1) + ") " + (lives[i] == "no window" ? "sleep 60" : patient) + ";;\n";
        }
        Add("Launch", "main", rest + "esac");
    }
    std::vector<std::string> ReadDiary() const {
        return SplitString(platform::ReadWholeFile("diary").value_or(""), '\n');
    }
    bool Sees(const std::string& line) const {
        return WaitUntil([&] { return std::ranges::count(ReadDiary(), line) > 0; });
    }
    ShellEnd Run() { return CWatchdogShell(setup).Run(); }

    ShellSetup setup;
    std::atomic<bool> stop{false};
    int restarts = 0;
    const CSigner signer{folder_ + "/update_key.pub"};
};

TEST_F(WatchdogShell, RestartsWhatEndsUntilItSaysFarewell) {
    Add("LaunchRescue", "rescue");
    Add("UtilityLaunch3", "first", "sleep 0.1; echo done >> diary");
    Set("UtilityLaunch3", "Wait", "-1");
    Set("UtilityLaunch3", "LaunchParams", "\"a b\" c");
    Add("LaunchOnExit2", "exit");
    AddMain({"", "1"});
    Set("Misc", "BootCompletedRegKey", "SOFTWARE\\Box");
    Set("Misc", "HideMousePointer", "1");
    std::vector<bool> pointer;
    setup.showPointer = [&](bool show) { pointer.push_back(show); };
    EXPECT_EQ(Run(), ShellEnd::OnPurpose);

    EXPECT_THAT(ReadDiary(), ElementsAre("rescue", "first a b c", "done", "main", "rescue", "main", "exit"));
    EXPECT_THAT(pointer, ElementsAre(false, true));
    int32_t hasBooted = 0;
    CRegistryHandler::ReadDwordAt(platform::RegistryRoot::LocalMachine, "SOFTWARE\\Box", "BootCompleted", hasBooted);
    EXPECT_EQ(hasBooted, 1);
}

TEST_F(WatchdogShell, KillsWhatHangsWithOrWithoutAWindowAndNobodyElse) {
    platform::CProcess stranger;
    platform::CMessageWindow otherShell;
    ASSERT_TRUE(otherShell.Create(UniqueName("Other"), [](const auto&) { return 0; }));
    ASSERT_TRUE(stranger.Start({.arguments = {PATIENT_PROGRAM, UniqueName("Other")}}));
    ASSERT_TRUE(
        WaitUntil([&] { return platform::FindWindowOfProcess(WatchdogMessage::kClientTitle, stranger.GetId()); }));

    setup.hangLimitMs = 1000;
    setup.startLimitMs = 2000;
    AddMain({"hang", "no window", "1"});
    Run();
    EXPECT_THAT(ReadDiary(), ElementsAre("main", "main", "main"));
    EXPECT_TRUE(stranger.IsRunning());  // it would have ended at a greeting too
    stranger.Terminate(true);
    const auto isPatientOfThisTest = [&](const platform::ProcessInfo& process) {
        const auto command = platform::ReadWholeFile("/proc/" + std::to_string(process.id) + "/cmdline");
        return command.value_or("").find(setup.title + '\0') != std::string::npos;
    };
    EXPECT_TRUE(WaitUntil([&] { return std::ranges::none_of(platform::ListProcesses(), isPatientOfThisTest); }));
}

TEST_F(WatchdogShell, SideProgramsWaitForTheirConditionsAndEndWithTheSession) {
    AddMain({"serve"});
    Add("PreLaunch1", "early",
        "trap 'sleep 0.2; echo ended >> diary; exit' TERM; echo ready >> diary; sleep 60 & wait");
    Add("UtilityLaunch1", "conditional");
    Set("UtilityLaunch1", "LaunchIfFilePresent", "flag");
    Set("UtilityLaunch2", "LaunchPath", "tools/wild*");
    Add("UtilityLaunch3", "late");
    Set("UtilityLaunch3", "Wait", "600000");
    Add("UtilityLaunch4", "sentrybox_tests");  // runs already
    Put("d:/unsigned", Script("unsigned"));
    Set("UtilityLaunch5", "LaunchPath", "D:\\unsigned");
    Set("UtilityLaunch6", "LaunchPath", folder_ + "/state/../drive_d/unsigned");
    Add("UtilityLaunch10", "prompt");
    auto shell = std::async(std::launch::async, [this] { Run(); });

    EXPECT_TRUE(Sees("prompt") && Sees("ready"));
    const auto ask = [&](int32_t lParam) {
        return platform::SendWindowMessage(platform::FindWindowByTitle(setup.title), {6431, 73, lParam}, 20000);
    };
    EXPECT_EQ(ask(-73), 3641);
    EXPECT_EQ(ask(73), 0);
    EXPECT_THAT(ReadDiary(), testing::Not(testing::Contains("conditional")));
    Put("flag", "");
    Put("staged/wildcard", Script("wildcard"));
    EXPECT_TRUE(platform::RenameFile("staged", "tools", false));
    EXPECT_TRUE(Sees("conditional") && Sees("wildcard"));
    stop = true;
    shell.get();
    EXPECT_THAT(ReadDiary(),
                testing::UnorderedElementsAre("early", "ready", "main", "prompt", "conditional", "wildcard", "ended"));
}

TEST_F(WatchdogShell, TheLastGoodRequestIsCarriedOutWhenTheProgramHasEnded) {
    for (const char* const section : {"Updater", "RemoteUpdater", "Recovery1001", "Recovery999"}) {
        Put(std::string("updaters/") + section, signer.Sign(Script(section)));
        Set(section, "LaunchPath", std::string("updaters/") + section);
    }
    Set("Updater", "TryUpdaterFirst", "0");
    Set("RemoteUpdater", "LaunchParams", "/S");
    const std::pair<const char*, const char*> cases[] = {
        {"2", "Updater"}, {"2 3", "RemoteUpdater /S"}, {"1001 999 10000 1", "Recovery1001"}};
    for (const auto& [acts, updater] : cases) {
        (void)platform::DeleteFile("diary");
        AddMain({acts});
        Run();
        EXPECT_THAT(ReadDiary(), ElementsAre("main", updater));
    }
    EXPECT_EQ(restarts, 3);
}

TEST_F(WatchdogShell, OnlySignedUpdatersRunAndUnaskedOnesOnceABoot) {
    Set("Updater", "LaunchPath", "D:\\*.pak");
    Set("Updater", "ScanDriveLetters", "H-D");
    Put("h:/a.pak", Script("unsigned"));
    Put("g:/a.pak", CSigner::SignAsStranger(Script("stranger")));
    Put("f:/a.pak", CSigner::ChangeAByte(signer.Sign(Script("changed") + std::string(999, '#'))));
    Put("e:/a.pak", signer.Sign(Script("good", "basename $PWD >> ../diary; touch ../Sentrybox.001")));
    Put("d:/a.pak", signer.Sign(Script("next")));
    Run();
    EXPECT_THAT(ReadDiary(), ElementsAre("good", "drive_e"));
    EXPECT_EQ(restarts, 1);  // it has been replaced

    Run();
    EXPECT_THAT(ReadDiary(), ElementsAre("good", "drive_e", "next"));
    EXPECT_FALSE(platform::FileExists("Sentrybox.001"));

    ASSERT_TRUE(platform::RemoveFolderTree("volatile") && platform::DeleteFile("update_key.pub"));
    Run();
    EXPECT_EQ(ReadDiary().size(), 3);
    EXPECT_EQ(restarts, 1);
}

TEST_F(WatchdogShell, TheAdministratorGetsTheCheckedCopy) {
    const std::string package = signer.Sign(Script("package"));
    Put("stick/a.pak", package);
    Set("Updater", "LaunchPath", "stick/*.pak");
    Set("Updater", "AsAdministrator", "1");
    std::string installed;
    platform::SetSystemControl({.installUpdate = [&](const std::string& path, const auto&) {
        installed = path.starts_with(setup.stateFolder) ? CSigner::Read(path) : "";
        return true;
    }});
    Run();
    EXPECT_EQ(installed, package);
    EXPECT_THAT(ReadDiary(), ElementsAre());
}

TEST_F(WatchdogShell, AProgramThatNeverComesUpIsNotTriedAgain) {
    Add("LaunchRescue", "rescue");
    Add("Launch", "main");
    Add("UtilityLaunch1", "utility");
    Set("UtilityLaunch1", "Wait", "600000");
    Run();
    EXPECT_TRUE(Sees("utility"));
    EXPECT_THAT(ReadDiary(), ElementsAre("rescue", "main", "rescue", "utility"));
}

TEST_F(WatchdogShell, LaunchOnceAndControlKeyEndItAndStopSupervisingIdlesIt) {
    AddMain({"", "", "5 6", "5", "1"});
    Set("Launch", "LaunchOnce", "1");
    Run();
    Set("Launch", "LaunchOnce", "0");
    setup.isControlKeyHeld = [] { return true; };
    Run();
    Run();  // supervision stops and is taken up again
    EXPECT_THAT(ReadDiary(), ElementsAre("main", "main", "main"));

    auto shell = std::async(std::launch::async, [this] { Run(); });
    EXPECT_TRUE(WaitUntil([&] { return ReadDiary().size() == 4; }));
    EXPECT_EQ(shell.wait_for(std::chrono::milliseconds(500)), std::future_status::timeout);
    stop = true;
}

TEST_F(WatchdogShell, MaintenanceModeNeverStartsTheMainProgram) {
    setup.writeFilter = platform::WriteFilterState::Disabled;
    setup.maintenanceMs = setup.afterMaintenanceMs = 10;
    bool isControlHeld = true;
    int signs = 0, reboots = 0;
    setup.isControlKeyHeld = [&] { return isControlHeld; };
    setup.showMaintenanceSign = [&] { ++signs; };
    platform::SetSystemControl(
        {.shutDown = [&](const auto& request) { return (reboots += request.restart && request.force) > 0; }});
    AddMain({"1"});

    EXPECT_EQ(Run(), ShellEnd::OnPurpose);
    EXPECT_GT(signs, 0);
    isControlHeld = false;
    EXPECT_EQ(Run(), ShellEnd::Other);
    EXPECT_THAT(ReadDiary(), ElementsAre());
    EXPECT_EQ(reboots, 0);
    Add("UwfEnable", "protect");
    EXPECT_EQ(Run(), ShellEnd::Other);
    EXPECT_THAT(ReadDiary(), ElementsAre("protect"));
    EXPECT_EQ(reboots, 1);
    Add("UwfLaunch", "maintain");
    EXPECT_EQ(Run(), ShellEnd::OnPurpose);
    EXPECT_EQ(reboots, 1);
    Set("UwfLaunch", "LaunchIfFilePresent", "missing");
    Run();
    EXPECT_THAT(ReadDiary(), ElementsAre("protect", "maintain", "protect"));
    EXPECT_EQ(reboots, 2);
}

TEST(SentryboxProgram, EndsAtOnceWithoutSettings) {
    platform::CProcess shell;
    ASSERT_TRUE(shell.Start({.arguments = {SENTRYBOX_PROGRAM}, .environment = {"DISPLAY="}}));
    EXPECT_EQ(shell.Wait(60000), static_cast<int>(ShellEnd::OnPurpose));
}

}  // namespace
}  // namespace sentrybox
