#include "nfprocbase/audio/NfPbAudioSet.h"

#include <atomic>

#include "newframeworklib/audio/NfAudioSet.h"
#include "newframeworklib/texts/NfTitle.h"
#include "nfprocbase/audio/NfPbAudioList.h"

CNfPbAudioSet& CreateChannelSet(CNfPbAudioList& list, bool isInput, int type, const CStringAbbr& title,
                                const std::string& key, const std::vector<CNfPbAudioChannelTitle>& channels,
                                int rateShift, const CNfPbAudioSetTemplate& common) {
    CNfPbAudioSet& set = list.AddSet({.isInput = isInput, .type = type, .title = title, .key = key});
    for (const CNfPbAudioChannelTitle& channel : channels) {
        const bool isFirst = set.channels.empty();
        list.AddChannel(set, {.title = channel.title,
                              .key = channel.key,
                              .isInput = isInput,
                              .firstOfSet = isFirst && common.firstChannelFlag,
                              .deviceTitle = common.deviceTitle,
                              .rateShift = rateShift});
    }
    return set;
}

CNfPbAudioSet& CreateStereoSet(CNfPbAudioList& list, bool isInput, const CStringAbbr& title, const std::string& key,
                               const CNfPbAudioSetTemplate& common) {
    const CStringAbbr left = CStringAbbr::StringAbbrCat(MakeTitle("Left|L"), &title, " ");
    const CStringAbbr right = CStringAbbr::StringAbbrCat(MakeTitle("Right|R"), &title, " ");
    return CreateChannelSet(list, isInput, eNfAudioSet_Stereo, title, key, {{left, key + "_l"}, {right, key + "_r"}}, 0,
                            common);
}

CNfPbAudioSet& CreateHeadphoneSet(CNfPbAudioList& list, const CNfPbAudioSetTemplate& common) {
    const auto key = [&common](const char* name) { return common.keyPrefix + name + common.keySuffix; };
    return CreateChannelSet(
        list, false, eNfAudioSet_Stereo, MakeTitle("Headphone Output|Headphone Output|HP Output|HP Out"), key("hp_out"),
        {{MakeTitle("Left Headphone Output|Left Headphone Out|Left HP Out|L HP Out|L HP"), key("hp_out_l")},
         {MakeTitle("Right Headphone Output|Right Headphone Out|Right HP Out|R HP Out|R HP"), key("hp_out_r")}},
        0, common);
}

void CNfPbAudioSet::FeedRoutingSet(const int32_t* const* rows, int frames) const {
    const std::atomic_ref isTaken(isBeingFed);
    if (isTaken.exchange(1, std::memory_order_acquire)) return;
    if (rows) {
        routingSet->ApplyDelay(rows, frames);
    } else {
        routingSet->PushSilence(frames);
    }
    isTaken.store(0, std::memory_order_release);
}
