#include <gmock/gmock.h>

#include "newframeworklib/audio/NfAudioList.h"
#include "newframeworklib/holdings/NfOnlineHelp.h"
#include "newframeworklib/holdings/NfSxSrcList.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "nfcommonlib/data/encodings/Compression.h"

namespace {

TEST(OnlineHelp, ReadsRecordsAndAssignsThemWhenTheTreeIsComplete) {
    const std::string text =
        "%id=Gain\r\nFirst line\r\n; a comment\r\n\r\nThird line\r\n\r\n"
        "%assign_id=\"ppid_mpx\",\"composite\"\nstray\n%assign_id=\"nobody\",\"gain\",2\n%id=composite\nMPX";
    ZlibUtility zlib;
    ASSERT_TRUE(zlib.Compress(text.data(), static_cast<int>(text.size())));
    CNfBuilder tree;
    CNfOnlineHelpMgr& help = tree.GetOnlineHelpMgr();
    EXPECT_FALSE(help.LoadCompressed(zlib.GetOutput(), zlib.GetOutputLength() - 1));
    EXPECT_TRUE(help.GetEntries().empty());
    ASSERT_TRUE(help.LoadCompressed(zlib.GetOutput(), zlib.GetOutputLength()));
    const CNfAudioSet* const set = tree.GetCurrentAudioList()->CreateAudioSet({.key = "mpx"});
    tree.Finalize();

    EXPECT_EQ(help.GetEntries().size(), 2U);
    EXPECT_EQ(help.Find("GAIN")->text, "First line\r\n\r\nThird line");
    help.SetRecording(true);
    EXPECT_EQ(help.Find(set->helpId)->text, "MPX");
    EXPECT_EQ(help.Find("missing"), nullptr);
    EXPECT_EQ(help.GetRecord(), "%id=composite\r\n%id=missing\r\n");
}

TEST(SourceList, StaysSortedAndTellsOnlyRealChanges) {
    struct Client : CNfSxSrcListClient {
        void OnSxSrcListChanged(const CNfSxSrcNotification& n) override {
            notes.push_back({n.kind, static_cast<int>(n.changed.size() + n.removed.size()), n.list->GetCount()});
        }
        std::vector<std::array<int, 3>> notes;  // kind, sources concerned, sources in the list
    } client;
    CNfSxSrcList list(CNfSxSrcList::Standard);
    list.AddClient(&client);
    const CNfSxSrcItem studio{.channel = 0xEFC00009, .name = "Studio A"}, feed{.channel = 0xEFC10007};
    list.Update({feed, studio, {.channel = 0xE0000001}});
    list.Update({studio});
    list.Update({feed, {.channel = studio.channel, .name = "Studio B"}});
    list.Remove({5});
    EXPECT_EQ(list.GetItem(0)->numberText, "224.0.0.1");
    EXPECT_THAT(list.GetItem(1)->searchTerms, testing::ElementsAre("9", "studiob", ""));
    EXPECT_EQ(list.GetItem(list.FindIndexByChannel(studio.channel + 1, true))->numberText, "To:7");
    list.Remove({5, feed.channel});
    EXPECT_EQ(client.notes, (decltype(client.notes){{1, 3, 0}, {2, 3, 3}, {1, 1, 3}, {2, 1, 3}, {3, 1, 3}, {4, 1, 2}}));
}

}  // namespace
