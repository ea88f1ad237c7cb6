#include <gmock/gmock.h>

#include "nfcommonlib/idle/system/WholeFiles.h"
#include "nfdraw/ReadPNG.h"
#include "nfdraw/idle/WritePNG.h"
#include "support/TempFolder.h"
#include "support/TextPictures.h"

namespace nfdraw {
namespace {

std::string PngOf(const std::string& chunksInHex) {
    const std::string hex = "89504e470d0a1a0a0000000d49484452" + chunksInHex + "0000000049454e44ae426082";
    std::string bytes;
    for (size_t at = 0; at < hex.size(); at += 2) bytes += static_cast<char>(std::stoi(hex.substr(at, 2), nullptr, 16));
    return bytes;
}

// Three pixels each, written by ImageMagick.
const struct {
    const char* kind;
    std::string png;
    std::vector<Pixel> pixels;
} kSamples[] = {
    {"palette with transparency",
     PngOf("000000030000000108030000002c3ee48600000009504c54450080ffff0000112233a32c63970000000174524e530040e6d866"
           "0000000c4944415408d7636064600200000900049604ef27"),
     {0xFFFF0000, 0x000080FF, 0xFF112233}},
    {"16 bits with alpha, interlaced",
     PngOf("000000030000000110060000013c77f861000000204944415408d705c10101003008c0202a58e1152c68f31d149499f7760b77"
           "c507862b09c5617046c8"),
     {0xFFFF0000, 0x000080FF, 0xFF112233}},
    {"grey of one bit",
     PngOf("00000003000000010100000000339b29190000000a4944415408d7637000000042004183b9ecad"),
     {0xFF000000, 0xFFFFFFFF, 0xFF000000}},
    {"grey with alpha",
     PngOf("00000003000000010804000000b1e9dc3f0000000f4944415408d76334fb6fceb8e93f00098f03208fea50e6"),
     {0xFF363636, 0x006D6D6D, 0xFF1F1F1F}},
    {"colour without alpha",
     PngOf("00000003000000010802000000948283e3000000124944415408d763f8cfc0c0d0f05f50c91800102702e59aa412d5"),
     {0xFFFF0000, 0xFF0080FF, 0xFF112233}},
};

using Png = CTempFolderTest;

TEST_F(Png, EveryColourTypeBecomesBgra) {
    for (const auto& sample : kSamples) {
        CReadPNG reader;
        ASSERT_TRUE(reader.LoadFromMemory(sample.png)) << sample.kind;
        EXPECT_THAT(reader.GetBitmap().GetBits(), testing::ElementsAreArray(sample.pixels)) << sample.kind;
    }
}

TEST_F(Png, ACutFileLeavesTheLastPicture) {
    constexpr size_t kBytesAfterThePixels = 16;
    CReadPNG reader;
    ASSERT_TRUE(reader.LoadFromMemory(kSamples[2].png));
    for (size_t size = 0; size < kSamples[0].png.size() - kBytesAfterThePixels; ++size)
        EXPECT_FALSE(reader.LoadFromMemory(kSamples[0].png.substr(0, size))) << size;
    EXPECT_THAT(reader.GetBitmap().GetBits(), testing::ElementsAreArray(kSamples[2].pixels));
}

TEST_F(Png, WhatIsWrittenIsReadBackOpaqueUnlessItIsTooLarge) {
    const std::string path = folder_ + "/picture.png";
    for (const int width : {CReadPNG::kMaxSidePixels, CReadPNG::kMaxSidePixels + 1}) {
        ASSERT_EQ(CWritePNG::Write(path, FilledBitmap({width, 2}, 0x00102030)), CWritePNG::Result::Written);
        std::string png;
        ASSERT_TRUE(ReadFileToString(path, 1 << 20, png));
        CReadPNG reader;
        EXPECT_EQ(reader.LoadFromMemory(png) && SamePixels(reader.GetBitmap(), FilledBitmap({width, 2}, 0xFF102030)),
                  width == CReadPNG::kMaxSidePixels);
    }
    EXPECT_EQ(CWritePNG::Write(path + "/below-a-file.png", FilledBitmap({1, 1}, 0)), CWritePNG::Result::FileFailed);
    EXPECT_EQ(CWritePNG::Write(path, {}), CWritePNG::Result::EncodingFailed);
}

}  // namespace
}  // namespace nfdraw
