#include <gmock/gmock.h>

#include "nfcommonlib/idle/data/ChunkSplitter.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// The lengths of the pieces, which must follow each other without a gap.
std::vector<int> Split(int total, int maximum, bool exact = false) {
    CChunkSplitter pieces;
    pieces.Init(total, maximum, exact);
    std::vector<int> lengths;
    for (int end = 0; pieces.Next(); end += pieces.GetLength()) {
        EXPECT_EQ(pieces.GetStart(), end);
        lengths.push_back(pieces.GetLength());
    }
    return lengths;
}

}  // namespace

TEST(ChunkSplitter, PiecesAreNearlyEqualAndFillTheBlock) {
    EXPECT_THAT(Split(1000, 256), ElementsAre(250, 250, 250, 250));
    EXPECT_THAT(Split(512, 256), ElementsAre(256, 256));
    EXPECT_THAT(Split(100, 256), ElementsAre(100));
    EXPECT_THAT(Split(10, 3), ElementsAre(2, 3, 2, 3));
    EXPECT_THAT(Split(0, 256), IsEmpty());
}

TEST(ChunkSplitter, ExactPiecesAreEqualOrThereAreNone) {
    EXPECT_THAT(Split(999, 256, true), ElementsAre(333, 333, 333));
    EXPECT_THAT(Split(1000, 256, true), IsEmpty());
    EXPECT_THAT(Split(100, 256, true), IsEmpty());
}
