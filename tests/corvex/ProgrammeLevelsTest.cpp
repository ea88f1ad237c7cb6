#include <algorithm>
#include <cstdlib>
#include <string>
#include <utility>
#include <vector>

#include <gtest/gtest.h>

#include "corvex/CorvexOutput.h"
#include "corvex/input/InputConditioner.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfCoreDescriptor.h"

namespace {

int32_t LargestStep(int32_t last, const std::vector<int32_t>& samples) {
    int32_t largest = 0;
    for (const int32_t sample : samples) largest = std::max(largest, std::abs(sample - std::exchange(last, sample)));
    return largest;
}

TEST(ProgrammeLevels, EachSettingIsHeard) {
    CNfBuilder tree;
    tree.SetContext({.instance = 0, .core = 0});
    CInputConditioner input;
    CCorvexOutput output;
    input.Declare(tree, 48000);
    output.Declare(tree);
    tree.usesVisualisation = false;
    tree.Finalize();

    constexpr int kLeft = 800000, kRight = 200000, kComposite = 1000000;
    struct Case {
        const char* key;
        const char* value;
        double left, right, composite;  // factors of the left channel, of it again, and of the composite
    };
    const Case cases[] = {
        {"input_channel_mode", "1", 1, 1, 1},
        {"input_channel_mode", "2", 0.25, 0.25, 1},
        {"input_channel_mode", "3", 0.625, 0.625, 1},
        {"input_channel_mode", "4", 0.25, 1, 1},
        {"input_channel_mode", "7", 1, 0.25, 1},  // what no page offers
        {"input_channel_mode", "0", 1, 0.25, 1},
        {"input_gain_db", "6", 1.9953, 0.4988, 1},
        {"input_gain_db", "24", 15.8489, 3.9622, 1},  // left is above full scale, and stays so
        {"input_gain_db", "0", 1, 0.25, 1},
        {"output_gain_db", "-20", 0.1, 0.025, 1},
        {"output_gain_db", "0", 1, 0.25, 1},
        {"output_mute", "1", 0, 0, 1},
        {"output_mute", "0", 1, 0.25, 1},
        {"mpx_out_level", "-6", 1, 0.25, 0.5012},
    };
    std::vector<int32_t> left(1, kLeft), right, composite(1, kComposite);
    for (const Case& c : cases) {
        CNfParameter* const parameter = tree.FindParameter(0, 0, c.key);
        ASSERT_TRUE(parameter) << c.key;
        parameter->SetValueText(nullptr, c.value, NF_CLIENT);
        constexpr int kFrames = 1024;
        int32_t largestStep = 0;
        for (int block = 0; block < 100; ++block) {  // gains change slowly
            const int32_t lastLeft = left.back(), lastComposite = composite.back();
            left.assign(kFrames, kLeft);
            right.assign(kFrames, kRight);
            composite.assign(kFrames, kComposite);
            int32_t* const rows[] = {left.data(), right.data()};
            input.Process(rows, kFrames, false);
            output.ProcessProgramme(rows, kFrames);
            output.ProcessComposite(composite.data(), kFrames);
            largestStep = std::max({largestStep, LargestStep(lastLeft, left), LargestStep(lastComposite, composite)});
        }
        const std::string what = std::string(c.key) + " " + c.value;
        EXPECT_LT(largestStep, kLeft / 50) << what << " clicks";
        EXPECT_NEAR(left.back(), c.left * kLeft, kLeft * 0.005) << what;
        EXPECT_NEAR(right.back(), c.right * kLeft, kLeft * 0.005) << what;
        EXPECT_NEAR(composite.back(), c.composite * kComposite, 100) << what;
    }
    tree.Stop();  // its notices go to the blocks, which end first
}

// The first change after a preset was loaded makes the backup, and that change may be the end of a pause.
TEST(ProgrammeLevels, BackupPresetDoesNotMuteTheStation) {
    CNfBuilder tree;
    tree.SetContext({.instance = 0, .core = 0});
    CCorvexOutput output;
    CNfTableDeclarer(tree, nullptr).Declare(NfPresetName("Day"));
    output.Declare(tree);
    tree.usesVisualisation = false;
    tree.Finalize();
    CNfParameter &mute = *tree.FindParameter(0, 0, "output_mute"), &gain = *tree.FindParameter(0, 0, "output_gain_db");

    mute.SetValue(nullptr, 1, NF_CLIENT);
    tree.FindParameter(0, 0, "presetname")->SetValueText(nullptr, "Night");  // as loading one does
    mute.SetValue(nullptr, 0, NF_CLIENT);
    gain.SetValue(nullptr, -200, NF_CLIENT);
    tree.FindCoreDescriptor(0, 0)->RecallBackup();
    EXPECT_EQ(gain.GetValue(), 0);
    EXPECT_EQ(mute.GetValue(), 0);
    tree.Stop();
}

}  // namespace
