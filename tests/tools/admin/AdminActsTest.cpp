#include <gmock/gmock.h>

#include "admin/AdminActs.h"
#include "nfcommonlib/system/files/FileVersion.h"
#include "platform/serial/UsbBridge.h"
#include "support/SignedFiles.h"
#include "support/TempFolder.h"

CORVEX_VERSION_NOTE("FileVersion=3.100.1\0ProductVersion=3.100.1\0FileDescription=Corvex");

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class AdminActs : public CTempFolderTest {
protected:
    // "" when it was done.
    std::string Do(const std::string& act, const std::vector<std::string>& arguments = {}) {
        commands.clear();
        admin::CAdminActs acts({folder_, folder_ + "/", [this](const std::vector<std::string>& words) {
                                    commands.push_back(words[1] + (words.size() > 2 ? " " + words.back() : ""));
                                    return status;
                                }});
        return acts.Do(act, arguments) ? "" : acts.GetError();
    }
    std::string Offer(const std::string& act, const std::string& file) {
        EXPECT_TRUE(platform::WriteWholeFile("offer", file));
        return Do(act, {folder_ + "/offer"});
    }

    const CSigner signer{"update_key.pub"};
    const std::string package = update::Pack(CSigner::Read(UPDATER_PROGRAM), "deb");
    std::vector<std::string> commands;
    int status = 0;
};

TEST_F(AdminActs, RunsOnlyThisProductsSignedUpdater) {
    const std::pair<std::string, const char*> cases[] = {
        {package, "Signature invalid"},
        {CSigner::SignAsStranger(package), "Signature invalid"},
        {CSigner::ChangeAByte(signer.Sign(package)), "Signature invalid"},
        {signer.Sign("#!/bin/sh\n"), "File Invalid (Code 4)"},
        {signer.Sign(CSigner::Read(platform::ProgramPath())), "File Invalid (Code 6 - Wrong Product)"},
    };
    for (const auto& [file, error] : cases) {
        EXPECT_EQ(Offer("update", file), error);
        EXPECT_THAT(commands, IsEmpty());
        EXPECT_EQ(Do("finish"), "");
        EXPECT_THAT(commands, IsEmpty());
    }
    EXPECT_EQ(Offer("update", signer.Sign(package)), "");
    EXPECT_THAT(commands, ElementsAre("/S"));
}

TEST_F(AdminActs, FinishesAnUpdateThatWasKilledButNotOneThatFailed) {
    status = 128 + 9;
    EXPECT_NE(Offer("update", signer.Sign(package)), "");
    status = 1;
    EXPECT_NE(Do("finish"), "");
    EXPECT_THAT(commands, ElementsAre("/S"));
    EXPECT_EQ(Do("finish"), "");
    EXPECT_THAT(commands, IsEmpty());
}

TEST_F(AdminActs, ReplacesTheProgramAndKeepsTheOldOnes) {
    const std::string program = CSigner::Read(platform::ProgramPath());
    ASSERT_TRUE(platform::WriteWholeFile("Corvex", program));
    std::string otherMachine = program, tooOld = program;
    otherMachine[18] ^= 1;
    const std::string version = std::string("ProductVersion=") + "3.100.1";
    for (size_t at; (at = tooOld.find(version)) != tooOld.npos;) tooOld.replace(at + 15, 7, "3.19.30");
    EXPECT_EQ(Offer("program", program), "Signature invalid");
    EXPECT_EQ(Offer("program", signer.Sign(package)), "Wrong File (Code 8)");
    EXPECT_EQ(Offer("program", signer.Sign(otherMachine)), "Wrong File (Code 9)");
    EXPECT_EQ(Offer("program", signer.Sign(tooOld)), "Wrong File (Code 9)");
    EXPECT_FALSE(platform::FileExists("Corvex.001"));

    EXPECT_EQ(Offer("program", signer.Sign(program + "1")), "");
    EXPECT_EQ(Offer("program", signer.Sign(program + "2")), "");
    EXPECT_TRUE(CSigner::Read("Corvex") == signer.Sign(program + "2"));
    EXPECT_TRUE(CSigner::Read("Corvex.002") == program);
}

TEST_F(AdminActs, GivesTheTimeServiceOnlyHostNamesAndRestartsItOnlyForNewOnes) {
    const std::string dropIn = "etc/systemd/timesyncd.conf.d/corvex.conf";
    ASSERT_TRUE(platform::MakeFolders("lib/systemd") && platform::WriteWholeFile("lib/systemd/systemd-timesyncd", ""));
    for (const char* const name : {"a b", "-x", "a\rFallbackNTP=b", "a;b"}) {
        EXPECT_EQ(Do("ntp", {"on", name}), "Invalid server name");
    }
    EXPECT_FALSE(platform::FileExists(dropIn));

    EXPECT_EQ(Do("ntp", {"on", "ntp.example", "10.0.0.1"}), "");
    EXPECT_EQ(CSigner::Read(dropIn), "[Time]\nNTP=\nNTP=ntp.example\nNTP=10.0.0.1\n");
    EXPECT_THAT(commands, ElementsAre("try-restart systemd-timesyncd.service", "enable systemd-timesyncd.service"));
    EXPECT_EQ(Do("ntp", {"on", "ntp.example", "10.0.0.1"}), "");
    EXPECT_THAT(commands, ElementsAre("enable systemd-timesyncd.service"));
    EXPECT_EQ(Do("ntp", {"off"}), "");
    EXPECT_THAT(commands, ElementsAre("disable systemd-timesyncd.service"));
    EXPECT_FALSE(platform::FileExists(dropIn));
}

TEST_F(AdminActs, GivesSnmpdOnlyTheEnginesOwnDirectives) {
    const std::vector<std::string> own = {"syslocation Tower, 3rd floor", "rocommunity k3y default -V corvex",
                                          "trap2sink noc.example:1162 k3y"};
    EXPECT_EQ(Do("snmp", own), "snmpd is not installed");
    ASSERT_TRUE(platform::MakeFolders("etc/snmp/snmpd.conf.d") && platform::WriteWholeFile("etc/snmp/snmpd.conf", ""));
    const char* const path = "etc/snmp/snmpd.conf.d/corvex.conf";
    for (const char* const line :
         {"extend x /bin/sh", "dlmod x /tmp/x.so", "includeFile /tmp/x", "rocommunity k3y", "rwcommunity k3y default",
          "view corvex included .1", "syslocation a\rextend x /bin/sh", "trapsink unix:/run/x k3y", "trapsink -s a"}) {
        EXPECT_EQ(Do("snmp", {own[0], line}), "Invalid directive") << line;
        EXPECT_FALSE(platform::FileExists(path));
    }
    EXPECT_EQ(Do("snmp", own), "");
    EXPECT_THAT(*platform::ReadWholeFile(path),
                testing::EndsWith("k3y\ndlmod mibwright " + folder_ + "/Mibwright.so\n"));
    EXPECT_THAT(commands, testing::Contains("try-reload-or-restart snmpd.service"));
    EXPECT_EQ(Do("snmp", own), "");
    EXPECT_THAT(commands, ElementsAre("start snmpd.service")) << "the same settings leave it in peace";
    EXPECT_EQ(Do("snmp", {"#snmp_disabled_by_user"}), "");
    EXPECT_EQ(platform::ReadWholeFile(path), "#snmp_disabled_by_user\n");
    EXPECT_EQ(commands.back(), "try-reload-or-restart snmpd.service");
}

TEST(AdminRequest, QuotesDoNotJoinLines) {
    EXPECT_THAT(admin::ParseRequest("syslocation 19\" rack\n\nsyscontact \"Jo\""),
                ElementsAre("syslocation 19\" rack", "syscontact \"Jo\""));
}

TEST_F(AdminActs, ResetsTheCardsBridgeAndNoOtherDevice) {
    const std::string bus = "sys/bus/usb/devices/";
    const auto plug = [&](const std::string& place, const char* product, const std::string& device) {
        ASSERT_TRUE(platform::MakeFolders(bus + place) && platform::MakeFolders(bus + place + ":1.0/" + device));
        ASSERT_TRUE(platform::WriteWholeFile(bus + place + "/idVendor", "10c4\n") &&
                    platform::WriteWholeFile(bus + place + "/idProduct", product) &&
                    platform::WriteWholeFile(bus + place + "/authorized", "?") && platform::WriteWholeFile(device, ""));
    };
    plug("1-1", "ea60\n", "ttyUSB0");
    plug("1-4.2", "ea60\n", "ttyUSB1");
    plug("2-1", "0001\n", "ttyUSB2");
    EXPECT_EQ(platform::FindUsbBridge(folder_ + "/ttyUSB1", folder_), "1-4.2");
    EXPECT_EQ(platform::FindUsbBridge(folder_ + "/ttyUSB2", folder_), std::nullopt);

    for (const char* const place : {"2-1", "3-1", "2-1/../1-1", ""}) EXPECT_EQ(Do("usb", {place}), "No such bridge");
    EXPECT_EQ(Do("usb", {"1-4.2"}), "");
    EXPECT_EQ(CSigner::Read(bus + "1-4.2/authorized"), "1");
    EXPECT_EQ(CSigner::Read(bus + "1-1/authorized") + CSigner::Read(bus + "2-1/authorized"), "??");
}

}  // namespace
