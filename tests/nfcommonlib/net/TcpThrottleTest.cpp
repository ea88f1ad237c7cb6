#include <vector>

#include <gtest/gtest.h>

#include "nfcommonlib/net/TcpThrottle.h"
#include "platform/threads/Event.h"

namespace {

// Sizes of the pieces when a piece loses the bytes above the limit.
std::vector<int> PiecesOf(size_t length, int acceptedPerSend = 0x7FFFFFFF) {
    const std::vector<uint8_t> data(length);
    std::vector<int> pieces;
    for (TcpThrottleCursor cursor(data); cursor.Next();) {
        pieces.push_back(cursor.Chunk());
        cursor.Advance(std::min(cursor.Chunk(), acceptedPerSend));
    }
    return pieces;
}

TEST(TcpThrottle, CutsLongSendsIntoPieces) {
    EXPECT_EQ(PiecesOf(5000), (std::vector<int>{5000}));
    platform::CEvent event(platform::ResetMode::Manual, true);
    SetTcpThrottle(&event, 512, 2048, 1, true);
    EXPECT_EQ(PiecesOf(5000), (std::vector<int>{2048, 2048, 904}));
    EXPECT_EQ(PiecesOf(3000, 1000), (std::vector<int>{2048, 2000, 1000}));
    EXPECT_EQ(PiecesOf(511), (std::vector<int>{511}));
    EnableTcpThrottle(false);
    EXPECT_EQ(PiecesOf(5000), (std::vector<int>{5000}));
    SetTcpThrottle(nullptr, 512, 2048, 1, true);
    EXPECT_EQ(PiecesOf(5000), (std::vector<int>{5000}));
    SetTcpThrottle(nullptr, 0x7FFFFFFF, 0, 1, false);
}

}  // namespace
