#include "nfguipages/audio/listening/VoDivAudioMgr.h"

#include "newframeworklib/audio/NfAudioList.h"
#include "nfguipages/audio/listening/VoDivAudio_AI.h"

namespace nfgui {

CVoDivAudioMgr::CVoDivAudioMgr(const Setup& setup) : onApplied_(setup.onApplied) {
    const uint32_t offered = kNfAudioRoutable | (setup.isWide ? kNfAudioMpxListening : 0U);
    for (int i = 0; i < setup.list->GetCount(); ++i) {
        CNfAudioSet& set = *setup.list->GetAudioSet(i);
        if ((set.flags & offered) == 0 || (setup.isMpxOnly && set.type != eNfAudioSet_MPX)) continue;
        chooser_.AddSet(set, false);
        ++setCount_;
    }
    chooser_.ChooseDefaultSets();
    chooser_.BindByNumber(setup.section, ties_);
}

void CVoDivAudioMgr::ApplySelection(CVoDivAudio_AI& output) {
    ties_.StoreAll();
    CNfAudioSet* const set = chooser_.GetSelectedSet();
    if (!set) return;
    if (onApplied_) onApplied_(*set);
    output.Play(set);
}

void CVoDivAudioMgr::SelectSet(CVoDivAudio_AI& output, CNfAudioSet& set) {
    chooser_.SelectSet(set.number);
    ties_.StoreAll();
    output.Play(&set);
}

}  // namespace nfgui
