#include "corvexlib/TrevoClipParamsNf.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/presets/NfPresetFileManager.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfCoreDescriptor.h"
#include "support/TempFolder.h"

namespace {

// One set of clipper parameters, with presets.
class ClipperPresets : public CTempFolderTest, public CTrevoClipParamsNf_Callback {
protected:
    void WritePreset(const char* name, const std::string& content) {
        ASSERT_TRUE(platform::MakeFolders(folder_ + "/presets") &&
                    platform::WriteWholeFile(folder_ + "/presets/" + name + ".amx", "[clip]\n" + content));
    }
    void Start() {
        set_.Declare({.callback = this, .builder = &builder_, .readsOldPresets = true});
        builder_.AddPresetManager(std::make_unique<CNfPresetFileManager>(MakeTitle("Presets"), "amx", "clip",
                                                                         (folder_ + "/presets").c_str()));
        builder_.usesVisualisation = false;
        builder_.Finalize();
    }
    void Load(const char* name) {
        ASSERT_TRUE(builder_.FindCoreDescriptor(0, 0)->LoadPreset(name));
        builder_.ForceParameterUpdate();
    }
    void OnValuesChanged(CTrevoClipParamsNf*) override { ++changes_; }

    CNfBuilder builder_;
    CTrevoClipParamsNf set_;
    int changes_ = 0;
};

TEST_F(ClipperPresets, OldOnesAreConvertedEachTime) {
    WritePreset("Old", "bass_clip_at=0.5\nbass_never_raise_above=0.7\nbass_delay=0.1\nbass_shape_frequency=100\n");
    WritePreset("Bare", "");
    WritePreset("New", "clip_preset_version=2\nbass_protect_thresh=-1.5\n");
    Start();
    for (int round = 0; round < 2; ++round) {
        Load("Old");
        const TrevoClipValues old = set_.GetValues();
        EXPECT_NEAR(old.protectionThreshold, -6, 0.01);
        EXPECT_NEAR(old.clipThreshold, -3.1, 0.01);
        EXPECT_EQ(old.punchDuration, 100);
        EXPECT_EQ(old.bassShapeFrequency, 100);
        EXPECT_EQ(old.bassShapeStrength, 50);
        EXPECT_EQ(builder_.FindParameterByName("clip_preset_version")->GetValue(), 2);
        Load("New");
        EXPECT_NEAR(set_.GetValues().protectionThreshold, -1.5, 0.01);
        EXPECT_NEAR(set_.GetValues().clipThreshold, -1, 0.01);
        Load("Bare");
        EXPECT_NEAR(set_.GetValues().protectionThreshold, -2, 0.01) << "the default";
    }
    EXPECT_GE(changes_, 4);
}

}  // namespace
