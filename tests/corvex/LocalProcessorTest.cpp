#include "corvex/CorvexAudioSets.h"
#include "corvex/FactoryPresets.h"
#include "corvex/LocalProcessor.h"
#include "corvexlib/Corvex_Trevo.h"
#include "corvexlib/TrevoParamsNf.h"
#include "corvexlib/processor/ProcessorBench.h"
#include "newframeworklib/presets/NfPresetManager.h"
#include "support/TempFolder.h"

namespace {

class LocalProcessor : public CTempFolderTest, public CProcessorTree {
protected:
    LocalProcessor() {
        CNfPresetManager& presets = AddPresets(builder, kProcessingPresets, folder_ + "/");
        sets_.Create(builder, kRate, false);
        processor_.DeclareSwitch(builder);
        processor_.Declare(builder, kRate);
        DescribeFirstPreset(builder, presets);
        clipper_.DeclareLocal(builder);
        processor_.DeclareStatus(builder);
        builder.Finalize();
    }
    ~LocalProcessor() override { builder.Stop(); }

    double Play(double seconds, double dbfs) {
        return PlayTone(seconds, 1000, dbfs, [this](auto rows, int frames) {
            processor_.Process(rows, frames);
            sets_.PushLocalProcessor(rows, frames);
        });
    }

    CLocalProcessor processor_;
    CCorvex_Trevo generator_;             // never set up
    CTrevoParamsNf clipper_{generator_};  // its page is part of the presets
    CCorvexAudioSets sets_;
};

}  // namespace

TEST_F(LocalProcessor, IsFadedInAndOutAsTheModeSays) {
    constexpr double kDry = -40 - 3.01;
    EXPECT_GT(Play(0.1, -40), kDry + 3) << "in use from the first block";
    EXPECT_EQ(processor_.GetLatencyFrames(), 183);
    Set("local_input_mode", 2);
    EXPECT_GT(Play(0.1, -40), kDry + 3);
    EXPECT_NEAR(Play(1, -40), kDry, 0.01);
    processor_.SetOnMainInput(false);
    EXPECT_GT(Play(1, -40), kDry + 3);
    processor_.UpdateStatus(0);
    EXPECT_EQ(Get("status_local_processor").GetValueText(), "In Use");
    Set("bypass", 1);
    processor_.UpdateStatus(0);
    EXPECT_EQ(Get("status_local_processor").GetValueText(), "Bypassed");
}

TEST_F(LocalProcessor, OnlyListenersGetItsPeaksLimited) {
    const CAudioSetListener listener(builder, "Local Processor");
    Set("final_clip_drive", 100);
    Set("outmix[2]", 100);
    EXPECT_GT(Play(1, -6), 0);
    EXPECT_NEAR(listener.GetDbfs(), -3, 0.2);
}

// A misspelt key or a value out of range would go unnoticed otherwise.
TEST_F(LocalProcessor, FactoryPresetsAreUnderstoodWhole) {
    ASSERT_EQ(GetCore().GetPresetList().size(), kProcessingPresets.getFactoryFiles().size());
    const std::string firstDescription = Get("preset_description").GetValueText(),
                      first = Get("presetname").GetValueText();
    for (const CNfPresetEntry& entry : GetCore().GetPresetList()) {
        SCOPED_TRACE(entry.name);
        EXPECT_TRUE(entry.isFactory && !entry.description.empty());
        EXPECT_EQ(entry.description == firstDescription, entry.name == first);
        ASSERT_TRUE(GetCore().LoadPreset(entry.name));
        CVirtualPreset_file file;
        file.ConstructFromPath((folder_ + "/presets/" + entry.fileName + ".amx").c_str());
        ASSERT_TRUE(file.Load());
        CVirtualPreset_section& section = *file.FindSection(kProcessingPresets.section);
        for (int i = 0; i < section.GetItemCount(); ++i) {
            const std::string key = section.GetItem(i)->GetKey();
            if (key == "FactoryPreset") continue;
            EXPECT_EQ(Get(key).GetValueText(), CVirtualPreset_item::GetValueText(section.GetItem(i))) << key;
        }
        EXPECT_EQ((*this)["basic_mb_ratio"], (*this)["mbagc_ratio"]);
        for (const char* tone : {"basic_deep_bass", "basic_mid_bass", "basic_presence", "basic_high"})
            EXPECT_FALSE(Get(tone).IsGrayed()) << tone;
    }
}
