#include "support/SignedFiles.h"
#include "support/TempFolder.h"

namespace {

using Signature = CTempFolderTest;

std::string FromHex(const std::string& digits) {
    std::string bytes;
    for (size_t i = 0; i < digits.size(); i += 2)
        bytes += static_cast<char>(std::stoi(digits.substr(i, 2), nullptr, 16));
    return bytes;
}

// RFC 8032, 7.1, test 2.
TEST_F(Signature, IsThatOfTheStandardAndCoversEveryByte) {
    const std::string file =
        update::Sign("\x72", FromHex("4ccd089b28ff96da9db6c346ec114e0f5b8a319f35aba624da8cf6ed4fb8a6fb")).value();
    EXPECT_EQ(file, "\x72" +
                        FromHex("92a009a9f0d4cab8720e820b5f642540a2b27b5416503f8fb3762223ebdb69da"
                                "085ac1e43e15996e458f3613d0f11d8c387b2eaeb4302aeeb00d291612bb0c00") +
                        "CVXSIGN1");
    std::string error;
    EXPECT_FALSE(update::CheckSignature(file, "key", error));
    EXPECT_EQ(error, "No update key installed");

    ASSERT_TRUE(
        platform::WriteWholeFile("key", FromHex("3d4017c3e843895a92b70aa74d1b7ebc9c982ccf2ec4968cc0cd55f12af4660c")));
    EXPECT_TRUE(update::CheckSignature(file, "key", error));
    for (size_t i = 0; i < file.size(); ++i) {
        std::string changed = file;
        changed[i] ^= 1;
        EXPECT_FALSE(update::CheckSignature(changed, "key", error)) << i;
        EXPECT_FALSE(update::CheckSignature(file.substr(i + 1), "key", error)) << i;
    }
}

TEST_F(Signature, PackageGivesItsPayloadBackAndNeverMoreThanItHolds) {
    const CSigner signer("key");
    const std::string payload(70000, 'x');
    EXPECT_EQ(update::GetPayload(signer.Sign(update::Pack("program", payload))), payload);
    EXPECT_EQ(update::GetPayload(signer.Sign("a program without a payload")), "");
}

}  // namespace
