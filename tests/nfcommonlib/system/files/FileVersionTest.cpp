#include <gtest/gtest.h>

#include "nfcommonlib/data/encodings/Compression.h"
#include "nfcommonlib/system/files/FileVersion.h"
#include "nfcommonlib/text/Base64.h"
#include "support/TempFolder.h"

CORVEX_VERSION_NOTE("ProductVersion=4.2.0\0FileDescription=Test program");

namespace {

using FileVersion = CTempFolderTest;

// A Windows library whose resources were made by windres: German and English texts, German first.
constexpr char kLibrary[] =
    "eNrtVrtu1EAUPd4MIRuUKAXFdkwQRRpMgEgoFGiLBCXikRUbRRENcdZOsLJrR7YXKIGCmpLPoKCIkJD4gfzF9vABiOXMw4s3Fo8KiZWPdD0z"
    "d86cufdKHt0Hj99iCoCgDYfACQya*DNe0uYvfZzHh-rp4olz-3Rx*2mYyuMkPky8nux4URRncj*QST*SYSTXttqyF-uBOzc3e8VqtNYB-43A1d1r"
    "R7nuV7iXL9RqS3oxU7hwwVzr5POaiVvhnFpoQZOMeAXmtUeqLJ79OVk4I0uaq8ZloGEL0Kzhn8HNghcZbLQ2t1FyFtzbcwPfyzwbq7S86XGeCt0N"
    "Da9hc9K8mRLvs5ukSQc216a9c7bMQ4WJxNDiV*sKk4-87V3ie*IU-Gqd2zPX73arUlWoMMFwdOvRMK3dmN8xbUTJX2e-sMHZLpuEQeHxGDgr-O6g"
    "jSf8ruMRZ5vYwkOuN-m9y7nCJ-Hlu9GfoonR*DvccdSJNjIkCBHhkGohugioHOEAMTnvdHTLWKHd0uO*boNauEh-zl*jpehonWPqhTwb6TsUI0EP"
    "z*FxDNhqHeAbZxL3tCejL9I1maZei54YPvrUyphvwHU6UrvJbu06TVXkdSGuVT0G2v83OqvUMAbcZsfrkNEno1*K9uxJ4AbPqUoobOgYdjS3XDm*"
    "97pR3OauR2-KfW*sNufFe1EXA1H9L-8-fgCyfIV4";

}  // namespace

TEST_F(FileVersion, TextsOfOwnProgramsAndWindowsFiles) {
    CGetFileVersion version;
    ASSERT_TRUE(version.Load(platform::ProgramPath()));
    EXPECT_EQ(version.GetString("productversion"), "4.2.0");
    EXPECT_EQ(version.GetString("FileDescription"), "Test program");

    const std::vector<uint8_t> packed = DecodeBase64(kLibrary);
    ZlibUtility zlib;
    ASSERT_TRUE(zlib.Decompress(packed.data(), static_cast<int>(packed.size())));
    std::string library(zlib.GetOutput(), zlib.GetOutput() + zlib.GetOutputLength());
    ASSERT_TRUE(platform::WriteWholeFile("card.dll", library));
    ASSERT_TRUE(version.Load("card.dll"));
    EXPECT_EQ(version.GetString("ProductVersion"), "3.1.4");
    EXPECT_EQ(version.GetString("FileDescription"), "Firmware f\xFCr Karten");
    EXPECT_EQ(version.GetString("VuruFirmwareVersion"), "2.07");
    EXPECT_EQ(version.GetString("AtmelVersion"), "");

    CFileVersionInfo info;
    ASSERT_TRUE(info.Open("card.dll"));
    EXPECT_EQ(info.productVersion, (CFileVersionInfo::Version{3, 1, 4, 1}));
    EXPECT_EQ(info.fileDescription, "Firmware f\xFCr Karten");
    ASSERT_TRUE(info.Open(platform::ProgramPath()));
    EXPECT_EQ(info.productVersion, (CFileVersionInfo::Version{4, 2, 0, 0}));
    EXPECT_FALSE(info.Open("none.dll"));
    EXPECT_EQ(info.fileDescription, "");

    // Whatever a damaged file says, reading stays inside and ends.
    for (size_t i = 0; i < library.size(); i += 3) {
        std::string damaged = library.substr(0, i % 2 ? library.size() : i);
        if (i < damaged.size()) damaged[i] = static_cast<char>(0xFF);
        platform::CFile file;
        ASSERT_TRUE(file.Open("damaged.dll", platform::CFile::Mode::Write) && file.Write(damaged));
        (void)version.Load("damaged.dll");
        ASSERT_TRUE(platform::DeleteFile("damaged.dll"));
    }
    EXPECT_FALSE(version.Load("none.dll"));
    EXPECT_EQ(version.GetString("ProductVersion"), "");
}

TEST(Versions, AreComparedNumberByNumber) {
    EXPECT_LT(CompareVersions("3.4.0", "3.30.73"), 0);
    EXPECT_GT(CompareVersions("3.30.73.1", "3.30.73"), 0);
    EXPECT_EQ(CompareVersions("3.4", "3.04.0"), 0);
}
