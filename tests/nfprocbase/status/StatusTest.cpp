#include <gtest/gtest.h>

#include "newframeworklib/params/NfParameterKinds.h"
#include "nfcommonlib/archive/ZipReader.h"
#include "nfcommonlib/archive/ZipWriter.h"
#include "nfcommonlib/net/TcpConsole.h"
#include "nfprocbase/DemoHost.h"
#include "nfprocbase/backup/NfPbDownloadLogs.h"
#include "nftcpweb/WebTools.h"
#include "nftcpweb/pages/DevTweak.h"
#include "support/TempFolder.h"
#include "support/WaitUntil.h"

namespace {

class CTestAlarms : public CNfPbHttpStatus_Alarms {
public:
    explicit CTestAlarms(CDemoHost& host) : host_(host) {}
    bool IsActive() override { return isActive; }
    std::vector<CNfParameter*> GetAlarms() override {
        return {host_.status.FindStatusParameter("status_system_error"),
                host_.status.FindStatusParameter("status_ram_trap")};
    }
    void Acknowledge() override { isActive = false; }
    bool isActive = true;

private:
    CDemoHost& host_;
};

class Status : public CTempFolderTest {
protected:
    Status() {
        host_.status.SetMachineForTest(
            {[this] { return load_; }, [this] { return freeMemoryMB_; }, [this] { return freeDiskMB_; }});
        host_.process.hostInfo.hostName = "ChangeMe-<01>";
        host_.alarms = &alarms_;
        host_.Start(0);
    }

    CNfParameter& Find(const char* key) { return *host_.status.FindStatusParameter(key); }
    void Seconds(int count) {
        for (int i = 0; i < count; ++i) host_.status.Update(1000);
    }

    int load_ = 42, freeMemoryMB_ = 8000;
    int64_t freeDiskMB_ = 1000;
    CDemoHost host_{folder_};
    CTestAlarms alarms_{host_};
};

TEST_F(Status, TrapsRiseAndFallAtTheirLimits) {
    const struct {
        int load, freeMemoryMB, cpuTrap, ramTrap;
        uint32_t colour;
    } cases[] = {
        {69, 101, 0, 0, kNfNoColour}, {89, 99, 0, 1, 0xFFFFA0},     {90, 149, 1, 1, 0xFFA0A0},
        {70, 150, 1, 0, 0xFFFFA0},    {69, 120, 0, 0, kNfNoColour},
    };
    for (const auto& c : cases) {
        load_ = c.load;
        freeMemoryMB_ = c.freeMemoryMB;
        Seconds(10);
        EXPECT_EQ(Find("status_cpu_trap").GetValue(), c.cpuTrap) << c.load;
        EXPECT_EQ(Find("status_ram_trap").GetValue(), c.ramTrap) << c.freeMemoryMB;
        EXPECT_EQ(Find("status_cpu").GetColour(), c.colour) << c.load;
    }
}

TEST_F(Status, SystemErrorNamesTheFirstTrouble) {
    const auto text = [this] { return host_.status.GetSystemError()->GetTitle().first.GetLongestText(); };
    freeDiskMB_ = 49;
    host_.isAudioExpected = true;
    Seconds(9);
    EXPECT_EQ(text(), "Disk full");
    Seconds(1);
    EXPECT_EQ(text(), "No audio device");
    host_.status.Update(500);
    EXPECT_EQ(Find("status_brenn_logo").GetValue(), 2);
    host_.isAudioRunning = true;
    host_.status.SetOffAir("Composite: Muted");
    Seconds(1);
    EXPECT_EQ(text(), "Composite: Muted");
    EXPECT_EQ(host_.status.GetSystemError()->GetValue(), NfSystemError::OffAir);
    host_.status.SetOffAir("");
    Seconds(1);
    EXPECT_EQ(text(), "Disk full");
    EXPECT_EQ(host_.status.GetSystemError()->GetValue(), NfSystemError::Fault);
    freeDiskMB_ = 50;
    Seconds(1);
    host_.status.Update(500);
    EXPECT_EQ(text(), "");
    EXPECT_EQ(Find("status_brenn_logo").GetValue(), 1);
}

// A folder stands where the settings should be. The disk has room, so nothing else would tell.
TEST_F(Status, SettingsThatTheDiskRefusesAreAnAlarm) {
    const std::string path = folder_ + "/Corvex - Processing.ini";
    const auto look = [&] {
        Seconds(1);
        return host_.status.GetSystemError()->GetTitle().first.GetLongestText() +
               std::to_string(Find("status_disk_trap").GetValue());
    };
    ASSERT_TRUE(platform::MakeFolders(path + "/x"));
    host_.tree->FindParameterByName("input_gain_db")->SetValue(nullptr, 10);
    EXPECT_FALSE(host_.config->FlushConfig(true));
    EXPECT_EQ(look(), "Settings cannot be saved1");
    ASSERT_TRUE(platform::RemoveFolderTree(path));
    EXPECT_TRUE(host_.config->FlushConfig(true));
    EXPECT_EQ(look(), "0");

    for (const auto& [freeMB, expected] : {std::pair(49, "Disk full1"), {74, "1"}, {75, "0"}}) {
        freeDiskMB_ = freeMB;
        EXPECT_EQ(look(), expected);
    }
}

TEST_F(Status, StateCountsTheDevelopersValues) {
    host_.status.SetState("Sleep");
    for (const char* const name : {"gain", "delay"}) {
        CDevTweak::GetInstance().GetInt(name, 3);
        host_.status.Update(5000);
    }
    EXPECT_EQ(Find("status_state").GetValueText(), "Sleep Dev=2");
}

TEST_F(Status, PageShowsTheUnitAndAcknowledges) {
    Seconds(1);
    const int port = host_.http.GetPort();
    const auto ask = [port](const char* address, const char* headers = "") { return Get(port, address, headers).body; };
    const std::string page = ask("/STATUS?refresh=15", "Host: 127.0.0.1:\"><script>\r\n");
    for (const char* const part :
         {"<meta http-equiv=\"refresh\" content=\"15; url=/status?refresh=15\">",
          "<td>Corvex</td><td>3.30.73</td><td>ChangeMe-&#60;01&#62;</td></tr></table></h2>",
          "<tr><td bgcolor=\"#242a34\">CPU: 42 %</td><td bgcolor=\"#323b49\">Free RAM: 8000 MB</td>",
          "<td bgcolor=\"#323b49\">Input: AES 1</td></tr><tr></tr></table>", ">Alarms</h2>",
          "<td bgcolor=\"#242a34\">Low Memory</td></tr></table><p><a href=\"/status?refresh=15&amp;ack=1\">"}) {
        EXPECT_NE(page.find(part), std::string::npos) << part << "\n" << page;
    }
    EXPECT_EQ(page.find("<script"), std::string::npos);
    EXPECT_EQ(FindPageErrors(page), "");
    EXPECT_EQ(Get(port, "/status/x").status, 404);

    EXPECT_EQ(ask("/status").find("http-equiv"), std::string::npos);
    ask("/status?ack=1", "Referer: http://evil.example/\r\n");
    EXPECT_TRUE(alarms_.isActive);
    const std::string calm = ask("/status?ack=1");
    EXPECT_NE(calm.find("No Alarms"), std::string::npos);
    EXPECT_NE(calm.find("replaceState(null, \"\", \"/status?refresh=0\")"), std::string::npos) << "a reload repeats it";
    EXPECT_FALSE(alarms_.isActive);
}

TEST_F(Status, GroupsStandInTheTree) {
    const auto find = [this](const char* key) { return host_.tree->FindParameterByName(key); };
    EXPECT_EQ(find("status_cpu_link")->GetLinkMaster(), &Find("status_cpu"));
    EXPECT_TRUE(find("status_cpu_link")->Has(NfFlag::Visible));
    EXPECT_FALSE(find("status_cpu")->Has(NfFlag::Visible));
    EXPECT_EQ(find("status_change_hostname")->GetColour(), 0xFF4040U);
    EXPECT_EQ(find("status_ip_link")->groupTitle.first.GetIdentifier(), "nfpb_net_info");
    EXPECT_EQ(find("panel_monitor_power")->GetValue(), 86400);
    // Every page of this tree, as a browser gets them.
    for (int i = 0; i < host_.tree->GetParameterCount(); ++i) {
        const CNfParameter& parameter = *host_.tree->GetParameter(i);
        if (!host_.http.IsParameterVisible(parameter)) continue;
        const WebAnswer answer = Get(host_.http.GetPort(), "/parameter" + parameter.GetLookupName());
        EXPECT_EQ(answer.status, 200) << parameter.key;
        EXPECT_EQ(FindPageErrors(answer.body), "") << parameter.key;
    }
}

TEST_F(Status, CoreLoadsAreColoured) {
    CNfBuilder tree;
    CCpuCoresAltNf cores;
    ASSERT_TRUE(cores.Init({&tree, 75, 90}));
    cores.Publish({74.9F, 90});
    const auto find = [&tree](const char* key) { return tree.FindParameterByName(key); };
    EXPECT_EQ(find("nt_cpucore_max")->GetColour(), 0xFF4040U);
    EXPECT_EQ(find("nt_cpucore_min")->GetColour(), kNfNoColour);
    EXPECT_EQ(find("nt_cpucore_min")->GetValue(), 7490);
    cores.Stop();
}

TEST(ConsoleBackup, HoldsWhatConsolesShowed) {
    CTcpConsole console, echo;
    CTcpConsoleSettings settings;
    settings.name = "Debug: main";
    console.Start(settings);
    settings.name = "Event (log echo)";
    echo.Start(settings);
    console.Write("hello\n");
    EXPECT_TRUE(WaitUntil([&console] { return console.GetBackBuffer().find("hello") != std::string::npos; }));

    ZipHandle archive = ZipWriterOpen(ZipMemory{4096});
    EXPECT_TRUE(CNfPbRemoteBackup_Consoles().AddTo(archive));
    std::span<const uint8_t> bytes;
    ASSERT_EQ(ZipWriterGetMemory(archive, bytes), ZipResult::Ok);
    const ZipHandle reader = ZipReaderOpen(bytes);
    ZipItemInfo info;
    ASSERT_EQ(ZipReaderGetItem(reader, -1, info), ZipResult::Ok);
    EXPECT_EQ(info.number, 1);
    ASSERT_EQ(ZipReaderGetItem(reader, 0, info), ZipResult::Ok);
    EXPECT_EQ(info.name, "logs/console_dump/" + MakeSafeFileName("Debug: main") + ".txt");
    EXPECT_EQ(info.uncompressedSize, static_cast<int>(console.GetBackBuffer().size()));
}

}  // namespace
