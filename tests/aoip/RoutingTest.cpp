#include <list>
#include <random>

#include <gmock/gmock.h>

#include "SteppedTime.h"
#include "aoip/SxRPNf.h"
#include "aoip/SxRecvNf.h"
#include "aoip/SxSendNf.h"
#include "aoip/daemons/advd/Advd.h"
#include "aoip/routing/SondexWebSrv.h"
#include "aoip/sxrp/StreamCommands.h"
#include "aoip/sxrp/SxRP_session.h"
#include "newframeworklib/holdings/NfBitmap.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "nfcommonlib/net/IpWhitelist.h"
#include "nfcommonlib/net/TcpConsole.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/SimpleThread.h"
#include "platform/files/File.h"
#include "platform/system/Registry.h"
#include "support/UniqueName.h"
#include "support/WaitUntil.h"

namespace aoip {

namespace {

using testing::HasSubstr;
using namespace std::string_literals;

constexpr uint32_t kStranger = 0x7F000002;
constexpr char kBadCommand[] = "ERROR 1000 bad command|", kBadPort[] = "ERROR 1002 bad port number|";

// "|" stands for the end of a line.
std::string Readable(std::string text) {
    SearchReplace(text, "\r\n", "|");
    return text;
}

// A composite and a stereo output, an input, two GPO ports and a GPI port, and an adapter.
struct Station final : CSxRPNf_callback, CSxGPIO_Callback, CNfParameterCallback {
    explicit Station(CSxRPNf::Settings settings = {}) {
        platform::SetRegistryFolders(folder, folder + "/volatile");
        tree.SetContext({MakeTitle("Engine"), MakeTitle("Sonaplex", "sx"), {}, 0, 0});
        tree.SetProductInfo({.productName = MakeTitle("Engine", "Eng"), .hostName = "rack", .version = "1.2"});
        tree.AddBitmap(kNfBitmapDeviceIcon, "PNG", 3);
        for (const auto& [channel, key] :
             {std::pair<CSxChNfBase*, const char*>{&mpx, "mpx"}, {&out, "out"}, {&in, "in"}}) {
            channel->key = key;
            channel->title = MakeTitle(key, key);
        }
        mpx.kind = kStreamMpx;
        mpx.gainEnabled = false;
        CSxRecvNfSettings inputs;
        CSxSendNfSettings outputs;
        inputs.tree = outputs.tree = settings.tree = &tree;
        inputs.sendManager = settings.sendManager = &senders;
        outputs.receiveManager = settings.receiveManager = &receivers;
        outputs.clockTickMs = 1;
        settings.host = this;
        settings.gpio = &gpio;
        receivers.Init(inputs);
        senders.Init(outputs);
        routing.Init(settings);
        receivers.CreateChannelControls();
        senders.CreateChannelControls();
        routing.CreateStatus();
        gpio.Init(2, 1, this);
        for (int i = 0; i < 2; ++i) {
            for (CNfParameter* const parameter : routing.AddGpoParams().GetParameters()) tree.AddParameter(*parameter);
        }
        const CChannelPage page(tree, this, "net_");
        network = {kLocalhost,
                   [] { return true; },
                   page.Add({.key = "dhcp", .control = nftoggle, .value = 1}),
                   page.Add(TextRow("address", "", 32, "")),
                   page.Add(TextRow("netmask", "", 32, "")),
                   page.Add(TextRow("gateway", "", 32, "")),
                   page.Add(CommandRow("apply", "", 0))};
        tree.Finalize();
        routing.SetNetworkConfig(network);
    }
    ~Station() override {
        gpio.Stop();
        routing.Quit();
        senders.Stop();
        receivers.Stop();
        tree.Destroy();
        platform::SetRegistryFolders("", "");
        (void)platform::RemoveFolderTree(folder);
    }
    CNfParameter& operator[](const char* key) { return *tree.FindParameterByName(key); }

    void SaveSettings() override { ++saves; }
    int GetWebPort() override { return 7381; }
    void OnSxGpioChanged(CSxGPIO& changed) override {
        routing.WakeServer();
        heardPins = changed.GetPortBits(0, false);
    }
    const char* GetCallbackName() override { return "Station"; }
    void NfParameterCallback(CNfParameterCallback*, CNfParameter* parameter, int kind, void*) override {
        if (kind != NfKind::Command || parameter != network.apply) return;
        applied += std::to_string(network.dhcp->GetValue()) + " " + network.addressEdit->GetValueText() + " " +
                   network.netmaskEdit->GetValueText() + " " + network.gatewayEdit->GetValueText() + "|";
    }

    const std::string folder = platform::TempFolder() + "/" + UniqueName("corvex-routing");
    int saves = 0;
    std::atomic<int> heardPins{-1};
    std::string applied;
    CSxRecvNf receivers;
    CSxSendNf senders;
    CSxSendChannelNf &mpx = senders.AddChannel(), &out = senders.AddChannel();
    CSxRecvChannelNf& in = receivers.AddChannel();
    CSxGPIO gpio;
    CSxRPNf routing;
    SxNetworkConfig network;
    CNfBuilder tree;
};

// --- Sessions, without sockets ---

class Routing : public CSteppedTimeTest, private CSxRP_broadcast {
protected:
    ~Routing() override { GetIpWhitelist().SetEntries({}); }

    CSxRP_session& Open(uint32_t peer, bool isOwnAddress = false) {
        return sessions_.emplace_back(CSxRP_session::Setup{station.routing, &station.gpio, *this, peer, isOwnAddress});
    }
    // With what the next pass of the server adds.
    static std::string Ask(CSxRP_session& session, const std::string& line) {
        EXPECT_TRUE(session.Feed(line + "\r\n", Now()));
        return Hear(session);
    }
    static std::string Hear(CSxRP_session& session) {
        session.Tick(Now());
        return Readable(session.TakeOutput());
    }
    static void Expect(CSxRP_session& session, std::initializer_list<std::pair<std::string, std::string>> dialogue) {
        for (const auto& [line, reply] : dialogue) EXPECT_EQ(Ask(session, line), reply) << line;
    }
    void Play(int32_t left, int32_t right) {
        const std::vector<int32_t> lefts(4800, left), rights(4800, right);
        const int32_t* const rows[] = {lefts.data(), rights.data()};
        for (int i = 0; i < 3; ++i) station.out.FeedAudio(rows, 4800);
    }

    Station station;

private:
    void BroadcastBegin() override {
        for (CSxRP_session& session : sessions_) session.Send("BEGIN\n");
    }
    void BroadcastEnd() override {
        for (CSxRP_session& session : sessions_) {
            session.Tick(Now());
            session.Send("END\n");
        }
    }

    std::list<CSxRP_session> sessions_;

protected:
    CSxRP_session& local = Open(kLocalhost);
};

TEST_F(Routing, WordsAreAnsweredOrRefused) {
    Expect(
        local,
        {{"ver", "VER SXRP:1.3 DEVN:\"eng\" NSRC:2 NDST:1 NGPI:1 NGPO:2 PRODUCT:\"Engine\" MODEL:\"\" SVER:\"1.2\"|"},
         {"VER x", kBadCommand},
         {"", kBadCommand},
         {"SRCX", kBadCommand},
         {"SX\bE\x7F"
          "ETTING",
          "SET SXCLK_PRIO:0|"},
         {"SRC 0", kBadPort},
         {"DST 2", kBadPort},
         {"GPI 2", kBadPort},
         {"MTR ICH 2", kBadPort},
         {"LVL SRC 3", kBadPort},
         {"STAT DST 99999999999", kBadPort},
         {"? save", "HELP SAVE: SAVE saves all settings immediately.|"},
         {"HLP what", "HELP WHAT: unknown|"},
         {"STAT", "ERROR 1005 \"STAT\" must specify object. Try HELP STAT|"},
         {"STAT ich", "ERROR 1005 \"STAT ich\" not supported|"},
         {"PASSWD x", "ERROR 1004 passwd unsupported, use ip whitelist instead|"},
         {"CFG GPI", kBadCommand},
         {"ADD", kBadCommand},
         {"MTR ICH 1 2", kBadCommand},
         {"LVL ICH", kBadCommand},
         {"SAVEALL", ""}});
    EXPECT_EQ(station.saves, 1);
}

TEST_F(Routing, SourcesAndDestinationsAreSetAndFollowed) {
    Expect(
        local,
        {{"SRC 1 PSNM:\"It's a long name of a source\" LABL:Label RTPA:\"239.192.0.77:6000\" INGN:-60", ""},
         {"SRC",
          "BEGIN|SRC 1 PSNM:\"It\xB4s a long name\" LABL:\"Label\" RTPE:1 RTPA:\"239.192.0.77:6000\" NCHN:2 RTPP:240 "
          "INGN:-60|"
          "SRC 2 PSNM:\"mpx\" LABL:\"mpx\" RTPE:1 RTPA:\"0.0.0.0\" NCHN:1 RTPP:720|END|"},
         {"SRC 1 RTPA:239.192.0.77:5004", kBadCommand},
         {"SRC 1 RTPP:40", kBadCommand},
         {"SRC 2 INGN:0", kBadCommand},
         {"SRC 2 RTPP:50", kBadCommand},  // 12.5 samples of the clock
         {"SRC 2 RTPP:192 RTPE:0 WHAT:1", "SRC 2 PSNM:\"mpx\" LABL:\"mpx\" RTPE:0 RTPA:\"0.0.0.0\" NCHN:1 RTPP:192|"},
         {"STAT SRC", "BEGIN|STAT SRC 1 ADDR:\"239.192.0.77:6000\"|STAT SRC 2 ADDR:\"\"|END|"},
         {"DST 1 BUFF:32", ""},
         {"DST 1 BUFF:1000", kBadCommand},
         {"DST 1 BUFF:-1", kBadCommand},
         {"DST 1", "DST 1 NAME:\"in\" ADDR:\"\" OUGN:0 NCHN:2 BUFF:32|"},
         {"dst 1 addr:\"239.192.0.21 <Studio>\"", "DST 1 NAME:\"in\" ADDR:\"239.192.0.21\" OUGN:0 NCHN:2 BUFF:32|"}});
    EXPECT_EQ(station["in_channel"].GetValueText(), "21");

    struct : CSxGainHook {
        bool IsActive(const CSxChBase&) override { return true; }
        float GetGainDb(const CSxChBase&) override { return 0; }
        bool SetGainDb(const CSxChBase&, float) override { return false; }
    } refusal;
    station.in.gainHook = &refusal;
    Expect(local, {{"DST 1 OUGN:-60", kBadCommand},
                   {"DST 1 NAME:\"Headphones in the newsroom\"",
                    "DST 1 NAME:\"Headphones in th\" ADDR:\"239.192.0.21\" OUGN:0 NCHN:2 BUFF:32|"}});

    station["in_name_edit"].SetText("a\"b\nSAVE");
    EXPECT_THAT(Hear(local), testing::StartsWith("DST 1 NAME:\"a\xB4"
                                                 "b SAVE\" ADDR"));
}

TEST_F(Routing, NamesAreAnsweredInTheCodeOfTheirSender) {
    CSxRP_session& other = Open(kStranger);
    Ask(local, "DST 1 NAME:\"K\u00F6ln \u0159\"");
    EXPECT_THAT(Ask(local, "DST 1"), testing::StartsWith("DST 1 NAME:\"K\u00F6ln ?\""));
    EXPECT_EQ(station["in_name_edit"].GetValueText(), "K\xF6ln ?");
    EXPECT_THAT(Ask(other, "DST 1"), testing::StartsWith("DST 1 NAME:\"K\xF6ln ?\""));
}

TEST_F(Routing, ABatchIsHeldBackAndThenFramedForEverybody) {
    CSxRP_session &subscriber = Open(kStranger), &bystander = Open(kStranger);
    Ask(subscriber, "STAT SRC 1");
    Expect(local, {{"BEGIN\nSRC 1 RTPA:239.192.0.1\nEND\nBEGIN\nSRC 1 RTPA:239.192.0.2", ""}});
    EXPECT_EQ(Hear(subscriber), "");
    Expect(local, {{"EXE", "BEGIN|END|"}});
    EXPECT_EQ(Hear(subscriber), "BEGIN|STAT SRC 1 ADDR:\"239.192.0.2:5004\"|END|");
    EXPECT_EQ(Hear(bystander), "BEGIN|END|");
}

TEST_F(Routing, AStrangerWritesNothingBeforeItsLogin) {
    CSxRP_session& stranger = Open(kStranger);
    Ask(stranger, "VER\nIP\nSET");  // as our GPIO router opens
    Expect(stranger, {{"LOGIN", "ERROR 1004 access denied, not on whitelist|"},
                      {"LOGIN sesame", "ERROR 1004 passwd unsupported, use ip whitelist|"},
                      {"\xFF LOGIN sesame", kBadCommand}});
    const auto readConsoles = [] {
        std::string text;
        LockConsoleList();
        for (const TcpConsoleEntry& entry : GetTcpConsoleList()) text += entry.console->GetBackBuffer();
        UnlockConsoleList();
        return text;
    };
    EXPECT_TRUE(WaitUntil([&] { return readConsoles().find(" LOGIN...") != std::string::npos; }));
    EXPECT_EQ(readConsoles().find("sesame"), std::string::npos);
    for (const char* const line : {"SRC 1 PSNM:x", "DST 1 NAME:x", "BEGIN", "EXE", "END", "SAVE", "PASSWD x", "IP dhcp",
                                   "GPO 1 hhhhh", "CFG GPO 1 NAME:x"})
        EXPECT_EQ(Ask(stranger, line), kBadCommand) << line;
    EXPECT_NE(Ask(stranger, "LVL SRC 2 LOW.TIME:5000"), kBadCommand);  // changes only what this session hears

    GetIpWhitelist().SetEntries({IpWhitelistEntryFromText("127.0.0.2")});
    Expect(stranger, {{"SAVE", kBadCommand}, {"LOGIN", ""}, {"SAVE", ""}});

    CSxRP_session& daemon = Open(kStranger + 1, true);
    Ask(daemon, "VER\nIP\nSET");
    Expect(daemon, {{"GPO 1 \b\b\b\b\b\bSAVE", ""}, {"SAVE", ""}});
    EXPECT_EQ(station.saves, 2);
}

TEST_F(Routing, LinesMayBeCutAnywhereButBrowsersAndEndlessLinesAreSentAway) {
    const std::string lines = "SET\r\n\0GPI 1\nSET\r\0\n"s;  // some clients send the zero that ends their texts
    for (size_t cut = 0; cut < lines.size(); ++cut) {
        EXPECT_TRUE(local.Feed(lines.substr(0, cut), Now()) && local.Feed(lines.substr(cut), Now()));
        EXPECT_EQ(Hear(local), "SET SXCLK_PRIO:0|GPI 1 lllll|SET SXCLK_PRIO:0|");
    }
    EXPECT_FALSE(Open(kLocalhost).Feed("POST / HTTP/1.1\r\n\r\nSAVE\r\n", Now()));
    EXPECT_FALSE(Open(kLocalhost).Feed("POST /" + std::string(5000, 'x') + " HTTP/1.1\r\nSAVE\r\n", Now()));
    EXPECT_FALSE(Open(kLocalhost).Feed(std::string(5000, 'x'), Now()));
    EXPECT_EQ(station.saves, 0);
}

TEST_F(Routing, MetersHoldThePeakSinceTheLastReply) {
    constexpr int32_t kHalf = 1 << 22;
    Expect(local, {{"MTR X", "BEGIN|MTR SRC 1 PEAK:-1440:-1440|MTR SRC 2 PEAK:-1440|MTR DST 1 PEAK:-1440:-1440|END|"}});
    for (const auto& [pauseMs, reply] : {std::pair{1000, "-60:-120|"}, {3001, "-120:-120|"}}) {
        Play(kHalf, 0);
        local.SampleMeters();
        Pass(pauseMs);
        Play(kHalf / 2, kHalf / 2);
        local.SampleMeters();
        EXPECT_EQ(Ask(local, "MTR SRC 1"), std::string("MTR SRC 1 PEAK:") + reply);
    }
}

TEST_F(Routing, LevelAlarmsComeAndGoWithTheirHoldTimes) {
    Play(1 << 22, 0);
    Expect(local, {{"LVL ich 1 clip.level:-70 LOW.TIME:5000",
                    "BEGIN|LVL ICH 1|LVL ICH 1.L NO-LOW|LVL ICH 1.L NO-CLIP|LVL ICH 1.R LOW|LVL ICH 1.R NO-CLIP|END|"
                    "LVL ICH 1.L CLIP|"}});
    for (const auto& [ms, news] : {std::pair{2999, ""}, {1, "LVL ICH 1.L NO-CLIP|"}, {2000, "LVL ICH 1.L LOW|"}}) {
        Pass(ms);
        EXPECT_EQ(Hear(local), news);
    }
}

TEST_F(Routing, AStreamThatStumbledIsReportedDownAndUp) {
    struct Input final : CSxChBase {
        bool IsInput() const override { return true; }
        int GetStreamKind() const override { return kStreamStandard; }
        int GetSampleRate() const override { return 0; }
        int GetPayloadType() const override { return 0; }
        std::string GetName() const override { return ""; }
        bool GetLastStatus(SxRecvStatus& out) const override { return (out = status).isReceiving; }
        SxRecvStatus status{.isReceiving = true, .packetSamples = 48, .address = {.group = 0xEFC00001, .port = 5004}};
    } input;
    SxRPClient client{CSxRPQuery(station.routing)};
    CSxRP_CmdSTATDST statistics(client, 1, input);
    const auto poll = [&](int ms) {
        client.now += ms;
        statistics.Tick();
        return std::exchange(client.output, "");
    };
    const std::string up = "STAT DST 1 STREAM:UP RADDR:\"239.192.0.1:5004\" RTPP:48\n",
                      down = "STAT DST 1 STREAM:DOWN RADDR:\"239.192.0.1:5004\" RTPP:48\n";
    statistics.Command({});
    EXPECT_EQ(poll(0), up);
    ++input.status.lost;
    EXPECT_EQ(poll(1000), "");
    EXPECT_EQ(poll(1), down + up);
    ++input.status.resyncs;
    input.status.isReceiving = false;
    EXPECT_EQ(poll(1001), down);
}

TEST_F(Routing, TheAdapterIsSetWithDottedAddressesOnly) {
    Expect(local, {{"IP", "IP ADDR:\"127.0.0.1\" LINK:1 DHCP:1|IP hostname rack|"},
                   {"IP address \"1.2.3.4; reboot\"", kBadCommand},
                   {"IP hostname a/b address 10.0.0.5 gateway 0.0.0.0 NETMASK 255.0.0.0",
                    "IP ADDR:\"127.0.0.1\" LINK:1 DHCP:0|IP hostname a-b|"},
                   {"IP address netmask 255.255.0.0", ""},
                   {"IP address 10.0.0.6 dhcp", "IP ADDR:\"127.0.0.1\" LINK:1 DHCP:1|IP hostname a-b|"}});
    EXPECT_EQ(station.applied, "0 10.0.0.5 255.0.0.0 |1 10.0.0.5 255.0.0.0 |");
}

TEST_F(Routing, ContactsAreSetPulsedAndConfigured) {
    Expect(local, {{"GPO 2 hhh", ""}});
    EXPECT_TRUE(WaitUntil([&] {
        Pass(11);  // until the contacts' timer runs
        return station.heardPins == 0;
    }));
    Expect(local,
           {{"ADD GPO", "BEGIN|GPO 1 lllll|GPO 2 hhhll|END|"},
            {"GPO 2 hLxH", "GPO 2 hLhHl|"},
            {"GPI 1 hhhhh", "GPI 1 lllll|"},
            {"CFG GPO 2", "CFG GPO 2 NAME:\"GPI 2\" SRCA:\"\"|"},
            {"CFG GPO 2 name:\"Back door\" SRCA:10.1.2.3:93/4", "CFG GPO 2 NAME:\"Back door\" SRCA:\"10.1.2.3:93/4\"|"},
            {"GPO 1 xH DURATION:500", "GPO 1 lHlll|"}});
    Pass(499);
    EXPECT_TRUE(WaitUntil([&] { return station.heardPins == 2; }));
    Pass(100);
    EXPECT_TRUE(WaitUntil([&] { return station.heardPins == 0; }));
    Expect(local, {{"DEL GPO 2\nGPO 2 lllll", "GPO 1 lLlll|"}});
}

TEST_F(Routing, SessionsSurviveDamagedLines) {
    const std::string lines[] = {"SRC 1 PSNM:\"a b\" RTPA:\"239.192.0.1:5\" RTPP:48 INGN:-1",
                                 "DST 1 ADDR:239.1.1.1 BUFF:9 OUGN:9",
                                 "LVL SRC 2 LOW.TIME:-1",
                                 "MTR OCH 1",
                                 "CFG GPO 1 SRCA:\"5\"",
                                 "GPO 2 hlx DURATION:1",
                                 "IP address 1.2.3.4 hostname x",
                                 "STAT SRC 1",
                                 "HELP \"IP\"",
                                 "ADD GPI 1",
                                 "BEGIN",
                                 "EXE"};
    std::minstd_rand random;
    for (int i = 0; i < 20000; ++i) {
        std::string line = lines[random() % std::size(lines)];
        for (int hits = random() % 4; hits > 0; --hits)
            line[random() % line.size()] = random() % 2 ? static_cast<char>(1 + random() % 255) : " \":9"[random() % 4];
        Ask(local, line.substr(0, 1 + random() % (3 * line.size())));
    }
    EXPECT_THAT(Ask(local, "SET"), testing::StartsWith("SET "));
}

// --- The server and its daemons, on the loopback adapter ---

platform::CSocket ListenAnywhere() {
    platform::CSocket socket;
    EXPECT_TRUE(socket.Open(platform::CSocket::Kind::Tcp) && socket.Bind({0, 0}) && socket.Listen());
    return socket;
}

class CCaller {
public:
    CCaller(int port, uint32_t from, const std::string& text) {
        EXPECT_TRUE(socket_.Open(platform::CSocket::Kind::Tcp) && socket_.Bind({from, 0}) &&
                    socket_.Connect({kLocalhost, static_cast<uint16_t>(port)}));
        socket_.SetTimeouts(0, 30000);
        Say(text);
    }
    void Say(const std::string& text) { socket_.Send(std::vector<uint8_t>(text.begin(), text.end())); }
    std::string HearUntil(std::string_view end) {  // or until the connection ends
        std::string heard;
        for (uint8_t byte = 0; (end.empty() || !heard.ends_with(end)) && socket_.Receive({&byte, 1}) == 1;)
            heard += static_cast<char>(byte);
        return heard;
    }

private:
    platform::CSocket socket_;
};

class RoutingServer : public testing::Test {
protected:
    void Start(int daemonDelayMs) {
        const int takenPort = taken_.GetLocalAddress().port;
        station.emplace(CSxRPNf::Settings{takenPort, std::min(takenPort, 65000), 0, daemonDelayMs});
        station->routing.Start();
        port = station->routing.GetPort();
        ASSERT_NE(port, 0);
    }

    std::optional<Station> station;
    int port = 0;

private:
    const platform::CSocket taken_ = ListenAnywhere();
};

TEST_F(RoutingServer, OnItsFallbackPortItHasRoomForThoseItKnows) {
    Start(1000000);
    constexpr uint32_t kController = 0x7F000009;
    const std::string served = "SET SXCLK_PRIO:0\r\n", refused = "Too many connections.\r\n";
    std::list<CCaller> callers;
    const auto call = [&](uint32_t from) { return callers.emplace_back(port, from, "SET\n").HearUntil("\r\n"); };
    for (int i = 0; i < 8; ++i) EXPECT_EQ(call(kStranger), served);
    EXPECT_EQ(call(kStranger), refused);
    for (int i = 0; i < 2; ++i) EXPECT_EQ(call(kLocalhost), served);

    GetIpWhitelist().SetEntries({{kController, ~0U}});
    for (int i = 0; i < 4; ++i) EXPECT_EQ(call(kController), served) << i;
    EXPECT_EQ(callers.front().HearUntil("\r\n"), refused) << "the first stranger has made room";
    for (int i = 0; i < 2; ++i) EXPECT_EQ(call(kStranger + 1), served) << "of the four that one address has left";
    EXPECT_EQ(call(kStranger + 1), refused) << "else the two would drive each other out for ever";
    for (int i = 0; i < 4; ++i) EXPECT_EQ(call(kLocalhost), served) << i;
    EXPECT_EQ(call(kLocalhost), refused) << "no stranger is left";

    callers.clear();
    EXPECT_EQ(call(kController), served);
    for (int i = 0; i < 9; ++i) callers.emplace_back(port, i < 7 ? kController : kLocalhost, "");
    for (int i = 0; i < 7; ++i) EXPECT_EQ(call(kController), served) << "in place of a silent one, " << i;
    EXPECT_EQ(call(kController), refused) << "the silent ones on this machine may be its daemons";
    callers.front().Say("SET\n");
    EXPECT_EQ(callers.front().HearUntil("\r\n"), served) << "who has spoken may be quiet";
    GetIpWhitelist().SetEntries({});
    EXPECT_TRUE(WaitUntil(
        [&] { return (*station)["sxrp_status"].GetTitle().first.GetLongestText().ends_with("not available)"); }));
}

TEST_F(RoutingServer, TheDaemonsAdvertiseOurSourcesAndRouteContactsAlsoAfterANewAddress) {
    Start(0);
    CCaller controller(port, kLocalhost, FormatString("ADD GPO 2\nCFG GPO 2 SRCA:\"127.0.0.1:%i/1\"\n", port));
    CNfSxSrcList& list = *station->tree.GetSxSrcList(kStreamMpx);
    for (const int channel : {1, 2}) {
        controller.Say(FormatString("SRC 2 RTPA:239.200.77.%i\n", channel));
        EXPECT_TRUE(WaitUntil([&] { return list.FindIndexByChannel(0xEFC84D00 + channel, false) >= 0; }));
        station->gpio.SetBit(channel, true, true, 0);
        EXPECT_TRUE(WaitUntil([&] { return station->gpio.GetPortBits(1, false) == (channel == 1 ? 2 : 6); }));
        station->routing.SetNetworkConfig({});
        station->routing.SetNetworkConfig(station->network);
    }
    EXPECT_TRUE(WaitUntil([&] { return station->senders.GetInterfaceAddress() == kLocalhost; }));
}

// The daemon on its own, with the options that developers give it.
class CLoneDaemon final : private CSimpleThreadHandler, private CAdvdCallback {
public:
    explicit CLoneDaemon(Arguments arguments) : arguments_(std::move(arguments)) { thread_.Start(); }
    ~CLoneDaemon() override { thread_.Stop(); }

private:
    void ThreadProc(CSimpleThread& thread) override { EXPECT_EQ(AdvdMain(arguments_, thread, console_, *this), 0); }
    bool AdvAddSource(const CSxRemoteSource& /*source*/) override { return true; }
    void AdvDeleteTerminal(std::span<const uint32_t> /*addresses*/, bool /*isQuick*/) override {}

    const Arguments arguments_;
    CTcpConsole console_;
    CSimpleThread thread_{"CLoneDaemon", this};
};

TEST_F(RoutingServer, ATestDaemonsSourcesAreListedAsThoseOfAnotherDevice) {
    Start(0);
    const CLoneDaemon daemon({"advd", "-testmode_INIP", "127.0.0.1", "-testmode_TxBCH", "500"});
    CNfSxSrcList& list = *station->tree.GetSxSrcList(kStreamStandard);
    EXPECT_TRUE(WaitUntil([&] { return list.FindIndexByChannel(0xEFC00000 + 507, false) >= 0; }));
    ASSERT_NE(list.GetItem(0), nullptr);
    EXPECT_EQ(list.GetItem(0)->name, "TEST 00500");
}

TEST(DevicePage, NamesTheDeviceAndSendsBrowsersOn) {
    Station station;
    station.senders.SetHostname("<b>");
    CSondexWebSrv server(station.routing);
    ASSERT_TRUE(server.Start({kLocalhost, 0}));
    const auto get = [&](const char* path) {
        return CCaller(server.GetPort(), kLocalhost, FormatString("GET %s HTTP/1.1\r\nHost: rack:80\r\n\r\n", path))
            .HearUntil("");
    };
    std::list<CCaller> silent;
    for (int i = 0; i < 12; ++i) silent.emplace_back(server.GetPort(), kStranger, "GET");
    EXPECT_THAT(get("/"),
                testing::AllOf(HasSubstr("<hostName>&#60;b&#62;</hostName>"), HasSubstr("url=http://rack:7381\"")));
    EXPECT_THAT(get("/QDM_ICON.PNG"), testing::EndsWith("\r\n\r\nPNG"));
    EXPECT_THAT(get("/style.css"), HasSubstr("text/css"));
    EXPECT_THAT(get("/index.html"), testing::AllOf(HasSubstr(" 404 "), HasSubstr("Unknown Resource (/index.html)")));
}

}  // namespace

}  // namespace aoip
