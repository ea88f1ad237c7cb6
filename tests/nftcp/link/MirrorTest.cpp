#include <random>
#include <thread>

#include <gmock/gmock.h>

#include "LinkTools.h"
#include "newframeworklib/TestTools.h"
#include "newframeworklib/audio/NfAudioList.h"
#include "newframeworklib/holdings/NfBitmap.h"
#include "newframeworklib/holdings/NfOnlineHelp.h"
#include "newframeworklib/holdings/NfSxSrcList.h"
#include "newframeworklib/presets/NfPresetManager.h"
#include "newframeworklib/tree/NfCoreDescriptor.h"
#include "newframeworklib/vis/NfVisList.h"
#include "newframeworklib/vis/meters/NfVisMeters.h"
#include "nfcommonlib/text/KeyValue.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/ServerThreadSettings.h"
#include "nftcp/client/status/NfClientStatusParameters.h"
#include "platform/files/File.h"

using testing::ElementsAre;
using testing::IsSupersetOf;

namespace {

class Mirror : public CLinkTest {
protected:
    void SetUp() override {
        engine.settings.maxConnections = 0;
        engine.Start();
        ASSERT_TRUE(client.LogIn(engine));
    }
    testing::AssertionResult BecomesEqual(CTestClient& copy) {
        if (WaitUntil([&] { return Difference(copy.tree, engine.tree).empty(); })) return testing::AssertionSuccess();
        return testing::AssertionFailure() << testing::PrintToString(Difference(copy.tree, engine.tree));
    }
    CNfCoreDescriptor& Presets() { return *client.tree.FindCoreDescriptor(0, 0); }

    CTestClient client;
};

class CWidget : public CNfParameterCallback {
    void NfParameterCallback(CNfParameterCallback*, CNfParameter*, int, void*) override {}
    bool CountsAsClient() override { return true; }
};

TEST_F(Mirror, HasEverythingOfTheEngine) {
    CNfTcpClient& tree = client.tree;
    EXPECT_EQ(Difference(tree, engine.tree), "");
    EXPECT_EQ(client["attack"].GetValueText(), "2.0");
    EXPECT_EQ(client["power_link"].GetLinkMaster(), &client["power"]);
    EXPECT_EQ(tree.GetOnlineHelpMgr().Find(client["gain"].helpId)->text, "Makes it louder.");
    EXPECT_EQ(Presets().manager->extension, "amx");
    EXPECT_EQ(tree.FindObjectById(16385)->png.size(), 3U);
    EXPECT_EQ(tree.GetUserInterfaceSettings().at(0).key, "ExpertMode");
    EXPECT_EQ(tree.GetSxSrcList(0)->GetItem(0)->numberText, "5");

    const CNfAudioList& list = *tree.GetAudioList(0);
    ASSERT_EQ(list.GetCount(), 3);
    EXPECT_TRUE(list.excluded);
    EXPECT_TRUE(list.GetAudioSet(0)->Is24Bit());
    EXPECT_EQ(list.GetAudioSet(0)->GetDelay(), 480);
    EXPECT_EQ(list.GetAudioSet(1)->GetChannel(kNfAudioGroupAll, 0)->GetRate(), 192000);
    EXPECT_THAT(list.GetAudioSet(1)->GetMetadata(), ElementsAre(CNfAudioMetadata{kNfAudioPreEmphasis, 50}));
    EXPECT_EQ(list.GetAudioSet(2)->GetRoot(), list.GetAudioSet(0));
    EXPECT_TRUE(dynamic_cast<CNfVisMeters&>(*tree.GetVis(0)).hideDelay);
    EXPECT_EQ(tree.GetVisList(0)->GetDefaultConfigs().at(0).vis, tree.GetVis(1));

    EXPECT_THAT(client.reports.Get(), IsSupersetOf({"Connection Established", "Connected to Engine 1.2 (tx1)",
                                                    "Location: Hilltop", "Connection BW: 7.6 mbps. Audio: Lossy"}));
    CNfClientStatusParameters status;
    status.Setup(tree);
    EXPECT_EQ(status.GetParameters().GetCount(), 9);
    EXPECT_EQ(status.GetParameters().GetText("tcp_bandwidth"), "7.6 mbps");
    EXPECT_TRUE(WaitUntil([&] { return status.GetParameters().GetInt("recv_count_kb") > 0; }));
}

TEST_F(Mirror, ComesUncompressedAndMeasuredToo) {
    serverThreadSettings.compression = false;
    CTestClient plain;
    const auto state =
        plain.Connect({.port = engine.server.GetPort(), .password = kAdminPassword, .roundTripClock = false});
    serverThreadSettings.compression = true;
    ASSERT_EQ(state, NfTcpLinkState::Connected);
    EXPECT_THAT(plain.reports.Get(), testing::Contains("512 KB Benchmark data received"));
    EXPECT_GT(plain.tree.GetLinkRate(), 0);
    ASSERT_TRUE(plain.tree.FindCoreDescriptor(0, 0)->SavePresetWithFlag("Plain", false));
    ASSERT_TRUE(plain.Sync());
    EXPECT_EQ(engine["presetname"].GetValueText(), "Plain");
    EXPECT_TRUE(BecomesEqual(plain));
    EXPECT_TRUE(WaitUntil([&] { return plain.tree.GetSyncedTickCount() == engine.tree.GetSyncedTickCount(); }));
}

TEST_F(Mirror, FollowsEveryKindOfChange) {
    engine["gain"].SetValue(nullptr, 33, NF_CLIENT);
    engine["note"].SetText("second");
    engine["power"].SetColour(nullptr, 0x00A0FFA0);
    engine["attack"].SetModified(nullptr, true);
    const std::vector<CNfParameterMultistringItem> modes = {{MakeTitle("Left"), 0, ""}, {MakeTitle("Right"), 7, ""}};
    engine["mode"].UpdateMultiStringListTo(&modes, nullptr);
    engine["mode"].SetRaw(0);
    engine.tree.UpdateInstanceTitle(0, MakeTitle("Renamed unit"));
    engine.tree.UpdateCoreTitle(0, 1, MakeTitle("Renamed core"));
    engine.tree.UpdateVisListTitle(0, MakeTitle("Renamed instruments"));
    engine.tree.UpdateAudioListTitle(0, MakeTitle("Renamed audio"));
    engine.tree.GetMasterAudioList()->GetAudioSet(1)->SetTitle(MakeTitle("Renamed set"));
    engine.tree.GetSxSrcList(0)->Update({{.channel = 0xEFC00009, .name = "News"}});
    engine.tree.GetSxSrcList(0)->Remove({0xEFC00005});
    EXPECT_TRUE(BecomesEqual(client));
    EXPECT_TRUE(WaitUntil([&] { return client["width"].IsGrayed(); }));
}

TEST_F(Mirror, GetsTitlesOnlyOfWhatItShows) {
    engine["status"].SetTitle(nullptr, MakeTitle("Silence"));
    ASSERT_TRUE(engine["status"].SetAuxBytes(nullptr, "ab", 2));
    engine["gain"].SetRaw(1);
    ASSERT_TRUE(WaitUntil([&] { return client["gain"].GetValue() == 1; }));
    EXPECT_EQ(client["status"].GetTitle().first.Get(0), "OK");

    CWidget widget;
    client["status"].AddCallback(&widget);
    EXPECT_TRUE(BecomesEqual(client));
    client["status"].RemoveCallback(&widget);
}

TEST_F(Mirror, ChangesReachTheEngineAndOtherClients) {
    CTestClient other;
    ASSERT_TRUE(other.LogIn(engine));
    client["gain"].SetValue(nullptr, 77, NF_CLIENT);
    client["power_link"].SetValue(nullptr, 60, NF_CLIENT);
    client["note"].SetText("typed", NF_CLIENT);
    for (const char* const text : {"one", "two"}) client["send"].TriggerCommand(nullptr, text);
    ASSERT_TRUE(client.Sync());
    EXPECT_EQ(engine["gain"].GetValue(), 77);
    EXPECT_EQ(engine["power"].GetValue(), 60);
    EXPECT_EQ(engine["note"].GetValueText(), "typed");
    EXPECT_THAT(engine.commands.Get(), ElementsAre("send:one", "send:two"));
    EXPECT_TRUE(BecomesEqual(other));
    EXPECT_TRUE(BecomesEqual(client));
}

TEST_F(Mirror, RequestsByName) {
    ASSERT_TRUE(Presets().SavePresetWithFlag("Soft", false));
    client["gain"].SetRaw(90, NF_CLIENT);
    const struct {
        const char *key, *text;
        bool isStep;
        const char* answer;
    } kCases[] = {
        {"/Unit/Processor/gain", "95", false, "0: 3 /Unit/Processor/gain"},
        {"gain", "2147483647", true, "1: 3 gain"},  // stops at 100
        {"gain", "-3", true, "2: 3 gain"},
        {"mode", "1", true, "3: 0 mode"},
        {"gain", "loud", false, "4: 0 gain"},
        {"status", "dir=up", false, "5: 0 status"},
        {"unknown", "1", false, "6: 1 unknown"},
        {"mode", "3", false, "7: 0 mode"},
        {"presetname", "Hard", false, "8: 0 presetname"},
        {"presetname", "Soft", false, "9: 3 presetname"},
    };
    int id = 0;
    for (const auto& c : kCases) {
        client.tree.SetParameterByName(c.key, c.text, id++, c.isStep);
        EXPECT_TRUE(client.answers.WaitFor(c.answer)) << c.answer;
    }
    client.tree.RequestParameterByName("/i0/c0/gain", id);
    EXPECT_TRUE(client.answers.WaitFor("10: 3 /i0/c0/gain=10")) << "the preset's";
    EXPECT_TRUE(BecomesEqual(client));
}

TEST_F(Mirror, SavesLoadsRecallsAndDeletesPresets) {
    client["gain"].SetValue(nullptr, 70, NF_CLIENT);
    ASSERT_TRUE(Presets().SavePresetWithFlag("Rock", false));
    ASSERT_TRUE(client.Sync());
    ASSERT_TRUE(BecomesEqual(client));
    EXPECT_EQ(Presets().manager->GetEntries().at(0).name, "Rock");

    client["gain"].SetValue(nullptr, 20, NF_CLIENT);  // still waits to be sent, and must not come after the preset
    ASSERT_TRUE(Presets().LoadPreset("Rock"));
    ASSERT_TRUE(client.Sync());
    ASSERT_TRUE(BecomesEqual(client));
    EXPECT_EQ(client["gain"].GetValue(), 70);

    Presets().RecallBackup();
    ASSERT_TRUE(Presets().DeletePreset("Rock", false));
    ASSERT_TRUE(client.Sync());
    EXPECT_EQ(engine["gain"].GetValue(), 20);
    EXPECT_EQ(engine["presetname"].GetValueText(), "Rock (M)");
    EXPECT_TRUE(BecomesEqual(client));
    EXPECT_TRUE(Presets().manager->GetEntries().empty());
}

// Whoever may load presets gets the whole of one. An older Farview recalls the backup preset value by value, as any
// does with a file: what is closed to it stays, and the name says so.
TEST_F(Mirror, TheNameIsThatOfThePresetInUse) {
    const auto preset = [](auto& tree) {
        return FormatString("%s %i %i", tree["presetname"].GetValueText().c_str(), tree["gain"].GetValue(),
                            tree["width"].GetValue());
    };
    ASSERT_TRUE(Presets().SavePresetWithFlag("A", false));
    for (const char* const key : {"gain", "width"}) client[key].SetRaw(30, NF_CLIENT);
    ASSERT_TRUE(Presets().SavePresetWithFlag("B", false) && Presets().LoadPreset("A") && client.Sync());
    ASSERT_EQ(preset(engine), "A 10 0");

    engine["gain"].userMask = 0;
    CTestClient visitor;
    ASSERT_TRUE(visitor.LogIn(engine, kOperatorPassword));
    CNfCoreDescriptor& presets = *visitor.tree.FindCoreDescriptor(0, 0);
    const auto inUse = [&] {
        EXPECT_TRUE(visitor.Sync());
        const std::string text = preset(engine);
        EXPECT_TRUE(WaitUntil([&] { return preset(visitor) == text && preset(client) == text; })) << text;
        return text;
    };
    const auto recall = [&](bool isOld) {
        presets.flags = isOld ? 0U : CNfCoreDescriptor::RecallsBackup;
        presets.RecallBackup();
        return inUse();
    };
    std::string error;
    const auto load = [&](const char* text) {
        EXPECT_TRUE(platform::WriteWholeFile("File.amx", text));
        EXPECT_TRUE(presets.LoadPresetFile("File.amx", error)) << error;
        return inUse();
    };
    EXPECT_EQ(load("[Proc]\r\ngain=10\r\nwidth=5\r\n"), "File 10 5");
    EXPECT_EQ(recall(false), "A 10 0");
    ASSERT_TRUE(Presets().LoadPreset("B") && client.Sync());
    ASSERT_EQ(inUse(), "B 30 30");
    EXPECT_EQ(recall(false), "A 10 0");
    EXPECT_EQ(recall(true), "B (M) 10 30");
    EXPECT_EQ(recall(false), "A 10 0");
    EXPECT_EQ(load("[Proc]\r\ngain=5\r\nwidth=6\r\n"), "File (M) 10 6");
    for (const char* const key : {"attack", "mode", "note", "width"}) engine[key].userMask = 0;
    EXPECT_EQ(load("[Proc]\r\nwidth=7\r\npresetname=New\r\n"), "File (M) 10 6") << "nothing got through";
    engine["width"].userMask = ~0U;
    engine["presetname"].userMask = 0;
    EXPECT_EQ(load("[Proc]\r\nwidth=7\r\n"), "File (M) 10 6") << "loads no presets";
    EXPECT_EQ(recall(false), "File (M) 10 6");
    visitor.tree.SetParameterByName("presetname", "A", 1);
    EXPECT_TRUE(visitor.answers.WaitFor("1: 0 presetname"));
}

// Else those of two clients that load presets from files at the same time would mix.
TEST_F(Mirror, TheValuesOfAPresetFromAClientComeTogether) {
    CRecorder untouched;
    engine["attack"].AddCallback(&untouched);
    engine["attack"].SetStoredValue(engine["attack"].GetValue() + 1);
    for (const char* const key : {"gain", "width"}) client[key].SetRaw(7);
    client["presetname"].SetText("File");
    ASSERT_TRUE(client.Sync());
    EXPECT_EQ(engine["gain"].GetValue(), 10);
    Presets().Notify(nullptr, CNfCoreDescriptorCallback::PresetApplied);
    ASSERT_TRUE(client.Sync());
    EXPECT_EQ(engine["gain"].GetValue() + engine["width"].GetValue(), 14);
    EXPECT_EQ(engine["presetname"].GetValueText(), "File");
    EXPECT_EQ(engine["attack"].GetStoredValue(), engine["attack"].GetValue());
    EXPECT_THAT(untouched.Take(), ElementsAre()) << "music that stands in would become the programme";
    EXPECT_TRUE(BecomesEqual(client));
    engine["attack"].RemoveCallback(&untouched);
}

TEST_F(Mirror, AFailedSaveLeavesTheBackupAsItIs) {
    ASSERT_TRUE(Presets().SavePresetWithFlag("Rock", false));
    for (const int gain : {50, 60}) {
        client["gain"].SetValue(nullptr, gain, NF_CLIENT);
        ASSERT_TRUE(client.Sync());
        EXPECT_TRUE(BecomesEqual(client));
        Presets().SavePresetWithFlag("..", false);
        EXPECT_TRUE(WaitUntil([&] { return client["presetname"].GetValueText() == kNfPresetNotSaved; }));
    }
}

// A change of the engine's own may be on its way to the client when somebody changes something there.
TEST_F(Mirror, TheBackupIsWhatTheEngineHadWhateverTheClientTookForIt) {
    ASSERT_TRUE(Presets().SavePresetWithFlag("A", false));
    engine["gain"].SetRaw(70);
    engine["note"].SetText("of the engine");
    ASSERT_TRUE(client.Sync() && BecomesEqual(client));
    const auto makeStale = [&] {
        client["gain"].SetQuiet(90);
        client["gain"].SetStoredValue(80);
        client["note"].SetQuiet("old");
    };
    makeStale();
    std::string error;
    ASSERT_TRUE(platform::WriteWholeFile("File.amx", "[Proc]\r\ngain=5\r\nnote=new\r\nwidth=3\r\n"));
    ASSERT_TRUE(Presets().LoadPresetFile("File.amx", error) && client.Sync()) << error;
    EXPECT_EQ(engine["gain"].GetValue(), 5);
    EXPECT_EQ(engine["note"].GetValueText(), "new");
    EXPECT_TRUE(BecomesEqual(client));
    Presets().RecallBackup();
    ASSERT_TRUE(client.Sync());
    EXPECT_EQ(engine["gain"].GetValue(), 70);
    EXPECT_EQ(engine["note"].GetValueText(), "of the engine");
    EXPECT_EQ(engine["width"].GetValue(), 0);
    EXPECT_EQ(engine["presetname"].GetValueText(), "A");

    client["width"].SetRaw(1, NF_CLIENT);
    ASSERT_TRUE(client.Sync() && BecomesEqual(client));
    makeStale();
    client["gain"].SetRaw(6, NF_CLIENT);
    ASSERT_TRUE(client.Sync());
    EXPECT_EQ(engine["gain"].GetStoredValue(), 70) << "by hand";
}

TEST_F(Mirror, SavingAPresetUndoesNothingThatThisClientHasNotHeardOf) {
    engine["gain"].SetValue(nullptr, 70, NF_CLIENT);
    ASSERT_TRUE(BecomesEqual(client));
    client["gain"].SetQuiet(20);
    ASSERT_TRUE(Presets().SavePresetWithFlag("Rock", false));
    ASSERT_TRUE(client.Sync());
    EXPECT_EQ(engine["gain"].GetValue(), 70);
}

TEST_F(Mirror, AProtectedPresetStaysHiddenUntilItIsUnlocked) {
    ASSERT_TRUE(Presets().SavePresetWithFlag("Open", false));
    client["pp_password"].SetText("open sesame", NF_CLIENT);
    client["pp_protected"].SetRaw(1, NF_CLIENT);
    client["note"].SetText("trade secret", NF_CLIENT);
    ASSERT_TRUE(Presets().SavePresetWithFlag("Secret", false));
    ASSERT_TRUE(Presets().LoadPreset("Secret"));
    ASSERT_TRUE(client.Sync());

    CTestClient visitor;
    ASSERT_TRUE(visitor.LogIn(engine));
    EXPECT_TRUE(visitor["note"].IsProtected());
    EXPECT_EQ(visitor["note"].GetValueText(), "");
    visitor["presetname"].SetText("Open");  // an older Farview recalls by itself, and sees no other value differ
    visitor["gain"].SetRaw(99);             // not as an operator's change, which the parameter itself would refuse
    ASSERT_TRUE(visitor.Sync());
    EXPECT_EQ(engine["gain"].GetValue(), 10);
    EXPECT_EQ(engine["presetname"].GetValueText(), "Secret");

    visitor["pp_unlock"].SetText("open sesame", NF_CLIENT);
    EXPECT_TRUE(WaitUntil([&] { return visitor["note"].GetValueText() == "trade secret"; }));

    CNfParameterList one;
    one.Add(&client["gain"]);
    ASSERT_TRUE(Presets().LoadPreset("Secret") && Presets().manager->LoadPreset("Open", one) && client.Sync());
    EXPECT_EQ(engine["note"].GetValueText(), "first") << "a protected preset goes whole";
}

TEST_F(Mirror, AllCopiesAgreeAfterAStormOfChanges) {
    constexpr const char* kKeys[] = {"gain", "attack", "width", "power", "power_link"};
    engine["presetname"].SetText("Day");  // its mark tells those who come later that the backup is made
    std::array<CTestClient, 8> clients;
    std::vector<std::jthread> operators;
    for (CTestClient& copy : clients) {
        operators.emplace_back([&, seed = operators.size()] {
            std::minstd_rand random(seed + 1);
            for (int visit = 0; visit < 3; ++visit) {
                ASSERT_TRUE(copy.LogIn(engine));
                for (int i = 0; i < 100; ++i) {
                    copy[kKeys[random() % std::size(kKeys)]].SetValue(nullptr, random() % 100, NF_CLIENT);
                    if (i % 10 == 0) copy["note"].SetText(std::to_string(random()), NF_CLIENT);
                    platform::SleepMs(1);
                }
            }
            EXPECT_TRUE(copy.Sync());
        });
    }
    operators.clear();
    for (CTestClient& copy : clients) ASSERT_TRUE(BecomesEqual(copy));
    EXPECT_TRUE(BecomesEqual(client));
}

TEST_F(Mirror, FilesTravelBothWaysUnderHarmlessNames) {
    CFileShelf button("gui_cfg");
    CNfFileTransfer& files = *client.tree.GetFileTransfer();
    ASSERT_TRUE(files.AddClient(&button));
    EXPECT_FALSE(files.AddClient(&button));

    engine.downloads.offeredName = "..\\../etc/a\" rq=\"b.txt";
    engine.downloads.offeredContent = std::string(40000, 'x') + "end";
    CNfFileTransferJob request;
    ASSERT_TRUE(files.RequestFile("config", request, &button, ""));  // which only takes files
    ASSERT_TRUE(files.RequestFile("logs", request, &button, ""));
    ASSERT_TRUE(WaitUntil([&] { return !button.files.Get().empty(); }));
    EXPECT_THAT(button.files.Get(), ElementsAre(testing::MatchesRegex("a[^/\\\\]*b.txt:x*end")));
    EXPECT_TRUE(button.files.Get()[0].ends_with(":" + engine.downloads.offeredContent));

    const auto upload = [&](const char* receiver, const char* name, size_t bytes) {
        CNfFileTransferJob job{.fileName = name, .data = Bytes(bytes, 'y')};
        EXPECT_TRUE(files.SendFile(receiver, job));
    };
    upload("logs", "unasked", 1);
    upload("config", "too_large", 1025);
    upload("config", "../x", 2);
    EXPECT_TRUE(engine.uploads.files.WaitFor("x:yy"));
    EXPECT_EQ(engine.uploads.files.Get().size(), 1U);
    EXPECT_TRUE(engine.downloads.files.Get().empty());
    files.RemoveClient(&button);
}

TEST_F(Mirror, OnlyAFrontPanelIsAskedForItsSettings) {
    std::vector<std::string> settings;
    EXPECT_FALSE(engine.server.GetFrontPanelSettings(20000, settings));
    CTestClient panel;
    ASSERT_EQ(panel.Connect({.port = engine.server.GetPort(), .password = kAdminPassword, .frontPanel = true}),
              NfTcpLinkState::Connected);
    EXPECT_TRUE(engine.server.GetFrontPanelSettings(20000, settings));
    EXPECT_THAT(settings, ElementsAre("skin=2", "lock=0"));
    EXPECT_TRUE(engine.server.ReloadFrontPanel(20000));
    EXPECT_EQ(engine.server.GetRemoteConnectionCount(), 1);
}

TEST_F(Mirror, PagesHearWhenTheEngineGoes) {
    struct Page : CNfObjectClient {
        void OnConnectionLost() override { notes.Add("lost"); }
        CNotes notes;
    } page;
    client.tree.RegisterClient(&page);
    engine.server.Shutdown();
    EXPECT_TRUE(page.notes.WaitFor("lost"));
    EXPECT_EQ(client.tree.GetState(), NfTcpLinkState::Failed);
    EXPECT_EQ(client["gain"].GetValue(), 10);
    client.tree.UnregisterClient(&page);
}

}  // namespace
