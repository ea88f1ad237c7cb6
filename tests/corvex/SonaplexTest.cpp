#include <gmock/gmock.h>

#include "corvex/CorvexSonaplex.h"
#include "newframeworklib/audio/NfAudioList.h"
#include "newframeworklib/audio/NfAudioSet.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "nfprocbase/network/NfPbNetConfig.h"
#include "platform/net/Socket.h"
#include "support/WaitUntil.h"

namespace {

constexpr uint32_t kLoopback = 0x7F000001;

class Sonaplex : public testing::Test {
protected:
    ~Sonaplex() override {
        sonaplex.Stop();
        tree.Destroy();
        platform::SetTickOffsetForTest(0);
    }
    void Start(bool isOn) {
        tree.primaryFile = &file_;
        tree.SetContext({MakeTitle("Engine"), MakeTitle("Sonaplex", "sx"), {}, 0, 0, 0});
        composite = tree.GetCurrentAudioList()->CreateAudioSet(
            {.title = MakeTitle("MPX"), .type = eNfAudioSet_MPX, .sampleRate = 192000, .sampleWidth = 1});
        sonaplex.Declare(tree, {isOn, 48000, composite});
        adapter.Init(tree);
        tree.Finalize();
        sonaplex.Start();
        sonaplex.FollowNetwork(adapter);
    }
    // Where nobody else sends.
    Sonaplex() { EXPECT_TRUE(socket.Open(platform::CSocket::Kind::Udp) && socket.Bind({kLoopback, 0})); }
    void Take(const char* key, const std::string& address) {
        const std::string text = address + ":" + std::to_string(socket.GetLocalAddress().port);
        tree.FindParameterByName(key)->TriggerCommand(nullptr, text.c_str());
    }
    std::string Shown(const char* key) { return tree.FindParameterByName(key)->GetTitle().first.GetLongestText(); }

    CNfPbNetConfig adapter{"net_main", [] { return "lo"; },
                           [](const std::string&) { return platform::AdapterState{.address = kLoopback}; }};
    CCorvexSonaplex sonaplex;
    CNfBuilder tree;
    CNfAudioSet* composite = nullptr;
    platform::CSocket socket;

private:
    CVirtualPreset_file file_;
};

TEST_F(Sonaplex, SwitchedOffItSaysSoAndOpensNothing) {
    const auto countDescriptors = [] {
        platform::CSocket probe;
        EXPECT_TRUE(probe.Open(platform::CSocket::Kind::Udp));
        return probe.GetDescriptor();  // the lowest free one
    };
    Start(false);
    const int before = countDescriptors();
    Take("sx_in1_take", "239.192.0.1");
    Take("aux_out_take", "239.192.0.1");
    sonaplex.FollowNetwork(adapter);
    EXPECT_TRUE(WaitUntil([&] { return countDescriptors() <= before; })) << "other threads may open a file meanwhile";
    EXPECT_FALSE(sonaplex.TakesMonitors());
    EXPECT_EQ(Shown("sx_in1_summary"), "Input 1: Audio over IP is off");
}

// Constant signals, since a busy machine makes gaps: a composite of one value is that value on both sides.
TEST_F(Sonaplex, TheCompositeKeepsItsLevelAndTheDecodedProgrammeIsTwelveDecibelsDown) {
    constexpr int kFrames = 96;
    constexpr int32_t kLevel = 1 << 22;
    Start(true);
    Take("mpx1_out_take", "239.200.0.1");
    Take("sx_mpx_in2_take", "239.200.0.1");
    Take("mpx1_dec_out_take", "239.192.0.2");
    Take("sx_in2_take", "239.192.0.2");
    ASSERT_TRUE(WaitUntil([&] { return Shown("mpx1_out_ch_status").ends_with("Awaiting Sync"); }));
    platform::SetTickOffsetForTest(20000);  // no clock comes

    const std::vector<int32_t> samples(4 * kFrames, kLevel);
    const int32_t* const row = samples.data();
    int32_t mpx = 0, decoded = 0;
    const auto isSteadyAt = [](const int32_t* block, double level) {
        return std::all_of(block, block + kFrames, [=](int32_t sample) { return std::abs(sample / level - 1) < 0.05; });
    };
    EXPECT_TRUE(WaitUntil([&] {
        platform::SleepMs(1);
        composite->ApplyDelay(&row, 4 * kFrames);
        sonaplex.ReadInputs(kFrames);
        if (isSteadyAt(sonaplex.GetMpxInput(1), kLevel)) ++mpx;
        if (isSteadyAt(sonaplex.GetInput(1)[1], kLevel / 4.0)) ++decoded;
        return mpx > 10 && decoded > 10;
    })) << mpx
        << " " << decoded << " " << sonaplex.GetInput(1)[1][0];
}

}  // namespace
