#include "nfguipages/audio/local/VoDivPatchPoint.h"

#include <algorithm>
#include <climits>

#include "newframeworklib/audio/NfAudioList.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfParameterTable.h"

namespace nfgui {
namespace {

constexpr int kNoSet = -1;

// The audio managers keep the choice.
constexpr NfRow kRow = {.key = CVoDivPatchPoint::kKey,
                        .title = "Patch Point",
                        .control = nfmultistring,
                        .min = kNoSet,
                        .max = INT_MAX,
                        .value = kNoSet,
                        .set = NfFlag::NoSave | NfFlag::NoLoad | NfFlag::xPreset};

}  // namespace

CVoDivPatchPoint::CVoDivPatchPoint()
    : watch_([this](CNfParameter&, int kind) {
          if (IsValueChange(kind)) ApplyPatchPoint();
      }) {}

void CVoDivPatchPoint::Declare(CNfBuilder& tree, const CVoDivLocalAudioSettings& settings, ClientOutput output) {
    settings_ = &settings;
    output_ = output;
    tree.SetGroupTitle(settings.remoteAudioTitle);
    parameter_ = tree.AddParameter(NfMakeParameter(kRow));
    watch_.Watch(parameter_);
    std::unique_ptr<CNfParameter> page = NfMakeParameter(NfLabel("page_placeholder_audio", "", NfFlag::WebHidden));
    if (output == kMpxOutput) page->optionText = "mpx";
    tree.AddParameter(std::move(page));
}

// "Program - Input", and before that the audio list's title where the engine has several.
CStringAbbr CVoDivPatchPoint::MakeSourceTitle(const CNfAudioSet& set) const {
    const CStringAbbr own = set.GetTitle().first;
    const CStringAbbr title = CStringAbbr::StringAbbrCat(set.groupTitle, &own, " - ");
    CNfObjectServer& client = *settings_->client;
    const CNfAudioList* const list = client.GetAudioListCount() > 1 ? client.GetAudioList(set.listNumber) : nullptr;
    return list ? CStringAbbr::StringAbbrCat(list->GetTitle(), &title, " - ") : title;
}

void CVoDivPatchPoint::FillPatchPoints() {
    if (!parameter_) return;
    std::vector<CNfParameterMultistringItem> items;
    for (const CNfAudioSet* const set : candidates_)
        items.emplace_back(MakeSourceTitle(*set), set->number, set->key.c_str());
    parameter_->UpdateMultiStringListTo(&items, &watch_);
}

void CVoDivPatchPoint::ApplyPatchPoint() {
    if (!parameter_) return;
    const auto chosen = std::ranges::find(candidates_, parameter_->GetValue(), &CNfAudioSet::number);
    if (chosen != candidates_.end()) settings_->playSet(output_, **chosen);
}

// The microphone's number is one of the local tree, and means nothing here.
void CVoDivPatchPoint::ShowSet(const CNfAudioSet* set) {
    if (parameter_) parameter_->SetValue(&watch_, std::ranges::count(candidates_, set) > 0 ? set->number : kNoSet);
}

}  // namespace nfgui
