#include <cstdlib>

#include <gtest/gtest.h>

#include "corvex/DeviceChoice.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "platform/files/File.h"
#include "support/TempFolder.h"

namespace {

// ALSA devices with two channels that take any rate, one of them without inputs.
class DeviceChoice : public CTempFolderTest {
protected:
    DeviceChoice() {
        EXPECT_TRUE(platform::WriteWholeFile("alsa.conf",
                                             "pcm.hdmi_socket { type asym playback.pcm null }\n"
                                             "pcm.fast { type null }\npcm.slow { type null }\n"));
        EXPECT_TRUE(platform::WriteWholeFile("alsa_audio.ini", "[slow]\nrate=48000\n"));
        setenv("ALSA_CONFIG_PATH", ("/usr/share/alsa/alsa.conf:" + folder_ + "/alsa.conf").c_str(), 1);
    }
    ~DeviceChoice() override { unsetenv("ALSA_CONFIG_PATH"); }

    // Device, whether the engine sets its rate, and the places of input 1, both programme channels and the composite.
    std::string Describe() {
        CVirtualPreset_section* const section = options_.FindSection("AudioList0")->FindSection("asio");
        std::string text;
        for (const char* const key : {"asio_device", "asio_allow_set_device_sr", "asio_in_1_l", "asio_pgm_out_l",
                                      "asio_pgm_out_r", "asio_mpx_out_1"}) {
            text += CVirtualPreset_item::GetValueText(section->FindItem(key)) + ";";
        }
        return text;
    }

    CVirtualPreset_file options_;
};

// One start after another, with the same option file.
TEST_F(DeviceChoice, TakesTheBestCardAndKeepsNoStandIn) {
    const std::string simulated = "Simulated Audio";
    const std::vector<std::string> all = {"A (gone)", "B (hdmi_socket)", "C (slow)", "D (fast)", simulated};
    struct Start {
        const char* name;
        CDeviceChoice::Wishes wishes;
        std::vector<std::string> drivers;
        const char* used;
        const char* saved = used;
    };
    const Start starts[] = {
        {"no card opens", {}, {"A (gone)", simulated}, "Simulated Audio;0;0;0;1;2;", ";0;0;0;1;2;"},
        {"cards are there", {}, all, "D (fast);0;0;0;1;-1;"},
        {"composite wanted", {"D (fast)", 2}, all, "D (fast);0;0;-1;-1;1;"},
        {"a file is played", {simulated, {}}, all, "Simulated Audio;0;0;0;1;2;", "D (fast);0;0;-1;-1;1;"},
        {"the card is unplugged", {}, {simulated}, "D (fast);0;0;-1;-1;1;"},
        {"usual order again", {"", 0}, all, "D (fast);0;0;0;1;-1;"},
        {"another card", {"C (slow)", {}}, all, "C (slow);1;0;0;1;-1;"},
    };
    for (const Start& start : starts) {
        CDeviceChoice choice;
        choice.Apply(options_, start.wishes, start.drivers);
        EXPECT_EQ(Describe(), start.used) << start.name;
        EXPECT_EQ(choice.HasFoundCard(), start.name != starts[0].name) << start.name;
        choice.RemoveStandIn();
        EXPECT_EQ(Describe(), start.saved) << start.name;
    }
}

}  // namespace
