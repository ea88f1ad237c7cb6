#include <random>

#include <gmock/gmock.h>

#include "SteppedTime.h"
#include "aoip/daemons/advd/RemoteTerminals.h"
#include "aoip/daemons/advd/SourceAllocation.h"
#include "aoip/daemons/gpior/GpioPorts.h"
#include "aoip/routing/SxAdvListMgrNf.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "platform/files/File.h"
#include "platform/system/Registry.h"
#include "support/UniqueName.h"

namespace aoip {

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Packed by devtools/aoip/routing_peer.py: terminal 10.0.0.2 "studio" with "Mic" on channel 77 as its third source.
constexpr char kFullAdvertisement[] =
    "4e4553540004505645520800024144565407015445524d060054494e4449000641445656010000000148574944080002494e"
    "4950010a00000255445043080fa04e554d530800014154524e03002073747564696f00000000000000000000000000000000"
    "0000000000000000000053303033060076494e4449000c50534944010000004d5348414207004653494401efc0004d464153"
    "5407024641534d07014253494401efc1004d4241535407014241534d07004c504944010000004d5354504c070050534e4d03"
    "00104d6963000000000000000000000000004c41424c03000a4d310000000000000000";
constexpr char kShortAdvertisement[] =
    "4e4553540003505645520800024144565407025445524d06002d494e4449000541445656010000000248574944080002494e"
    "4950010a00000255445043080fa04e554d53080001";

struct Sent {
    CTaggedMessage Parse() const { return *CTaggedMessage::ParseDatagram(datagram); }
    uint64_t GetType() const { return Parse().GetNumber("ADVT").value_or(0); }
    std::string GetHex() const {
        std::string hex;
        for (const uint8_t byte : Bytes(datagram).subspan(16)) AppendFormat(hex, "%02x", byte);
        return hex;
    }

    std::vector<uint8_t> datagram;
    Endpoint to;
    TickMs tick = platform::TickCount();
};

Sent Pack(const CTaggedWriter& message, Endpoint to = {}) {
    return {message.MakeDatagram(1), to};
}

CTaggedWriter Advertisement(AdvertisementType type, uint32_t terminal, uint32_t version,
                            const std::vector<uint32_t>& streams = {}, int count = 240) {
    CTaggedWriter message = BeginAdvertisement(type, CTaggedWriter("INDI")
                                                         .AddNumber("ADVV", ItemType::U32, version)
                                                         .AddNumber("INIP", ItemType::U32, terminal)
                                                         .AddNumber("NUMS", ItemType::U16, count)
                                                         .AddText("ATRN", FormatString("desk%u", terminal), 32));
    for (const uint32_t stream : streams) {
        message.AddMessage(SourceTag(stream % 1000),
                           CTaggedWriter("INDI").AddNumber("FSID", ItemType::U32, stream).AddText("PSNM", "A@B", 16));
    }
    return message;
}

// The parts of both daemons, and the lists behind them, without a socket.
class Daemons : public CSteppedTimeTest, private CAdvdCallback {
protected:
    Daemons() {
        platform::SetRegistryFolders(folder_, folder_ + "/volatile");
        lists.Init({&standard, nullptr, &composites});
        lists.Quit();  // its timer: the tests hand over themselves
        Tell("IP ADDR:\"10.0.0.2\" LINK:1");
    }
    ~Daemons() override {
        platform::SetRegistryFolders("", "");
        (void)platform::RemoveFolderTree(folder_);
    }

    void Tell(const std::string& line) {
        if (own.AdvdParseLine(line)) advertiser.OnChange();
    }
    void Hear(const Sent& received) {
        const std::optional<CTaggedMessage> message = CTaggedMessage::ParseDatagram(received.datagram);
        if (!message) return;
        advertiser.HandleRequest(*message, 0);
        if (const auto requester = allocation.AllocHandleRequest(*message))
            allocation.AllocSendStatus(kRequestedAllocation, *requester);
        terminals.AdvdHearTerminal(*message);
        ports.OnGroupMessage(*message);
    }
    void Hear(const CTaggedWriter& message) { Hear(Pack(message)); }
    std::vector<Sent> Advertise(int ms) {
        for (; ms > 0; ms -= 10) {
            advertiser.Run();
            Pass(10);
        }
        return std::exchange(sent, {});
    }
    std::vector<std::string> Listen(int seconds) {
        while (seconds-- > 0) {
            Pass(1000);
            terminals.Run();
            lists.GetStabilizer().HandOver();
        }
        std::vector<std::string> shown;
        for (CNfSxSrcList* const list : {&standard, &composites}) {
            for (int i = 0; const CNfSxSrcItem* const item = list->GetItem(i); ++i)
                shown.push_back(item->numberText + "|" + item->name + "|" + item->device);
        }
        return shown;
    }

    std::vector<Sent> sent;
    std::string toServer;
    CTcpConsole silence;
    CDaemonConsole console{silence};
    AdvdOptions options = ParseAdvdOptions({"advd", "-dspy", "-dsac", "-dadv", "-xcld", "900-999"}, console);
    COwnTerminal own{options};
    const AdvdContext context{options, console, own,
                              [this](const CTaggedWriter& message, Endpoint to) { sent.push_back(Pack(message, to)); }};
    CAdvertiser advertiser{context, 0};
    CSourceAllocation allocation{context};
    CRemoteTerminals terminals{context, *this};
    CNfSxSrcList standard{0}, composites{2};
    CSxAdvListMgrNf lists;
    CGpioPorts ports{
        console, true, {[this](const std::string& line) { toServer += line; }, context.send, [](auto&, auto&) {}}};

private:
    bool AdvAddSource(const CSxRemoteSource& source) override { return lists.GetStabilizer().Add(source); }
    void AdvDeleteTerminal(std::span<const uint32_t> addresses, bool isQuick) override {
        lists.GetStabilizer().DeleteTerminals(addresses, isQuick);
    }

    const std::string folder_ = platform::TempFolder() + "/" + UniqueName("corvex-daemons");
};

// --- Advertising ---

TEST_F(Daemons, AdvertisementsAreByteForByteThoseOfAnotherImplementation) {
    own.advertisedName = "studio";
    own.AdvdParseLine("SRC 3 PSNM:\"Mic\" LABL:\"M1\" RTPE:1 RTPA:\"239.192.0.77:6000\" NCHN:2 RTPP:240");
    own.AdvdParseLine("SRC 4 PSNM:\"a RTPE:1\" RTPE:0 RTPA:\"239.192.0.78\"");
    own.AdvdParseLine("SRC 5 RTPA:239.192.3.200");  // excluded
    own.AdvdParseLine("SRC 241 RTPA:239.192.0.79");
    own.AdvdParseLine("IP hostname address 1.2.3.4");
    own.hostName = "studio";
    Pass(1000);
    const std::vector<Sent> first = Advertise(10);
    ASSERT_EQ(first.size(), 1U);
    EXPECT_EQ(first[0].GetHex(), kFullAdvertisement);
    EXPECT_EQ(first[0].to, (Endpoint{0xEFC0FF03, 4001}));

    for (const char* const line : {"BEGIN", "IP LINK:1", "IP LINK:1", "END"}) Tell(line);  // one change
    EXPECT_EQ(Advertise(16000).at(1).GetHex(), kShortAdvertisement);
}

TEST_F(Daemons, TwentySourcesGoOutInThreePiecesAndOneRequestIsAnsweredInEachPeriod) {
    Advertise(1000);
    for (int i = 1; i <= 20; ++i)
        Tell(FormatString("SRC %i RTPA:239.192.0.%i NCHN:%i RTPB:16", 12 * i, i, i == 1 ? 8 : 2));
    const std::vector<Sent> pieces = Advertise(1000);
    ASSERT_EQ(pieces.size(), 3U);
    EXPECT_EQ(pieces[1].Parse().items.size(), 3U + 8);
    EXPECT_EQ(pieces[2].Parse().items.size(), 3U + 4);
    EXPECT_EQ(pieces[2].tick - pieces[0].tick, 100U);
    EXPECT_EQ(pieces[0].Parse().GetMessage("S012")->GetNumber("FAST"), 4);
    EXPECT_EQ(pieces[2].Parse().GetMessage("S240")->GetNumber("FAST"), 3);

    while (Advertise(10).empty()) continue;
    const auto ask = [&](uint32_t id) {
        Hear(CTaggedWriter("READ").AddNumber("ADVD", ItemType::U8, 1).AddNumber("QIDE", ItemType::U32, id));
        return Advertise(500).size();
    };
    EXPECT_EQ(ask(21), 0U);  // not ours
    EXPECT_EQ(ask(20), 3U);
    EXPECT_EQ(ask(20), 0U);
}

TEST_F(Daemons, ATimeSlotIsKeptAndANewHostNameIsAdvertised) {
    Tell("SET ADTS:250");
    Tell("IP hostname renamed");
    Advertise(11000);
    const std::vector<Sent> heard = Advertise(160000);
    EXPECT_EQ(std::ranges::count(heard, kFull, &Sent::GetType), 1);
    EXPECT_NEAR(heard.size(), 16, 1);
    for (const Sent& one : heard) {
        if (one.GetType() == kShort) {
            EXPECT_EQ(one.tick / 10 % 1000, 249U);
        } else {
            EXPECT_EQ(one.Parse().GetMessage("TERM")->GetText("ATRN", 32), "renamed");
        }
    }
}

// --- Listening ---

TEST_F(Daemons, SourcesAreListedByBlockAndLeaveWhenTheirTerminalFallsSilent) {
    Hear(Advertisement(kShort, 7, 1));
    Hear(Advertisement(kShort, 8, 1));  // too soon for another request
    ASSERT_EQ(sent.size(), 1U);
    EXPECT_EQ(sent[0].to, (Endpoint{7, 4000}));
    EXPECT_TRUE(sent[0].Parse().Find("ADVD"));

    Hear(Advertisement(kFull, 7, 1, {0xEFC00005, 0xEFC80006, 0xEFC40007, 0xEFC00008}, 3));
    EXPECT_THAT(Listen(1), ElementsAre("5|A@B|desk7", "6|A@B|desk7"));
    Listen(100);
    Hear(Advertisement(kShort, 7, 1));
    EXPECT_EQ(Listen(184).size(), 2U);
    EXPECT_THAT(Listen(15), IsEmpty());
}

TEST_F(Daemons, ASourceStaysWhileAnyTerminalAnnouncesIt) {
    Hear(Advertisement(kFull, 7, 1, {0xEFC00005}));
    Hear(Advertisement(kFull, 8, 1, {0xEFC00005, 0xEFC00006, 0xEFC00007}));
    Listen(1);
    Hear(Advertisement(kFull, 8, 2, {0xEFC00006}));
    EXPECT_THAT(Listen(170), ElementsAre("5|A@B|desk8", "6|A@B|desk8", "7|A@B|desk8"));
    Hear(Advertisement(kShort, 7, 1));
    Hear(Advertisement(kShort, 8, 2));
    EXPECT_THAT(Listen(12), ElementsAre("5|A@B|desk7", "6|A@B|desk8"));

    lists.GetStabilizer().Purge();
    EXPECT_EQ(Listen(179).size(), 2U);
    EXPECT_THAT(Listen(2), IsEmpty());
}

TEST_F(Daemons, MadeUpTerminalsAndSourcesFindNoEndlessRoom) {
    for (uint32_t terminal = 1; terminal <= 1100; ++terminal)
        Hear(Advertisement(kFull, terminal, 1, {0xE0000000 + terminal}));
    EXPECT_EQ(Listen(1).size(), CRemoteTerminals::kMaxTerminals);
    for (uint32_t version = 2; version < 12000; ++version)
        Hear(Advertisement(kFull, 1, version, {0xE1000000 + version}));
    EXPECT_EQ(Listen(1).size(), CSxAdvListStabilizer::kMaxSources);

    EXPECT_THAT(Listen(220), IsEmpty());
    Hear(Advertisement(kFull, 2000, 1, {0xEFC00005}));
    EXPECT_EQ(Listen(1).size(), 1U);
}

// --- Allocation ---

constexpr uint64_t kConsole = 0x1122334455660001, kOtherConsole = 0x9922334455660001;

CTaggedWriter AllocationRequest(Tag code, int number, uint64_t owner, uint64_t requester) {
    return CTaggedWriter("NEST")
        .AddMessage(SourceTag(number), CTaggedWriter(code).AddNumber("BUSY", ItemType::U64, owner))
        .AddNumber(0xFFFFFFFE, ItemType::U64, requester);
}

TEST_F(Daemons, OneConsoleAtATimeHoldsASource) {
    Tell("SRC 1 RTPA:239.192.0.1");
    Tell("SRC 2 RTPA:239.192.0.2 SHAB:1");
    Tell("SRC 3 RTPA:239.193.0.3");
    constexpr std::nullopt_t kNoAnswer = std::nullopt;
    const struct {
        Tag code;
        int number;
        uint64_t owner, requester;
        std::optional<uint64_t> answeredOwner;
    } kSteps[] = {{"WRIN", 1, kConsole, kConsole, kConsole},
                  {"WRIN", 1, kConsole, kConsole, kNoAnswer},
                  {"WRIN", 1, kOtherConsole, kOtherConsole, kConsole},
                  {"READ", 1, 0, kOtherConsole, kConsole},
                  {"WRIN", 1, 0, kOtherConsole, kConsole},
                  {"WRIN", 1, 0, kConsole + 1, 0},
                  {"WRIN", 2, kConsole, kConsole, 0},
                  {"WRIN", 3, kConsole, kConsole, kNoAnswer},
                  {"WRIN", 241, kConsole, kConsole, kNoAnswer},
                  {"WRIN", 0, kConsole, kConsole, kNoAnswer}};
    for (const auto& step : kSteps) {
        SCOPED_TRACE(&step - kSteps);
        sent.clear();
        Hear(AllocationRequest(step.code, step.number, step.owner, step.requester));
        ASSERT_EQ(sent.size(), step.answeredOwner ? 1U : 0U);
        if (sent.empty()) continue;
        EXPECT_EQ(sent[0].Parse().GetMessage(SourceTag(step.number))->GetNumber("BUSY"), step.answeredOwner);
        EXPECT_EQ(sent[0].Parse().GetNumber(0xFFFFFFFE), step.requester);
        EXPECT_FALSE(sent[0].Parse().Find("S003"));
    }
}

TEST_F(Daemons, AReservationIsAdvertisedAndMirroredUntilItRunsOut) {
    Tell("SRC 2 RTPA:239.192.0.2");
    const auto mirrored = [] {
        return platform::ReadRegistryValue({platform::RegistryRoot::LocalMachine,
                                            R"(System\CurrentControlSet\Services\veltraadvd\SourceAllocation\0001)"},
                                           "SWID");
    };
    const auto run = [&](int seconds) {
        std::vector<uint64_t> owners;
        for (sent.clear(); seconds-- > 0; allocation.Run()) Pass(1000);
        for (const Sent& status : sent) owners.push_back(*status.Parse().GetMessage("S002")->GetNumber("BUSY"));
        return owners;
    };
    EXPECT_THAT(run(60), ElementsAre(0));
    for (int i = 0; i < 4; ++i) {
        Hear(AllocationRequest("WRIN", 2, kConsole, kConsole));
        EXPECT_THAT(run(10), ElementsAre(kConsole));
    }
    EXPECT_EQ(mirrored(), platform::RegistryValue(kConsole));
    EXPECT_THAT(run(11), ElementsAre(kConsole));
    EXPECT_THAT(run(1), ElementsAre(0));
    EXPECT_EQ(mirrored(), platform::RegistryValue(uint64_t{0}));
}

// --- Contacts ---

std::vector<std::pair<uint32_t, uint64_t>> ItemsOf(const Sent& message) {
    std::vector<std::pair<uint32_t, uint64_t>> items;
    for (const auto& item : message.Parse().items) items.emplace_back(item.tag.value, *item.GetNumber());
    return items;
}

TEST_F(Daemons, AChannelDrivesTheGpoPortAndHearsOfTheGpiPort) {
    using testing::Pair;
    constexpr uint32_t kChannel = 21 << 8;
    for (const char* const line :
         {"VER NGPI:2 NGPO:2", "CFG GPO 2 NAME:\"SRCA:5\" SRCA:\"\"", "CFG GPO 3 SRCA:21",
          "CFG GPO 1 SRCA:\"21\" CMAP:123456789", "CFG GPO 1 SRCA:\"sxs://0:21\"", "GPI 1 lhhhh", "GPI 1 lLhHh"})
        ports.OnServerLine(line);
    EXPECT_EQ(std::exchange(toServer, ""), "ADD GPO 1\nADD GPI 1\n") << "a restart moves no contact";
    ASSERT_EQ(sent.size(), 2U);
    EXPECT_EQ(sent[0].Parse().code, "READ");
    EXPECT_EQ(sent[1].to, (Endpoint{0xEFC0FF04, 2055}));
    EXPECT_THAT(ItemsOf(sent[1]), ElementsAre(Pair(kChannel + 0xC, 1), Pair(kChannel + 0xA, 0)));

    Hear(CTaggedWriter("WRIN")
             .AddNumber(kChannel + 8, ItemType::U8, 0x45)
             .AddNumber(kChannel + 4, ItemType::U8, 0x83)
             .AddNumber(kChannel + 7, ItemType::U8, 0x40)
             .AddNumber(kChannel + 0xD, ItemType::U8, 0x40)
             .AddNumber(kChannel + 0x108, ItemType::U8, 0x40));
    EXPECT_EQ(std::exchange(toServer, ""), "GPO 1 Lxxxx DURATION:1250\nGPO 1 xxxxH DURATION:30\nGPO 1 xLxxx\n");

    Hear(CTaggedWriter("READ").AddNumber(kChannel + 0xD, ItemType::U8, 0).AddNumber(0xFFFFFFFF, ItemType::U32, 99));
    EXPECT_THAT(ItemsOf(sent.back()), ElementsAre(Pair(0xFFFFFFFE, 99), Pair(kChannel + 0xD, 1), Pair(0xFFFFFFFD, 2)));

    ports.OnServerLine("GPO 1 hLhhh");
    Hear(CTaggedWriter("READ").AddNumber(kChannel + 7, ItemType::U8, 0));
    EXPECT_THAT(ItemsOf(sent.back()).front(), Pair(kChannel + 7, 1));

    ports.OnServerConnected();
    EXPECT_THAT(std::exchange(toServer, ""), testing::EndsWith("ADD GPI 1\n"));
    ports.OnServerLine("CFG GPO 1 SRCA:\"\"");
    EXPECT_EQ(toServer, "DEL GPO 1\nDEL GPI 1\nGPO 1 HHHHH\n");
}

TEST_F(Daemons, ADeviceSetsPinsAndNothingElse) {
    constexpr Endpoint kDevice{0x0A010203, 9300};
    for (const char* const line : {"VER NGPI:3", "CFG GPO 1 SRCA:\"10.1.2.3:9300/4\"", "CFG GPO 2 SRCA:10.1.2.3:9300",
                                   "CFG GPO 3 SRCA:10.1.2.3/4"})
        ports.OnServerLine(line);
    EXPECT_THAT(ports.ListFollowedPorts(kDevice), ElementsAre(4, 1));
    toServer.clear();
    for (const char* const line : {"GPI 4 hhLhhh DURATION:5", "GPI 3 lllll", "GPI 4 \b\b\b\b\b\bSAVE", "GPI 1 H\bSAVE"})
        ports.OnDeviceLine(kDevice, line);
    EXPECT_EQ(toServer, "GPO 1 hhLhh\nGPO 2 H\n");
}

// --- Damage ---

TEST_F(Daemons, AMessageEndsAtItsFirstDamagedItemAndNoneOutgrowsADatagram) {
    CTaggedWriter message("INDI");
    message.AddNumber("ONE1", ItemType::U8, 1).AddText("TWO2", "text", 8).AddNumber("TRI3", ItemType::U64, 3);
    Sent cut = Pack(message), mistyped = cut;
    cut.datagram.pop_back();
    mistyped.datagram[16 + 6 + 6 + 4] = 11;
    EXPECT_EQ(cut.Parse().Dump(false), "INDI\n  ONE1 1\n  TWO2 \"text\"\n");
    EXPECT_EQ(mistyped.Parse().items.size(), 1U);
    EXPECT_TRUE(CTaggedWriter("NEST").AddMessage("LONG", message.AddText("LONG", "", 1450)).HasFailed());
}

// The sanitizers judge; what is sent in reply must still be whole.
TEST_F(Daemons, ReadersSurviveDamagedInput) {
    const Sent datagrams[] = {
        Pack(Advertisement(kFull, 7, 1, {0xEFC00005, 0xEFC80006})), Pack(Advertisement(kShort, 7, 1)),
        Pack(AllocationRequest("WRIN", 1, kConsole, kConsole)),
        Pack(CTaggedWriter("READ").AddNumber(21 << 8 | 8, ItemType::U8, 0x45).AddNumber("ADVD", ItemType::U8, 1)),
        Pack(CTaggedWriter("WRIN").AddNumber(21 << 8 | 8, ItemType::U8, 0x45))};
    const std::string lines[] = {"VER NGPO:2",
                                 "CFG GPO 1 SRCA:\"21\" CMAP:87654DCBA9",
                                 "CFG GPO 2 SRCA:1.2.3.4:5/6",
                                 "GPI 1 HLhlH",
                                 "GPO 1 hhhhh",
                                 "GPI 6 LLLLL",
                                 "IP ADDR:1.2.3.4",
                                 "SET ADTS:999 ADIP=239.1.1.1 SACE 1",
                                 "SRC 1 PSNM:\"a\" RTPA:239.192.0.1"};
    std::minstd_rand random;
    const auto damage = [&](auto bytes) {
        for (int hits = random() % 4; hits > 0; --hits) bytes[random() % bytes.size()] = static_cast<char>(random());
        if (random() % 4 == 0) bytes.resize(random() % bytes.size());
        return decltype(bytes)(bytes.begin(), bytes.end());  // with no room behind its end
    };
    for (int i = 0; i < 30000; ++i) {
        const Sent received{damage(datagrams[i % std::size(datagrams)].datagram)};
        Hear(received);
        if (const auto message = CTaggedMessage::ParseDatagram(received.datagram); message && i % 16 == 0)
            message->Dump(true);
        const std::string line = damage(lines[i % std::size(lines)]);
        Tell(line);
        ports.OnServerLine(line);
        ports.OnDeviceLine({0x01020304, 5}, line);
        advertiser.Run();
        Pass(10);
    }
    EXPECT_THAT(Listen(1), testing::Not(IsEmpty()));
    EXPECT_THAT(sent, testing::Each(testing::Truly([](const Sent& one) {
                    return one.datagram.size() <= kMaxDatagramBytes &&
                           one.Parse().items.size() == ReadField<uint16_t>(one.datagram, 20);
                })));
}

}  // namespace

}  // namespace aoip
