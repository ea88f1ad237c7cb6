#include <list>

#include <gmock/gmock.h>

#include "LinkTools.h"
#include "newframeworklib/presets/NfPresetManager.h"
#include "newframeworklib/tree/NfCoreDescriptor.h"
#include "newframeworklib/wire/NfSerialize.h"
#include "newframeworklib/wire/NfTags.h"
#include "nfcommonlib/net/packages/PackageReader.h"
#include "nftcp/protocol/NfTcpAuth.h"
#include "nftcp/server/NfTcpSrvConn.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

constexpr uint32_t kOtherMachine = 0x7F000002;

class RemoteServer : public CLinkTest {
protected:
    int Port() const { return engine.server.GetPort(); }
    bool IsAdmitted(CRawPeer& peer) {
        peer.Send(NfTcpPackage(eNfTcp_Handshake, {kNfTcpClientVersion, 0}));
        return peer.Await(eNfTcp_AuthChallenge) != nullptr;
    }
};

TEST(RemoteLogin, DigestOfAKnownPassword) {
    CNfTcpAuth auth;
    auth.ComputeDigest("abc", 0x12345678);
    EXPECT_TRUE(auth.Matches({0x2d, 0x55, 0x2a, 0xbd, 0x35, 0x64, 0xf8, 0x4c, 0x7b, 0xbc,
                              0xcd, 0xba, 0xcf, 0x40, 0xa1, 0x3a, 0x62, 0xa7, 0x7b, 0x51}));
}

TEST(RemoteLogin, WhoGetsIn) {
    using enum NfTcpRefusal;
    const struct {
        CNfTcpLoginRules rules;
        bool isLocal;
        const char* password;
        CNfTcpLogin::Verdict verdict;
    } kCases[] = {
        {{{"a", "", "c"}, true, true}, false, "a", 0},
        {{{"a", "", "c"}, true, true}, false, "c", 2},
        {{{"a", "", "c"}, true, true}, false, "", WrongPassword},  // the empty one of level 1 matches nothing
        {{{"a", "", "c"}, true, true}, true, "x", 0},
        {{{"a", "", "c"}, true, false}, true, "x", WrongPassword},
        {{{"a"}, false, true, true}, true, "x", WrongPassword},
        {{{""}, false, true, true}, true, "x", 0},  // else nobody could ever set one
        {{{"", "b"}, false, true}, false, "b", BlankPassword},
        {{{"", "b"}, false, true}, false, "", BlankPassword},
        {{{"", "b"}, true, true}, false, "x", 0},
        {{{""}, true, true, false, 1}, true, "", 1},
        {{{"a"}, false, false, false, 1}, false, "a", 1},
    };
    for (const auto& c : kCases) {
        CNfTcpLogin login;
        login.SetRules(c.rules);
        CNfTcpAuth auth;
        auth.ComputeDigest(c.password, 7);
        Bytes answer = {1};
        answer.insert(answer.end(), auth.GetDigest().begin(), auth.GetDigest().end());
        EXPECT_EQ(login.Check(c.isLocal, 7, answer), c.verdict) << &c - kCases;
    }
}

TEST(RemoteLogin, AWrongGuessClosesItsAddressForASecondHoweverManyConnectionsItHas) {
    platform::StopTicksForTest(true);
    CNfTcpLogin login;
    login.SetRules({{"a"}, false});
    using Turn = CNfTcpLogin::CTurn;
    using Verdict = CNfTcpLogin::Verdict;
    const auto check = [](Turn&& turn, const char* password) {
        CNfTcpAuth auth;
        auth.ComputeDigest(password, 7);
        Bytes answer = {1};
        answer.insert(answer.end(), auth.GetDigest().begin(), auth.GetDigest().end());
        return turn.Check(false, 7, answer);
    };
    const auto tryFrom = [&](const char* host, const char* password) { return check(Turn(login, host), password); };
    EXPECT_EQ(tryFrom("10.0.0.1", "b"), Verdict(NfTcpRefusal::WrongPassword));
    EXPECT_EQ(tryFrom("10.0.0.1", "a"), std::nullopt);
    EXPECT_EQ(tryFrom("10.0.0.2", "a"), Verdict(0));
    {
        Turn waiting(login, "10.0.0.1");
        platform::SetTickOffsetForTest(1000);
        EXPECT_EQ(tryFrom("10.0.0.1", "b"), std::nullopt) << "who came later";
        EXPECT_EQ(check(std::move(waiting), "a"), Verdict(0));
    }
    EXPECT_EQ(tryFrom("10.0.0.1", "a"), Verdict(0));
    platform::SetTickOffsetForTest(0);
    platform::StopTicksForTest(false);
}

TEST(RemoteBenchmark, FillersGrowUntilTheLinkIsKnown) {
    CNfTcpBenchmark fast;
    EXPECT_EQ(fast.Measure(300 << 10, 1200).nextBytes, 512 << 10);
    EXPECT_EQ(fast.Measure(512 << 10, 900).nextBytes, 2 << 20);
    const CNfTcpBenchmark::Step last = fast.Measure(2 << 20, -3);
    EXPECT_EQ(last.nextBytes, 0);
    EXPECT_EQ(last.rate, (2 << 20) * 200);

    CNfTcpBenchmark slow;
    EXPECT_EQ(slow.Measure(100 << 10, 3500).nextBytes, 256 << 10);
    EXPECT_EQ(slow.Measure(256 << 10, 2999).nextBytes, 384 << 10);
    EXPECT_EQ(CNfTcpBenchmark().Measure(100 << 10, 4000).nextBytes, 0);
}

TEST_F(RemoteServer, TakesTheNextFreePort) {
    engine.Start();
    CNfTcpServerInitStruct settings = engine.settings;
    settings.basePort = Port();
    settings.portCount = 1;
    EXPECT_FALSE(CNfTcpServer().Init(settings));
    settings.portCount = 100;
    CNfTcpServer second;
    ASSERT_TRUE(second.Init(settings));
    EXPECT_GT(second.GetPort(), Port());
}

TEST_F(RemoteServer, AStrangerChangesNothingAndLearnsNothing) {
    engine.settings.trustLocalConnections = true;
    engine.Start();
    CRawPeer guesser(Port(), kOtherMachine), pusher(Port(), kOtherMachine), old(Port(), kOtherMachine + 1);
    CRawPeer talker(Port(), kOtherMachine + 2);
    guesser.Answer("abd");
    ASSERT_TRUE(IsAdmitted(pusher));
    old.Send(NfTcpPackage(eNfTcp_Handshake, {778, 0}));
    talker.Send(NfTcpPackage(eNfTcp_Handshake, {782, 0}, Bytes(2000)));

    engine["gain"].SetRaw(11);
    engine.tree.UpdateInstanceTitle(0, MakeTitle("Renamed"));
    ASSERT_TRUE(engine.tree.FindCoreDescriptor(0, 0)->SavePresetWithFlag("Rock", false));
    pusher.Send(ValuePackage(engine["power"], 0));

    const auto refusalOf = [](CRawPeer& peer) {
        const auto package = peer.Receive();
        return package && package->type == eNfTcp_AccessRefused ? SimpleComm::CPackageReader(*package).ReadU32() : 0;
    };
    EXPECT_EQ(refusalOf(guesser), 888851U);
    EXPECT_EQ(refusalOf(old), 888850U);
    for (CRawPeer* const peer : {&guesser, &pusher, &old, &talker}) EXPECT_THAT(peer->ReceiveToEnd(), IsEmpty());
    EXPECT_EQ(engine["power"].GetValue(), 50);
    EXPECT_FALSE(CRawPeer(Port()).LogIn("whatever").empty());
}

TEST_F(RemoteServer, SilentCallersDoNotKeepOthersOut) {
    engine.Start();
    std::list<CRawPeer> silent, operators;
    for (uint32_t i = 0; i < 48; ++i) silent.emplace_back(Port(), kOtherMachine + i % 4);
    for (int i = 0; i < 7; ++i) operators.emplace_back(Port(), kOtherMachine);  // at once, behind one router
    for (CRawPeer& peer : operators) EXPECT_FALSE(peer.LogIn().empty());
    EXPECT_THAT(CRawPeer(Port(), kOtherMachine + 9).ReceiveToEnd(), IsEmpty());  // the last place is this machine's
    CRawPeer local(Port());
    EXPECT_FALSE(local.LogIn().empty());
    EXPECT_THAT(CRawPeer(Port()).ReceiveToEnd(), IsEmpty());

    platform::SetTickOffsetForTest(16000);
    for (CRawPeer& peer : silent) EXPECT_THAT(peer.ReceiveToEnd(), IsEmpty());
    EXPECT_TRUE(local.Sync());
    operators.clear();
    EXPECT_TRUE(WaitUntil([&] { return !CRawPeer(Port(), kOtherMachine).LogIn().empty(); }));
}

TEST_F(RemoteServer, WhomTheEngineCallsOnThisMachineNeedsThePassword) {
    using SimpleComm::CClient;
    constexpr auto kForm = SimpleComm::HeaderForm::Compact;
    engine.settings.trustLocalConnections = true;
    engine.Start();
    platform::CSocket tunnel = CClient::CreateListener(kNfTcpLocalHost, 0, nullptr);
    for (const bool knowsPassword : {false, true}) {
        auto call = CClient::Connect(kNfTcpLocalHost, tunnel.GetLocalAddress().port, kForm, nullptr);
        ASSERT_TRUE(call && engine.server.connectionAccepted(std::move(call)) && tunnel.WaitReadable(20000));
        CRawPeer peer(std::make_unique<CClient>(tunnel.Accept(), "engine", 0, kForm, CClient::Origin::Accepted));
        EXPECT_EQ(!peer.LogIn(knowsPassword ? kAdminPassword : "guess").empty(), knowsPassword);
    }
}

TEST_F(RemoteServer, NotEvenTheAdministratorSetsAnInvalidValueOrAReadOut) {
    engine["mode"].maxValue = 3;  // the list ends at 1
    engine["note"].isValidText = [](std::string_view text) { return text != "G123"; };
    engine["gain"].Set(NfFlag::ReadOnly);
    engine.Start();
    CTestClient client;
    ASSERT_TRUE(client.LogIn(engine, kAdminPassword));

    client["note"].SetValueText(nullptr, "3712", NF_CLIENT);
    ASSERT_TRUE(WaitUntil([&] { return engine["note"].GetValueText() == "3712"; }));
    client["note"].SetValueText(nullptr, "G123", NF_CLIENT);
    EXPECT_TRUE(WaitUntil([&] { return client["note"].GetValueText() == "3712"; }));
    EXPECT_EQ(engine["note"].GetValueText(), "3712");

    client["note"].SetStoredText("G123");
    client["note"].SetValueText(nullptr, "3713", NF_CLIENT);
    ASSERT_TRUE(client.Sync());
    EXPECT_EQ(engine["note"].GetValueText(), "3713");
    EXPECT_NE(engine["note"].GetStoredValueText(), "G123");

    const int gain = engine["gain"].GetValue();
    client.tree.SendPackage(ValuePackage(client["mode"], 3));
    client.tree.SendPackage(ValuePackage(client["gain"], gain + 1));
    client.tree.SetParameterByName("gain", "1", 1);
    ASSERT_TRUE(client.Sync());
    EXPECT_EQ(engine["gain"].GetValue(), gain);
    EXPECT_EQ(engine["mode"].GetValue(), 1);
}

TEST_F(RemoteServer, ACustomLevelIsHeldToItsRights) {
    engine["power_link"].userMask = ~0U;  // an access file that names only the master
    engine["note"].isOpenText = [](std::string_view text) { return text != "4711"; };
    engine.Start();
    EXPECT_TRUE(Contains(CRawPeer(Port()).LogIn(), "S3CRET"));
    EXPECT_FALSE(Contains(CRawPeer(Port()).LogIn(kOperatorPassword), "S3CRET"));

    CTestClient client;
    ASSERT_TRUE(client.LogIn(engine, kOperatorPassword));
    EXPECT_EQ(client.tree.GetAccessLevel(), 2);
    EXPECT_FALSE(client["power"].IsEditable());
    EXPECT_TRUE(client["gain"].IsEditable());

    client["gain"].SetRaw(1, NF_CLIENT);
    client["power"].SetRaw(1, NF_CLIENT);
    client.tree.SendPackage(ValuePackage(client["power_link"], 2));
    client.tree.SetParameterByName("power", "3", 1);
    client["reboot"].TriggerCommand(nullptr);
    client.tree.RequestParameterByName("admin_pw", 2);
    client["note"].SetValueText(nullptr, "4712", NF_CLIENT);
    ASSERT_TRUE(client.Sync());
    EXPECT_EQ(engine["note"].GetValueText(), "4712");
    client["note"].SetValueText(nullptr, "4711", NF_CLIENT);
    client.tree.SetParameterByName("note", "4711", 1);
    ASSERT_TRUE(client.Sync());
    EXPECT_EQ(engine["note"].GetValueText(), "4712");

    EXPECT_EQ(engine["gain"].GetValue(), 1);
    EXPECT_EQ(engine["power"].GetValue(), 50);
    EXPECT_TRUE(WaitUntil([&] { return client["power"].GetValue() == 50; }));
    EXPECT_THAT(engine.commands.Get(), IsEmpty());
    EXPECT_THAT(client.answers.Get(), testing::Each(testing::Not(testing::HasSubstr("S3CRET"))));

    // Refused at its header, before the engine holds any of it.
    CNfFileTransferJob job{.fileName = "mine", .data = {1}};
    ASSERT_TRUE(client.tree.GetFileTransfer()->SendFile("config", job));
    EXPECT_TRUE(WaitUntil([&] { return client.tree.GetState() != NfTcpLinkState::Connected; }));
    EXPECT_THAT(engine.uploads.files.Get(), IsEmpty());
}

TEST_F(RemoteServer, ANewPasswordEndsTheLinksOfTheOldOne) {
    struct CEngineOwner : CNfParameterCallback {
        void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void*) override {
            if (kind == NfKind::ClientChanged) server->SetPassword(0, parameter->GetValueText(), source);
        }
        CNfTcpServer* server = nullptr;
    } owner;
    owner.server = &engine.server;
    engine["note"].AddCallback(&owner);
    engine.settings.trustLocalConnections = true;
    engine.Start();
    CRawPeer changer(Port(), kOtherMachine), other(Port(), kOtherMachine + 1), level(Port(), kOtherMachine + 2),
        panel(Port());
    for (CRawPeer* const peer : {&changer, &other, &panel}) ASSERT_FALSE(peer->LogIn().empty());
    ASSERT_FALSE(level.LogIn(kOperatorPassword).empty());
    CSerialize value;
    value.AddInteger(NfParamTag::Flags, kSerializeUInt8, 0x80);
    value.AddString(NfParamTag::Text, "4711");
    const auto index = static_cast<uint32_t>(engine["note"].index.load());
    ASSERT_TRUE(changer.Send(NfTcpPackage(eNfTcp_ParameterValue, {index}, value.GetWritten())));
    EXPECT_TRUE(changer.Sync());
    EXPECT_FALSE(other.Sync());
    EXPECT_TRUE(level.Sync());
    EXPECT_TRUE(panel.Sync()) << "was not asked for one";
    EXPECT_TRUE(CRawPeer(Port(), kOtherMachine).LogIn().empty());
    EXPECT_FALSE(CRawPeer(Port(), kOtherMachine).LogIn("4711").empty());

    engine.server.SetPassword(2, "new");
    EXPECT_FALSE(level.Sync());
    EXPECT_TRUE(changer.Sync());
    engine["note"].RemoveCallback(&owner);
}

TEST_F(RemoteServer, PresetsOpenNoBackDoor) {
    engine.Start();
    CTestClient client;
    ASSERT_TRUE(client.LogIn(engine, kOperatorPassword));
    CNfPresetManager& presets = *client.tree.GetPresetManagers().GetItem(0);
    const CNfPresetManager& stored = *engine.tree.GetPresetManagers().GetItem(0);
    CNfParameterList list;
    for (const char* const key : {"gain", "admin_pw", "power"}) list.Add(&client[key]);
    engine["power"].SetRaw(51);

    ASSERT_TRUE(presets.SavePreset("Loot", true, list) && presets.LoadPreset("Loot", list) && client.Sync());
    const std::string file = platform::ReadWholeFile("presets/Loot.amx").value_or("");
    EXPECT_THAT(file, testing::HasSubstr("gain=10"));
    EXPECT_THAT(file, testing::Not(testing::HasSubstr("admin_pw")));
    EXPECT_FALSE(stored.GetEntries().at(0).isFactory);
    EXPECT_EQ(engine["power"].GetValue(), 51);

    engine["presetname"].userMask = 0;
    engine["gain"].SetRaw(12);
    ASSERT_TRUE(presets.LoadPreset("Loot", list) && presets.SavePreset("More", false, list) &&
                presets.DeletePreset("Loot", false) && client.Sync());
    EXPECT_EQ(engine["gain"].GetValue(), 12);
    ASSERT_EQ(stored.GetEntries().size(), 1U);
    EXPECT_EQ(stored.GetEntries()[0].name, "Loot");
}

TEST_F(RemoteServer, BackupsAreTheAdministratorsAlone) {
    struct Backup : CNfTcpPackageHandler {
        bool HandlePackage(CNfTcpClientInterface& link, const CPackage& package, bool&, std::string&) override {
            if (package.type == eNfTcp_Backup) notes.Add(std::to_string(link.GetAccessLevel()));
            return false;
        }
        CNotes notes;
    } backup;
    engine.server.AddPackageHandler(&backup);
    engine.Start();
    for (const char* const password : {kOperatorPassword, kAdminPassword}) {
        CRawPeer peer(Port());
        peer.LogIn(password);
        peer.Send(CPackage(eNfTcp_Backup));
        EXPECT_TRUE(peer.Sync());
    }
    engine.server.Shutdown();
    EXPECT_THAT(backup.notes.Get(), ElementsAre("0"));
}

TEST_F(RemoteServer, NonsenseEndsTheConnectionAndTheRestIsIgnored) {
    engine.settings.maxConnections = 0;
    engine.Start();
    const Bytes before = SnapshotOf(engine.tree);
    const auto gain = static_cast<uint32_t>(engine["gain"].index.load());
    CSerialize descriptor, title, badManager, noName, strangeFile;
    CNfParameter forged(engine["gain"]);
    forged.index = static_cast<int>(gain);
    forged.SetQuiet(99);
    NfWriteParameter(descriptor, forged, 0);
    NfWrite(title, MakeTitle("%n"));
    badManager.AddInt32(NfTcpPresetTag::Manager, -1);
    noName.AddInt32(NfTcpPresetTag::Manager, 0);
    strangeFile.AddInt32(2, INT32_MAX);
    const struct {
        CPackage package;
        bool livesOn;
    } kCases[] = {
        {NfTcpPackage(eNfTcp_ParameterFull, {gain}, descriptor.GetWritten()), true},
        {NfTcpPackage(eNfTcp_ParameterTitle, {gain}, title.GetWritten()), true},
        {NfTcpPackage(eNfTcp_ParameterColour, {gain, 5}), true},
        {NfTcpPackage(eNfTcp_ParameterFlag, {gain, ~0U, ~0U}), true},
        {NfTcpPackage(eNfTcp_WatchParameter, {gain, 7}), true},
        {NfTcpPackage(eNfTcp_PresetDelete, noName), true},
        {CPackage(4711), true},
        {NfTcpPackage(eNfTcp_WatchParameter, {100000, 0}), false},
        {NfTcpPackage(eNfTcp_ParameterValue, {~0U}), false},
        {NfTcpPackage(eNfTcp_ParameterValue, {gain}, Bytes{0x0D, 0xA0, 1}), false},
        {NfTcpPackage(eNfTcp_PresetRecall, badManager), false},
        {NfTcpPackage(eNfTcp_CoreDescriptorRequest, {1, 1, 1}), false},
        {NfTcpPackage(eNfTcp_FileHeader, strangeFile), false},
        {CPackage(eNfTcp_FileData), false},
    };
    for (const auto& c : kCases) {
        CRawPeer peer(Port());
        peer.LogIn();
        peer.Send(c.package);
        EXPECT_EQ(peer.Sync().has_value(), c.livesOn) << &c - kCases;
    }
    EXPECT_EQ(SnapshotOf(engine.tree), before);
}

TEST_F(RemoteServer, ADraggedSliderCostsTwentyPackagesASecondAndIsNotEchoed) {
    engine.Start();
    CRawPeer dragger(Port()), watcher(Port());
    dragger.LogIn();
    watcher.LogIn();
    const int64_t startUs = platform::MonotonicUs();
    for (int i = 0; i < 300; ++i) {
        dragger.Send(ValuePackage(engine["power"], i % 100));
        platform::SleepMs(1);
    }
    ASSERT_TRUE(dragger.Sync());
    engine["power"].SetColour(nullptr, 1);
    int values = 0;
    Bytes last;
    for (auto package = watcher.Receive(); package->type == eNfTcp_ParameterValue; ++values) {
        last.assign(package->GetPayload().begin(), package->GetPayload().end());
        package = watcher.Receive();
    }
    EXPECT_LE(values, (platform::MonotonicUs() - startUs) / 50000 + 1);
    const auto index = static_cast<uint8_t>(engine["power"].index.load());
    EXPECT_EQ(last, (Bytes{0, 0, 0, index, 0x0F, 0x40, 0xC0, 0x0E, 0xA0, 50, 0, 0, 0, 0x0D, 0xA0, 99, 0, 0, 0}));
    EXPECT_EQ(dragger.Receive()->type, eNfTcp_ParameterColour);
}

// The engine's value arrives at the client after the client has sent its own, and would stay in its copy.
TEST_F(RemoteServer, ChangesThatCrossOnTheWireArePutRight) {
    engine.Start();
    CRawPeer client(Port());
    client.LogIn();
    engine["power"].SetRaw(1);
    ASSERT_TRUE(client.Await(eNfTcp_ParameterValue));
    client.Send(ValuePackage(engine["power"], 2));
    const auto correction = client.Await(eNfTcp_ParameterValue);
    ASSERT_TRUE(correction);
    EXPECT_TRUE(std::ranges::equal(correction->GetPayload().last(4), Bytes{2, 0, 0, 0}));
}

// Sends as fast as it is allowed to once the client is ready, and notes its life.
class CFirehose : public CNfTcpStreamService {
public:
    CNotes notes;

private:
    struct Session : CNfTcpStreamSession {
        Session(CNfTcpSrvConn& link, CNotes& life) : connection(link), notes(life) {}
        ~Session() override { notes.Add("gone"); }
        bool HandlePackage(CNfTcpClientInterface&, const CPackage&, bool&, std::string&) override { return false; }
        void OnClientReady() override {
            while (connection.SendPackage({eNfTcp_AudioNicam, Bytes(4096)})) {
            }
        }
        void Abort() override { notes.Add("aborted"); }
        CNfTcpSrvConn& connection;
        CNotes& notes;
    };
    std::unique_ptr<CNfTcpStreamSession> OpenSession(CNfTcpSrvConn& connection) override {
        return std::make_unique<Session>(connection, notes);
    }
};

TEST_F(RemoteServer, AClientThatDoesNotReadIsDroppedAlone) {
    auto service = std::make_unique<CFirehose>();
    CNotes& life = service->notes;
    engine.server.AddStreamService(std::move(service));
    engine.Start();
    CRawPeer other(Port()), deaf(Port());
    other.LogIn();
    deaf.LogIn();
    CSerialize rate;
    rate.AddInt32(NfTcpBenchmarkTag::ForcedRate, 1000);
    deaf.Send(NfTcpPackage(eNfTcp_Ping, {kNfTcpPingMarker}, rate.GetWritten()));
    ASSERT_TRUE(life.WaitFor("gone"));
    EXPECT_THAT(life.Get(), ElementsAre("aborted", "gone"));
    EXPECT_TRUE(other.Sync());
}

}  // namespace
