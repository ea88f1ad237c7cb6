#include <gmock/gmock.h>

#include "SteppedTime.h"
#include "aoip/SxRecvNf.h"
#include "aoip/SxSendNf.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "support/WaitUntil.h"

namespace aoip {

namespace {

constexpr uint32_t kLoopback = 0x7F000001;
constexpr char kSdp[] =
    "v=0\\no=- 1 1 IN IP4 10.0.0.9\\ns=Fran\xE7"
    "ais 100%s\\nc=IN IP4 239.69.1.2/32\\nm=audio 5004 RTP/AVP 97\\na=rtpmap:97 L16/44100/2";

// An input and an output with their managers, as an engine has them.
struct ChannelStation {
    explicit ChannelStation(CVirtualPreset_file& file) {
        tree.primaryFile = &file;
        tree.SetContext({MakeTitle("Engine"), MakeTitle("Sonaplex", "sx"), {}, 0, 0});
        in.key = "in";
        in.presets = {file.FindOrAddSection("sxrecv"), 2};
        out.key = "out";
        out.title = MakeTitle("Output|Out", "out");
        CSxRecvNfSettings inputs;
        CSxSendNfSettings outputs;
        inputs.tree = outputs.tree = &tree;
        inputs.sendManager = &senders;
        outputs.receiveManager = &receivers;
        outputs.clockTickMs = 1;
        receivers.Init(inputs);
        senders.Init(outputs);
        receivers.CreateOverview();
        senders.CreateOverview();
        receivers.CreateChannelControls();
        senders.CreateChannelControls();
        tree.Finalize();
    }
    ~ChannelStation() {
        senders.Stop();
        receivers.Stop();
        tree.Destroy();
    }
    CNfParameter& operator[](const char* key) { return *tree.FindParameterByName(key); }
    std::string Shown(const char* key) {
        CStringAbbr text;
        (*this)[key].GetTitleWithValue(text);
        return text.GetLongestText();
    }
    void Press(const char* key, const char* payload = nullptr) { (*this)[key].TriggerCommand(nullptr, payload); }

    CSxRecvNf receivers;
    CSxSendNf senders;
    CSxRecvChannelNf& in = receivers.AddChannel();
    CSxSendChannelNf& out = senders.AddChannel();
    CNfBuilder tree;
};

class Channels : public testing::Test {
protected:
    CVirtualPreset_file file;
    ChannelStation station{file};
};

TEST_F(Channels, TakeAppliesEveryEditOrItsOwnPayload) {
    station["in_ch_edit"].SetText("21 - Studio @ Console");
    station["out_ch_edit"].SetText("239.192.0.5");
    EXPECT_EQ(station.in.GetStreamAddress().group, 0U);
    station.Press("out_take");
    EXPECT_EQ(station.in.GetStreamAddress().group, 0xEFC00015);
    EXPECT_EQ(station["out_ch_edit"].GetValueText(), "5");
    EXPECT_THAT(station["out_current_sdp"].GetValueText(), testing::HasSubstr("c=IN IP4 239.192.0.5/127"));

    station.Press("in_take", "ch=To:7");
    EXPECT_EQ(station.in.GetStreamAddress().group, 0xEFC10007);
    station["in_channel"].SetText("9 - Set by a front panel", NF_CLIENT);
    EXPECT_EQ(station.in.GetSourceText(true), "Channel 9");
    station.Press("in_take_or_clear", "nonsense");
    EXPECT_EQ(station.in.GetSourceText(true), "No Channel");
    EXPECT_TRUE(station.out.IsActive());
}

TEST_F(Channels, TheDescriptionOfAnOutputCanBeUploadedToAnInput) {
    struct Gui final : CNfFileTransfer_Client {
        void GetClientName(std::string& name) override { name = "gui"; }
        void DeliverFile(const std::string& /*name*/, CNfFileTransferJob& job) override { file = job; }
        CNfFileTransferJob file;
    } gui;
    station.Press("out_take", "21");
    CNfFileTransfer& files = *station.tree.GetFileTransfer();
    CNfFileTransferJob request{.id = "sxsdp_sendnf_out"};
    files.ServePeerRequest(request, gui, "gui");
    EXPECT_THAT(gui.file.fileName, testing::StartsWith("Output @ "));
    files.AcceptPeerFile("sxsdp_recvnf_in", gui.file, false);
    EXPECT_EQ(station.in.GetStreamAddress().group, 0U);
    station.Press("in_take");
    EXPECT_EQ(station.in.GetStreamAddress().group, 0xEFC00015);
    EXPECT_EQ(station.in.GetSourceText(false), "Output @ Host Name (21)");
}

TEST_F(Channels, AFaultySdpStopsTheChannelAndSaysWhy) {
    station.Press("in_take", "21");
    station.Press("in_take", "v=0\\no=x");
    station.Press("in_take");
    EXPECT_EQ(station["in_ch_edit"].GetValueText(), "Error: Incomplete SDP");
    EXPECT_EQ(station.in.GetStreamAddress().group, 0U);

    const std::string start = "v=0\no=x\ns=" + std::string(2000, 'x') +
                              "\nc=IN IP4 239.1.2.3\nm=audio 5004 RTP/AVP 97\na=rtpmap:97 L24/48000/2\na=x-note:";
    const std::string longest = start + std::string(4096 - start.size(), 'x');
    station.Press("in_take", longest.c_str());
    station.Press("in_take");
    EXPECT_EQ(station.in.GetStreamAddress().group, 0xEF010203);
    station.Press("in_take", (longest + "x").c_str());
    EXPECT_EQ(station["in_ch_edit"].GetValueText(), "Error: SDP too long, only 4096 characters fit");
    station.in.UpdateStatus();
    EXPECT_EQ(station.Shown("in_ch_status"), "SDP refused: SDP too long, only 4096 characters fit");
}

TEST_F(Channels, ChannelsAndPresetsAreThereAfterARestart) {
    station.Press("in_take", kSdp);
    station.Press("out_take", "5");
    station["in_assign_button"].SetRaw(1);
    station.Press("in_preset0");
    EXPECT_EQ(station["in_assign_button"].GetValue(), 0);
    CVirtualPreset_item::SetValue(file.FindSection("sxrecv")->FindSection("sxrecv_in")->FindItem("preset1"),
                                  "4022337537");
    station.tree.SaveState();

    CVirtualPreset_file copy;
    ASSERT_TRUE(copy.LoadFromMemory(file.GetText().c_str(), file.GetTextLength()));
    ChannelStation next(copy);
    const SxStreamAddress described{0xEF450102, 2, 44100, 5004, 97, 16};
    EXPECT_EQ(next.in.GetStreamAddress(), described);
    EXPECT_EQ(next.out.GetDestAddress(), 0xEFC00005);
    EXPECT_EQ(next.Shown("in_preset0"),
              "AES67: Fran\xE7"
              "ais 100%s");
    next.Press("in_preset1");
    EXPECT_EQ(next.in.GetStreamAddress().group, 0xEFC00001);
    next.Press("in_preset0");
    EXPECT_EQ(next.in.GetStreamAddress(), described);
}

TEST_F(Channels, AnAdvertisedSourceGivesItsName) {
    station.Press("in_take", "21");
    station.tree.GetSxSrcList(0)->Update({{.channel = 0xEFC00015, .name = "PGM", .device = "Console"}});
    station.in.UpdateStatus();
    EXPECT_EQ(station.Shown("in_ch_sourcename"), "PGM @ Console");
    EXPECT_EQ(station.in.GetSourceText(false), "PGM @ Console (21)");
    EXPECT_EQ(station.Shown("in_ch_status"), "No Sonaplex IP Address");
}

TEST_F(Channels, WithItsThreadsAnOutputReachesAnInputAndAgainAfterTheAddressWasGone) {
    platform::CSocket holder;
    ASSERT_TRUE(holder.Open(platform::CSocket::Kind::Udp) && holder.Bind({kLoopback, 0}));
    const std::string address = "239.192.0.1:" + std::to_string(holder.GetLocalAddress().port);
    station.Press("in_take", address.c_str());
    station.Press("out_take", address.c_str());
    station.receivers.Start();
    station.senders.Start();
    const auto moveTo = [&](uint32_t ip) {
        std::string error;
        station.receivers.OnNewIp(ip);
        EXPECT_EQ(station.senders.OnNewIp(ip, error), ip != 0);
    };
    const auto isReceived = [&] { return station["in_cur_recv_ip"].GetValue() == static_cast<int32_t>(0xEFC00001); };
    moveTo(kLoopback);
    ASSERT_TRUE(WaitUntil([&] { return station.Shown("out_summary").ends_with("Awaiting Sync"); }));
    platform::SetTickOffsetForTest(20000);  // no clock comes
    EXPECT_TRUE(WaitUntil(isReceived));
    moveTo(0);
    EXPECT_TRUE(WaitUntil([&] { return !isReceived(); }));
    moveTo(kLoopback);
    EXPECT_TRUE(WaitUntil([&] { return station.Shown("in_ch_status0").starts_with("Standard Stereo"); }));
    platform::SetTickOffsetForTest(0);
}

using GainAndPeak = CSteppedTimeTest;

TEST_F(GainAndPeak, ScalesACopyAndForgetsOldPeaks) {
    CSxGainAndPeak stage;
    stage.Configure({.channels = 1});
    const int32_t samples[] = {1 << 22, -(1 << 23)};
    const int32_t* const rows[] = {samples};
    EXPECT_EQ(stage.ProcessCopy(rows, 2), rows);
    EXPECT_EQ(stage.GetPeakDb(0, false), 0);
    Pass(500);
    EXPECT_EQ(stage.GetPeakDb(0, false), -144);
    stage.SetGainDb(-6.0206f);
    EXPECT_NEAR(stage.ProcessCopy(rows, 2)[0][1], -(1 << 22), 1);
    EXPECT_NEAR(stage.GetPeakDb(0, false), -6.02, 0.01);
}

}  // namespace

}  // namespace aoip
