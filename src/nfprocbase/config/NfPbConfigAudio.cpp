#include "nfprocbase/config/NfPbConfigAudio.h"

#include <algorithm>

#include "newframeworklib/audio/NfAudioList.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/vis/NfVisInstruments.h"
#include "nfprocbase/audio/NfPbAudio.h"
#include "nfprocbase/audio/NfPbAudioList.h"
#include "platform/threads/Thread.h"

namespace {

constexpr int kRateUntilStartHz = 48000;

CNfAudioSet* CreateSetFor(CNfAudioList& audio, const CNfPbAudioSet& inputs, bool is24Bit) {
    CNfAudioSet* const set = audio.CreateAudioSet({.title = inputs.title,
                                                   .groupTitle = MakeTitle("Inputs|In", "inputs"),
                                                   .key = inputs.key,
                                                   .type = inputs.type,
                                                   .sampleRate = kRateUntilStartHz << inputs.channels[0]->rateShift,
                                                   .channelCount = 0,
                                                   .sampleWidth = is24Bit,
                                                   .flags = kNfAudioRoutable | kNfAudioDeviceSet});
    const std::span<const int> roles = AudioSetRoles(inputs.type);
    for (size_t i = 0; i < inputs.channels.size(); ++i) {
        CStringAbbr title = inputs.channels[i]->title;
        title.Value1 = roles.empty() ? eNfAudioChannel_Unknown : roles[i % roles.size()];
        set->AddChannel(std::make_unique<CNfAudioChannel>(title));
    }
    return set;
}

bool IsIdle(const CNfAudioSet& set, uint32_t now) {
    constexpr int kShortestGapMs = 100, kGapBlocks = 6;
    const int gapMs = std::max(kShortestGapMs, kGapBlocks * set.GetLastBlock() * 1000 / set.GetSampleRate());
    return set.GetLastBlock() == 0 || static_cast<int32_t>(now - set.GetLastTime()) > gapMs;
}

}  // namespace

void DeclareConfigAudio(CNfBuilder& config, const std::vector<CNfPbAudioList*>& lists) {
    for (CNfPbAudioList* const list : lists) {
        const CNfPbAudio* const master = list->FindMaster();
        for (int i = 0; master && i < list->GetSetCount(); ++i) {
            CNfPbAudioSet& set = *list->GetSet(i);
            if (!set.isInput || set.channels.empty()) continue;
            set.routingSet = CreateSetFor(*config.GetCurrentAudioList(), set, master->Is24Bit());
        }
    }
    config.AddVis(std::make_unique<CNfVisOscilloscope>());
    config.AddVis(std::make_unique<CNfVisRTA>());
    config.AddVis(std::make_unique<CNfVisPpSpectrum>());
}

void FeedIdleConfigAudio(const CNfBuilder& config, const std::vector<CNfPbAudioList*>& lists, int intervalMs) {
    for (CNfPbAudioList* const list : lists) {
        for (int i = 0; i < list->GetSetCount(); ++i) {
            const CNfPbAudioSet& inputs = *list->GetSet(i);
            const CNfAudioSet* const set = inputs.routingSet;
            if (!set || !set->IsInUse()) continue;
            const bool isFilledFromHere = set->GetLastThread() == platform::CurrentThreadId();
            if (!isFilledFromHere && !IsIdle(*set, config.GetSyncedTickCount())) continue;
            inputs.FeedRoutingSet(nullptr, set->GetSampleRate() * intervalMs / 1000);
        }
    }
}
