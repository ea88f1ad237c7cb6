#include "newframeworklib/tree/NfParameterTable.h"
#include "nfaudioout/monitor/MonitorBench.h"
#include "nfprocbase/audio/NfPbAudioList.h"
#include "nfprocbase/audio/TestDevice.h"
#include "nfprocbase/audio/routing/MasterDeviceSelector.h"
#include "nfprocbase/audio/routing/NfPbRoutings.h"
#include "nfprocbase/audio/routing/NfRuntimeRouting.h"

namespace {

struct Client : CNfRrClient {
    Client(std::vector<int> wanted, bool isFirst, std::vector<int32_t>& heard) : heard(heard) {
        channels = std::move(wanted);
        hasPriority = isFirst;
    }
    void Receive(CNfPbAudio&, const int32_t* const* buffers, int) override {
        for (size_t c = 0; c < channels.size(); ++c) heard.push_back(buffers[c][0]);
    }
    std::vector<int32_t>& heard;
};

}  // namespace

TEST(RuntimeRouting, HandsInputsToClientsAndFillsOutputsInPairs) {
    constexpr int kInputs = 2, kOutputs = 5, kFrames = 64;
    CNfPbRoutings routings;
    CNfPbAudioList list(0);
    CreateStereoSet(list, true, MakeTitle("In"), "in", {});
    for (const char* key : {"a", "b", "c"}) CreateStereoSet(list, false, MakeTitle(key), key, {});
    auto& idle = static_cast<CTestDevice&>(list.AddDevice(std::make_unique<CTestDevice>("idle")));
    auto& card = static_cast<CTestDevice&>(list.AddDevice(std::make_unique<CTestDevice>("card")));
    idle.isEnabled = false;
    card.inputs = kInputs;
    card.outputs = kOutputs;

    CMonitorTree bench;
    CNfAudioSet& programme = bench.AddSet("programme", eNfAudioSet_Stereo);
    routings.Add(bench.tree, list);
    CNfRuntimeRouting& routing = routings.Get(0);
    ASSERT_EQ(routing.GetInputDeviceChoices().size(), 1U);
    EXPECT_EQ(routing.GetInputDeviceChoices()[0].Value1, 1);
    ASSERT_EQ(routing.GetDestinations(card.routing.destination).size(), 2U);
    CVoDivAudioInitStruct config;
    config.tree = &bench.tree;
    config.hasLocalProcessing = config.hasMonitorSets = false;
    routing.GetDestinations(0)[1].renderer.Init(config);
    bench.tree.Finalize();

    std::vector<int32_t> heard;
    Client ordinary({1, 5}, false, heard), urgent({0}, true, heard);
    routing.GetClients(card.routing.input).Add(ordinary);
    routing.GetClients(card.routing.input).Add(urgent);
    const auto play = [&](CNfPbAudio& device) {
        CChannelRows rows(8, kFrames);
        for (int c = 0; c < 8; ++c) std::fill_n(rows[c], kFrames, 10 + c);
        heard.clear();
        CMonitorTree::Push(programme, {1 << 24, -3}, kFrames);
        routings.For(device).OnDeviceBlock(device, rows.Get(), kFrames);
        return std::vector{rows[2][0], rows[3][0], rows[4][0], rows[5][0], rows[6][0]};
    };
    EXPECT_EQ(play(idle), (std::vector{12, 13, 14, 15, 16}));
    EXPECT_TRUE(heard.empty());
    play(card);
    EXPECT_EQ(play(card), (std::vector{0, 0, (1 << 23) - 1, -3, 16}));
    EXPECT_EQ(heard, (std::vector{10, 11, 0}));
    routings.RequestStop();
    EXPECT_EQ(play(card), (std::vector{0, 0, 0, 0, 16}));
    bench.tree.Stop();
    routings.Stop();
}

TEST(RuntimeRouting, ADisabledDeviceCannotBeChosenAsMaster) {
    CTestDevice first("first"), second("second");
    CMonitorTree bench;
    second.deviceParameter = bench.tree.AddParameter(NfMakeParameter({.key = "second_device", .min = -2, .value = -2}));
    CNfPbDeviceChoiceGroup group{.name = "main", .devices = {&first, &second}};
    group.DeclareMasterDeviceSelector(bench.tree, first);
    bench.tree.Finalize();
    const CNfParameter& selector = *bench.Find("main_master_device_selector");
    EXPECT_EQ(selector.GetValueText(), "first");
    EXPECT_TRUE(selector.GetMultistringItem(1)->grayed);
    second.deviceParameter->SetValue(nullptr, 0);
    EXPECT_FALSE(selector.GetMultistringItem(1)->grayed);
}
