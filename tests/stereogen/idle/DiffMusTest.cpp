#include <gtest/gtest.h>

#include "stereogen/base/ChainBlockRecord.h"
#include "stereogen/base/buffers/ScratchPool.h"
#include "stereogen/idle/modules/DiffMus.h"
#include "stereogen/idle/modules/stereo/ChannelLayout.h"

TEST(DiffMus, GivesWhatASectionRemoves) {
    ScratchPool pool;
    ChainBlockRecord block;
    block.pool = &pool;
    block.block_total = 100;
    DiffMus tap;
    tap.bind(block, 2);

    AlignedFloats audio(2 * ScratchPool::kRowFloats);
    float* const right = audio.data() + ScratchPool::kRowFloats;
    right[99] = 8;
    tap.end(audio.data(), 1);
    EXPECT_EQ(right[99], 8) << "no begin";

    tap.begin(audio.data(), false);
    tap.begin(audio.data(), true);
    right[99] = 5;
    tap.begin(audio.data(), true);
    tap.end(audio.data(), 1);
    EXPECT_EQ(right[99], 3);
    tap.end(audio.data(), 1);
    EXPECT_EQ(right[99], 3);
}

TEST(ChannelLayout, PairsAndRows) {
    const float pairs[] = {1, 3, 5, 9};
    AlignedFloats rows(2 * ScratchPool::kRowFloats);
    float back[4];
    deinterleave_pairs(pairs, rows.data(), 2, 2, 2);
    EXPECT_EQ(rows[1], 5);
    EXPECT_EQ(rows[ScratchPool::kRowFloats + 1], 9);
    interleave_pairs(rows.data(), back, 2, 2, 2);
    EXPECT_EQ(back[3], 9);

    deinterleave_pairs(pairs, rows.data(), 2, 1, 2);
    EXPECT_EQ(rows[1], 7);
    interleave_pairs(rows.data(), back, 2, 1, 2);
    EXPECT_EQ(back[1], 2);
}
