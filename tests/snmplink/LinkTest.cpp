// The engine's end with the real agent at the other.

#include <atomic>

#include <gmock/gmock.h>

#include "newframeworklib/tree/NfParameterTable.h"
#include "nftcpweb/WebTools.h"
#include "platform/system/SystemControl.h"
#include "snmp/agent/MibwrightMain.h"
#include "snmplink/Mibwright.h"
#include "support/TempFolder.h"
#include "support/WaitUntil.h"

using testing::HasSubstr;

namespace {

constexpr char kItems[] =
    "<global><oid>1.3</oid></global>"
    "<item><humanpath>/CVX/io/silence</humanpath><oid>1</oid><trap><value>1</value></trap></item>"
    "<item><humanpath>/CVX/io/preset</humanpath><type>string</type><oid>2</oid></item>";

class SnmpLink : public CTempFolderTest {
protected:
    SnmpLink() {
        platform::SetSystemControl({.configureSnmp = [this](const auto&, const auto&) { return ++reloads_ > 0; }});
        tree_.SetContext({MakeTitle("Corvex", "CVX"), MakeTitle("I/O", "io"), {}, 0, 0});
        silence_ = tree_.AddParameter(NfMakeParameter({.key = "silence", .control = nfalarm, .max = 1}));
        preset_ = tree_.AddParameter(NfMakeParameter({.key = "preset", .type = nfstring, .text = "Day"}));
        EXPECT_TRUE(link_.Init(
            {.builder = &tree_, .agentSettingsFile = "d:/snmp/own.conf", .published = {preset_, silence_}, .port = 0}));
        tree_.usesVisualisation = false;
        tree_.Finalize();
        EXPECT_TRUE(http_.Init({.port = 0, .objectMgr = &tree_}));
        page_.Enter(&http_, link_);
    }
    ~SnmpLink() override {
        http_.Stop();
        link_.Stop();
        tree_.Destroy();
        platform::SetSystemControl({});
    }

    void StartAgent() {
        ASSERT_TRUE(platform::WriteWholeFile("agent.xml", kItems));
        agent_.Init(folder_ + "/agent.so", link_.GetPort());
    }
    bool AgentHas(uint32_t item, const snmp::Value& value) {
        return WaitUntil([&] {
            snmp::Binding binding{.name = {1, 3, item}};
            (void)agent_.Query(snmp::PduType::Get, {&binding, 1});
            return binding.value == value;
        });
    }
    CNfParameter& Find(const char* key) { return *tree_.FindParameterByName(key); }
    bool Shows(const std::string& status) {
        return WaitUntil([&] { return Find("snmp_agent_connection").GetTitle().first.GetLongestText() == status; });
    }
    static bool FileBecomes(const std::string& text) {
        return WaitUntil([&] { return platform::ReadWholeFile("d:/snmp/own.conf") == text; });
    }
    std::string Page(const std::string& rest) { return Post(http_.GetPort(), "/snmp" + rest).body; }

    snmplink::CMibwright link_;
    CNfBuilder tree_;
    CNfHttp http_;
    CNfHttpRegistration page_;
    snmp::CMibwrightMain agent_;
    CNfParameter *silence_ = nullptr, *preset_ = nullptr;
    std::atomic<int> reloads_{0};
};

TEST_F(SnmpLink, AgentGetsValuesAndChangesButInATestOnlyThoseOfThePage) {
    EXPECT_THAT(Page("/humanpaths"), HasSubstr("<br>/CVX/io/silence<br>\n/CVX/io/preset<br>\n</body>"));
    EXPECT_THAT(Page(""), HasSubstr("SNMP is disabled."));
    Find("snmp_enable").SetRaw(1);
    EXPECT_THAT(Page("/test_mode=1"), HasSubstr("Error: No SNMP Agent Connection"));
    StartAgent();
    ASSERT_TRUE(AgentHas(1, 0) && AgentHas(2, "Day") && Shows("SNMP agent connected"));
    preset_->SetText("Caf\xE9");
    EXPECT_TRUE(AgentHas(2, "Caf\xC3\xA9")) << "managers expect UTF-8";

    EXPECT_EQ(Get(http_.GetPort(), "/snmp/test_mode=1", "Sec-Fetch-Site: cross-site\r\n").status, 403);
    EXPECT_EQ(Get(http_.GetPort(), "/snmp/test_mode=1").status, 405) << "a link would keep alarms from the station";
    const std::string page = Page("/test_mode=1");
    EXPECT_THAT(page, HasSubstr("/snmp/test_traps/CVX/io/silence=1"));
    EXPECT_EQ(FindPageErrors(page), "");
    EXPECT_THAT(Page("/test_traps/%3Cb%3E=1"), HasSubstr("Parameter '/&#60;b&#62;' not found"));
    preset_->SetText("Talk");
    Page("/test_traps/CVX/io/silence=1");
    EXPECT_TRUE(AgentHas(1, 1) && AgentHas(2, "Caf\xC3\xA9"));
    EXPECT_TRUE(agent_.NextTrap() && !agent_.NextTrap());
    EXPECT_EQ(silence_->GetValue(), 0);

    Find("snmp_test_mode").SetRaw(0);
    EXPECT_TRUE(AgentHas(1, 0) && AgentHas(2, "Talk"));
}

TEST_F(SnmpLink, StrangersAndAFourthAgentAreTurnedAway) {
    const auto isServed = [](platform::CSocket& socket) {
        uint8_t byte[1];
        return socket.Receive(byte) == 1;
    };
    platform::CSocket stranger = StartRequest(link_.GetPort(), "", "127.0.0.2");
    EXPECT_FALSE(isServed(stranger));
    std::vector<platform::CSocket> agents;
    for (int i = 0; i < 4; ++i) EXPECT_EQ(isServed(agents.emplace_back(StartRequest(link_.GetPort(), ""))), i < 3);
    EXPECT_TRUE(Shows("3 SNMP agents connected"));
    agents.clear();
    EXPECT_TRUE(Shows("SNMP agent not connected"));
}

TEST_F(SnmpLink, SettingsBecomeDirectivesAndNoTextAddsOne) {
    const std::string word = Find("snmp_community_ro1").GetValueText();
    EXPECT_GE(word.size(), 12U);
    const std::string views = "view corvex included .1.3.6.1.2.1.1\nview corvex included .1.3.6.1.4.1.8072.9999.9999\n";
    Find("snmp_syscontact").SetText("");
    Find("snmp_trapdest_v2_2").SetText("noc.example:1162");
    Find("snmp_enable").SetRaw(1);
    EXPECT_TRUE(FileBecomes("syslocation SysLocation\n" + views + "rocommunity " + word + " default -V corvex\n" +
                            "trapsink 127.0.0.1:162 " + word + "\ntrap2sink noc.example:1162\nauthtrapenable 1\n"));
    EXPECT_TRUE(WaitUntil([&] { return reloads_ == 1; }));

    for (int i = 0; i < tree_.GetParameterCount(); ++i) {
        CNfParameter& setting = *tree_.GetParameter(i);
        if (setting.controlType != nfedit) continue;
        EXPECT_FALSE(setting.Accepts("a\nextend x /bin/sh")) << setting.key;
        setting.SetText("a\nextend x /bin/sh");
    }
    EXPECT_TRUE(FileBecomes(views + "authtrapenable 1\n"));
    Find("snmp_enable").SetRaw(0);
    EXPECT_TRUE(FileBecomes("#snmp_disabled_by_user\n"));
}

}  // namespace
