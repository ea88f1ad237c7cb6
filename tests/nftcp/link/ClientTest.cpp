#include <gmock/gmock.h>

#include "LinkTools.h"
#include "newframeworklib/presets/NfPresetManager.h"
#include "newframeworklib/wire/NfItems.h"
#include "newframeworklib/wire/NfSerialize.h"
#include "nftcp/client/tree/NfTcpSnapshotReader.h"
#include "nftcp/protocol/NfTcpBackupRequest.h"
#include "platform/text/ErrorNumbers.h"

namespace {

namespace Tag = NfTcpSnapshotTag;

class RemoteClient : public CLinkTest {
protected:
    CTestClient client;
    CPlayedEngine played;
};

// The snapshot without some items, and with the integer of one replaced. Vis lists are left without members.
Bytes Edited(const Bytes& snapshot, std::initializer_list<int> without, int id = -1, int value = 0) {
    CSerialize out;
    EXPECT_TRUE(NfForEachItem(snapshot, [&](CSerialize& in) {
        if (IsInteger(in, Tag::VisListMembers)) {
            in.ReadRawBlock(in.GetInteger() * 4);
            out.AddInt32(Tag::VisListMembers, id == Tag::VisListMembers ? value : 0);
        } else if (std::ranges::count(without, in.GetId()) > 0) {
            return true;
        } else if (IsInteger(in)) {
            out.AddInt32(in.GetId(), in.GetId() == id ? value : in.GetInteger());
        } else {
            out.AddBinary(in.GetId(), in.GetBlobData(), in.GetBlobLength());
        }
        return true;
    }));
    return {out.GetWritten().begin(), out.GetWritten().end()};
}

std::string ErrorOf(const Bytes& snapshot, bool isFixedOrder = false) {
    CNfTcpMirror mirror;
    const CNfTcpClientServices none;
    CNfTcpSnapshotReader reader(
        mirror, [] { return std::make_unique<CNfPresetManager>(); }, none);
    const bool isRead = isFixedOrder ? reader.ReadHandshakeFixedOrder(snapshot) : reader.ReadHandshake(snapshot);
    EXPECT_EQ(isRead, reader.GetError().empty());
    return reader.GetError();
}

TEST_F(RemoteClient, SaysWhatIsWrongWithASnapshot) {
    const Bytes sound = SnapshotOf(engine.tree);
    EXPECT_EQ(ErrorOf(Edited(sound, {Tag::AudioModel, Tag::OnlineHelp})), "");
    EXPECT_EQ(ErrorOf(Edited(sound, {Tag::ParameterCountAgain})), "Serialization error");
    EXPECT_EQ(ErrorOf(Edited(sound, {}, Tag::ParameterCountAgain, 3)), "Serialization error");
    EXPECT_EQ(ErrorOf(Edited(sound, {}, Tag::ParameterCount, INT32_MAX)), "Serialization error");
    EXPECT_EQ(ErrorOf(Edited(sound, {Tag::ProductInfo})), "Instance Name Serialization Error");
    EXPECT_EQ(ErrorOf(Edited(sound, {}, Tag::VisListMembers, 1)), "Vis Serialization object error");
    EXPECT_EQ(ErrorOf(Edited(sound, {Tag::VisListTitles}, Tag::VisListCount, 0)), "VisListData Serialization error 3");

    EXPECT_EQ(ErrorOf(sound, true), "Serialization error");
    EXPECT_EQ(
        ErrorOf(Edited(sound, {Tag::GraphManager, Tag::VisListTitles, Tag::VisListData, Tag::UserInterfaceSettings}),
                true),
        "");
}

TEST_F(RemoteClient, TellsWhyItDidNotGetIn) {
    const struct {
        uint32_t refusal;
        NfTcpLinkError error;
        const char* text;
    } kCases[] = {{888851, NfTcpLinkError::AccessDenied, "Access Denied - incorrect password"},
                  {888852, NfTcpLinkError::AccessDenied, "Unit has no password set"},
                  {888853, NfTcpLinkError::ClientTooOld, "Client too old - please update your client"}};
    for (const auto& c : kCases) {
        CRawPeer peer = played.Accept(client.tree);
        peer.Send(NfTcpPackage(eNfTcp_AuthChallenge, {511, 1}));  // too old to be answered
        peer.Send(NfTcpPackage(eNfTcp_AccessRefused, {c.refusal}));
        EXPECT_THAT(peer.ReceiveToEnd(), testing::Not(testing::Contains(eNfTcp_Auth)));
        EXPECT_EQ(client.tree.GetErrorCode(), c.error);
        EXPECT_THAT(client.tree.GetErrorText(), testing::StartsWith(c.text));
    }

    CRawPeer silent = played.Accept(client.tree);
    ASSERT_TRUE(silent.Await(eNfTcp_HandshakeCompressed));
    EXPECT_EQ(client.tree.CheckHandshakeTimeout(), NfTcpLinkState::Handshaking);
    platform::SetTickOffsetForTest(30000);
    EXPECT_EQ(client.tree.CheckHandshakeTimeout(), NfTcpLinkState::Failed);
    silent.ReceiveToEnd();
    EXPECT_EQ(client.tree.GetErrorText(), "Timeout during handshaking");

    EXPECT_EQ(client.Connect({.port = 1}), NfTcpLinkState::Failed);
    EXPECT_EQ(client.tree.GetErrorText(),
              "Connection Failed\n" + platform::ErrorText(platform::socket_error::kRefused));
}

TEST_F(RemoteClient, ConnectsAgainAfterACutAtAnyStep) {
    engine.Start();
    const CPackage steps[] = {NfTcpPackage(eNfTcp_AuthChallenge, {516, 1}), CPackage(eNfTcp_ServerInfo),
                              CPackage(eNfTcp_Handshake, SnapshotOf(engine.tree)),
                              CPackage(eNfTcp_BenchmarkData, Bytes(16384)), CPackage(eNfTcp_BenchmarkResult)};
    const int answers[] = {eNfTcp_Auth, eNfTcp_ServerInfoAck, eNfTcp_HandshakeDone, eNfTcp_Ping, eNfTcp_ClockSync};
    for (size_t cut = 0; cut <= std::size(steps); ++cut) {
        {
            CRawPeer peer = played.Accept(client.tree);
            for (size_t step = 0; step < cut; ++step) ASSERT_TRUE(peer.Send(steps[step]) && peer.Await(answers[step]));
        }
        ASSERT_TRUE(WaitUntil([&] { return client.tree.GetState() == NfTcpLinkState::Failed; })) << cut;
        ASSERT_TRUE(client.LogIn(engine)) << cut;
        EXPECT_EQ(Difference(client.tree, engine.tree), "") << cut;
        EXPECT_EQ(client.tree.GetLocalParameterList()->GetCount(), 9) << cut;
    }
}

TEST_F(RemoteClient, WaitsForTheEngineThatItExpects) {
    engine.Start();
    const int port = CPlayedEngine().GetPort();  // free again
    client.tree.Connect({.port = port, .host = "127.0.0.1", .listen = true, .password = kAdminPassword});
    const auto call = [port](uint32_t from) {
        platform::CSocket socket;
        EXPECT_TRUE(WaitUntil([&] {
            return socket.Open(platform::CSocket::Kind::Tcp) && socket.Bind({from, 0}) &&
                   socket.Connect({0x7F000001, static_cast<uint16_t>(port)});
        }));
        return std::make_unique<SimpleComm::CClient>(std::move(socket), "gui", port, SimpleComm::HeaderForm::Compact,
                                                     SimpleComm::CClient::Origin::Outgoing);
    };
    EXPECT_THAT(CRawPeer(call(0x7F000002)).ReceiveToEnd(), testing::IsEmpty());
    ASSERT_TRUE(engine.server.connectionAccepted(call(0x7F000001)));
    EXPECT_TRUE(WaitUntil([&] { return client.tree.GetState() == NfTcpLinkState::Connected; }));
    EXPECT_TRUE(engine.server.hasConnectionTo("gui", port));
    client.tree.Close();
    EXPECT_TRUE(WaitUntil([&] { return !engine.server.hasConnectionTo("gui", port); }));
}

TEST_F(RemoteClient, AsksAQuietEngineAndTellsWhenThereIsNoAnswer) {
    CPlayedEngine played;
    CTestClient client;
    CRawPeer peer = played.Accept(client.tree);
    peer.Send({eNfTcp_Handshake, SnapshotOf(engine.tree)});
    peer.Send(CPackage(eNfTcp_BenchmarkResult));
    ASSERT_TRUE(peer.Await(eNfTcp_ClockSync));  // of every new link
    ASSERT_TRUE(peer.Send(NfTcpPackage(eNfTcp_ClockSync, {1, 1})));

    const CNfParameter& notice = *client.tree.GetLocalParameterList()->FindByName("no_answer");
    uint32_t passedMs = 0;
    const auto isTold = [&] {
        platform::SetTickOffsetForTest(passedMs += 50);
        return !notice.GetValueText().empty();
    };
    EXPECT_TRUE(WaitUntil(isTold));
    EXPECT_EQ(notice.GetValueText(), "No answer from " + client.tree.GetProductInfo().hostName);
    const auto isOld = [&](const char* key) { return client.tree.FindParameterByName(key)->IsGrayed(); };
    EXPECT_TRUE(WaitUntil([&] { return isOld("status"); }));
    EXPECT_FALSE(isOld("presetname") || isOld("gain"));
    EXPECT_TRUE(peer.Await(eNfTcp_ClockSync));
    EXPECT_EQ(client.tree.GetState(), NfTcpLinkState::Connected);
    EXPECT_TRUE(peer.Ping());
    EXPECT_TRUE(WaitUntil([&] { return notice.GetValueText().empty() && !isOld("status"); }));
}

TEST(RemoteClock, JumpsAtFirstAndAfterASleepAndElseCreeps) {
    CNfTcpClockSync clock;
    const platform::TickMs start = ~0U - 100;  // ticks wrap meanwhile
    ASSERT_TRUE(clock.BeginRequest(start));
    EXPECT_FALSE(clock.BeginRequest(start + 20000));  // one at a time
    ASSERT_TRUE(clock.OnAnswer(start + 40, 5000));
    const uint32_t first = start + 40 + 20 - 5000;
    EXPECT_EQ(clock.GetOffset(), first);
    EXPECT_FALSE(clock.OnAnswer(start + 50, 1));
    EXPECT_FALSE(clock.BeginRequest(start + 10039));

    ASSERT_TRUE(clock.BeginRequest(start + 10040));
    ASSERT_TRUE(clock.OnAnswer(start + 10080, 15042));  // the engine's clock has gained 2 ms
    for (const uint32_t expected : {first - 1, first - 2, first - 2}) {
        clock.Step();
        EXPECT_EQ(clock.GetOffset(), expected);
    }

    // An answer that was held up for 15 s tells little, and still counts in the next average.
    ASSERT_TRUE(clock.BeginRequest(start + 20080));
    ASSERT_TRUE(clock.OnAnswer(start + 35080, 25042));
    ASSERT_TRUE(clock.BeginRequest(start + 45080));
    ASSERT_TRUE(clock.OnAnswer(start + 45120, 50082));
    EXPECT_EQ(clock.GetOffset(), first - 2);
    // This machine has slept for 20 s.
    ASSERT_TRUE(clock.BeginRequest(start + 55120));
    ASSERT_TRUE(clock.OnAnswer(start + 55160, 80122));
    EXPECT_NEAR(static_cast<int>(first - *clock.GetOffset()), 20000, 2500);
}

TEST(RemoteBackupRequest, TakesOnlyItemsOfTheRightType) {
    CSerialize payload;
    payload.AddString(1, "no command");
    payload.AddInt32(3, 7);
    payload.AddInt32(1, 5);
    payload.AddInt32(1, 1);
    payload.AddString(3, "phrase");
    CNfTcpBackupRequest request;
    DecodeBackupRequest(payload.GetWritten(), request);
    EXPECT_EQ(request.command, CNfTcpBackupRequest::kStartBackup);
    EXPECT_EQ(request.argument, 0);
    EXPECT_EQ(request.text, "phrase");
}

}  // namespace
