#include "nfprocbase/audio/NfPbMpxOut.h"

#include <algorithm>
#include <limits>

#include "glisseo/detectors/GetPeak.h"
#include "newframeworklib/audio/NfAudioList.h"
#include "newframeworklib/audio/NfRoutingLock.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfParameterTable.h"

namespace {

// Null when the set has none.
CNfAudioChannel* FindComposite(const CNfAudioSet& set) {
    if (set.type == eNfAudioSet_MPX) return set.GetChannel(kNfAudioGroupAll, 0);
    for (int i = 0; set.type == eNfAudioSet_PreEmph && i < set.GetChannelCount(kNfAudioGroupAnalysis); ++i) {
        CNfAudioChannel* const channel = set.GetChannel(kNfAudioGroupAnalysis, i);
        if (channel->GetRole() == eNfAudioChannel_MPX) return channel;
    }
    return nullptr;
}

}  // namespace

void CNfPbMpxOut::Init(const Setup& setup) {
    tree_ = setup.tree;
    // Stored by the set's key: numbers move when a configuration has more sets.
    auto selector = NfMakeParameter({.key = setup.key.c_str(),
                                     .control = nfmultistring,
                                     .min = -1,
                                     .max = std::numeric_limits<int>::max(),
                                     .value = -1,
                                     .set = NfFlag::NoModified | NfFlag::StoreByIdentifier},
                                    this);
    selector->title = setup.titles;
    selector_ = tree_->AddParameter(std::move(selector));

    const int fifoSamples = setup.rate / 100 * setup.fifoMs / 10;
    transfer_.Init({.name = setup.key,
                    .channels = 1,
                    .rate = setup.rate,
                    .maxBlockFrames = setup.maxBlock,
                    .fifoFrames = std::max(fifoSamples, 4 * setup.maxBlock),  // it waits for two blocks before it plays
                    .hasOneClock = !setup.usesResampler,
                    .isComposite = true,
                    .resamplerLatency = fifoSamples,
                    .resamplerCapacity = 3 * fifoSamples});
    isInitialised_ = true;
}

void CNfPbMpxOut::AddSource(CNfAudioSet& set) {
    selector_->AddMultistringItem(set.GetTitle().first, set.number, set.key.c_str());
    if (selector_->GetValue() < 0) {
        selector_->SetQuiet(set.number);
        selector_->defaultValue = set.number;
        selector_->defaultText = set.key;
    }
    selector_->Set(NfFlag::Visible, selector_->GetMultistringItemCount() > 1);
}

void CNfPbMpxOut::AddOwnSource(CNfAudioSet& set) {
    AddSource(set);
    ownSource_ = set.number;
    isOwnChosen_ = selector_->GetValue() == ownSource_;
}

void CNfPbMpxOut::NfParameterCallback(CNfParameterCallback*, CNfParameter* parameter, int kind, void*) {
    if (parameter ? kind == NfKind::Changed || kind == NfKind::ClientChanged : kind == NfKind::Loaded) OnSelect();
}

// A value that is no choice must not take the station off the air.
void CNfPbMpxOut::OnSelect() {
    const CNfRoutingGuard guard("CNfPbMpxOut::OnSelect");
    if (!isInitialised_ || selector_->GetMultistringItemCount() == 0) return;
    if (!selector_->GetCurrentMultistringItem()) selector_->SetValue(this, selector_->GetMultistringItem(0)->Value1);

    const int chosen = selector_->GetValue();
    const CNfAudioSet& set = *tree_->GetMasterAudioList()->GetAudioSet(chosen);
    CNfAudioChannel* const channel = chosen == ownSource_ ? nullptr : FindComposite(set);
    if (chosen == ownSource_) isOwnChosen_ = true;
    Disconnect();
    if (channel) transfer_.Restart(channel->GetRate());
    ConnectToChannel(channel);
    isOwnChosen_ = chosen == ownSource_;
}

void CNfPbMpxOut::GetBlock(int32_t* buffer, int samples) {
    if (isOwnChosen_) return;
    if (isInitialised_) {
        transfer_.Get(&buffer, samples);
        CGetPeak meter;
        meter.Measure(buffer, samples);
        if (meter.lastPeak > peak_) peak_ = meter.lastPeak;
    } else {
        std::fill_n(buffer, samples, 0);
    }
}

std::string CNfPbMpxOut::GetOtherSource() const {
    const CNfMultistringItemPtr chosen = isOwnChosen_ ? nullptr : selector_->GetCurrentMultistringItem();
    return chosen ? chosen->GetLongestText() : "";
}

void CNfPbMpxOut::Shutdown() {
    isInitialised_ = false;
    Disconnect();
}
