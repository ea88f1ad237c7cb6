// Meters, graphs and data streams from a real server to real clients. For a long run of the damaged packages under the
// address sanitizer:
//
//     nftcp_tests --gtest_filter='VisLink.*Hostile*' --gtest_repeat=100 --gtest_shuffle

#include <gmock/gmock.h>

#include "../link/LinkTools.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "newframeworklib/vis/data/NfSpectrumDescription.h"
#include "newframeworklib/vis/data/NfVisDataSpectrum.h"
#include "newframeworklib/vis/graph/NfVisGraph.h"
#include "newframeworklib/vis/graph/NfVisGraphMgr.h"
#include "newframeworklib/vis/meters/NfVisMeters.h"
#include "nftcp/protocol/vis/NfTcpVisCommon.h"

using testing::Each;
using testing::ElementsAre;
using Words = std::vector<uint16_t>;

namespace {

enum VisNumber : int { kMeters, kFirstGraph, kSlowGraph, kLastGraph, kSpectrum };
constexpr int kBins = 33, kFastLink = 1000000, kSlowLink = 10000;
const CNfGradient kGradient{{.brightness = 0.5F, .reversed = true}, {{0x00C000, 0}, {0xFFC020, 1000}}};

struct CMeterDisplay : CNfVisClientMeters {
    bool QueryOption(int, int32_t* delayMs) override { return (*delayMs = 100) != 0; }
};

struct CDataDisplay : CNfVisDataClient {
    explicit CDataDisplay(CTestClient& client) {
        Attach(client.tree.FindVisData("rf"));
        client.Sync();
    }
    ~CDataDisplay() override { Detach(); }
    void OnItem(CNfVisData*, uint32_t, const CNfVisDataItem* item) override { frames.push_back(*item); }
    std::vector<CNfVisDataItem> frames;  // read after a Sync
};

class VisLink : public CTempFolderTest, CNfVisGraphSource {
protected:
    VisLink() {
        tree.usesVisualisation = false;
        tree.SetContext({MakeTitle("Unit"), MakeTitle("Core"), MakeTitle("List"), 0, 0, 0});
        tree.AddParameter(NfMakeParameter({.key = "gain"}));
        DeclareMeters();
        DeclareGraphs();
        DeclareSpectrum();
        tree.Finalize();
        tree.GetVisGraphMgr().Advance(graphTime_);
        CNfTcpServerInitStruct settings;
        settings.objectMgr = &tree;
        settings.basePort = settings.maxConnections = 0;
        settings.handshakeSettleMs = 0;
        settings.passwords = {kAdminPassword};
        EXPECT_TRUE(server.Init(settings));
    }

    void Connect(CTestClient& client, int rate = kFastLink) {
        ASSERT_EQ(client.Connect({.port = server.GetPort(), .password = kAdminPassword, .forcedBandwidth = rate}),
                  NfTcpLinkState::Connected);
        client.Sync();
    }
    Bytes LogIn(CRawPeer& peer, int rate) {
        const Bytes snapshot = peer.LogIn();
        CSerialize forced;
        forced.AddInt32(NfTcpBenchmarkTag::ForcedRate, rate);
        peer.Send(NfTcpPackage(eNfTcp_Ping, {kNfTcpPingMarker}, forced.GetWritten()));
        peer.Sync();
        return snapshot;
    }

    // Frames lie 20 ms apart, and long ago.
    void Refresh(uint16_t level) {
        meterTime_ += 20;
        meters().AppendFrame({meterTime_, {MeterWith(level)}, {0}});
    }
    void PassSeconds(int seconds) {
        for (int i = 0; i < seconds; ++i) tree.GetVisGraphMgr().Advance(graphTime_ += 1000);
    }
    void Produce(const Words& values) {
        std::ranges::copy(NfTcpWordsToBytes(values), stream->AllocItem(2 * values.size())->begin());
        stream->CommitItem(++frameTime_);
    }

    CNfVisMeters& meters() { return static_cast<CNfVisMeters&>(*tree.GetVis(kMeters)); }
    static CNfVisGraph& GraphOf(CNfObjectServer& owner, int number) {
        return dynamic_cast<CNfVisGraph&>(*owner.GetVis(number));
    }
    static Words LevelsOf(CTestClient& client) {
        client.Sync();
        Words levels;
        CNfMeterData frame;
        const auto& mirrored = dynamic_cast<CNfVisMeters&>(*client.tree.GetVis(kMeters));
        for (int position = 0; position < mirrored.GetRingSize(); ++position) {
            if (mirrored.CopyFrame(position, frame)) levels.push_back(frame.sources.at(0).items.at(0).value);
        }
        return levels;
    }
    static std::vector<int16_t> ColumnsOf(CNfVisGraph& graph, int samples) {
        std::vector<int16_t> columns(40);
        GraphRenderRequest view{.dataLayer = 1,
                                .plotWidth = 40,
                                .columns = columns.data(),
                                .samples = samples,
                                .plotHeight = 1000,
                                .maxTimeLabels = 5,
                                .timeMode = kNfGraphRemoteTime};
        graph.PrepareView(view);
        return columns;
    }

    // Everything that a client may ask for, and what the engine answers.
    static std::vector<CPackage> AllRequests() {
        CSerialize range;
        NfTcpWriteGraphRange(range, {1, 0, 0, 20});
        return {NfTcpPackage(eNfTcp_StartMeterData, {kMeters, 100}), NfTcpGraphPackage(kNfTcpGraphStart, kLastGraph),
                NfTcpGraphPackage(kNfTcpGraphRequest, kLastGraph, range.GetWritten()),
                CNfTcpVisDataCommon::BuildPackage(kNfTcpSubscribe, 1)};
    }
    void MakeTraffic() {
        for (uint16_t i = 0; i < 4; ++i) {
            Refresh(i);
            PassSeconds(1);
            stream->SetString(0xF001, MakeTitle(i < 2 ? "a" : "b"));
            i < 2 ? stream->SetBytes(0xD000, Bytes(12)) : stream->Remove(0xD000);
            Produce(Words(kBins, i));
        }
    }

    CNfBuilder tree;
    CNfVisData* stream = nullptr;
    CNfTcpServer server;
    CDamager damager;

private:
    static CNfMeterSource MeterWith(uint16_t level) {
        CNfMeterSource source;
        source.items.resize(1);
        source.items[0].kind = kNfMeterLevel;
        source.items[0].value = level;
        return source;
    }
    void DeclareMeters() { tree.AddVis(std::make_unique<CNfVisMeters>(MakeTitle("Meters"))); }
    void DeclareGraphs() {
        tree.GetVisGraphMgr().AddTimeBase(1000);
        tree.GetVisGraphMgr().AddTimeBase(5000);
        for (const int timeBase : {0, 1, 0}) {
            auto graph = std::make_unique<CNfVisGraph>(MakeTitle("Graph"));
            graph->SetTimeBase(timeBase);
            graph->SetHistory(512, 3);
            graph->AddLabelRow({0, 10, 100, "%.0f"});
            graph->SetGradient(kGradient);
            for (const char* const name : {"left", "right"}) graph->AddTrace(name, MakeTitle(name), this);
            tree.AddVis(std::move(graph));
        }
    }
    void DeclareSpectrum() {
        auto spectrum = std::make_unique<CNfVisDataSpectrum>(MakeTitle("RF"));
        spectrum->AddParameter(NfMakeParameter({.key = "dataspectrum_source", .control = nfmultistring}));
        spectrum->AddColourScheme({kGradient, {}, 0x123456});
        tree.AddVis(std::move(spectrum));
        stream = tree.AddVisData({.dataKind = kNfVisDataSpectrumKind,
                                  .codecs = {{}, {kNfVisDataAdpcm, 20000, "fps_cap=30"}},
                                  .dataLength = 2 * kBins},
                                 "rf");
        stream->SetDescriptor(NfSpectrumDescription{.binCount = kBins, .frameRate = 60}.Write());
        tree.AddVisData({}, "audio");
    }
    double GetGraphValue(CNfVisGraph* graph, int trace) override {
        return (graphTime_ / 1000 * 7 + graph->index * 10 + trace) % 100;
    }

    uint32_t meterTime_ = 0xFFF00000, graphTime_ = 1, frameTime_ = 0;
};

TEST_F(VisLink, TheMirrorHasTheSameObjects) {
    CTestClient client;
    Connect(client);
    EXPECT_EQ(Difference(client.tree, tree), "");
    EXPECT_EQ(client.tree.GetVisData(1)->GetDescriptor(), stream->GetDescriptor());
    const auto& spectrum = dynamic_cast<CNfVisDataSpectrum&>(*client.tree.GetVis(kSpectrum));
    EXPECT_EQ(spectrum.GetColourScheme(1)->first, kGradient);
    EXPECT_EQ(spectrum.GetColourScheme(5)->colour, 0xA6FFCEU);

    CNfVisGraph& graph = GraphOf(client.tree, kLastGraph);
    GraphOf(tree, kLastGraph).SetTraceTitle(1, MakeTitle("Backup"));
    EXPECT_TRUE(WaitUntil([&] { return graph.GetTraceTitle(1).GetLongestText() == "Backup"; }));
    EXPECT_TRUE(WaitUntil([&] { return graph.GetGradient() == kGradient; }));
    GraphOf(tree, kLastGraph).SetGradient({});
    EXPECT_TRUE(WaitUntil([&] { return graph.GetGradient().stops.empty(); }));
}

TEST_F(VisLink, MetersFlowFromTheFirstWatcherToTheLastAndKeepTheirPeaksOnASlowLink) {
    for (uint16_t level = 1; level <= 10; ++level) Refresh(level);
    CMeterDisplay first, second, remote;
    CTestClient fast, slow;
    Connect(fast);
    Connect(slow, kSlowLink);
    EXPECT_FALSE(meters().HasClients());
    for (CMeterDisplay* const display : {&first, &second}) fast.tree.GetVis(kMeters)->RegisterVisClient(display);
    slow.tree.GetVis(kMeters)->RegisterVisClient(&remote);
    EXPECT_THAT(LevelsOf(fast), ElementsAre(5, 6, 7, 8, 9, 10));
    EXPECT_THAT(LevelsOf(slow), ElementsAre(5, 8));

    fast.tree.GetVis(kMeters)->UnregisterVisClient(&first);
    fast.Sync();
    for (const uint16_t level : Words{1, 2, 3, 900, 5, 6}) Refresh(level);
    EXPECT_THAT(LevelsOf(fast), ElementsAre(5, 6, 7, 8, 9, 10, 1, 2, 3, 900, 5, 6));
    EXPECT_THAT(LevelsOf(slow), ElementsAre(5, 8, 3, 900));

    fast.tree.GetVis(kMeters)->UnregisterVisClient(&second);
    slow.tree.Close();
    EXPECT_TRUE(WaitUntil([this] { return !meters().HasClients(); }));
}

TEST_F(VisLink, MetersAreEmptyWhileTheEngineIsSilent) {
    Refresh(900);
    CMeterDisplay display;
    CTestClient client;
    Connect(client);
    client.tree.GetVis(kMeters)->RegisterVisClient(&display);
    EXPECT_THAT(LevelsOf(client), ElementsAre(900));
    client.tree.SetSilent(true);
    EXPECT_THAT(LevelsOf(client), ElementsAre(900, 0));
    Refresh(901);
    EXPECT_THAT(LevelsOf(client), ElementsAre(900, 0, 901));
    client.tree.GetVis(kMeters)->UnregisterVisClient(&display);
}

TEST_F(VisLink, ALateClientFillsItsGraphByAsking) {
    PassSeconds(603);
    CNfVisClientGraph display;
    CTestClient client;
    Connect(client);
    CNfVisGraph& graph = GraphOf(client.tree, kLastGraph);
    PassSeconds(2);
    graph.RegisterVisClient(&display);
    client.Sync();
    PassSeconds(20);
    client.Sync();
    EXPECT_EQ(graph.GetCurrentValues(), GraphOf(tree, kLastGraph).GetCurrentValues());
    EXPECT_THAT(GraphOf(client.tree, kFirstGraph).GetCurrentValues(), Each(kNfGraphMissing));
    for (const int samples : {40, 200, 480}) {
        const std::vector<int16_t> expected = ColumnsOf(GraphOf(tree, kLastGraph), samples);
        EXPECT_EQ(std::ranges::count(expected, GraphRenderRequest::kGap), 0);
        EXPECT_NE(ColumnsOf(graph, samples), expected);
        client.Sync();
        EXPECT_EQ(ColumnsOf(graph, samples), expected);
    }
}

TEST_F(VisLink, TicksAreShortWhileTheClockRunsSteadily) {
    CRawPeer peer(server.GetPort());
    LogIn(peer, kFastLink);
    const auto nextTick = [&] {
        PassSeconds(1);
        const auto package = peer.Await(eNfTcp_GraphTimeBase);
        return Bytes(package->GetPayload().begin(), package->GetPayload().end());
    };
    Bytes full = nextTick();
    EXPECT_EQ(full.size(), 26U);
    full.resize(10);
    EXPECT_THAT(full, ElementsAre(0, 130, 0, 0, 0, 0, 0, 0, 0, 1));

    peer.Send({eNfTcp_GraphData, Bytes{1, 1, 0, 0, 0, 0, 0, kLastGraph}});
    peer.Sync();
    // However long that has taken, the calendar is a second on. The second graph of the time base has 44 and 45 of 100.
    const CNfVisGraph_TimeBase& clock = *tree.GetVisGraphMgr().GetTimeBase(0);
    platform::SetCalendarOffsetForTest(clock.GetStamp(CNfVisGraph_TimeBase::Utc) + 10'000'000 -
                                       platform::FileTimeNow());
    EXPECT_THAT(nextTick(), ElementsAre(0, 2, 1, 0x70, 0xA3, 0x73, 0x33));

    platform::SetCalendarOffsetForTest(36'000'000'000);
    EXPECT_EQ(nextTick()[1], 130);
    platform::SetCalendarOffsetForTest(0);
}

TEST_F(VisLink, EachLinkGetsTheCodingThatItCanCarry) {
    CTestClient fast, slow, late;
    Connect(fast);
    Connect(slow, kSlowLink);
    Connect(late, kSlowLink);
    EXPECT_FALSE(stream->HasClients());
    CDataDisplay exact(fast), coded(slow);
    std::optional<CDataDisplay> joiner;
    std::vector<Words> produced;
    for (int frame = 0; frame < 400; ++frame) {
        if (frame == 101) joiner.emplace(late);
        if (frame % 7 == 0) stream->Set(static_cast<uint16_t>(frame % 5), frame);
        if (frame % 11 == 0) stream->Remove(static_cast<uint16_t>(frame % 5));
        Words& values = produced.emplace_back();
        for (int bin = 0; bin < kBins; ++bin)
            values.push_back(static_cast<uint16_t>(20000 + frame * bin + damager.Below(300)));
        Produce(values);
    }
    for (CTestClient* const client : {&fast, &slow, &late}) client->Sync();

    ASSERT_EQ(exact.frames.size(), 400U);
    ASSERT_EQ(coded.frames.size(), 200U);
    ASSERT_EQ(joiner->frames.size(), 151U);
    for (const CNfVisDataItem& frame : exact.frames) ASSERT_EQ(NfTcpBytesToWords(frame.data), produced[frame.tag - 1]);
    EXPECT_EQ(exact.frames.back().header, stream->EncodeAll(1000));
    for (const CNfVisDataItem& frame : coded.frames) {
        ASSERT_EQ(frame.header, exact.frames[frame.tag - 1].header) << frame.tag;
        const Words decoded = NfTcpBytesToWords(frame.data);
        for (size_t bin = 0; bin < kBins; ++bin) ASSERT_NEAR(decoded[bin], produced[frame.tag - 1][bin], 500);
    }
    for (const CNfVisDataItem& frame : joiner->frames) {
        ASSERT_EQ(frame.data, coded.frames[frame.tag / 2 - 1].data);
        ASSERT_EQ(frame.header, coded.frames[frame.tag / 2 - 1].header);
    }

    // One who is dropped takes the stream from nobody else.
    late.tree.Close();
    ASSERT_TRUE(WaitUntil([this] { return server.GetRemoteConnectionCount() == 2; }));
    for (int i = 0; i < 2; ++i) Produce(produced[0]);
    slow.Sync();
    EXPECT_EQ(coded.frames.size(), 201U);
    exact.Detach();
    coded.Detach();
    EXPECT_TRUE(WaitUntil([this] { return !stream->HasClients(); }));
}

TEST_F(VisLink, TheEngineOutlivesAHostileClient) {
    const std::vector<CPackage> requests = AllRequests();
    for (int visit = 0; visit < 20; ++visit) {
        CRawPeer peer(server.GetPort());
        LogIn(peer, visit % 2 ? kFastLink : kSlowLink);
        for (int i = 0; i < 100 && peer.Send(damager.AnyDamaged(requests)) && peer.Sync(); ++i) MakeTraffic();
    }
    EXPECT_TRUE(WaitUntil([this] { return !stream->HasClients() && !meters().HasClients(); }));
}

TEST_F(VisLink, TheClientOutlivesAHostileEngine) {
    Bytes snapshot;
    std::vector<CPackage> samples;
    for (const int rate : {kFastLink, kSlowLink}) {
        MakeTraffic();
        CRawPeer peer(server.GetPort());
        snapshot = LogIn(peer, rate);
        for (const CPackage& request : AllRequests()) peer.Send(request);
        for (int round = 0; round < 2; ++round) {
            peer.Send(NfTcpPackage(eNfTcp_ClockSync, {0}));
            for (auto package = peer.Receive(); package->type != eNfTcp_ClockSync; package = peer.Receive())
                samples.push_back(*package);
            MakeTraffic();
        }
    }

    CPlayedEngine played;
    CTestClient client;
    for (int visit = 0; visit < 40; ++visit) {
        CRawPeer peer = played.Accept(client.tree);
        const CPackage whole(eNfTcp_Handshake, snapshot);
        peer.Send(visit % 2 ? damager.Damaged(whole) : whole);
        for (int i = 0; i < 100 && peer.Ping() && peer.Send(damager.AnyDamaged(samples)); ++i) {
        }
        client.tree.Close();
        for (int i = 0; client.tree.IsComplete() && i < client.tree.GetVisCount(); ++i) {
            if (auto* const graph = dynamic_cast<CNfVisGraph*>(client.tree.GetVis(i)))
                ColumnsOf(*graph, 40 << visit % 8);
        }
    }
    Connect(client);
    EXPECT_EQ(Difference(client.tree, tree), "");
}

}  // namespace
