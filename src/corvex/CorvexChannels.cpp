#include "corvex/CorvexChannels.h"

#include <algorithm>
#include <map>
#include <string>

#include "newframeworklib/texts/NfTitle.h"
#include "nfprocbase/audio/NfPbAudioList.h"

namespace {

constexpr int kCompositeShift = 2;  // four times the programme's rate

struct TapChannel {
    const char* key;
    const char* title;
};
struct SetRow {
    bool isInput;
    int type;
    const char* key;
    const char* title;
    int rateShift;
    std::vector<TapChannel> channels;  // empty: left and right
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
         {{kCompositeChannelKey, "MPX Output|MPX Out"}, {"mpx_out_2", "19 kHz Reference|19 kHz Ref"}}},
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
        for (const TapChannel& channel : row.channels) channels.push_back({MakeTitle(channel.title), channel.key});
        CreateChannelSet(list, row.isInput, row.type, title, row.key, channels, row.rateShift, common);
    }
    CreateHeadphoneSet(list, common);
    CreateStereoSet(list, false, MakeTitle("Speaker Output|Spk Out", "spk_out"), "spk_out", common);
    CreateStereoSet(list, false, MakeTitle("Aux Output|Aux Out", "aux_out"), "aux_out", common);
}

void CCorvexRows::Find(const CNfPbAudioList& list) {
    std::map<std::string, int> rows;
    outputs_.clear();
    for (int i = 0; i < list.GetChannelCount(); ++i) {
        const CNfPbAudioCh& channel = *list.GetChannel(i);
        rows[channel.key] = i;
        if (!channel.isInput) outputs_.push_back({i, channel.rateShift});
    }
    input1 = rows.at("in_1_l");
    input2 = rows.at("in_2_l");
    mpxInputs = rows.at("mpx_in_1");
    processed = rows.at(kProcessedChannelKey);
    composite = rows.at(kCompositeChannelKey);
    pilot = rows.at("mpx_out_2");
    monitors = {rows.at("hp_out_l"), rows.at("spk_out_l"), rows.at("aux_out_l")};
}

void CCorvexRows::SilenceOutputs(int32_t* const* rows, int frames) const {
    for (const Output& output : outputs_) std::fill_n(rows[output.row], frames << output.rateShift, 0);
}
