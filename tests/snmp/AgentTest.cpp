#include <memory>
#include <string>
#include <vector>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "nfcommonlib/data/encodings/Serialize.h"
#include "nfcommonlib/net/packages/Client.h"
#include "snmp/agent/MibwrightMain.h"
#include "support/TempFolder.h"
#include "support/WaitUntil.h"

namespace snmp {
namespace {

using SimpleComm::CClient;
using testing::ElementsAre;
using testing::IsEmpty;

constexpr char kItems[] = R"(<global><oid>1.3.9</oid><trap_oid>1.3.8</trap_oid></global>
<item><humanpath>/preset</humanpath><type>string</type><oid>10</oid></item>
<item><humanpath>/alarm</humanpath><oid>2</oid><trap><value>**any**</value><id>7</id></trap></item>
<item><humanpath>/twin</humanpath><oid>2</oid></item>
<item><humanpath>/scalar</humanpath><oid>3.0</oid></item>
<item><internal>software_link</internal><oid>20</oid><trap><value>1</value></trap></item>
<item><internal>software_link_failure</internal><oid>21</oid><trap><value>**any**</value></trap></item>
<item><internal>heartbeat</internal><trap><value>0</value><id>9</id></trap></item>)";

std::string Describe(const Binding& binding) {
    const auto* const integer = std::get_if<int32_t>(&binding.value);
    const auto* const text = std::get_if<std::string>(&binding.value);
    return FormatOid(binding.name) + "=" + (integer ? std::to_string(*integer) : text ? "'" + *text + "'" : "none");
}

// Plays the engine. Ticks stand still, so the agent notices silence only when a test moves them.
class Agent : public CTempFolderTest {
protected:
    void SetUp() override {
        platform::StopTicksForTest(true);
        std::string error;
        listener_ = CClient::CreateListener("127.0.0.1", 0, &error);
        ASSERT_TRUE(listener_.IsOpen()) << error;
        ASSERT_TRUE(platform::WriteWholeFile(folder_ + "/items.txt", kItems));
        ASSERT_TRUE(platform::WriteWholeFile(folder_ + "/lib.ini", "[Mibwright]\nxml_file=" + folder_ + "/items.txt"));
        agent_.Init(folder_ + "/lib.so", listener_.GetLocalAddress().port);
        Accept();
    }
    void TearDown() override {
        agent_.Close();
        platform::SetTickOffsetForTest(0);
        platform::StopTicksForTest(false);
    }

    void Accept() {
        EXPECT_TRUE(listener_.WaitReadable(20000));
        engine_ = std::make_unique<CClient>(listener_.Accept(), "", 0, SimpleComm::HeaderForm::Compact,
                                            CClient::Origin::Accepted);
    }
    void Send(int type, std::span<const uint8_t> payload = {}) {
        SimpleComm::CPackage package(type, payload);
        EXPECT_TRUE(engine_->SendPackage(package));
    }
    void SendStart(int version = 1000) {
        CSerialize fields;
        fields.Clear();
        fields.AddInt32(4, version);
        Send(61, fields.GetWritten());
    }
    void SendValue(const std::string& path, const Value& value, size_t bytesCutOff = 0) {
        CSerialize fields;
        fields.Clear();
        fields.AddString(1, path);
        if (const auto* const integer = std::get_if<int32_t>(&value)) fields.AddInt32(2, *integer);
        if (const auto* const text = std::get_if<std::string>(&value)) fields.AddString(3, *text);
        Send(63, fields.GetWritten().first(fields.GetWritten().size() - bytesCutOff));
    }
    // Returns when the agent has handled all that was sent.
    void Settle() {
        SendValue("/scalar", ++mark_);
        ASSERT_TRUE(WaitUntil([&] { return Ask(PduType::Get, "1.3.9.3.0") == "1.3.9.3.0=" + std::to_string(mark_); }));
    }

    std::string Ask(PduType type, const char* name) {
        Binding binding{ParseOid(name)};
        const ErrorStatus status = agent_.Query(type, {&binding, 1}).status;
        return status == ErrorStatus::NoError ? Describe(binding) : "error " + std::to_string(static_cast<int>(status));
    }
    std::vector<std::string> Walk() {
        std::vector<std::string> steps;
        Binding binding{{1}};
        while (steps.size() < 20 && agent_.Query(PduType::GetNext, {&binding, 1}).status == ErrorStatus::NoError) {
            steps.push_back(Describe(binding));
        }
        return steps;
    }
    std::vector<std::string> TakeTraps() {
        std::vector<std::string> traps;
        while (const auto trap = agent_.NextTrap()) {
            traps.push_back(FormatOid(trap->enterprise) + "/" + std::to_string(trap->specificTrap));
            for (const Binding& binding : trap->bindings) traps.back() += " " + Describe(binding);
        }
        return traps;
    }

    platform::CSocket listener_;
    std::unique_ptr<CClient> engine_;
    CMibwrightMain agent_;
    int mark_ = 0;
};

TEST_F(Agent, WalkGivesEachNameThatHasAValueOnceAndInOrder) {
    EXPECT_EQ(agent_.GetRegion(), (Oid{1, 3, 9}));
    EXPECT_THAT(Walk(), ElementsAre("1.3.9.20=-1", "1.3.9.21=-1"));
    SendStart();
    SendValue("/PRESET", "Rock");
    SendValue("/unknown", 3);
    Send(99);
    Settle();
    EXPECT_THAT(Walk(), ElementsAre("1.3.9.2=-1", "1.3.9.3.0=1", "1.3.9.10='Rock'", "1.3.9.20=0", "1.3.9.21=0"));
}

TEST_F(Agent, AnswersUnderTheNameAskedAndReportsTheFirstFailure) {
    EXPECT_EQ(Ask(PduType::Get, "1.3.9.2"), "error 13");
    SendStart();
    SendValue("/alarm", 4);
    Settle();
    EXPECT_EQ(Ask(PduType::Get, "1.3.9.2.0"), "1.3.9.2.0=4");
    EXPECT_EQ(Ask(PduType::Get, "1.3.9.2.0.0"), "error 2");
    EXPECT_EQ(Ask(PduType::GetNext, "1.3.9.10.0"), "1.3.9.20=0");
    EXPECT_EQ(Ask(PduType::Set, "1.3.9.2"), "error 4");
    EXPECT_EQ(Ask(PduType::Set, "1.3.9.2.0"), "error 2");
    EXPECT_EQ(Ask(static_cast<PduType>(0xA5), "1.3.9.2"), "error 2");

    Binding bindings[] = {{{1, 3, 9, 2}}, {{1, 3, 9, 5}}, {{1, 3, 9, 6}}, {{1, 3, 9, 10}}};
    const QueryResult result = agent_.Query(PduType::Get, bindings);
    EXPECT_EQ(result.status, ErrorStatus::NoSuchName);
    EXPECT_EQ(result.errorIndex, 2);
    EXPECT_EQ(Describe(bindings[3]), "1.3.9.10=''");
}

TEST_F(Agent, TrapsCarryTheValueThatFiredThem) {
    SendStart();
    SendValue("/alarm", 1);
    SendValue("/alarm", 0);
    Settle();
    EXPECT_TRUE(agent_.GetTrapEvent().Wait(0));
    EXPECT_THAT(TakeTraps(), ElementsAre("1.3.8.21/1 1.3.9.21=0", "1.3.8.2/7 1.3.9.2=1", "1.3.8.2/7 1.3.9.2=0"));

    for (int i = 0; i < 29; ++i) Send(62);
    Settle();
    EXPECT_THAT(TakeTraps(), ElementsAre("1.3.8/9"));
    Send(62);
    Settle();
    EXPECT_THAT(TakeTraps(), ElementsAre("1.3.8/9"));
}

TEST_F(Agent, LostEngineGivesOneTrapAndItsReturnIsNoticed) {
    SendStart();
    SendValue("/preset", "Rock");
    Settle();
    TakeTraps();
    engine_.reset();
    Accept();
    EXPECT_THAT(TakeTraps(), ElementsAre("1.3.8.20/1 1.3.9.20=1"));
    EXPECT_EQ(Ask(PduType::Get, "1.3.9.10"), "error 13");

    SendStart(999);
    Accept();
    EXPECT_THAT(TakeTraps(), IsEmpty()) << "the engine was lost already";
    EXPECT_EQ(Ask(PduType::Get, "1.3.9.10"), "error 13");

    SendStart();
    Settle();
    EXPECT_EQ(Ask(PduType::Get, "1.3.9.10"), "1.3.9.10=''");
    EXPECT_EQ(Ask(PduType::Get, "1.3.9.20"), "1.3.9.20=0");
}

TEST_F(Agent, SilenceIsReportedAgainAndAgainUntilAKeepAlive) {
    SendStart();
    Settle();
    TakeTraps();
    for (const platform::TickMs offset : {30001, 60002}) {
        agent_.GetTrapEvent().Reset();
        platform::SetTickOffsetForTest(offset);
        ASSERT_TRUE(WaitUntil([&] { return agent_.GetTrapEvent().Wait(0); }));
        Settle();  // a value is no sign of life
        EXPECT_THAT(TakeTraps(), ElementsAre("1.3.8.21/1 1.3.9.21=1"));
    }
    Send(62);
    Settle();
    EXPECT_THAT(TakeTraps(), ElementsAre("1.3.8.21/1 1.3.9.21=0"));
}

TEST_F(Agent, HostileEngineNeitherFillsMemoryNorClearsAnAlarmWithHalfAPackage) {
    SendStart();
    for (int i = 1; i <= 5000; ++i) SendValue("/alarm", i);
    SendValue("/alarm", 0, 2);
    SendValue("/preset", std::string(10000, 'x'));
    Settle();
    const std::vector<std::string> traps = TakeTraps();
    ASSERT_EQ(traps.size(), CMibwrightMain::kMaxQueuedTraps);
    EXPECT_EQ(traps.back(), "1.3.8.2/7 1.3.9.2=5000");
    EXPECT_EQ(Ask(PduType::Get, "1.3.9.10"), "1.3.9.10='" + std::string(4096, 'x') + "'");
}

using AgentWithoutItems = CTempFolderTest;

TEST_F(AgentWithoutItems, AnswersNothing) {
    CMibwrightMain agent;
    agent.Init(folder_ + "/lib.so");
    Binding binding{{1}};
    EXPECT_TRUE(agent.GetRegion().empty());
    EXPECT_EQ(agent.Query(PduType::GetNext, {&binding, 1}).status, ErrorStatus::NoSuchName);
    EXPECT_FALSE(agent.NextTrap());
}

}  // namespace
}  // namespace snmp
