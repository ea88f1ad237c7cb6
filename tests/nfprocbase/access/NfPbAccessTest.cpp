#include <gtest/gtest.h>

#include "newframeworklib/params/NfRights.h"
#include "nfprocbase/DemoHost.h"
#include "nftcpweb/WebTools.h"
#include "support/TempFolder.h"

namespace {

class NfPbAccess : public CTempFolderTest {
protected:
    void Write(const std::string& name, const std::string& text) {
        ASSERT_TRUE(platform::WriteWholeFile(folder_ + "/Corvex - " + name, text));
    }
    std::string Read(const std::string& name) {
        return platform::ReadWholeFile(folder_ + "/Corvex - " + name).value_or("(missing)");
    }
    CNfParameter& Find(const char* key) { return *host_.tree->FindParameterByName(key); }

    CDemoHost host_{folder_};
};

TEST_F(NfPbAccess, LevelsHavePasswordsAndAccessFilesOfTheirOwn) {
    Write("custom_access_levels.txt", "\r\n Studio Engineer , Eng\r\nIntern\r\nintern\r\nHTTP\r\n");
    Write("custom_studio_engineer_access.txt", "update_template\n0 /CVX/io/input_gain_db\n0 /no/such/one\nx\n");
    Write("custom_intern_access.txt", "\xEF\xBB\xBFWRITE_TEMPLATE\n0 /CVX/io/input_gain_db\n");
    host_.Start(0);

    EXPECT_EQ(Find("security_password").GetTitle().first.GetLongestText(), "Admin Password");
    const CNfParameter& password = Find("security_password_studio_engineer");
    EXPECT_EQ(password.GetTitle().first.Variants,
              (std::vector<std::string>{"Studio Engineer Password", "Studio Engineer\nPassword", "Eng Password",
                                        "Eng\nPassword", "Eng Pass", "Eng\nPass"}));
    EXPECT_EQ(password.groupTitle.first.GetIdentifier(), "nfpb_pwd_1");

    const CNfParameter& gain = Find("input_gain_db");
    EXPECT_TRUE(gain.MayChange(0));
    EXPECT_FALSE(gain.MayChange(1));
    EXPECT_TRUE(gain.MayChange(2));
    EXPECT_TRUE(
        Read("custom_studio_engineer_access.txt").starts_with("0 /CVX/io/input_gain_db\n1 /CVX/io/status_input\n"));
    EXPECT_TRUE(Read("custom_intern_access.txt").starts_with("1 /CVX/io/input_gain_db\n"));
    EXPECT_FALSE(Find("force_crash").MayChange(1));
    EXPECT_TRUE(password.MayChange(1));
    EXPECT_FALSE(password.MayChange(2));
    EXPECT_NE(Read("custom_intern_access.txt").find("0 /Sys/system_config/security_password\n"), std::string::npos);

    Find("security_password_intern").SetValueText(nullptr, "tea");
    EXPECT_EQ(host_.passwords, (std::vector<std::string>{"", "", "tea"}));
    EXPECT_EQ(host_.access.GetPasswords(), host_.passwords);
}

TEST_F(NfPbAccess, ADemandedPasswordGuardsTheWaysIn) {
    host_.Start(0);
    host_.access.DemandPassword();
    const auto areOpen = [this] {
        return Find("security_password").MayChange(kNfNoLogin) && Find("http_whitelist_3").MayChange(kNfNoLogin);
    };
    EXPECT_TRUE(areOpen()) << "else nobody could ever set one";
    Find("security_password").SetValueText(nullptr, "tea");
    EXPECT_FALSE(Find("security_password").MayChange(kNfNoLogin) || Find("http_whitelist_3").MayChange(kNfNoLogin));
    EXPECT_TRUE(Find("input_gain_db").MayChange(kNfNoLogin));
    Find("security_password").SetValueText(nullptr, "");
    EXPECT_TRUE(areOpen());
}

TEST_F(NfPbAccess, HttpFileHidesParameters) {
    Write("custom_http_access.txt", "0 /CVX/io/input_gain_db\n1 /CVX/io/status_input\n");
    host_.Start(0);
    EXPECT_FALSE(host_.http.IsParameterVisible(Find("input_gain_db")));
    EXPECT_TRUE(host_.http.IsParameterVisible(Find("status_input")));
    EXPECT_FALSE(host_.http.IsParameterVisible(Find("force_crash")));
}

TEST_F(NfPbAccess, WhitelistFollowsItsEntries) {
    host_.Start(0);
    const auto admits = [this](const char* address) {
        const uint32_t ip = ParseIpAddressMask(address);
        EXPECT_EQ(host_.http.IsAllowed(ip), GetIpWhitelist().IsAllowed(ip));
        return host_.http.IsAllowed(ip);
    };
    EXPECT_FALSE(admits("127.0.0.2"));
    EXPECT_FALSE(Find("http_whitelist_3").MayChange(1)) << "the way to the administrator's password";
    Find("http_whitelist_3").SetValueText(nullptr, "10.0.0.0/255.0.0.0");
    Find("http_whitelist_1").SetValueText(nullptr, "192.168.*.*");
    EXPECT_TRUE(admits("10.1.2.3"));
    EXPECT_TRUE(admits("192.168.7.7"));
    EXPECT_FALSE(admits("11.1.2.3"));
    Find("http_whitelist_3").SetValueText(nullptr, "10.0.0.300");
    EXPECT_FALSE(admits("10.1.2.3"));
    EXPECT_EQ(Find("http_port_label").GetValue(), host_.http.GetPort());

    const auto isAnsweredAs = [this](const std::string& name) {
        return Get(host_.http.GetPort(), "/ip", "Host: " + name + "\r\n").status == 200;
    };
    EXPECT_FALSE(isAnsweredAs("fm.radio.example"));
    EXPECT_FALSE(Find("http_names").MayChange(1));
    Find("http_names").SetValueText(nullptr, "fm.radio.example");
    EXPECT_TRUE(isAnsweredAs("fm.radio.example"));
}

}  // namespace
