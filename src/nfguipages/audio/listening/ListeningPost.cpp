#include "nfguipages/audio/listening/ListeningPost.h"

#include <algorithm>

#include "newframeworklib/audio/NfAudioSet.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace nfgui {

CListeningPost::CListeningPost(const Setup& setup)
    : selection_(*setup.output.sources, *setup.settings->FindOrAddSection("User Interface"),
                 setup.output.isMpx ? "_mpx" : "", [this](int) {
                     if (CVoDivAudioMgr* const manager = GetAudioMgr()) manager->ApplySelection(output_);
                 }) {
    const bool isMpx = setup.output.isMpx;
    CVoDivAudioOutputSettings output = setup.output;
    output.section = setup.settings->FindOrAddSection(isMpx ? "MPX Settings" : "Audio Settings");
    output_.Init(output);
    for (const CNfAudioList* const list : setup.lists) {
        const std::string section = (isMpx ? "AudioMgrMPX" : "AudioMgr") + std::to_string(managers_.size());
        managers_.emplace_back(CVoDivAudioMgr::Setup{.list = list,
                                                     .section = setup.settings->FindOrAddSection(section.c_str()),
                                                     .isWide = isMpx,
                                                     .isMpxOnly = isMpx,
                                                     .onApplied = setup.onApplied});
    }
}

CVoDivAudioMgr* CListeningPost::GetAudioMgr() {
    const int index = selection_.GetIndex();
    return index < std::ssize(managers_) ? &managers_[static_cast<size_t>(index)] : nullptr;
}

int CListeningPost::GetMostCategories() {
    size_t most = 0;
    for (CVoDivAudioMgr& manager : managers_) most = std::max(most, manager.GetChooser().GetSetSets().size());
    return static_cast<int>(most);
}

void CListeningPost::SelectSet(CNfAudioSet& set) {
    selection_.SetIndex(std::max(set.listNumber, 0));
    if (CVoDivAudioMgr* const manager = GetAudioMgr()) manager->SelectSet(output_, set);
}

}  // namespace nfgui
