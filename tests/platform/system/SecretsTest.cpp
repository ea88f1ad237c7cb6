#include <cstdlib>
#include <filesystem>

#include <gtest/gtest.h>

#include "platform/system/Secrets.h"
#include "support/TempFolder.h"

using namespace platform;

namespace {

class Secrets : public CTempFolderTest {
protected:
    Secrets() { UseInstallation("one"); }
    ~Secrets() override { unsetenv("XDG_DATA_HOME"); }
    void UseInstallation(const std::string& name) { setenv("XDG_DATA_HOME", (folder_ + "/" + name).c_str(), 1); }
};

}  // namespace

TEST_F(Secrets, OnlyThisInstallationReadsThem) {
    const std::string secret("pass=\"w\xF6rd\"\0x", 13);
    const auto sealed = ProtectText(secret);
    ASSERT_TRUE(sealed && IsProtectedText(*sealed));
    EXPECT_EQ(sealed->find("w\xF6rd"), std::string::npos);
    EXPECT_NE(ProtectText(secret), sealed) << "equal passwords must not show";
    EXPECT_EQ(UnprotectText(*sealed), secret);
    EXPECT_EQ(std::filesystem::status(folder_ + "/one/corvex/installation.key").permissions(),
              std::filesystem::perms(0600));

    std::string damaged = *sealed;
    damaged[20] = damaged[20] == 'A' ? 'B' : 'A';
    for (const std::string& text : {damaged, std::string("sealed1:"), std::string("clear"), sealed->substr(0, 30)}) {
        EXPECT_FALSE(UnprotectText(text)) << text;
    }
    UseInstallation("two");
    EXPECT_FALSE(UnprotectText(*sealed));
}
