#include "nfguipages/audio/listening/VoDivAudioManagerSelection.h"

#include <algorithm>
#include <utility>

#include "newframeworklib/audio/NfAudioList.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "newframeworklib/tree/base/NfObjectMgr.h"

namespace nfgui {

CVoDivAudioManagerSelection::CVoDivAudioManagerSelection(CNfObjectMgr& client, CVirtualPreset_SectionContainer& section,
                                                         const std::string& suffix, std::function<void(int)> attach)
    : client_(client),
      attach_(std::move(attach)),
      visListItem_(section.FindOrAddItemWith(("CurVisListIdx_Audio" + suffix).c_str(), 0)),
      indexItem_(section.FindOrAddItemWith(("CurAudioMgrIdx" + suffix).c_str(), 0)),
      visList_(std::min(CVirtualPreset_item::GetInt(visListItem_), client.GetVisListCount() - 1)),
      index_(std::min(CVirtualPreset_item::GetInt(indexItem_), client.GetAudioListCount() - 1)) {
    if (IsSelectable(index_)) return;
    for (index_ = 0; index_ < client.GetAudioListCount(); ++index_) {
        if (IsSelectable(index_)) return;
    }
    index_ = 0;
}

bool CVoDivAudioManagerSelection::IsSelectable(int index) const {
    const CNfAudioList* const list = client_.GetAudioList(index);
    return list && !list->excluded;
}

void CVoDivAudioManagerSelection::SetIndex(int index) {
    if (!IsSelectable(index)) return;
    index_ = index;
    CVirtualPreset_item::SetInt(indexItem_, index);
    if (std::exchange(appliedIndex_, index) != index) attach_(index);
}

void CVoDivAudioManagerSelection::Apply(int shownVisList) {
    if (std::exchange(visList_, shownVisList) != shownVisList) {
        CVirtualPreset_item::SetInt(visListItem_, shownVisList);
        SetIndex(shownVisList);
    }
    if (index_ != appliedIndex_) SetIndex(index_);
}

}  // namespace nfgui
