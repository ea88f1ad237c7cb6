// Damaged packages for both dispatchers. The suite runs a few hundred; for a long run under the address sanitizer:
//
//     nftcp_tests --gtest_filter='RemoteFuzz.*' --gtest_repeat=100 --gtest_shuffle

#include "LinkTools.h"
#include "newframeworklib/groups/NfParameterList.h"
#include "newframeworklib/holdings/NfSxSrcList.h"
#include "newframeworklib/presets/NfPresetManager.h"
#include "newframeworklib/wire/NfHoldingsForm.h"
#include "newframeworklib/wire/NfItems.h"
#include "newframeworklib/wire/NfSerialize.h"

namespace {

class RemoteFuzz : public CLinkTest, protected CDamager {
protected:
    // What both ends take.
    std::vector<CPackage> CommonSamples() {
        std::vector<CPackage> samples;
        for (int i = 0; i < engine.tree.GetParameterCount(); ++i) {
            for (int kind = NfKind::ClientChanged; kind <= NfKind::AuxBytesChanged; ++kind) {
                const auto package = CNfTcpParamUpdate::BuildPackage({engine.tree.GetParameter(i), kind, "text"}, 0);
                if (package && (kind == NfKind::ListChanged || Below(4) == 0)) samples.push_back(*package);
            }
        }
        CSerialize header, block, request;
        for (const auto [id, value] : {std::array{1, CNfTcpFileTransfer::kFileKind}, {2, 0}, {3, 1}}) {
            header.AddInt32(id, value);
        }
        header.AddString(6, R"(fn="a" id="b" rq="config")");
        block.AddInt32(3, 1);
        block.AddInt32(2, 2);
        block.AddBinary(240, "ab", 2);
        request.AddString(2, "logs");
        AddMany(samples, {NfTcpPackage(eNfTcp_FileHeader, header), NfTcpPackage(eNfTcp_FileData, block),
                          NfTcpPackage(eNfTcp_FileAck, block), NfTcpPackage(eNfTcp_FileTransfer, request)});
        return samples;
    }
    // As often as the packages about parameters.
    static void AddMany(std::vector<CPackage>& samples, std::initializer_list<CPackage> more) {
        for (const CPackage& package : more) {
            for (int i = 0; i < 5; ++i) samples.push_back(package);
        }
    }
};

TEST_F(RemoteFuzz, TheEngineOutlivesAHostileClient) {
    engine.settings.maxConnections = 0;
    engine.Start();
    CSerialize preset, request;
    NfWriteParameterValues(preset, *engine.tree.GetCoreParameterList(0, 0));
    preset.AddInt32(NfTcpPresetTag::Manager, 0);
    preset.AddString(NfTcpPresetTag::Name, "../Rock");
    request.AddString(NfTcpRequestTag::Name, "gain");
    request.AddInt32(NfTcpRequestTag::Code, kNfTcpSet);
    request.AddString(NfTcpRequestTag::Value, "12");
    std::vector<CPackage> samples = CommonSamples();
    AddMany(samples, {NfTcpPackage(eNfTcp_PresetStore, preset), NfTcpPackage(eNfTcp_PresetRecall, preset),
                      NfTcpPackage(eNfTcp_PresetDelete, preset), NfTcpPackage(eNfTcp_ParameterRequest, request),
                      NfTcpPackage(eNfTcp_WatchParameter, {1, 0}), NfTcpPackage(eNfTcp_Ping, {kNfTcpPingMarker}),
                      CPackage(eNfTcp_CoreDescriptorRequest, Bytes(9))});

    for (int visit = 0; visit < 60; ++visit) {
        CRawPeer peer(engine.server.GetPort());
        ASSERT_FALSE(peer.LogIn(kOperatorPassword).empty());
        for (int i = 0; i < 100 && peer.Send(AnyDamaged(samples)) && peer.Sync(); ++i) {
        }
    }
    CTestClient client;
    ASSERT_TRUE(client.LogIn(engine));
    EXPECT_EQ(client["power"].GetValue(), 50);
    EXPECT_EQ(client["admin_pw"].GetValueText(), "S3CRET");
    EXPECT_FALSE(platform::ReadWholeFile("Rock.amx"));
}

TEST_F(RemoteFuzz, TheClientOutlivesAHostileEngine) {
    const CPackage snapshot(eNfTcp_Handshake, SnapshotOf(engine.tree));
    CSerialize title, presets, sources;
    title.AddInt32(NfTcpTitleTag::Owner, kNfTcpCoreTitle);
    title.AddInt32(NfTcpTitleTag::Index, 0);
    title.AddInt32(NfTcpTitleTag::SubIndex, 0);
    NfAddForm(title, NfTcpTitleTag::Title, MakeTitle("Title"));
    NfWrite(presets, *engine.tree.GetPresetManagers().GetItem(0));
    CNfSxSrcList& list = *engine.tree.GetSxSrcList(0);
    NfWrite(sources, CNfSxSrcNotification{&list, CNfSxSrcNotification::Updated, {list.GetItem(0), 1}});
    std::vector<CPackage> samples = CommonSamples();
    AddMany(samples, {NfTcpPackage(eNfTcp_TitleUpdate, title), NfTcpPackage(eNfTcp_SxSrcListUpdate, sources),
                      NfTcpPackage(eNfTcp_PresetListUpdate, {0}, presets.GetWritten()), snapshot,
                      NfTcpPackage(eNfTcp_ClockSync, {1, 2}), CPackage(eNfTcp_BenchmarkResult)});

    CPlayedEngine played;
    CTestClient client;
    for (int visit = 0; visit < 60; ++visit) {
        CRawPeer peer = played.Accept(client.tree);
        peer.Send(Damaged(snapshot));
        for (int i = 0; i < 100 && peer.Ping() && peer.Send(AnyDamaged(samples)); ++i) {
        }
        client.tree.Close();
        // What pages do with a tree.
        for (int i = 0; client.tree.IsComplete() && i < client.tree.GetParameterCount(); ++i) {
            CStringAbbr shown;
            client.tree.GetParameter(i)->GetTitleWithValue(shown);
            client.tree.GetParameter(i)->GetGrayExplanation();
            client.tree.GetParameter(i)->SetRaw(1, NF_CLIENT);
        }
    }
    engine.Start();
    ASSERT_TRUE(client.LogIn(engine));
    EXPECT_EQ(Difference(client.tree, engine.tree), "");
}

}  // namespace
