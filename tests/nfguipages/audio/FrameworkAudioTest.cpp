#include <gtest/gtest.h>

#include "newframeworklib/audio/NfAudioList.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nfguipages/audio/VoDivPage_FwkAudio.h"
#include "nfguipages/audio/VoDivPage_FwkAudioState.h"
#include "nfguipages/fixture/PageBench.h"

namespace nfgui {
namespace {

// Sets 0 and 1 lie in the first audio list, 2 and 3 in the second.
void DeclareMonitor(CNfBuilder& builder) {
    static constexpr NfChoiceRow kSources[] = {{"In 1", 0}, {"Out 1", 1}, {"In 2", 2}, {"Out 2", 3}};
    static constexpr NfRow kRows[] = {
        {.key = "fwk_audio_sel", .title = "Source", .control = nfmultistring, .choices = kSources},
        {.key = "fwk_audio_enable", .title = "Enable", .control = nftoggle, .max = 1},
        {.key = "level", .title = "Volume: %.0f"},
        {.key = "lock_settings", .title = "Lock", .control = nftoggle, .max = 1},
    };
    for (const NfChoiceRow& source : kSources) {
        const int list = source.value / 2;
        builder.NeedLists(list, MakeTitle(list == 0 ? "One" : "Two"));
        builder.GetAudioList(list)->CreateAudioSet({MakeTitle(source.titles), MakeTitle("Program"),
                                                    "set" + std::to_string(source.value), eNfAudioSet_Stereo, 48000});
    }
    CNfTableDeclarer(builder, nullptr).Declare(kRows);
    builder.FindParameterInCurrentCore("fwk_audio_sel")->optionText = "volume_name=level";
}

class FrameworkAudio : public CPageBench {
protected:
    ~FrameworkAudio() override { page.reset(); }
    std::unique_ptr<CVoDivPage> MakePage(PageKind) override { return std::make_unique<CVoDivPage_FwkAudio>(nullptr); }

    CSampleTree engine{DeclareMonitor};
    CNfParameter& source = engine["fwk_audio_sel"];
    CVirtualPreset_file file;
    CVoDivPage_FwkAudioState state{engine.builder, source, &file, 0};
};

TEST_F(FrameworkAudio, FollowsTheListThatIsListenedToUnlessItIsLocked) {
    state.Rebuild();
    Open(Describe({.kind = PageKind::FrameworkAudio, .pageState = &state}));
    SavePicture("framework-audio");
    EXPECT_GT(ItemOf("level").GetRect().width, pageRect.width / 2);
    Click({pageRect.Right() - 60, pageRect.Bottom() - 40});
    EXPECT_EQ(source.GetValue(), 1);

    state.SelectFollowed(1);
    EXPECT_EQ(source.GetValue(), 1);
    Click(CentreOf("fwkaudio_follow0"));
    EXPECT_EQ(source.GetValue(), 2);
    engine["lock_settings"].SetValue(nullptr, 1);
    state.SelectFollowed(0);
    EXPECT_EQ(source.GetValue(), 2);
    EXPECT_TRUE(ItemOf("fwkaudio_follow0").IsDisabled());
    engine["lock_settings"].SetValue(nullptr, 0);
    state.SelectFollowed(0);
    EXPECT_EQ(source.GetValue(), 1) << "the set that was last chosen there";

    page->Move({8, 8, 800, 120});
    EXPECT_EQ(ItemOf("level").GetRect().x, ItemOf("fwk_audio_enable").GetRect().x);
    const int count = page->GetItemCount();
    closedParameter = &engine["level"];
    Open(Describe({.kind = PageKind::FrameworkAudio, .pageState = &state}));
    EXPECT_EQ(page->GetItemCount(), count - 1) << "without the volume";
    page.reset();
    state.Rebuild();
    EXPECT_EQ(state.GetFollow()->GetValue(), 1);
    source.optionText = "nofollow";
    state.Rebuild();
    EXPECT_EQ(state.GetFollow(), nullptr);
}

}  // namespace
}  // namespace nfgui
