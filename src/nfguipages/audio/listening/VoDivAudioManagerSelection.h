#pragma once

#include <functional>
#include <string>

class CNfObjectMgr;
class CVirtualPreset_item;
class CVirtualPreset_SectionContainer;

namespace nfgui {

// Which of the engine's audio lists an output listens to. The operator may choose one, and the audio follows when he
// turns the displays to another list.
class CVoDivAudioManagerSelection {
public:
    // The suffix tells the outputs' keys in the section apart. `attach` hears the number of every newly chosen list.
    CVoDivAudioManagerSelection(CNfObjectMgr& client, CVirtualPreset_SectionContainer& section,
                                const std::string& suffix, std::function<void(int index)> attach);

    int GetIndex() const { return index_; }
    void SetIndex(int index);
    void Apply(int shownVisList);  // often

private:
    bool IsSelectable(int index) const;

    CNfObjectMgr& client_;
    const std::function<void(int)> attach_;
    CVirtualPreset_item *const visListItem_, *const indexItem_;
    int visList_, index_;
    int appliedIndex_ = -1;
};

}  // namespace nfgui
