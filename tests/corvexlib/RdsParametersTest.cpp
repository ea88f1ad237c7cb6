#include <atomic>
#include <thread>

#include "EngineBench.h"
#include "corvexlib/rds/RdsGuiHelpers.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "newframeworklib/tree/NfScriptAccess.h"
#include "nfcommonlib/net/IpWhitelist.h"
#include "nfcommonlib/net/RawPeer.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "platform/text/TextCodec.h"
#include "stereogen/rds/RdsReceiver.h"

namespace {

constexpr CEngineBench::Core kRdsCore = CEngineBench::kRds;

class RdsParameters : public testing::Test {
protected:
    RdsParameters() { Set("rds_enable", "1"); }

    void Set(const char* key, const std::string& text) { engine.Set(kRdsCore, key, text); }
    std::string Text(const char* key) { return engine.Get(kRdsCore, key).GetValueText(); }
    std::string Title(const char* key) {
        CStringAbbr shown;
        engine.Get(kRdsCore, key).GetTitleWithValue(shown);
        return shown.Get(0);
    }

    // For station automation, with the operator's settings when it is gone.
    void OpenServer() {
        platform::CSocket probe;
        ASSERT_TRUE(probe.Open(platform::CSocket::Kind::Tcp) && probe.Bind({kLoopback, 0}));
        port = probe.GetLocalAddress().port;
        probe.Close();
        Set("uecp_internal", "1");
        Set("uecp_port_dec_0", std::to_string(port));
        Set("uecp_on_0", "1");
        ASSERT_TRUE(WaitUntil([&] { return IsServed(kLoopback); }));
    }
    bool IsServed(uint32_t from) const {
        CRawPeer peer(port, from);
        return peer.isConnected && !peer.IsClosedByPeer(100);
    }

    // What a radio gets in the next seconds.
    RdsReceiver Receive(double seconds) {
        engine.Play(seconds);
        RdsReceiver receiver(CEngineBench::kCompositeRate);
        receiver.Receive(engine.composite, engine.pilot);
        return receiver;
    }

    CEngineBench engine;
    int port = 0;
};

TEST_F(RdsParameters, ActOnTheGroupStream) {
    Set("rds_pi_hex", "D314");
    Set("rds_ps", "CAF\xC9 FM");
    Set("rds_rt", "One text");
    Set("rds_pty_code", "10");
    Set("rds_tp_enable", "1");
    const RdsReceiver radio = Receive(4);
    EXPECT_GT(radio.groups.size(), 40);
    EXPECT_EQ(radio.GetPi(), 0xD314);
    EXPECT_EQ(radio.GetPs(), "CAF\xC2 FM ");
    EXPECT_EQ(radio.GetRt(), "One text");
    EXPECT_TRUE(radio.IsStereo());
    EXPECT_EQ(WordOf(radio.groups.back(), 1) >> 5 & 63, 1 << 5 | 10);
    EXPECT_TRUE(
        WaitUntil([&] { return Text("rds_cur_ps") == "CAF\xC9 FM " && Text("rds_status_cur_rt") == "One text"; }));

    Set("rds_enable", "0");
    EXPECT_LT(Receive(1).groups.size(), 3);
    EXPECT_TRUE(
        WaitUntil([&] { return Text("rds_status_cur_ps") == "RDS OFF" && Title("rds_msg_age") == "RDS disabled"; }));
}

// Those of a slot, and both rows of a group sequence, are applied together a moment after the change.
TEST_F(RdsParameters, OtherNetworksAndSequencesActWhileTheEngineRuns) {
    constexpr int kOtherNetworks = 28;  // 14A
    Set("rds_eon_2_pi", "C202");
    Set("rds_eon_2_ps", "OTHER");
    Set("rds_eon_2_af", "4 105.3 104.8");
    Set("rds_eon_2_enable", "1");
    Set("rds_eon_enable", "1");
    Set("rds_group_seq", "0A,14A");
    const RdsReceiver radio = Receive(2);
    int count = 0;
    for (const RdsGroup& group : radio.groups) {
        EXPECT_TRUE(TypeOf(group) == 0 || TypeOf(group) == kOtherNetworks) << TypeOf(group);
        count += TypeOf(group) == kOtherNetworks && WordOf(group, 3) == 0xC202;
    }
    EXPECT_GT(count, 5);
    EXPECT_EQ(Title("rds_eon_2_af_status"), "AF OK: 3 value(s)");
    Set("rds_eon_2_af", "5 105.3");
    EXPECT_EQ(Title("rds_eon_2_af_status"), "Number of values not divisible by 3");

    Set("rds_af_method_b_main_3", "87");
    EXPECT_EQ(Title("rds_af_method_b_status_3"), "Main freq error");
    Set("rds_af_method_b_main_3", "");
    EXPECT_EQ(Title("rds_af_method_b_status_3"), "Network 3");
    Set("rds_af_method_b_equal_3", "104.8 x");
    EXPECT_EQ(Title("rds_af_method_b_status_3"), "Equal parse error");
    Set("rds_af_method_b_equal_3", "104.8");
    EXPECT_EQ(Title("rds_af_method_b_status_3"), "Network 3");
}

TEST_F(RdsParameters, StationAutomationComesAndGoes) {
    OpenServer();
    Set("rds_pi_hex", "1000");
    const auto sendPi1234 = [&](const char* status) {
        CRawPeer automation(port);
        constexpr uint8_t kPi1234InMono[] = {0xFE, 0, 0, 0, 9, 1, 0, 0, 0x12, 0x34, 4, 0, 0, 0, 0xC7, 0x03, 0xFF};
        EXPECT_EQ(automation.socket.Send(kPi1234InMono), static_cast<int>(sizeof(kPi1234InMono)));
        EXPECT_TRUE(WaitUntil([&] { return Title("uecp_status_0") == status; }));
        EXPECT_EQ(Receive(1).GetPi(), 0x1234);
    };
    sendPi1234("Connected: 2 messages");
    EXPECT_TRUE(WaitUntil([&] { return Title("uecp_status_0") == "Not Connected"; }));
    EXPECT_EQ(Receive(1).GetPi(), 0x1000) << "the operator's again";

    Set("uecp_internal", "0");
    sendPi1234("Connected: 4 messages");
    EXPECT_TRUE(WaitUntil([&] { return Title("uecp_status_0") == "Not Connected"; }));
    const RdsReceiver radio = Receive(2);
    EXPECT_EQ(radio.GetPi(), 0x1234) << "the last that came";
    EXPECT_FALSE(radio.IsStereo());
    Set("uecp_on_0", "0");
    EXPECT_EQ(Receive(1).GetPi(), 0x1000) << "without a server the pages alone count";
    Set("uecp_on_0", "1");

    Set("rds_enable", "0");
    EXPECT_FALSE(IsServed(kLoopback));
    Set("rds_enable", "1");
    EXPECT_TRUE(WaitUntil([&] { return IsServed(kLoopback); }));
    EXPECT_TRUE(CRawPeer(port, kForeign).IsClosedByPeer(30000)) << "an empty whitelist lets only this machine in";
    GetIpWhitelist().SetEntries({{kForeign, 0xFFFFFFFF}});
    EXPECT_TRUE(IsServed(kForeign));
    GetIpWhitelist().SetEntries({});
}

TEST_F(RdsParameters, TrafficAnnouncementEndsByItselfAndStaysOff) {
    const auto isOnAir = [&] { return (WordOf(Receive(1).groups.back(), 1) & 16) != 0; };
    OpenServer();
    Set("rds_tp_enable", "1");
    Set("rds_ta_timeout", "30");
    Set("rds_ta", "1");
    EXPECT_TRUE(isOnAir());
    EXPECT_EQ(Text("rds_ta_status"), "1");
    engine.Play(30);
    EXPECT_TRUE(WaitUntil([&] { return Text("rds_ta") == "0" && Text("rds_ta_status") == "0"; }));

    // The operator's settings return when automation goes; the announcement is none of them any more.
    EXPECT_TRUE(IsServed(kLoopback));
    EXPECT_TRUE(WaitUntil([&] { return Title("uecp_status_0") == "Not Connected"; }));
    EXPECT_FALSE(isOnAir());
}

TEST_F(RdsParameters, TrafficAnnouncementEndsWithTheTrafficProgramme) {
    const auto getTpAndTa = [&] { return WordOf(Receive(1).groups.back(), 1) & (1 << 10 | 1 << 4); };
    Set("rds_tp_enable", "1");
    Set("rds_ta", "1");
    EXPECT_EQ(getTpAndTa(), 1 << 10 | 1 << 4);
    Set("rds_tp_enable", "0");
    EXPECT_EQ(getTpAndTa(), 0);
    Set("rds_tp_enable", "1");
    EXPECT_EQ(getTpAndTa(), 1 << 10);
}

// Serves one page, as long as it lives.
class CPageServer {
public:
    explicit CPageServer(const std::string& page) : page_(page) {
        EXPECT_TRUE(listener_.Open(platform::CSocket::Kind::Tcp) && listener_.Bind({kLoopback, 0}) &&
                    listener_.Listen());
        thread_ = std::thread([this] {
            while (!stop_) {
                if (!listener_.WaitReadable(10)) continue;
                CRawPeer browser(listener_.Accept());
                browser.ReceiveUntil("\r\n\r\n");
                browser.Send("HTTP/1.0 200 OK\r\n\r\n" + page_);
            }
        });
    }
    ~CPageServer() {
        stop_ = true;
        thread_.join();
    }
    std::string GetUrl() const {
        return "http://127.0.0.1:" + std::to_string(listener_.GetLocalAddress().port) + "/nowplaying?stream=1";
    }

private:
    const std::string page_;
    platform::CSocket listener_;
    std::atomic<bool> stop_{false};
    std::thread thread_;
};

TEST_F(RdsParameters, NowPlayingPageReachesRadioTextWithRtPlus) {
    constexpr int kItemTitle = 1;
    const CPageServer page(
        "\xEF\xBB\xBF"  // a byte-order mark, which is no part of the title
        "AC/DC: Caf\xC3\xA9\r\nnext line");
    Set("md_template_rt", "On air\\: \\+TI%title%\\-!");
    Set("read_md_url_rt", page.GetUrl());
    EXPECT_FALSE(engine.Get(kRdsCore, "read_md_url_rt").MayChange(1));  // it could name the page that sets the password
    Set("read_md_file_enable_rt", "1");
    EXPECT_TRUE(WaitUntil([&] { return Text("rds_rt").starts_with("On air"); }));
    EXPECT_TRUE(engine.Get(kRdsCore, "rds_rt").IsGrayed());
    const RdsReceiver radio = Receive(6);
    EXPECT_EQ(radio.GetRt(), "On air: AC/DC: Caf\x82!");
    EXPECT_EQ(radio.GetTagged(kItemTitle), "AC/DC: Caf\x82");
}

TEST_F(RdsParameters, TextsKeepTheirLettersOnEveryRoad) {
    // In Windows-1252 the first looks like UTF-8. The second has letters beyond it, and an accent of its own.
    const std::pair<std::string, std::string> cases[] = {
        {"CAF\u00C9\u2019S Spa\u00DF\u2026", "CAF\xC2'S Spa\x8D."},
        {"Dvo\u0159\u00E1k \u0141\u00F3d\u017A e\u0301",
         "Dvo\xDA\x80k L\x86"
         "d\xFD \x82"},
    };
    const auto isOnAir = [&](const std::string& codes) {
        return WaitUntil([&] { return TrimmedCopy(Receive(2).GetRt()) == codes; }, 3);
    };
    OpenServer();
    Set("uecp_on_0", "257");  // command lines
    Set("md_template_rt", "%title%");
    for (const auto& [utf8, codes] : cases) {
        const std::string text = platform::TextFromName(utf8);
        Set("rds_rt", text);
        EXPECT_TRUE(isOnAir(codes)) << "typed: " << utf8;

        const CPageServer page(utf8 + "2");
        Set("read_md_url_rt", page.GetUrl());
        Set("read_md_file_enable_rt", "1");
        EXPECT_TRUE(isOnAir(codes + "2")) << "from a page: " << utf8;
        EXPECT_EQ(Text("rds_rt"), text + "2");
        Set("read_md_file_enable_rt", "0");

        CRawPeer automation(port);
        automation.Send("RT=" + utf8 + "3\r\n");
        EXPECT_TRUE(isOnAir(codes + "3")) << "from station automation: " << utf8;

        // Older versions stored UTF-8 as scripts sent it.
        for (const std::string& stored : {utf8, text}) {
            CVirtualPreset_file settings, copy;
            const std::string old = "[CVX: rds]\nrds_rt=" + stored;
            ASSERT_TRUE(settings.LoadFromMemory(old.data(), static_cast<int>(old.size())));
            CEngineBench next([&](Corvex_Trevo_RDS_Setup& setup) { setup.builder->primaryFile = &settings; });
            EXPECT_EQ(next.Get(kRdsCore, "rds_rt").GetValueText(), text);
            next.builder.SaveState();
            const std::string saved = settings.GetText();
            ASSERT_TRUE(copy.LoadFromMemory(saved.data(), static_cast<int>(saved.size())));
            EXPECT_EQ(CVirtualPreset_item::GetValueText(copy.FindItem("CVX: rds", "rds_rt")), text);
        }
    }
}

TEST(RdsStatus, PutsDefaultTextsOnAirWhenNoNewsComes) {
    CEngineBench engine;
    const auto set = [&](const char* key, const char* text) { engine.Set(kRdsCore, key, text); };
    set("rds_enable", "1");
    set("rds_ps", "NEWS");
    set("rds_default_ps", "STATION");
    set("rds_msg_timeout", "60");
    engine.generator.Stop();  // this test has its own status, and its own time

    CRdsStatus status(engine.generator.GetRds().GetParameters(), nullptr, 0);
    RdsGenerator rds;
    const UecpLinkState link;
    const CNfParameter& age = engine.Get(kRdsCore, "rds_msg_age");
    const std::tuple<platform::TickMs, const char*, const char*, bool> steps[] = {
        {1000, "Message Age: 00:00", "NEWS", false},         {60000, "Message Age: 00:59", "NEWS", false},
        {61000, "Message Age: 01:00", "STATION", true},      {62000, "Message Age: 01:01", "STATION", true},
        {3700000, "Message Age: > 1 hour", "STATION", true},
    };
    for (const auto& [now, title, ps, isRed] : steps) {
        status.Update(rds, link, 4, now);
        EXPECT_EQ(age.GetTitle().first.Get(0), title);
        EXPECT_EQ(engine.Get(kRdsCore, "rds_ps").GetValueText(), ps);
        EXPECT_EQ(age.GetColour() == 0xFF8080, isRed);
    }
    set("rds_ps", "FRESH");
    status.Update(rds, link, 4, 3701000);
    EXPECT_EQ(age.GetTitle().first.Get(0), "Message Age: 00:00");
}

TEST(RdsChoices, FrequenciesAndProgrammeTypes) {
    const std::pair<double, int> codes[] = {{0, 0},     {87.51, 0}, {87.6, 1},  {107.9, 204}, {107.95, 0},
                                            {153, 205}, {279, 219}, {531, 220}, {1602, 339},  {1603, 0}};
    for (const auto& [frequency, code] : codes) EXPECT_EQ(AfCodeFromFrequency(frequency), code) << frequency;

    CEngineBench engine;
    CNfParameter& frequency = engine.Get(kRdsCore, "rds_af24");
    EXPECT_EQ(frequency.GetMultistringItemCount(), 205);
    for (int i = 0; i < 205; ++i) EXPECT_EQ(frequency.GetMultistringItem(i)->Value1, i);
    EXPECT_EQ(frequency.GetMultistringItem(125)->Get(0), "100.0 MHz");

    CNfParameter& type = engine.Get(kRdsCore, "rds_pty_code");
    engine.Set(kRdsCore, "rds_pty_code", "18");
    EXPECT_EQ(type.GetCurrentMultistringItem()->Variants,
              (std::vector<std::string>{"Children's Programs", "Kids Programs", "Kids Pgms"}));
    engine.Set(kRdsCore, "rds_rbds_mode", "1");
    EXPECT_EQ(type.GetCurrentMultistringItem()->Get(0), "Foreign Language");
}

// Keys and places are what stored settings, remote clients and automation rely on.
TEST(RdsParameterSet, KeepsItsKeysAndPlaces) {
    CEngineBench engine;
    struct Case {
        const char *key, *group, *section;
    };
    const Case cases[] = {
        {"rds_pi_hex", "rds_main", "rds_main"},
        {"rds_status_cur_ps", "rds_main", "rds_main"},
        {"uecp_port_dec_3", "rds_main", "rds_uecp"},
        {"uecp_psn", "rds_main", "rds_uecp"},
        {"rds_rt", "station_id", ""},
        {"rds_rbds_mode", "program_type", ""},
        {"rds_artificial_head", "rds_flags", ""},
        {"rds_ext_group_seq", "rds_advanced", "group_sequence"},
        {"rds_eon_9_ps", "eon", "eon_slot_i"},
        {"rds_eon_1_af", "eon", "eon_slot_a"},
        {"rds_af24", "alt_freq", "method_a"},
        {"rds_use_af_method_b_link3", "alt_freq", "method_b_4"},
        {"rds_af_method_b_regional_16", "alt_freq", "method_b_4"},
        {"rds_library_version", "about", ""},
    };
    for (const Case& c : cases) {
        const CNfParameter& parameter = engine.Get(kRdsCore, c.key);
        EXPECT_EQ(parameter.groupTitle.first.GetIdentifier(), c.group) << c.key;
        EXPECT_EQ(parameter.sectionTitle.first.GetIdentifier(), c.section) << c.key;
    }
}

TEST(RdsParameterSet, AcceptsOnlyCodesThatCanGoOnAir) {
    CEngineBench engine;
    const std::tuple<const char*, const char*, bool> cases[] = {
        {"rds_pi_hex", "d3C2", true},   {"rds_pi_hex", "0xD3C2", true},   {"rds_pi_hex", "ZZZZ", false},
        {"rds_pi_hex", "12345", false}, {"rds_pi_hex", " ", false},       {"uecp_port_dec_0", "65535", true},
        {"uecp_port_dec_0", "", true},  {"uecp_port_dec_0", "-1", false}, {"uecp_port_dec_0", "99999", false},
    };
    for (const auto& [key, text, isGood] : cases) EXPECT_EQ(engine.Get(kRdsCore, key).Accepts(text), isGood) << text;
    EXPECT_TRUE(NfOpensMachine(engine.Get(kRdsCore, "uecp_port_dec_0"))) << "a playlist could move the port";
    EXPECT_FALSE(NfOpensMachine(engine.Get(kRdsCore, "rds_ps")));
}

TEST(RdsParameterSet, NoAnnouncementSurvivesARestart) {
    CVirtualPreset_file settings;
    settings.ConstructEmpty();
    for (const char* key : {"rds_ta", "rds_eon_1_ta", "rds_eon_1_tp"}) {
        settings.FindOrAddSection("CVX: rds")->FindOrAddItemWith(key, "1");
    }
    CEngineBench engine([&](Corvex_Trevo_RDS_Setup& setup) { setup.builder->primaryFile = &settings; });
    EXPECT_EQ(engine.Get(kRdsCore, "rds_ta").GetValue(), 0);
    EXPECT_EQ(engine.Get(kRdsCore, "rds_eon_1_ta").GetValue(), 0);
    EXPECT_EQ(engine.Get(kRdsCore, "rds_eon_1_tp").GetValue(), 1);
}

// A stored decimal PI becomes the hexadecimal one, once.
TEST(RdsParameterSet, MigratesTheDecimalPi) {
    const std::tuple<const char*, const char*> cases[] = {{"54036", "D314"}, {"3712", "3712"}, {"", "3712"}};
    for (const auto& [decimal, hexadecimal] : cases) {
        CVirtualPreset_file settings;
        settings.ConstructEmpty();
        settings.FindOrAddSection("CVX: rds")->FindOrAddItemWith("rds_pi", decimal);
        CEngineBench engine([&](Corvex_Trevo_RDS_Setup& setup) { setup.builder->primaryFile = &settings; });
        EXPECT_EQ(engine.Get(kRdsCore, "rds_pi_hex").GetValueText(), hexadecimal);
        EXPECT_EQ(NfSetByScript(engine.Get(kRdsCore, "rds_pi"), "D314"), NfOrderResult::ReadOnly);
        EXPECT_EQ(engine.Get(kRdsCore, "rds_pi").GetValueText(), "");
    }
}

}  // namespace
