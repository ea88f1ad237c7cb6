// A tuner's spectrum from a real server to a display.

#include <cmath>

#include "newframeworklib/audio/NfAudioKinds.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "newframeworklib/vis/data/NfSpectrumDescription.h"
#include "newframeworklib/vis/data/NfVisDataSpectrum.h"
#include "newframeworklib/wire/NfRawFields.h"
#include "nfguipages/displays/VoDivDisplayArea.h"
#include "nfguipages/displays/memories/VoDivDisplay.h"
#include "nfguipages/displays/memories/VoDivDisplayMgr.h"
#include "nfguipages/displays/memories/VoDivDisplaySettings.h"
#include "nfguipages/fixture/PageBench.h"
#include "nftcp/client/NfTcpClient.h"
#include "nftcp/protocol/vis/NfTcpVisCommon.h"
#include "nftcp/server/NfTcpServer.h"
#include "support/WaitUntil.h"

namespace nfgui {
namespace {

namespace Id = NfSpectrumMetadata;

constexpr Rect kArea = {8, 8, 806, 306}, kPlot = {11, 11, 800, 300};  // a column is a bin, three rows a dB
constexpr int kBins = 800;
constexpr float kBinHz = 2500, kOffsetHz = 97e6;
constexpr Pixel kRed = 0xE04030, kBlue = 0x3070E0, kYellow = 0xFFE040;

constexpr NfChoiceRow kSources[] = {{"Tuner", 0, "rf"}, {"Line", 1, "line"}, {"Gone", 2, "gone"}};
constexpr NfRow kSettings[] = {
    {.key = "dataspectrum_source", .title = "Source", .control = nfmultistring, .choices = kSources},
    {.key = "dataspectrum_sourcech", .title = "Channel", .control = nfmultistring},
    {.key = "dataspectrum_sourceres", .title = "Resolution", .control = nfmultistring},
    {.key = "dataspectrum_sourceflags", .title = "Mode", .control = nfmultistring},
    {.key = "dataspectrum_width", .title = "Width: %.0f kHz", .max = 2000},
    {.key = "dataspectrum_hz_center", .title = "Center: %.0f kHz", .max = 2000},
    {.key = "dataspectrum_db_center", .title = "Level: %.0f dB", .min = -100, .max = 0, .value = -50},
    {.key = "dataspectrum_peak_hold", .title = "Peak Hold", .control = nftoggle, .value = 1},
};

void DeclareTuner(CNfBuilder& builder) {
    auto vis = std::make_unique<CNfVisDataSpectrum>(MakeTitle("Spectrum", "data"));
    for (const NfRow& row : kSettings) vis->AddParameter(NfMakeParameter(row));
    for (const Pixel colour : {kBlue, kRed}) {
        vis->AddColourScheme({{{.stripeFactor = 1}, {{colour, 0}}}, {{}, {{0x303030, 0}}}, 0xFFFFFF});
    }
    builder.AddVis(std::move(vis), 0, 0, 0);

    const auto addStream = [&builder](const std::string& name, const NfSpectrumDescription& description) {
        const CNfVisDataConfig config{
            .dataKind = kNfVisDataSpectrumKind, .dataLength = 2 * kBins, .maxItemSize = 2 * kBins};
        builder.AddVisData(config, name.c_str())->SetDescriptor(description.Write());
    };
    addStream("rf_res0_ch0", {kBins, kBinHz, eNfAudioSet_Mono, 1, 4, 0, 2});
    builder.AddVisData({}, "rf_metadata");
    for (const char* const name : {"line_res0_ch0", "line_res1_overlap_peak_ch1"}) {
        addStream(name, {.binCount = kBins,
                         .binWidthHz = 30,
                         .audioSetKind = eNfAudioSet_Stereo,
                         .resolutionCount = 2,
                         .modeFlags = 5});
    }
}

class DataSpectrum : public CPageBench, public CVoDivDisplayAreaHost {
protected:
    void SetUp() override {
        CNfTcpServerInitStruct serving;
        serving.objectMgr = &engine.builder;
        serving.basePort = serving.handshakeSettleMs = 0;
        serving.trustLocalConnections = true;
        ASSERT_TRUE(server.Init(serving));
        client.Connect({.port = server.GetPort(), .forcedBandwidth = 1000000});
        ASSERT_TRUE(WaitUntil([this] { return client.GetState() == NfTcpLinkState::Connected; }));
        file.ConstructEmpty();
        Resize({822, 322});
        area.Init({&client, this, &manager, &file, 1});
        area.Layout(kArea, 8, true);
    }

    CNfVisData& Stream(const char* name) { return *engine.builder.FindVisData(name); }
    CNfParameter& Setting(const char* key) {
        return *area.GetCurrentDisplayMgr()->GetDisplay(0)->GetCurrentSettings()->GetParameters().FindByName(key);
    }
    template <class... Fields>
    void SetRecord(int id, Fields... fields) {
        CSerialize record;
        NfAppendRaw(record, fields...);
        Stream("rf_metadata").SetBytes(static_cast<uint16_t>(id), record.GetWritten());
    }

    // Returns when the display has shown it. The frames are all in its past, so it takes the newest.
    void Publish(const char* name, const std::vector<uint16_t>& bins = {}) {
        std::ranges::copy(NfTcpWordsToBytes(bins), Stream(name).AllocItem(2 * bins.size())->begin());
        Stream(name).CommitItem(++time_);
        CNfVisDataItem item;
        ASSERT_TRUE(WaitUntil([&] { return client.FindVisData(name)->LastItem(item) && item.tag == time_; }));
        Tick();
    }
    void Tick() {
        for (int i = 0; i < 2; ++i) area.Tick();
        desktop.RunPending();
    }
    // Stations of 200 kHz on a floor of -90 dB.
    static std::vector<uint16_t> Band(std::initializer_list<std::pair<int, double>> stations) {
        std::vector<uint16_t> bins;
        for (int bin = 0; bin < kBins; ++bin) {
            double db = -90 + 2 * std::sin(bin * bin);
            for (const auto& [centre, level] : stations) db = std::max(db, level - std::pow((bin - centre) / 14.0, 4));
            bins.push_back(static_cast<uint16_t>((db + 188) * 250));
        }
        return bins;
    }
    Pixel At(int column, int db) { return GetShownColour({kPlot.x + column, kPlot.y - 3 * db}); }

    bool CanDrawNow() override { return true; }
    void OnDispObjectNotify(const CVoDivDispObjectNotify&) override {}

    CSampleTree engine{DeclareTuner};
    CNfTcpServer server;
    CNfTcpClient client;
    CVirtualPreset_file file;
    CVoDivDisplayArea area;

private:
    uint32_t time_ = 0xFFFF0000;
};

TEST_F(DataSpectrum, ShowsTheBandWithTheEnginesMarks) {
    CNfVisData& marks = Stream("rf_metadata");
    for (const uint16_t id : {Id::FrequencyOffset, Id::FirstLabel, Id::FirstLine}) marks.SetFloat(id, kOffsetHz);
    marks.SetFloat(Id::LabelStep, 200e3F);
    marks.SetFloat(Id::LineStep, 100e3F);
    marks.SetString(Id::SourceLabel, MakeTitle("Roof Antenna"));
    SetRecord(Id::FirstRegion, uint8_t{0}, uint8_t{2}, uint16_t{0}, 97.98e6F, 98.02e6F);
    SetRecord(Id::FirstRegion + 1, uint8_t{0}, uint8_t{1}, uint16_t{0}, 97.9e6F, 98.1e6F);
    SetRecord(Id::FirstIndicator, 98.35e6F, kYellow);
    CStringAbbr box = MakeTitle("Radio One\n98.0|R1", "", 98'000'000);
    box.Value2 = 200'000;
    marks.SetString(Id::FirstChannelBox, box);
    Publish("rf_metadata");
    for (int i = 0; i < 3; ++i) Publish("rf_res0_ch0", Band({{400, -20}, {160, -45}, {680, -30}}));
    Publish("rf_res0_ch0", Band({{400, -20}, {160, -45}, {680, -60}}));
    SavePicture("data-spectrum");

    EXPECT_EQ(At(401, -19), 0U);
    EXPECT_EQ(At(401, -22) & 0xF0F0F0, kRed & 0xF0F0F0) << "the higher scheme covers the lower";
    EXPECT_EQ(At(385, -40), kBlue);
    EXPECT_EQ(At(540, -41), kYellow);
    EXPECT_EQ(At(240, -41), 0x808080U) << "the line of a label";
    EXPECT_EQ(At(280, -41), 0x404040U);
    EXPECT_EQ(At(360, -85), 0xD0FFD0U) << "the edge of the box";
    EXPECT_NE(At(681, -41), 0U) << "a held peak";

    marks.SetFloat(Id::FrequencyOffset, 0);
    marks.SetFloat(Id::FirstLabel, 0);
    marks.SetFloat(Id::LineStep, 0);
    Publish("rf_metadata");
    EXPECT_EQ(At(681, -41), 0U) << "the peaks were those of other stations";
    EXPECT_EQ(At(240, -41), 0x808080U);
    EXPECT_EQ(At(280, -41), 0U);

    Setting("dataspectrum_width").SetRaw(400, NF_CLIENT);
    Setting("dataspectrum_hz_center").SetRaw(1700, NF_CLIENT);
    Tick();
    SavePicture("data-spectrum-zoomed");
    EXPECT_EQ(At(405, -58), 0U);
    EXPECT_NE(At(405, -63), 0U);
    EXPECT_EQ(At(50, -63), 0U);
}

TEST_F(DataSpectrum, StreamsOnlyWhatIsChosen) {
    const auto isStreaming = [this](const std::string& expected) {
        return WaitUntil([&] {
            std::string names;
            for (int i = 0; const CNfVisData* const stream = engine.builder.GetVisData(i); ++i) {
                if (stream->HasClients()) names += stream->GetName() + " ";
            }
            return names == expected;
        });
    };
    EXPECT_TRUE(isStreaming("rf_metadata rf_res0_ch0 "));
    for (const auto& [key, text] : {std::pair{"dataspectrum_source", "Line"},
                                    {"dataspectrum_sourcech", "Right"},
                                    {"dataspectrum_sourceres", "2X"},
                                    {"dataspectrum_sourceflags", "Overlap Peak"}}) {
        EXPECT_TRUE(Setting(key).SetText(text, NF_CLIENT)) << text;
    }
    EXPECT_TRUE(isStreaming("line_res1_overlap_peak_ch1 "));
    Publish("line_res1_overlap_peak_ch1", Band({{100, -20}}));
    SavePicture("data-spectrum-line");
    EXPECT_NE(At(101, -25), 0U);

    Setting("dataspectrum_source").SetText("Gone", NF_CLIENT);
    Tick();
    EXPECT_TRUE(isStreaming(""));
    EXPECT_EQ(At(101, -25), 0U);
    Setting("dataspectrum_source").SetText("Tuner", NF_CLIENT);  // which has one channel, resolution and mode
    EXPECT_TRUE(isStreaming("rf_metadata rf_res0_ch0 "));
    area.Layout({}, 8, true);
    EXPECT_TRUE(isStreaming(""));
}

}  // namespace
}  // namespace nfgui
