#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "newframeworklib/vis/data/NfSpectrumDescription.h"
#include "nfcommonlib/data/encodings/Serialize.h"
#include "nftcp/protocol/vis/NfTcpVisCommon.h"
#include "nftcp/protocol/vis/NfTcpVisDataCodec.h"

using testing::ElementsAre;
using Bytes = std::vector<uint8_t>;
using Words = std::vector<uint16_t>;
using Role = CNfTcpVisDataCodec::Role;

namespace {

struct CSpectrumStream : CNfVisData {
    explicit CSpectrumStream(int bins) : CNfVisData({.dataKind = kNfVisDataSpectrumKind, .dataLength = 2 * bins}, "s") {
        SetDescriptor(NfSpectrumDescription{.binCount = bins, .frameRate = 60}.Write());
    }
};

TEST(VisDataCodec, CapsBecomeOneSkipFactor) {
    const struct {
        const char* options;
        int bins, skip;
    } kCases[] = {
        {"fps_cap=20 kbps_cap=150", 512, 3}, {"fps_cap=15 kbps_cap=30", 1024, 8}, {"fps_cap=100", 512, 1}, {"", 512, 1},
        {"fps_cap=25 frameskip=1", 512, 4},  {"fps_cap=-1 kbps_cap=-1", 512, 1}};
    for (const auto& c : kCases) {
        CSpectrumStream stream(c.bins);
        EXPECT_EQ(CNfTcpVisDataCodec_ADPCM({.options = c.options}, stream, Role::Decoder).GetSkipFactor(), c.skip)
            << c.options;
        EXPECT_EQ(NfSpectrumDescription::Read(stream.GetDescriptor())->effectiveFrameRate,
                  c.skip > 1 ? 60.0F / c.skip : 0);
    }
}

// Worked by hand: a key frame leaves the step 876, and code 7 takes it to 1878.
TEST(VisDataCodec, GoldenFramesWithHeldPeaks) {
    CSpectrumStream stream(3);
    CNfTcpVisDataCodec_ADPCM encoder({.options = "fps_cap=30"}, stream, Role::Encoder);
    CNfTcpVisDataCodec_ADPCM decoder({.options = "fps_cap=30"}, stream, Role::Decoder);
    const struct {
        Words skipped, last;
        int item;
        Bytes coded;
        Words decoded;
    } kFrames[] = {
        {{9, 9, 9},
         {32768, 1000, 65000},
         201,
         {0, 0, 50, 0, 0xE8, 0x83, 50, 0, 0xE8, 0x7D, 50, 0},
         {32768, 1000, 65000}},
        {{40000, 0, 0}, {0, 500, 65535}, 202, {0x7A, 0x20}, {34301, 562, 65438}},
        {{0, 0, 0}, {40000, 562, 0}, 202, {0x70, 0xF0}, {37587, 562, 64045}},
    };
    for (const auto& frame : kFrames) {
        EXPECT_FALSE(encoder.Accumulate(NfTcpWordsToBytes(frame.skipped)));
        EXPECT_TRUE(encoder.Accumulate(NfTcpWordsToBytes(frame.last)));
        CSerialize out, in;
        encoder.Encode(out, NfTcpWordsToBytes(frame.last));
        in.Parse(out.GetWritten().data(), static_cast<int>(out.GetWritten().size()));
        EXPECT_EQ(in.GetId(), frame.item);
        EXPECT_EQ(Bytes(in.GetBlob().begin(), in.GetBlob().end()), frame.coded);
        EXPECT_FALSE(decoder.Decode(in.GetId(), in.GetBlob().subspan(1)));
        EXPECT_TRUE(decoder.Decode(in.GetId(), in.GetBlob()));
        EXPECT_EQ(NfTcpBytesToWords(decoder.DecodedData()), frame.decoded);
    }
}

}  // namespace
