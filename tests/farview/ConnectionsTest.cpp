#include <gmock/gmock.h>

#include "ProgramBench.h"
#include "farview/launcher/ConnectionAddress.h"
#include "farview/launcher/ConnectionStore.h"
#include "farview/session/SessionSettings.h"
#include "platform/files/File.h"
#include "platform/system/Secrets.h"

namespace farview {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

std::vector<std::string> HostsOf(const CConnectionStore& store) {
    std::vector<std::string> hosts;
    for (const CConnectionItem& item : store.items) hosts.push_back(item.host);
    return hosts;
}

TEST(ConnectionAddress, OnlyWhatClearlyMeansEverybodyLetsEverybodyIn) {
    const auto plan = [](const char* host) {
        return PlanConnection({.host = host, .connectionMode = ConnectionMode::Inbound});
    };
    const std::pair<const char*, const char*> cases[] = {
        {"7373", "Port 7373, Allowed IP: Any"},
        {"*.*.*.*:7373", "Port 7373, Allowed IP: Any"},
        {"123.45.67.89:7373", "Port 7373, Allowed IP: 123.45.67.89 ONLY"},
        {"123.45.*.*:1", "Port 1, Allowed IP/mask: 123.45.0.0/255.255.0.0"},
        {"123.45.67.0/255.255.255.0:7373", "Port 7373, Allowed IP/mask: 123.45.67.0/255.255.255.0"}};
    for (const auto& [host, line] : cases) EXPECT_EQ(plan(host).lines.front(), line);
    for (const char* refused : {"", "1.2.3:7373", "1.2.3.4", "1.2.3.400:1", "1.2.*.0/255.255.0.0:1", "1.2.3.4/255.0:1",
                                "1.2.3.4/0.0.0.0:1", "0.0.0.0:1", ":7373", "studio:7373", "1.2.3.4:0", "99999"}) {
        EXPECT_FALSE(plan(refused).info) << refused;
    }
    EXPECT_EQ(PlanConnection({.host = " studio :0"}).lines.back(), "Address: studio (Port 7300)");
    for (const char* refused : {"studio:72836", "studio:73oo", "studio:-1"}) {
        EXPECT_FALSE(PlanConnection({.host = refused}).info) << refused;
    }
}

class ConnectionStore : public CProgramBench, public testing::WithParamInterface<const char*> {
protected:
    ConnectionStore() { program.options = GetParam(); }
};
INSTANTIATE_TEST_SUITE_P(, ConnectionStore, testing::Values("key=studio", "ini_file=list.ini"));

TEST_P(ConnectionStore, TwoLaunchersThatSaveInTurnLoseNothing) {
    CConnectionStore first(program);
    first.items = {{.host = "a", .password = "Hilltop"}, {.host = "b"}, {.host = "c"}};
    first.items[0].product.Variants = {"Engine 1.2", "Eng"};
    ASSERT_TRUE(first.Save({3, {.host = "typed", .password = "Hilltop"}}));
    CConnectionStore second(program);
    EXPECT_EQ(second.items, first.items);
    EXPECT_EQ(second.RestoreUiState().fields.password, "Hilltop");

    // Neither has looked at the list since.
    first.items[1].host = "b2";
    first.items.insert(first.items.begin(), {.host = "first's"});
    second.items.pop_back();
    second.items.insert(second.items.begin(), {.host = "second's"});
    ASSERT_TRUE(first.Save({}) && second.Save({}) && first.Save({}));
    EXPECT_THAT(HostsOf(first), ElementsAre("first's", "b2", "second's", "a"));
    EXPECT_EQ(CConnectionStore(program).items, first.items);

    std::swap(first.items[0], first.items[3]);
    ASSERT_TRUE(first.Save({}));
    EXPECT_TRUE(second.ReloadSettings());
    EXPECT_EQ(second.items, first.items);

    program.options = "";
    EXPECT_THAT(CConnectionStore(program).items, testing::IsEmpty());
}

using ConnectionFile = CProgramBench;

TEST_F(ConnectionFile, PasswordsAreEncryptedForTheirUserAndSurviveAnother) {
    program.options = "ini_file=list.ini";
    const std::string file = program.homeFolder + "list.ini";
    ASSERT_TRUE(platform::WriteWholeFile(file, "[Other]\nkept=1\n[ItemList][StoredItem0]\nHost=a\nPassword=Hilltop\n"));
    CConnectionStore mine(program);
    EXPECT_EQ(mine.items.at(0).password, "Hilltop");
    ASSERT_TRUE(mine.Save({0, mine.items[0]}));
    const std::string stored =
        *platform::ReadWholeFile(file) + *platform::ReadWholeFile(program.homeFolder + "MainWindow.ini");
    EXPECT_THAT(stored, AllOf(HasSubstr("kept=1"), HasSubstr("[ItemList][Item0]"), Not(HasSubstr("Hilltop"))));

    setenv("HOME", (home + "other").c_str(), 1);
    CConnectionStore others(program);
    EXPECT_EQ(others.items.at(0).password, "");
    others.items.push_back({.host = "b"});
    ASSERT_TRUE(others.Save({}));
    setenv("HOME", home.c_str(), 1);
    CConnectionStore changed(program);
    EXPECT_EQ(changed.items.at(0).password, "Hilltop");

    changed.items[0].password = "Lakeside";
    ASSERT_TRUE(changed.Save({}));
    setenv("HOME", (home + "other").c_str(), 1);
    others.items.push_back({.host = "c"});
    ASSERT_TRUE(others.Save({}));
    setenv("HOME", home.c_str(), 1);
    const CConnectionStore last(program);
    EXPECT_THAT(HostsOf(last), ElementsAre("a", "b", "c"));
    EXPECT_EQ(last.items.at(0).password, "Lakeside");
}

TEST_F(ConnectionFile, WindowsThatShareItLeaveTheConnectionsToTheLauncher) {
    program.options = "ini_file=list.ini";
    CConnectionStore launcher(program);
    ASSERT_TRUE(launcher.Save({}));
    for (const bool useSaved : {true, false}) {
        CSessionSettings settings(program.GetChosenSettingsFile());
        CVirtualPreset_file& file = settings.Open(0, useSaved);
        launcher.items.push_back({.host = useSaved ? "a" : "b", .password = "Hilltop"});
        ASSERT_TRUE(launcher.Save({}));
        CVirtualPreset_item::SetInt(file.FindOrAddItem("Window", "Width"), useSaved ? 800 : 600);
        settings.SaveAll();
    }
    launcher.ReloadSettings();
    EXPECT_THAT(HostsOf(launcher), ElementsAre("a", "b"));
    EXPECT_EQ(launcher.items.at(0).password, "Hilltop");
}

TEST_F(ConnectionFile, WithoutAKeyPasswordsStayAsTheyWere) {
    program.options = "ini_file=list.ini";
    const std::string file = program.homeFolder + "list.ini";
    ASSERT_TRUE(platform::WriteWholeFile(file,
                                         "[ItemList][Item0]\nHost=a\nPassword=Hilltop\n"
                                         "[ItemList][Item1]\nHost=b\nPassword=sealed1:abcd\n"));
    CConnectionStore store(program);
    ASSERT_TRUE(platform::ProtectText("makes the key"));
    ASSERT_TRUE(platform::WriteWholeFile(platform::InstallationKeyPath(), "damaged"));
    store.items.push_back({.host = "c", .password = "Lakeside"});
    EXPECT_FALSE(store.Save({}));
    EXPECT_TRUE(store.LacksKey());
    EXPECT_THAT(*platform::ReadWholeFile(file),
                AllOf(HasSubstr("Password=Hilltop"), HasSubstr("Password=sealed1:abcd"), Not(HasSubstr("Lakeside"))));
}

}  // namespace
}  // namespace farview
