#include <cmath>
#include <numbers>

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

TEST_F(MpxOutput, HearsNoProgrammeInPilotAndRds) {
    Start("input");
    auto measure = [this, time = 0](double programme) mutable {
        for (int block = 0; block < 4 * 192; ++block) {
            int32_t composite[1000];
            for (int32_t& sample : composite) {
                const double phase = 2 * std::numbers::pi * 1000 * (time++ % 192) / 192000;  // of 1 kHz
                const double sum =
                    0.09 * std::sin(19 * phase) + 0.07 * std::sin(57 * phase + 0.7) * std::sin(2 * phase);
                sample = static_cast<int32_t>(8126464 * (sum + programme * std::sin(phase)));
            }
            const int32_t* const row = composite;
            input_.ApplyDelay(&row, 1000);
            output_.GetBlock(composite, 1000);
        }
        return output_.GetLoudnessLufs();
    };
    EXPECT_LT(measure(0), -60);
    EXPECT_GT(measure(0.01), -50);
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
