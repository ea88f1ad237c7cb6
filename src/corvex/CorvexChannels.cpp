#include "corvex/CorvexChannels.h"

#include <string>
#include <vector>

#include "newframeworklib/settings/VirtualPreset.h"
#include "newframeworklib/texts/NfTitle.h"
#include "nfprocbase/audio/NfPbAudioList.h"
#include "nfprocbase/audio/asio/Asio.h"

namespace {

constexpr int kCompositeShift = 2;  // four times the programme's rate
constexpr double kCompositeRateHz = 44100 << kCompositeShift;

struct ChannelRow {
    const char* key;
    const char* title;
};
struct SetRow {
    bool isInput;
    int type;
    const char* key;
    const char* title;
    int rateShift;
    std::vector<ChannelRow> channels;  // empty: left and right
};

const std::vector<SetRow>& GetSetRows() {
    static const std::vector<SetRow> rows = {
        {true, eNfAudioSet_Stereo, "in_1", "Input 1|In 1", 0, {}},
        {true, eNfAudioSet_Stereo, "in_2", "Input 2|In 2", 0, {}},
        {true,
         eNfAudioSet_MPX,
         "mpx_in",
         "MPX Inputs|MPX In",
         kCompositeShift,
         {{"mpx_in_1", "MPX Input 1|MPX In 1"}, {"mpx_in_2", "MPX Input 2|MPX In 2"}}},
        {true,
         eNfAudioSet_Custom,
         "loopback",
         "Loopback|Loop",
         0,
         {{"loopback_1", "Loopback 1|Loop 1"},
          {"loopback_2", "Loopback 2|Loop 2"},
          {"loopback_3", "Loopback 3|Loop 3"},
          {"loopback_4", "Loopback 4|Loop 4"}}},
        {false, eNfAudioSet_Stereo, "pgm_out", "Processed Output|Proc Out", 0, {}},
        {false,
         eNfAudioSet_MPX,
         "mpx_out",
         "MPX Outputs|MPX Out",
         kCompositeShift,
         {{"mpx_out_1", "MPX Output|MPX Out"}, {"mpx_out_2", "19 kHz Reference|19 kHz Ref"}}},
    };
    return rows;
}

}  // namespace

void AddCorvexChannels(CNfPbAudioList& list) {
    const CNfPbAudioSetTemplate common;
    for (const SetRow& row : GetSetRows()) {
        const CStringAbbr title = MakeTitle(row.title, row.key);
        if (row.channels.empty()) {
            CreateStereoSet(list, row.isInput, title, row.key, common);
            continue;
        }
        std::vector<CNfPbAudioChannelTitle> channels;
        for (const ChannelRow& channel : row.channels) channels.push_back({MakeTitle(channel.title), channel.key});
        CreateChannelSet(list, row.isInput, row.type, title, row.key, channels, row.rateShift, common);
    }
    CreateHeadphoneSet(list, common);
    CreateStereoSet(list, false, MakeTitle("Speaker Output|Spk Out", "spk_out"), "spk_out", common);
    CreateStereoSet(list, false, MakeTitle("Aux Output|Aux Out", "aux_out"), "aux_out", common);
}

void WriteFirstAudioSettings(CVirtualPreset_file& options, const std::string& wantedDevice) {
    CVirtualPreset_section* const section = options.FindOrAddSection("AudioList0")->FindOrAddSection("asio");
    const CVirtualPreset_item* const chosen = section->FindItem("asio_device");
    const std::vector<std::string> drivers = CAsio::GetDriverNames();
    const bool isSettled =
        wantedDevice.empty() ? chosen || drivers.empty() : CVirtualPreset_item::GetValueText(chosen) == wantedDevice;
    if (isSettled) return;
    const std::string name = wantedDevice.empty() ? drivers.front() : wantedDevice;
    CVirtualPreset_item::SetValue(section->FindOrAddItem("asio_device"), name);

    CAsio driver;
    const bool isReady = driver.LoadDriver(name) && driver.ASIOInit();
    const auto [inputs, outputs] = isReady ? driver.ASIOGetChannels() : std::pair(0, 0);
    // A card that runs this fast carries the whole composite; at the programme's rate it would lose all but the pilot.
    const bool carriesComposite = isReady && driver.ASIOGetSampleRate() >= kCompositeRateHz;
    CVirtualPreset_item::SetInt(section->FindOrAddItem("asio_allow_set_device_sr"), carriesComposite ? 0 : 1);
    CNfPbAudioList list(0);
    AddCorvexChannels(list);
    for (int i = 0; i < list.GetChannelCount(); ++i) {
        const CNfPbAudioCh& channel = *list.GetChannel(i);
        const bool exists = channel.directionIndex < (channel.isInput ? inputs : outputs);
        const std::string key = "asio_" + channel.key;
        CVirtualPreset_item::SetInt(section->FindOrAddItem(key.c_str()), exists ? channel.directionIndex : -1);
    }
    driver.ASIOExit();
}
