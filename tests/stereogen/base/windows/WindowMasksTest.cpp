#include <algorithm>
#include <cmath>
#include <vector>

#include <gtest/gtest.h>

#include "stereogen/base/ChainBlockRecord.h"
#include "stereogen/base/buffers/ScratchPool.h"
#include "stereogen/base/windows/WindowMasks.h"
#include "stereogen/base/windows/Windows.h"

namespace {

struct Stage {
    int order, total, overlap;
    const char* what;
};

const Stage kStages[] = {
    {12, 4096, 2048, "chain"},
    {12, 5120, 2560, "input at 48 kHz"},
    {12, 4704, 2352, "input at 44.1 kHz"},
    {14, 20480, 10240, "composite at 192 kHz"},
    {12, 4096, 1024, "a quarter of overlap"},
    {12, 4096, 3072, "three quarters of overlap"},
    {12, 4096, 2560, "uneven overlap"},
    {8, 256, 128, "short frame"},
};

class WindowMasksTest : public testing::TestWithParam<Stage> {
protected:
    ChainBlockRecord Record(WindowMasks& masks) {
        ChainBlockRecord record;
        record.window_masks = &masks;
        record.pool = &pool_;
        const auto [order, total, overlap, what] = GetParam();
        EXPECT_TRUE(record.configure(order, total, overlap, 1, 48000, false));
        return record;
    }

    ScratchPool pool_;
};

}  // namespace

TEST_P(WindowMasksTest, FramesAddUpToOne) {
    for (const auto kind : {WindowMasks::Kind::full, WindowMasks::Kind::small}) {
        WindowMasks masks(kind, 25088);
        const ChainBlockRecord record = Record(masks);
        const int n = record.block_total;
        double worst = 0;
        for (int i = 0; i < record.hop; ++i) {
            double sum = 0;
            for (int j = i; j < n; j += record.hop) sum += double{masks.window[j]} * masks.shape_over_window[j];
            worst = std::max(worst, std::abs(sum - 1));
        }
        EXPECT_LT(worst, 5e-7) << GetParam().what;
    }
}

TEST_P(WindowMasksTest, OverlapGainMakesUpForTheEndOfAFrame) {
    WindowMasks masks(WindowMasks::Kind::full, 25088);
    const ChainBlockRecord record = Record(masks);
    const int n = record.block_total, hop = record.hop;
    const auto weight = [&](int i) { return i < n ? masks.window[i] * masks.shape_over_window[i] : 0; };
    for (int i = n - record.overlap_count; i < n; ++i) {
        const float sum = weight(i) + (record.overlap_flag ? weight(i + hop) + weight(i + 2 * hop) : 0);
        ASSERT_NEAR(masks.overlap_gain[i] * sum, 1, 1e-5) << GetParam().what << ", sample " << i;
        ASSERT_LE(masks.overlap_gain_soft[i], masks.overlap_gain[i]);
        ASSERT_NEAR(masks.inv_window_raw[i] * masks.window[i], 1, 1e-5);
    }
    EXPECT_EQ(masks.overlap_gain[0], 1);
}

INSTANTIATE_TEST_SUITE_P(Geometries, WindowMasksTest, testing::ValuesIn(kStages));

TEST(WindowMasks, RebuildsOnlyForANewGeometry) {
    ScratchPool pool;
    WindowMasks masks(WindowMasks::Kind::full, 4096);
    ChainBlockRecord record;
    record.window_masks = &masks;
    record.pool = &pool;
    ASSERT_TRUE(record.configure(12, 4096, 2048, 1, 38400, false));
    const float middle = masks.window[2048];
    masks.window[2048] = 7;
    ASSERT_TRUE(record.configure(12, 4096, 2048, 1, 38400, false));
    EXPECT_EQ(masks.window[2048], 7);
    ASSERT_TRUE(record.configure(12, 4096, 2048, 1, 38400, true));
    EXPECT_EQ(masks.window[2048], middle);
    // 64 samples with the wide switch, of which the outer half stands at the centre's level.
    EXPECT_NEAR(masks.window_edged[31], 1, 1e-3);
    EXPECT_EQ(masks.window_edged[64], masks.window[64]);

    ASSERT_TRUE(pool.claimbigf("somebody else", 0, 6));
    EXPECT_FALSE(record.configure(12, 4096, 1024, 1, 38400, true)) << "no memory for new masks";
    pool.releasebigf("somebody else", 0, 6);
    EXPECT_TRUE(record.configure(12, 4096, 1024, 1, 38400, true));

    EXPECT_FALSE(record.configure(13, 8192, 4096, 1, 38400, false)) << "longer than the arrays";
    EXPECT_EQ(record.block_total, 4096);
}

TEST(Windows, HaveTheirShapes) {
    std::vector<float> w(8);
    fade_window(w.data(), 8, 2);
    const float expected[] = {0.146447f, 0.853553f, 1, 1, 1, 1, 0.853553f, 0.146447f};
    for (int i = 0; i < 8; ++i) EXPECT_NEAR(w[i], expected[i], 1e-6) << i;
    crossfade_window(w.data(), 8, 1, false);
    EXPECT_EQ(w, std::vector<float>(8, 1.0f));

    std::vector<float> frame(100);
    crossfade_window(frame.data(), 100, 20, false);
    for (int k = 0; k < 20; ++k) EXPECT_NEAR(frame[k] + frame[80 + k], 1, 1e-6) << k;
    EXPECT_NEAR(frame[5], 0.082961, 1e-6);
    EXPECT_EQ(frame[20], 1);
}
