#include "nfguipages/audio/VoDivPage_FwkAudioState.h"

#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "newframeworklib/tree/NfObjectServer.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nfcommonlib/system/settings/OptionTexts.h"

namespace nfgui {
namespace {

constexpr const char* kFollowItem = "follow";
constexpr NfRow kFollowRow = {.key = "fwkaudio_follow{i}", .title = "Follow", .control = nftoggle, .max = 1};

}  // namespace

CVoDivPage_FwkAudioState::CVoDivPage_FwkAudioState(CNfObjectServer& client, CNfParameter& source,
                                                   CVirtualPreset_SectionContainer* section, int number)
    : CVoDivAudioSetHelperState(client, source, section),
      section_(section),
      number_(number),
      followWatch_([this](CNfParameter&, int kind) {
          if (IsValueChange(kind)) OnFollowChanged();
      }) {
    const auto find = [&](const std::string& key) {
        return client.FindParameter(source.instance, source.core, key.c_str());
    };
    const std::string volumeKey = GetOptionString(source.GetOptionText(), "volume_name");
    companions_ = {.enable = find("fwk_audio_enable"),
                   .volume = find(volumeKey.empty() ? "volume" : volumeKey),
                   .downmix = find("fwk_audio_downmix"),
                   .lock = find("lock_settings")};
}

CVoDivPage_FwkAudioState::~CVoDivPage_FwkAudioState() = default;

void CVoDivPage_FwkAudioState::Rebuild() {
    CVoDivAudioSetHelperState::Rebuild();
    followWatch_.Stop();
    follow_.reset();
    if (GetListSet().items.size() < 2 || HasOption(GetParameter().GetOptionText(), "nofollow")) return;

    follow_ = NfMakeParameter(kFollowRow, nullptr, number_);
    follow_->lookupName = "fwkaudio_follow";
    if (companions_.lock) follow_->AddAutoGrayCondition(NfGray::NotEqual, companions_.lock, 0);
    follow_->SetQuiet(section_ && CVirtualPreset_item::GetInt(section_->FindItem(kFollowItem)) != 0);
    follow_->Finalize();
    followWatch_.Watch(follow_.get());
}

bool CVoDivPage_FwkAudioState::IsLocked() const {
    return companions_.lock && companions_.lock->GetValue() != 0;
}

void CVoDivPage_FwkAudioState::OnFollowChanged() {
    if (section_) CVirtualPreset_item::SetInt(section_->FindOrAddItem(kFollowItem), follow_->GetValue());
    ApplyFollowed();
}

// A choice that is made while the settings are locked is not followed later either.
void CVoDivPage_FwkAudioState::SelectFollowed(int audioList) {
    if (IsLocked()) return;
    followedList_ = audioList;
    ApplyFollowed();
}

// To the set that was last chosen in that list.
void CVoDivPage_FwkAudioState::ApplyFollowed() {
    if (!follow_ || follow_->GetValue() == 0 || IsLocked() || !GetListSet().SelectByValue(followedList_)) return;
    if (const CSelectorItem* const set = GetCurrentList()->GetSelectedSetItem()) {
        GetParameter().SetValue(nullptr, set->value, NF_CLIENT);
    }
    SelectFromParameter();
}

}  // namespace nfgui
