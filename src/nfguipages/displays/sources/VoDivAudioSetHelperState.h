#pragma once

#include <deque>

#include "nfguipages/base/GuiWatch.h"
#include "nfguipages/base/VoDivAutoDelete.h"
#include "nfguipages/base/VoDivSelectorUserdata.h"
#include "nfguipages/displays/sources/VoDivAudioSetHelperSSS.h"

class CNfObjectServer;
class CNfParameter;

namespace nfgui {

// What stands behind a parameter whose choices are the numbers of audio sets: those sets, sorted by audio list and
// category. It outlives the pages that show it through a CVoDivAudioSetHelper. GUI thread only.
class CVoDivAudioSetHelperState : public CVoDivAutoDelete, private CNfObjectClient {
public:
    CVoDivAudioSetHelperState(CNfObjectServer& client, CNfParameter& parameter,
                              CVirtualPreset_SectionContainer* section);
    ~CVoDivAudioSetHelperState() override;

    virtual bool IgnoresAvailability() const { return false; }
    // From the parameter's choices. Nothing changes when one of them names no set.
    virtual void Rebuild();
    void SelectFromParameter();

    CNfObjectServer& GetClient() const { return client_; }
    CNfParameter& GetParameter() const { return parameter_; }
    CSelectorItemList& GetListSet() { return lists_; }  // values are the numbers of the audio lists
    CVoDivAudioSetHelperSSS* GetCurrentList();          // null without one
    void StoreSelections() const { ties_.StoreAll(); }

    bool HasSeveralCategories() const { return mostCategories_ > 0; }
    int GetLayoutSum() const { return mostLists_ + mostCategories_ + mostSets_; }  // rows that its selectors would fill

private:
    void OnAudioListTitleChanged(int, const CNfTitle&) override { RefreshTitles(); }
    void OnAudioSetTitleChanged(CNfAudioSet*) override { RefreshTitles(); }
    void OnAudioSetStatusChanged(CNfAudioSet*) override { RefreshTitles(); }
    void RefreshTitles();
    void CountForLayout();

    CNfObjectServer& client_;
    CNfParameter& parameter_;
    CVirtualPreset_SectionContainer* const section_;
    CSelectorItemList lists_;
    std::deque<CVoDivAudioSetHelperSSS> choices_;            // one for each item of lists_
    CVoDivSelectorUserdataMgr ties_;                         // its own, since they must end with the lists
    int mostLists_ = 0, mostCategories_ = 0, mostSets_ = 0;  // 0 where there is never a choice
    CGuiTreeWatch treeWatch_{*this};
};

}  // namespace nfgui
