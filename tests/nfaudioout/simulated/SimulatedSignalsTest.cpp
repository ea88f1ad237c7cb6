#include <algorithm>
#include <cmath>
#include <filesystem>

#include <gtest/gtest.h>

#include "nfaudioout/simulated/SimulatedAudio.h"
#include "nfaudioout/simulated/SimulatedSignals.h"
#include "support/TempFolder.h"

namespace {

class SimulatedSignals : public CTempFolderTest {};

TEST_F(SimulatedSignals, ToneHasItsLevelAndNonsenseIsRefused) {
    CSimulatedSignals signals({.sampleRate = 48000, .inputCount = 2, .outputCount = 2});
    ASSERT_TRUE(signals.ConnectInput(1, "sine 1000 -12", true));
    std::vector<int32_t> silent(480, 1), tone(480);
    int32_t* const rows[] = {silent.data(), tone.data()};
    signals.ReadInputs(rows, 480);
    EXPECT_EQ(std::count(silent.begin(), silent.end(), 0), 480);
    EXPECT_NEAR(20 * std::log10(*std::max_element(tone.begin(), tone.end()) / 0x1p31), -12, 0.01);

    for (const char* const source : {"sine", "output 2", "output -1", "missing.wav:0", "missing.wav"}) {
        EXPECT_FALSE(signals.ConnectInput(0, source, true)) << source;
    }
    EXPECT_FALSE(signals.AddRecording("a.wav", {2}, 0));
    EXPECT_FALSE(platform::FileExists("a.wav"));
}

TEST_F(SimulatedSignals, KeptRecordingGoesOnInFurtherFiles) {
    ASSERT_TRUE(platform::MakeFolders("music") && platform::WriteWholeFile("music/a.b.wav", ""));
    std::filesystem::create_symlink("music/a.b.wav", folder_ + "/link");
    ASSERT_TRUE(platform::WriteWholeFile(kSimulatedAudioFile,
                                         "[Simulated Audio]\nrecord0=link\nrecord0_keep=1\n"
                                         "record1=music/other.wav\n"));
    InstallSimulatedAudio();
    platform::ISimulatedSoundSetup& setup = *platform::GetSimulatedSoundSetup();
    for (int start = 0; start < 3; ++start) {
        std::string error;
        ASSERT_TRUE(setup.Connect(setup.ReadSettings(), error)) << error;
    }
    std::string names;
    for (const platform::FileInfo& file : platform::ListFolder("music")) names += file.name + ";";
    EXPECT_EQ(names, "a.b 2.wav;a.b 3.wav;a.b.wav;other.wav;");
}

}  // namespace
