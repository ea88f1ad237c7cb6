#include "nfaudioout/monitor/NfAudioOutSelector.h"

#include <algorithm>

#include "newframeworklib/audio/NfAudioList.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nfaudioout/monitor/NfAudioOutInit.h"

namespace {

constexpr int kSelectorId = 8530234;

}  // namespace

// Stored by the set's key, since numbers move when a configuration has more sets. Presets are about the loudspeakers
// and leave the source alone.
void CNfAudioOutSelector::Declare(CNfParameterCallback& owner) {
    const std::vector<CNfParameterMultistringItem> choices = FillSources();
    auto selector = NfMakeParameter({.key = config_.selectorKey.c_str(),
                                     .control = nfmultistring,
                                     .max = std::numeric_limits<int>::max(),
                                     .value = std::max(FindInitialSource(choices), 0),
                                     .set = NfFlag::NoModified | NfFlag::StoreByIdentifier | NfFlag::xPreset,
                                     .helpId = "fwk_audio_sel",
                                     .id = kSelectorId},
                                    &owner);
    selector->title = config_.selectorTitle;
    selector->Set(NfFlag::Visible, config_.isSelectorShown);
    if (config_.volume) selector->optionText = "volume_name=\"" + config_.volume->key + "\"";
    if (!config_.followsVolume) selector->optionText += " nofollow";
    for (const CNfParameterMultistringItem& choice : choices) selector->AddMultistringItem(choice);
    selector_ = config_.tree->AddParameter(std::move(selector));
}

void CNfAudioOutSelector::RefreshSources() {
    const std::vector<CNfParameterMultistringItem> choices = FillSources();
    selector_->UpdateMultiStringListTo(&choices, nullptr);
}

void CNfAudioOutSelector::SelectDefaultSource() {
    const std::vector<CNfParameterMultistringItem> choices = FillSources();
    if (choices.empty()) return;
    const auto named = std::ranges::find(choices, config_.defaultSourceName, &CStringAbbr::Identifier);
    selector_->SetValue(nullptr, (named == choices.end() ? choices.front() : *named).Value1);
}

CNfAudioSet* CNfAudioOutSelector::GetChosenSet() const {
    const CNfMultistringItemPtr choice = selector_->GetCurrentMultistringItem();
    return choice ? config_.tree->GetMasterAudioList()->GetAudioSet(choice->Value1) : nullptr;
}

std::vector<CNfParameterMultistringItem> CNfAudioOutSelector::FillSources() const {
    const CNfAudioList& list = config_.sourceList ? *config_.sourceList : *config_.tree->GetMasterAudioList();
    std::vector<CNfParameterMultistringItem> choices;
    for (int i = 0; i < list.GetCount(); ++i) {
        const CNfAudioSet& set = *list.GetAudioSet(i);
        if (IsOffered(set)) choices.emplace_back(TitleOf(set), set.number, set.key.c_str());
    }
    return choices;
}

bool CNfAudioOutSelector::IsOffered(const CNfAudioSet& set) const {
    if (const int vote = config_.ownerHook ? config_.ownerHook->VoteOnSource(set) : 0) return vote > 0;
    if (config_.mpxSourcesOnly && set.type != eNfAudioSet_MPX) return false;
    return ((set.flags & kNfAudioRoutable) && set.setValue >= config_.minSetValue) ||
           set.setValue > config_.maxSetValue;
}

CStringAbbr CNfAudioOutSelector::TitleOf(const CNfAudioSet& set) const {
    const CStringAbbr title = set.GetTitle().first;
    const bool isQualified = config_.tree->GetAudioListCount() > 1 && !(set.flags & kNfAudioNoListTitle);
    const CNfAudioList* const list = isQualified ? config_.tree->GetAudioList(set.listNumber) : nullptr;
    return list ? CStringAbbr::StringAbbrCat(list->GetTitle(), &title, ": ") : title;
}

int CNfAudioOutSelector::FindInitialSource(const std::vector<CNfParameterMultistringItem>& choices) const {
    const auto found = std::ranges::find_if(choices, [this](const CStringAbbr& choice) {
        if (!config_.defaultSourceName.empty()) return choice.Identifier == config_.defaultSourceName;
        return (config_.tree->GetMasterAudioList()->GetAudioSet(choice.Value1)->flags & kNfAudioDefaultSource) != 0;
    });
    return found == choices.end() ? -1 : found->Value1;
}
