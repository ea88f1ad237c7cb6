#include "corvex/CorvexAudioSets.h"
#include "corvex/CorvexLoudness.h"
#include "corvexlib/Corvex_Trevo.h"
#include "corvexlib/processor/ProcessorBench.h"
#include "support/AllocationCounter.h"

namespace {

class Loudness : public testing::Test, public CProcessorTree {
protected:
    Loudness() {
        builder.usesVisualisation = true;
        sets_.Create(builder, kRate, false);
        loudness_.Declare(builder, kRate, sets_.GetComposite());
        builder.Finalize();
        builder.StopVis();
    }
    ~Loudness() override { builder.Stop(); }

    // Mono, so that the composite is the programme itself; composite and input at levels of their own.
    void Play(double seconds, double inputDbfs, double compositeDbfs) {
        const auto wave =
            signals::Sine(4 * kBlock, 1000, 4 * kRate, kFullModulation * std::pow(10, compositeDbfs / 20));
        const std::vector<int32_t> composite = signals::ToInt(wave);
        PlayTone(seconds, 1000, inputDbfs, [&](auto rows, int frames) {
            allocations_ -= AllocationCount();
            loudness_.WatchSource(rows, frames);
            loudness_.MeasureInput(rows, frames);
            loudness_.SetCompositeLevel(compositeLevel_);
            sets_.PushOutputs(rows, composite.data(), frames);
            allocations_ += AllocationCount();
        });
        loudness_.UpdateStatus(platform::TickCount());
    }
    std::string Text(const char* key) {
        CStringAbbr title;
        Get(key).GetTitleWithValue(title);
        return title.GetLongestText();
    }

    CCorvexAudioSets sets_;
    CCorvexLoudness loudness_;
    float compositeLevel_ = 1;
    long allocations_ = 0;
};

}  // namespace

TEST_F(Loudness, IsMeasuredSinceTheResetForInputAndComposite) {
    EXPECT_EQ(Text("loudness_in"), "Input Integrated: --");
    Play(10, -33, -18);
    Play(10, -23, -8);
    const struct {
        const char* key;
        double value;
    } kLevels[] = {{"loudness_in", -25.6},  {"loudness_in_range", 10},  {"loudness_in_peak", -23},
                   {"loudness_mpx", -10.6}, {"loudness_mpx_range", 10}, {"loudness_mpx_peak", -8}};
    for (const auto& level : kLevels) EXPECT_NEAR(Get(level.key).GetFloatValue(), level.value, 0.4) << level.key;

    Get("loudness_reset").TriggerCommand(nullptr);
    loudness_.UpdateStatus(platform::TickCount());
    for (const auto& level : kLevels) EXPECT_NE(Text(level.key).find(": --"), std::string::npos) << level.key;
    compositeLevel_ = 0.5F;  // which is no matter of the programme
    Play(8, -40, -18.02);
    EXPECT_NEAR(Get("loudness_in").GetFloatValue(), -40, 0.11);
    EXPECT_NEAR(Get("loudness_in_peak").GetFloatValue(), -40, 0.4) << "the peaks before the reset are forgotten";
    EXPECT_NEAR(Get("loudness_mpx").GetFloatValue(), -12, 0.11);

    Get("loudness_reset").TriggerCommand(nullptr);
    compositeLevel_ = 0.25F;
    Play(0.005, -40, -18.02);  // one block, which begins at the old level
    EXPECT_NEAR(Get("loudness_mpx_peak").GetFloatValue(), -12, 0.4);
    EXPECT_EQ(allocations_, 0);
}

TEST_F(Loudness, AClippingSourceLightsTheLampForTwoSeconds) {
    Play(0.1, -0.1, -10);
    EXPECT_EQ(Text("loudness_over"), "Input Level: OK");
    Play(0.1, 0.1, -10);
    EXPECT_EQ(Text("loudness_over"), "Input Level: Over");
    loudness_.UpdateStatus(platform::TickCount() + 1500);
    EXPECT_EQ(Text("loudness_over"), "Input Level: Over");
    loudness_.UpdateStatus(platform::TickCount() + 2100);
    EXPECT_EQ(Text("loudness_over"), "Input Level: OK");
}
