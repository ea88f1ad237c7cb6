#include <gtest/gtest.h>

#include "nfprocbase/DemoHost.h"
#include "platform/threads/Clock.h"
#include "support/TempFolder.h"

namespace {

class NfPbConfig : public CTempFolderTest {
protected:
    NfPbConfig() { host_.Start(0); }
    ~NfPbConfig() override {
        host_.Stop();
        platform::SetTickOffsetForTest(0);
    }

    std::string Read(const char* name) { return platform::ReadWholeFile(folder_ + "/" + name).value_or("(missing)"); }
    std::string ReadSettings() { return Read("Corvex - Processing.ini"); }
    CNfParameter& Find(const char* key) { return *host_.tree->FindParameterByName(key); }
    void SetConfig(const char* key, const char* value) {
        host_.config->GetBuilder()->FindParameterByName(key)->SetValueText(nullptr, value, NF_CLIENT);
    }
    // The maintenance timer a while later.
    bool FlushAfter(uint32_t ms) {
        platform::SetTickOffsetForTest(offset_ += ms);
        return host_.config->FlushConfig(false);
    }

    uint32_t offset_ = 0;
    CDemoHost host_{folder_};
};

TEST_F(NfPbConfig, ChangesReachTheDiskAfterTheDelay) {
    Find("input_gain_db").SetValueText(nullptr, "3.5");
    Find("security_password").SetValueText(nullptr, "sesame7");
    FlushAfter(5000);
    EXPECT_EQ(ReadSettings(), "(missing)");
    FlushAfter(25500);
    EXPECT_NE(ReadSettings().find("input_gain_db=3.5"), std::string::npos) << ReadSettings();
    EXPECT_NE(ReadSettings().find("security_password={"), std::string::npos);
    EXPECT_EQ(ReadSettings().find("sesame7"), std::string::npos);

    // Another start finds them.
    host_.Stop();
    CDemoHost next(folder_);
    next.Start(0);
    EXPECT_TRUE(next.isConfigRead);
    EXPECT_EQ(next.tree->FindParameterByName("input_gain_db")->GetValueText(), "3.5");
    EXPECT_EQ(next.passwords, std::vector<std::string>{"sesame7"});
}

TEST_F(NfPbConfig, SteadyChangesDoNotPutTheSavingOff) {
    std::string last = ReadSettings();
    int writes = 0;
    for (int i = 0; i < 100; ++i) {
        Find("input_gain_db").SetValue(nullptr, i);
        FlushAfter(10100);
        writes += std::exchange(last, ReadSettings()) != ReadSettings();
    }
    EXPECT_GE(writes, 33);  // every 30 s
    EXPECT_LE(writes, 50);
}

TEST_F(NfPbConfig, AtExitOnlyWhoAsksIsServed) {
    SetConfig("flush_delay", "At Exit");
    Find("input_gain_db").SetValue(nullptr, 10);
    FlushAfter(100000000);
    EXPECT_EQ(ReadSettings(), "(missing)");
    EXPECT_TRUE(host_.config->FlushConfig(true));
    EXPECT_NE(ReadSettings().find("input_gain_db=1.0"), std::string::npos);

    host_.config->DisableStateSaving();
    Find("input_gain_db").SetValue(nullptr, 20);
    EXPECT_FALSE(host_.config->FlushConfig(true));
    EXPECT_NE(ReadSettings().find("input_gain_db=1.0"), std::string::npos);
}

TEST_F(NfPbConfig, LeavesTheOptionFilesToWhoeverClaimedThem) {
    host_.config->BlockConfigSaving();
    SetConfig("use_gui", "preso");
    EXPECT_TRUE(host_.config->FlushConfig(true));
    const std::string asked = Read("Corvex - CfgOpt.ini");
    EXPECT_NE(asked.find("use_gui=preso"), std::string::npos) << asked;

    host_.config->BeginQuit();
    SetConfig("use_gui", "mouse");
    Find("input_gain_db").SetValue(nullptr, 10);
    EXPECT_TRUE(host_.config->FlushConfig(true));
    EXPECT_EQ(Read("Corvex - CfgOpt.ini"), asked);
    EXPECT_NE(ReadSettings().find("input_gain_db=1.0"), std::string::npos);
}

TEST_F(NfPbConfig, FirstStartLeavesTheDefaultsBehind) {
    EXPECT_FALSE(host_.isConfigRead);
    FlushAfter(31000);
    const std::string options = Read("Corvex - CfgOpt.ini");
    for (const char* const line : {"[Inst 1: settings]", "use_gui=mouse", "flush_delay=30000", "http_port=7380"}) {
        EXPECT_NE(options.find(line), std::string::npos) << line << "\n" << options;
    }
    SetConfig("use_gui", "preso");
    EXPECT_EQ(host_.config->GetCfgInt("use_gui", -1), 5);
    EXPECT_EQ(host_.config->GetCfgInt("missing", -1), -1);
}

// A folder stands where the file should be: nothing can be written until it is gone.
TEST_F(NfPbConfig, DiskThatRefusesIsAskedAgain) {
    ASSERT_TRUE(platform::MakeFolders(folder_ + "/Corvex - Processing.ini/x"));
    Find("input_gain_db").SetValue(nullptr, 10);
    EXPECT_FALSE(FlushAfter(31000));
    EXPECT_FALSE(FlushAfter(1000)) << "nothing was tried, and nothing is better";
    ASSERT_TRUE(platform::RemoveFolderTree(folder_ + "/Corvex - Processing.ini"));
    EXPECT_TRUE(FlushAfter(30 * 86'400'000U));  // ticks wrap after 50 days
    EXPECT_NE(ReadSettings().find("input_gain_db=1.0"), std::string::npos);

    SetConfig("flush_delay", "At Exit");  // an alarm that stays on until then would be false
    ASSERT_TRUE(platform::DeleteFile("Corvex - Processing.ini") &&
                platform::MakeFolders(folder_ + "/Corvex - Processing.ini/x"));
    Find("input_gain_db").SetValue(nullptr, 20);
    EXPECT_FALSE(host_.config->FlushConfig(true));
    const auto unsaved = host_.config->GetUnsavedText("Corvex - Processing.ini");
    ASSERT_TRUE(platform::RemoveFolderTree(folder_ + "/Corvex - Processing.ini"));
    EXPECT_TRUE(FlushAfter(31000));
    EXPECT_NE(ReadSettings().find("input_gain_db=2.0"), std::string::npos);
    EXPECT_EQ(unsaved, ReadSettings());
    EXPECT_FALSE(host_.config->GetUnsavedText("Corvex - Processing.ini"));
}

}  // namespace
