#include <gmock/gmock.h>

#include "nfcommonlib/data/encodings/Serialize.h"
#include "nfcommonlib/text/KeyValue.h"

using testing::ElementsAre;
using testing::ElementsAreArray;

namespace {

using Bytes = std::vector<uint8_t>;

// What a reader makes of a run: one text for each item, "error" when it ends with one. The bytes get a block of their
// own, so that the sanitizer sees any step beyond them.
std::vector<std::string> Read(const Bytes& bytes) {
    const auto block = std::make_unique<uint8_t[]>(bytes.size());
    std::ranges::copy(bytes, block.get());
    std::vector<std::string> items;
    CSerialize reader;
    for (reader.Parse(block.get(), static_cast<int>(bytes.size())); reader.HasItem(); reader.Next()) {
        std::string item = std::to_string(reader.GetId()) + "=";
        if (reader.GetState() == CSerialize::State::String) item += "'" + reader.GetString() + "'";
        if (reader.GetState() == CSerialize::State::Integer) item += std::to_string(reader.GetInteger());
        if (reader.GetState() == CSerialize::State::Blob) item += "blob" + std::to_string(reader.GetBlobLength());
        items.push_back(item);
    }
    if (reader.HasError()) items.push_back("error");
    return items;
}

}  // namespace

// Peers of all versions read these bytes.
TEST(Serialize, WritesTheGoldenBytes) {
    CSerialize inner, out;
    inner.Clear();
    inner.AddString(1920, "ab");
    out.Clear();
    out.AddInteger(5, kSerializeUInt8, 7);
    out.AddInteger(1, kSerializeInt8, -1);
    out.AddInteger(2, kSerializeInt16, -2);
    out.AddInteger(3, kSerializeUInt16, 0xFFFE);
    out.AddInt32(8192 + 4, 0x12345678);
    out.AddInteger(6, 0xC000, 1);  // no such type
    out.AddString(7, "");
    out.AddSerialize(8191, inner);
    const Bytes expected = {
        0x05, 0x40, 0x07,                                      //
        0x01, 0x20, 0xFF,                                      //
        0x02, 0x60, 0xFE, 0xFF,                                //
        0x03, 0x80, 0xFE, 0xFF,                                //
        0x04, 0xA0, 0x78, 0x56, 0x34, 0x12,                    //
        0x07, 0x00, 0x01, 0x00, 0x00, 0x00, 0x00,              //
        0xFF, 0xFF, 0x09, 0x00, 0x00, 0x00,                    // a blob with another run in it:
        0x80, 0x07, 0x03, 0x00, 0x00, 0x00, 0x61, 0x62, 0x00,  //
    };
    EXPECT_THAT(out.GetWritten(), ElementsAreArray(expected));
    EXPECT_THAT(Read(expected), ElementsAre("5=7", "1=-1", "2=-2", "3=65534", "4=305419896", "7=''", "8191=blob9"));
    EXPECT_THAT(Read(Bytes(expected.end() - 9, expected.end())), ElementsAre("1920='ab'"));

    // A run that was cut anywhere gives its whole items and never more.
    for (size_t length = 0; length < expected.size(); length++) {
        const auto items = Read(Bytes(expected.begin(), expected.begin() + static_cast<ptrdiff_t>(length)));
        EXPECT_LE(items.size(), 7u) << length;
    }
}

TEST(Serialize, StopsAtDamage) {
    const struct {
        const char* what;
        Bytes bytes;
        std::vector<std::string> expected;
    } cases[] = {
        {"nothing", {}, {}},
        {"half a tag", {0x05}, {"error"}},
        {"half an integer", {0x05, 0xA0, 0, 0}, {"error"}},
        {"undefined type", {0x01, 0x40, 9, 0x05, 0xC0, 0}, {"1=9", "error"}},
        {"string without its end", {0x05, 0x00, 2, 0, 0, 0, 'a', 'b'}, {"error"}},
        {"string of length 0", {0x05, 0x00, 0, 0, 0, 0}, {"error"}},
        {"string of negative length", {0x05, 0x00, 0xFF, 0xFF, 0xFF, 0xFF, 0}, {"error"}},
        {"string beyond the end", {0x05, 0x00, 0xFF, 0xFF, 0xFF, 0x7F, 0}, {"error"}},
        {"string with a zero inside", {0x05, 0x00, 4, 0, 0, 0, 'a', 0, 'b', 0}, {"5='a'"}},
        {"blob beyond the end", {0x05, 0xE0, 2, 0, 0, 0, 1}, {}},
        {"blob of negative length", {0x05, 0xE0, 0xFE, 0xFF, 0xFF, 0xFF, 1}, {}},
    };
    for (const auto& each : cases) EXPECT_EQ(Read(each.bytes), each.expected) << each.what;
}

TEST(Serialize, ReadsFieldsWithoutTags) {
    const Bytes bytes = {0xFE, 0xFF, 0xFF, 0xFF, 0x34, 0x12, 0xFF, 1, 2, 3};
    CSerialize reader;
    reader.SetData(bytes.data(), static_cast<int>(bytes.size()));
    reader.ReadRawInt32();
    EXPECT_EQ(reader.GetInteger(), -2);
    reader.ReadRawUInt16();
    EXPECT_EQ(reader.GetInteger(), 0x1234);
    reader.ReadRawByte();
    EXPECT_EQ(reader.GetInteger(), 255);
    EXPECT_EQ(reader.ReadRawBlock(4), nullptr);
    EXPECT_TRUE(reader.HasError());
    uint8_t rest[3] = {};
    reader.ReadRawBytes(rest, 3);
    EXPECT_THAT(rest, ElementsAre(1, 2, 3));
    EXPECT_EQ(reader.GetState(), CSerialize::State::End);
}

TEST(Serialize, KeyAndValueAreARunOfTheirOwn) {
    CSerialize out;
    SerializePair({"k", ""}, out);
    const uint8_t expected[] = {0xE8, 0x03, 2, 0, 0, 0, 'k', 0, 0xE9, 0x03, 1, 0, 0, 0, 0};
    EXPECT_THAT(out.GetWritten(), ElementsAreArray(expected));
}
