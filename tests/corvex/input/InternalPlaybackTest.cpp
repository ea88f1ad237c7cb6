#include "corvex/input/CorvexInput.h"
#include "corvex/input/CorvexInternalPlayback.h"
#include "corvexlib/processor/ProcessorBench.h"
#include "newframeworklib/presets/NfPresetIO.h"
#include "support/TempFolder.h"

namespace {

class InternalPlayback : public CTempFolderTest, public CProcessorTree {
protected:
    InternalPlayback() {
        input_.Declare(builder, kRate, false);
        playback_.Init(builder, kRate, {.libraryFolder = "m"});
        builder.Finalize();
        playback_.SetEnabled(true);
    }
    ~InternalPlayback() override {
        playback_.Stop();
        input_.Stop();
        builder.Stop();
    }

    CCorvexInput input_;
    CCorvexInternalPlayback playback_{input_};
};

}  // namespace

TEST_F(InternalPlayback, WhatStandsInStaysUntilSomebodyWantsIt) {
    CNfParameter& play = Get("pb_enabled");
    const auto toggle = [&] { play.SetValue(nullptr, play.GetValueToStepFrom() == 0, NF_UNATTENDED); };
    for (int i = 0; i < 2; ++i) toggle();
    EXPECT_TRUE(playback_.IsEnabled() && playback_.IsStandIn()) << "a script's button";
    play.SetValue(nullptr, 1, NF_UNATTENDED);
    EXPECT_TRUE(playback_.IsEnabled() && !playback_.IsStandIn()) << "it is the programme by then";
    toggle();
    EXPECT_FALSE(playback_.IsEnabled());

    playback_.SetEnabled(true);
    play.SetFromFile(nullptr, "0", NF_PRESET);
    EXPECT_TRUE(playback_.IsEnabled() && playback_.IsStandIn()) << "a preset";
    play.SetValue(nullptr, 0, NF_CLIENT);
    EXPECT_FALSE(playback_.IsEnabled()) << "the operator";
}

TEST_F(InternalPlayback, APresetThatIsSavedMeanwhileDoesNotStartItSomeOtherDay) {
    CNfParameter& play = Get("pb_enabled");
    const auto write = [&](CVirtualPreset_file& file) {
        CNfParameterList list;
        list.Add(&play);
        file.ConstructEmpty();
        (void)CNfPresetIO::Write(file, "preset", list);
        return file.FindItem("preset", "pb_enabled") != nullptr;
    };
    CVirtualPreset_file file;
    EXPECT_FALSE(write(file));
    play.CopyToStored();
    EXPECT_EQ(play.GetStoredValue(), 0) << "the backup preset";
    playback_.SetEnabled(false);
    EXPECT_TRUE(write(file));
}
