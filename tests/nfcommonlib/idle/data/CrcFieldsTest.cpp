#include <string>
#include <vector>

#include <gtest/gtest.h>

#include "nfcommonlib/idle/data/CrcFields.h"

namespace {

std::vector<uint8_t> Bytes(const std::string& text) {
    return {text.begin(), text.end()};
}

// zlib gives 0x4DCB6116 for "headtail".
TEST(CrcFields, ProtectTheRestOfTheirBuffer) {
    std::vector<uint8_t> text = Bytes("head..........tail"), binary = Bytes("head....tail");
    ASSERT_EQ(WriteCrcHex(text, 5, 10), kCrcOk);
    ASSERT_EQ(WriteCrcBytes(binary, 4), kCrcOk);
    EXPECT_EQ(text, Bytes("head004DCB6116tail"));
    EXPECT_EQ(binary, Bytes("head\x16\x61\xCB\x4Dtail"));
    EXPECT_EQ(CheckCrcHex(text, 5, 10), kCrcOk);
    EXPECT_EQ(CheckCrcBytes(binary, 4), kCrcOk);

    text.back() = binary.front() = 'x';
    EXPECT_EQ(CheckCrcHex(text, 5, 10), kCrcWrong);
    EXPECT_EQ(CheckCrcBytes(binary, 4), kCrcWrong);
}

TEST(CrcFields, RefuseFieldsThatDoNotFit) {
    std::vector<uint8_t> buffer(12);
    EXPECT_EQ(WriteCrcHex(buffer, 1, 7), kCrcWrong);
    EXPECT_EQ(WriteCrcHex(buffer, 1, 100), kCrcTooManyDigits);
    EXPECT_EQ(WriteCrcHex(buffer, 6, 8), kCrcFieldOutside);
    EXPECT_EQ(WriteCrcHex(buffer, 0, 8), kCrcFieldOutside);
    EXPECT_EQ(WriteCrcBytes(buffer, 9), kCrcFieldOutside);
    EXPECT_EQ(CheckCrcBytes(buffer, -1), kCrcWrong);
    EXPECT_EQ(buffer, std::vector<uint8_t>(12));
}

}  // namespace
