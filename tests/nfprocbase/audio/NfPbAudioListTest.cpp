#include <gtest/gtest.h>

#include "newframeworklib/texts/NfTitle.h"
#include "nfprocbase/audio/NfPbAudioList.h"
#include "nfprocbase/audio/device/DeviceChannelItems.h"

namespace {

TEST(ChannelSets, NumberTheirChannelsByDirectionAndInAll) {
    CNfPbAudioList list(0);
    const CNfPbAudioSetTemplate common{.keySuffix = "_2"};
    CreateStereoSet(list, true, MakeTitle("Input 1|In 1"), "in_1", common);
    CreateHeadphoneSet(list, common);
    const CNfPbAudioSet& mpx = CreateChannelSet(list, false, eNfAudioSet_MPX, MakeTitle("MPX Out"), "mpx_out",
                                                {{MakeTitle("Composite"), "mpx_out_1"}}, 2, common);

    EXPECT_EQ(list.GetChannel(0)->title.Variants,
              (std::vector<std::string>{"Left Input 1", "L Input 1", "Left In 1", "L In 1"}));
    EXPECT_EQ(list.GetChannel(1)->key, "in_1_r");
    EXPECT_EQ(list.GetDirChannel(false, 1)->key, "hp_out_r_2");
    EXPECT_FALSE(list.GetDirChannel(false, 1)->firstOfSet);
    EXPECT_EQ(list.GetDirChannel(true, 2), nullptr);
    const CNfPbAudioCh& composite = *mpx.GetChannel(0);
    EXPECT_EQ(composite.listIndex, 4);
    EXPECT_EQ(composite.directionIndex, 2);
    EXPECT_EQ(composite.setIndex, 0);
    EXPECT_EQ(composite.rateShift, 2);
    EXPECT_EQ(composite.set, list.GetSet(2));
    list.Clear();
    EXPECT_EQ(list.GetChannelCount() + list.GetSetCount() + list.GetDirChannelCount(true), 0);
}

TEST(DeviceChannels, AreToldApartAndShortened) {
    struct Case {
        std::vector<std::string> names;
        std::vector<std::vector<std::string>> titles;
    };
    for (const Case& c :
         {Case{{"Analog In 1", "Analog In 2"}, {{"Analog In 1", "1"}, {"Analog In 2", "2"}}},
          Case{{"ADAT", "adat", "Mic_1"}, {{"ADAT A"}, {"adat B"}, {"Mic 1"}}},
          Case{{"1 Digital Input", "2 Digital Input"}, {{"1 Digital Input", "1"}, {"2 Digital Input", "2"}}},
          Case{{"Out 11", "Out 12"}, {{"Out 11", "11"}, {"Out 12", "12"}}},
          Case{{"Out 1", "Out 11"}, {{"Out 1", "1"}, {"Out 11", "11"}}},
          Case{{"12 Mic 13", "14 Line 23"}, {{"12 Mic 13"}, {"14 Line 23"}}},
          Case{{"Analog Input"}, {{"Analog Input", "Analog In", "Anlg In", "A In"}}},
          Case{{"", "Line"}, {{""}, {"Line"}}}, Case{}}) {
        const auto items = MakeDeviceChannelItems(c.names);
        ASSERT_EQ(items.size(), c.names.size() + 1);
        EXPECT_EQ(items[0].Value1, -1);
        for (size_t i = 0; i < c.names.size(); ++i) {
            EXPECT_EQ(items[i + 1].Variants, c.titles[i]);
            EXPECT_EQ(items[i + 1].Value1, static_cast<int>(i));
            EXPECT_EQ(items[i + 1].Identifier, c.names[i]);
        }
    }
    const auto many = MakeDeviceChannelItems(std::vector<std::string>(704, "Playback"));
    for (const auto& [channel, title] :
         {std::pair{0, "A"}, {25, "Z"}, {26, "AA"}, {29, "AD"}, {52, "BA"}, {702, "AAA"}})
        EXPECT_EQ(many[channel + 1].Variants, (std::vector<std::string>{std::string("Playback ") + title, title}));
}

}  // namespace
