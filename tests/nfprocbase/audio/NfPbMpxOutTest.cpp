#include "nfaudioout/monitor/MonitorBench.h"
#include "nfprocbase/audio/NfPbMpxOut.h"

namespace {

class MpxOutput : public testing::Test, public CMonitorTree {
protected:
    static constexpr int32_t kOwn = 5;

    void Start(const char* stored) {
        Store("mpx_out_select", stored);
        output_.Init({.tree = &tree, .key = "mpx_out_select", .usesResampler = false});
        output_.AddOwnSource(own_);
        EXPECT_FALSE(Find("mpx_out_select")->Has(NfFlag::Visible));
        output_.AddSource(input_);
        output_.AddSource(AddSet("stereo", eNfAudioSet_Stereo));
        EXPECT_TRUE(Find("mpx_out_select")->Has(NfFlag::Visible));
        tree.Finalize();
    }
    ~MpxOutput() override { tree.Destroy(); }
    int32_t Take() {
        std::vector<int32_t> block(1024, kOwn);
        output_.GetBlock(block.data(), 1024);
        return block.back();
    }

    CNfAudioSet& input_ = AddSet("input", eNfAudioSet_MPX, 192000);
    CNfAudioSet& own_ = AddSet("own", eNfAudioSet_MPX, 192000);
    CNfPbMpxOut output_;
};

}  // namespace

TEST_F(MpxOutput, SendsItsOwnCompositeUnlessAnotherIsChosen) {
    Start("gone");
    EXPECT_EQ(Take(), kOwn);
    EXPECT_FALSE(own_.IsInUse());
    Set("mpx_out_select", "input");
    for (const int32_t level : {1, 2, 3}) {
        Push(input_, {level}, 1024);
        EXPECT_EQ(Take(), level == 1 ? 0 : level) << "without delay, once both sides know each other";
    }
    Set("mpx_out_select", "stereo");
    EXPECT_EQ(Take(), 0);
    Find("mpx_out_select")->SetValue(nullptr, 99, NF_CLIENT);
    EXPECT_EQ(Take(), kOwn);
}

TEST_F(MpxOutput, BridgesTheBurstsOfANetworkThread) {
    Start("input");
    CSteppedThread network;
    int gaps = 0;
    for (int block = 0; block < 400; ++block) {
        const bool isDue = block % 10 == (block / 10 % 3);  // up to two blocks late
        for (int i = 0; isDue && i < 2; ++i) network.Run([&] { Push(input_, {9}, 5120); });
        if (Take() != 9 && block > 30) ++gaps;
    }
    EXPECT_EQ(gaps, 0);
}
