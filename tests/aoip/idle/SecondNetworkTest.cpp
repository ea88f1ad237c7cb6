#include "aoip/StreamBench.h"
#include "aoip/idle/ChannelAlarms.h"
#include "aoip/idle/SecondNetwork.h"
#include "aoip/idle/SendImpairments.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "newframeworklib/tree/NfBuilder.h"

namespace aoip {

TEST_F(Streams, ATwinFillsTheGapsEvenForALateReader) {
    const std::atomic<uint32_t> network{kLoopback};
    CSxSendPair* pair = nullptr;
    Connect(kStreamStandard, 48,
            {.makeSocket =
                 [&] {
                     auto made = std::make_unique<CSxSendPair>(network);
                     pair = made.get();
                     return made;
                 }},
            {.makeSocket = [&] { return std::make_unique<CSxRecvPair>(network); }});
    receiver.SetPacketBuffers(2);
    Run(500, 0, 10);
    heard.clear();
    for (int i = 0; i < 20; ++i) {
        (i % 2 ? *pair : pair->GetTwin()).SetDropPacketCount(5);
        Run(50, 0, 10);
    }
    ExpectUnbrokenTone();
    const SxRecvStatus status = receiver.GetStatus();
    EXPECT_EQ(status.lost, 0);
    EXPECT_EQ(status.socket.warnings, 10);
    EXPECT_EQ(GetRecvState(status), RecvState::BackupWarning);
}

TEST(SecondNetwork, ChannelsShowAndDescribeBothStreams) {
    constexpr uint32_t kLoopback = 0x7F000001;
    CVirtualPreset_file file;
    CNfBuilder tree;
    tree.primaryFile = &file;
    tree.SetContext({MakeTitle("Engine"), MakeTitle("Sonaplex", "sx"), {}, 0, 0});
    CSxSecondNetwork second;
    CSxChannelAlarms alarms;
    CSxSendImpairments impairments;
    CSxRecvNf receivers;
    CSxSendNf senders;
    CSxRecvNfSettings inputs;
    CSxSendNfSettings outputs;
    inputs.tree = outputs.tree = &tree;
    second.Equip(inputs, outputs);
    CSxRecvChannelNf& in = receivers.AddChannel();
    CSxSendChannelNf& out = senders.AddChannel();
    in.key = "in";
    in.isCompactLoss = in.isCompactMargins = true;
    out.key = "out";
    alarms.Watch(in, true);
    out.declareExtras = [&](const CChannelPage& page) {
        impairments.Declare(page, out.GetSender(), &dynamic_cast<CSxSendPair&>(out.GetSender().GetSocket()).GetTwin());
    };
    receivers.Init(inputs);
    senders.Init(outputs);
    receivers.CreateChannelControls();
    senders.CreateChannelControls();
    tree.Finalize();

    std::string error;
    second.OnNewIp(kLoopback, senders);
    receivers.OnNewIp(kLoopback);
    EXPECT_TRUE(senders.OnNewIp(kLoopback, error)) << error;
    for (const char* const key : {"in_take", "out_take"}) tree.FindParameterByName(key)->TriggerCommand(nullptr, "5,6");
    EXPECT_THAT(tree.FindParameterByName("out_current_sdp")->GetValueText(),
                testing::HasSubstr("a=group:DUP out_a out_b"));
    in.UpdateStatus();
    EXPECT_EQ(tree.FindParameterByName("in_ch_status4")->GetTitle().first.Get(0), "B: 0/s, Warnings: 0");
    EXPECT_EQ(tree.FindParameterByName("in_alarm_secondary_addr")->GetValueText(), "239.192.0.6");
    EXPECT_EQ(tree.FindParameterByName("in_alarm_total")->GetValue(), 2) << "nothing comes yet";
    EXPECT_TRUE(tree.FindParameterByName("out_2_drop_packet"));
    senders.Stop();
    receivers.Stop();
    tree.Destroy();
}

}  // namespace aoip
