#include <random>

#include <gtest/gtest.h>

#include "nfcommonlib/net/packages/Package.h"
#include "nfcommonlib/net/packages/PackageParser.h"
#include "nfcommonlib/net/packages/PackageReader.h"

namespace SimpleComm {
namespace {

using Bytes = std::vector<uint8_t>;

Bytes PayloadOf(size_t length) {
    Bytes bytes(length);
    for (size_t i = 0; i < length; ++i) bytes[i] = static_cast<uint8_t>(i * 7);
    return bytes;
}

Bytes FrameOf(CPackage& package, HeaderForm form) {
    const auto frame = package.GetFrame(form);
    return frame ? Bytes(frame->begin(), frame->end()) : Bytes();
}

TEST(Package, FramesAreThoseOnTheWire) {
    struct Case {
        HeaderForm form;
        int32_t type;
        size_t length;
        Bytes header;  // none: cannot be framed
    };
    constexpr auto kCompact = HeaderForm::Compact;
    constexpr auto kFixed = HeaderForm::Fixed;
    const std::vector<Case> cases = {
        {kCompact, 62, 0, {0x00, 0x3E}},
        {kCompact, 61, 300, {0xFF, 0x00, 0x01, 0x2C, 0x3D}},
        {kCompact, 1000, 4, {0x04, 0xFF, 0x00, 0x03, 0xE8}},
        {kCompact, 254, 254, {0xFE, 0xFE}},
        {kCompact, 255, 255, {0xFF, 0x00, 0x00, 0xFF, 0xFF, 0x00, 0x00, 0xFF}},
        {kCompact, 0xFFFFFF, 0, {0x00, 0xFF, 0xFF, 0xFF, 0xFF}},
        {kCompact, 0x1000000, 0, {}},
        {kCompact, -1, 0, {}},
        {kCompact, 1, 0x1000000, {}},
        {kFixed, 0x12345678, 4, {0x0C, 0x00, 0x00, 0x00, 0x78, 0x56, 0x34, 0x12}},
        {kFixed, -2, 32759, {0xFF, 0x7F, 0x00, 0x00, 0xFE, 0xFF, 0xFF, 0xFF}},
        {kFixed, 1, 32760, {}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(testing::Message() << c.type << ", " << c.length << " bytes");
        const Bytes payload = PayloadOf(c.length);
        CPackage package(c.type, payload);
        Bytes expected = c.header;
        if (!c.header.empty()) expected.insert(expected.end(), payload.begin(), payload.end());
        EXPECT_TRUE(FrameOf(package, c.form) == expected);
    }
}

TEST(Package, StreamMayBeCutAnywhere) {
    for (const HeaderForm form : {HeaderForm::Compact, HeaderForm::Fixed}) {
        Bytes stream;
        std::vector<std::pair<int32_t, size_t>> sent = {{62, 0}, {255, 255}, {1000, 5}, {7, 300}, {0xFFFFFF, 0}};
        for (const auto& [type, length] : sent) {
            CPackage package(type, PayloadOf(length));
            const Bytes frame = FrameOf(package, form);
            stream.insert(stream.end(), frame.begin(), frame.end());
        }
        for (size_t pieceBytes = 1; pieceBytes <= stream.size(); ++pieceBytes) {
            CPackageParser parser(form);
            for (size_t i = 0; i < stream.size(); i += pieceBytes) {
                parser.Feed(std::span(stream).subspan(i, std::min(pieceBytes, stream.size() - i)));
            }
            for (const auto& [type, length] : sent) {
                const auto package = parser.Pop();
                ASSERT_TRUE(package) << pieceBytes;
                EXPECT_EQ(package->type, type);
                const auto payload = package->GetPayload();
                EXPECT_TRUE(Bytes(payload.begin(), payload.end()) == PayloadOf(length));
            }
            EXPECT_FALSE(parser.Pop());
        }
    }
}

TEST(Package, ImpossibleOrTooLongOnesStopTheParser) {
    CPackageParser fixed(HeaderForm::Fixed);
    fixed.Feed(Bytes{8, 0, 0, 0, 5, 0, 0, 0, 7, 0, 0, 0, 5, 0, 0, 0});
    EXPECT_EQ(fixed.Pop()->type, 5);
    EXPECT_TRUE(fixed.IsStopped());
    fixed.Feed(Bytes{8, 0, 0, 0, 5, 0, 0, 0});
    EXPECT_FALSE(fixed.Pop());

    CPackageParser limited;
    limited.SetMaxPayload(10);
    limited.Feed(Bytes{11, 1});
    EXPECT_TRUE(limited.IsStopped());
}

TEST(Package, HandOverMovesTheBufferIntoTheCopy) {
    CPackage package(5, PayloadOf(2000));
    const uint8_t* const data = package.GetPayload().data();
    CPackage copy(package);
    EXPECT_NE(copy.GetPayload().data(), data);
    EXPECT_EQ(copy.GetPayloadSize(), 2000);
    package.SetHandOver(true);
    CPackage taken(package);
    EXPECT_EQ(taken.GetPayload().data(), data);
    EXPECT_EQ(taken.type, 5);
    EXPECT_EQ(package.GetPayloadSize(), 0);
}

TEST(Package, ReadingPastTheEndYieldsZeros) {
    CPackage package(1);
    package.AppendU32(0x01020304);
    package.Append(Bytes{0xAA, 0xBB, 0xCC, 0xDD, 0xEE, 0xFF});
    CPackageReader reader(package);
    EXPECT_EQ(reader.ReadU32(), 0x01020304u);
    EXPECT_EQ(reader.ReadU16(), 0xAABB);
    EXPECT_EQ(reader.ReadByte(), 0xCC);
    EXPECT_EQ(reader.GetRemaining(), 3);
    EXPECT_EQ(reader.ReadU32(), 0u);
    EXPECT_EQ(reader.GetRemaining(), 0);
    Bytes rest = {1, 2};
    reader.ReadBytes(rest);
    EXPECT_EQ(rest, (Bytes{0, 0}));
}

// Damaged streams must neither read foreign memory nor reserve what they only announce.
TEST(Package, RandomStreamsAreHarmless) {
    std::mt19937 random(1);
    for (int round = 0; round < 2000; ++round) {
        const HeaderForm form = round % 2 == 0 ? HeaderForm::Compact : HeaderForm::Fixed;
        CPackageParser parser(form);
        for (int i = 0; i < 10; ++i) {
            Bytes piece(random() % 64);
            for (uint8_t& byte : piece) byte = static_cast<uint8_t>(random() % 3 == 0 ? 255 : random() % 20);
            parser.Feed(piece);
            while (const auto package = parser.Pop()) {
                const CPackage fromFrame(package->GetPayload());
                CPackageReader reader(fromFrame);
                reader.ReadU32();
                EXPECT_LE(package->GetPayloadSize(), 640);
            }
        }
    }
}

}  // namespace
}  // namespace SimpleComm
