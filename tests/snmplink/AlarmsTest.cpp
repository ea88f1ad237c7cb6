#include <algorithm>
#include <stdexcept>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nfcommonlib/logs/LogMgr.h"
#include "platform/files/File.h"
#include "snmplink/MibwrightAlarms.h"
#include "support/TempFolder.h"

using testing::HasSubstr;

namespace {

constexpr uint32_t kRed = 0xFFA0A0, kGreen = 0x80FF80;

int64_t nowUs = 0;

class Alarms : public CTempFolderTest {
protected:
    Alarms() {
        platform::StopTicksForTest(true);
        constexpr NfRow kAlarm = {.key = "a{i}", .title = "Fault {i}", .control = nfalarm, .max = 1};
        for (int i = 0; i < 20; ++i) faults_.push_back(tree_.AddParameter(NfMakeParameter(kAlarm, nullptr, i)));
        input_ = tree_.AddParameter(NfMakeParameter({.key = "input", .title = "Input", .control = nfalarm, .max = 2}));
        input_->AddMultistringItem(MakeTitle("Main"), 0);
        CNfParameterMultistringItem backup(MakeTitle("100% Backup"), 2);
        backup.alarm = true;
        input_->AddMultistringItem(backup);
        alarms_.Init({.builder = &tree_,
                      .included = {input_},
                      .excluded = {faults_[19]},
                      .told = {faults_[7]},
                      .refreshMs = 0,
                      .clockUs = [] { return nowUs; }});
        alarms_.Start();
        tree_.usesVisualisation = false;
        tree_.Finalize();
    }
    ~Alarms() override {
        alarms_.Stop();
        tree_.Destroy();
        platform::StopTicksForTest(false);
        platform::SetTickOffsetForTest(0);
    }

    std::pair<std::string, uint32_t> Line(int i) {
        CStringAbbr title;
        alarms_.GetLines()[i]->GetTitleWithValue(title);
        return {title.GetLongestText(), alarms_.GetLines()[i]->GetColour()};
    }
    static std::pair<std::string, uint32_t> Is(const char* text, uint32_t colour) { return {text, colour}; }
    int Tally() { return tree_.FindParameterByName("alarm_tally")->GetValue(); }

    snmplink::CMibwright_Alarms alarms_;
    CNfBuilder tree_;
    std::vector<CNfParameter*> faults_;
    CNfParameter* input_ = nullptr;
};

TEST_F(Alarms, LifeOfAnAlarm) {
    faults_[19]->SetRaw(1);
    faults_[3]->SetRaw(1);
    EXPECT_EQ(Line(0), Is("Fault 3", kRed));
    EXPECT_EQ(Tally(), 0) << "the engine has only just started";
    platform::SetTickOffsetForTest(10000);
    input_->SetRaw(2);
    EXPECT_EQ(Line(1), Is("Input: 100% Backup", kRed));
    EXPECT_EQ(Tally(), 1);

    tree_.FindParameterByName("acknowledge_alarms")->TriggerCommand(nullptr);
    EXPECT_EQ(Line(0), Is("Fault 3", kNfNoColour));
    EXPECT_EQ(Tally(), 0);

    faults_[3]->SetRaw(0);
    input_->SetRaw(0);
    alarms_.Refresh();
    EXPECT_EQ(Line(0), Is("Fault 3 OK (30)", kGreen));
    EXPECT_EQ(Line(1), Is("Input: Main (30)", kGreen));
    input_->SetRaw(2);
    for (int i = 0; i < 29; ++i) alarms_.Refresh();
    EXPECT_EQ(Tally(), 1) << "one that returns is news again";
    EXPECT_EQ(Line(0), Is("Fault 3 OK (1)", kGreen));
    alarms_.Refresh();
    EXPECT_EQ(Line(0), Is("Input: 100% Backup", kRed));
    EXPECT_EQ(Line(1), Is("", 0));
}

TEST_F(Alarms, OneWithoutALineCountsAllTheSame) {
    platform::SetTickOffsetForTest(10000);
    for (int i = 0; i < 14; ++i) faults_[i]->SetRaw(1);
    alarms_.Acknowledge();
    faults_[14]->SetRaw(1);
    EXPECT_EQ(Line(13), Is("Fault 13", kNfNoColour));
    EXPECT_EQ(Tally(), 1);
}

TEST_F(Alarms, TheFaultOfAListenerDoesNotStopTheList) {
    struct CFaulty : CNfParameterCallback {
        void NfParameterCallback(CNfParameterCallback*, CNfParameter*, int, void*) override {
            throw std::runtime_error("no memory");
        }
    } faulty;
    alarms_.GetLines()[0]->AddCallback(&faulty);
    faults_[3]->SetRaw(1);
    alarms_.GetLines()[0]->RemoveCallback(&faulty);
    faults_[4]->SetRaw(1);
    EXPECT_EQ(Line(1), Is("Fault 4", kRed));
}

TEST_F(Alarms, TheLogKeepsBeginAndEndAndIsNotFilledByOneThatFlutters) {
    CLogMgr logs;
    logs.Configure({.logs = {{.name = "Event"}}, .folder = folder_});
    SetGlobalLogMgr(&logs);
    platform::SetTickOffsetForTest(10000);
    constexpr int kFlutterS = 7200;
    for (int second = 0; second < kFlutterS + 3601; second += 5, nowUs += 5'000'000) {
        for (const int i : {3, 7}) faults_[i]->SetRaw(second < kFlutterS && second % 10 == 0);
        alarms_.Refresh();
    }
    input_->SetRaw(2);
    SetGlobalLogMgr(nullptr);
    logs.Shutdown();

    const auto files = platform::ListFolder("Event logs");
    ASSERT_EQ(files.size(), 1U);
    const std::string text = platform::ReadWholeFile("Event logs/" + files[0].name).value_or("");
    EXPECT_THAT(text, HasSubstr("Alarm: Input: 100% Backup\r\n"));
    EXPECT_GT(text.rfind("Alarm is over: Fault 3"), text.rfind("Alarm: Fault 3"));
    EXPECT_LT(std::ranges::count(text, '\n'), 20) << text;
    EXPECT_EQ(text.find("Fault 7"), std::string::npos);
}

}  // namespace
