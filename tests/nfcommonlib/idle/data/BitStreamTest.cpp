#include <gtest/gtest.h>

#include "nfcommonlib/idle/data/BitStream.h"

TEST(BitStream, FieldsCrossWordsAndComeBackFromBytes) {
    const std::pair<uint32_t, int> fields[] = {{0b101, 3},    {0b00011, 5},     {0xABC, 12},
                                               {0xDEF12, 20}, {0x80000001, 32}, {1, 1}};
    BitStreamWriter writer;
    writer.Init(8);
    for (const auto& [value, bits] : fields) writer.Write(bits < 32 ? value | ~0u << bits : value, bits);
    std::vector<uint8_t> bytes(10);
    ASSERT_EQ(writer.GetBytes(bytes.data()), 10);
    EXPECT_EQ(bytes, (std::vector<uint8_t>{0xA3, 0xAB, 0xCD, 0xEF, 0x12, 0x80, 0, 0, 1, 0x80}));

    bytes.back() = 0xFF;
    BitStreamReader reader;
    reader.SetData(bytes.data(), writer.GetBitCount());
    for (const auto& [value, bits] : fields) EXPECT_EQ(reader.Read(bits), value);
    EXPECT_EQ(reader.Read(32), 0u);
}
