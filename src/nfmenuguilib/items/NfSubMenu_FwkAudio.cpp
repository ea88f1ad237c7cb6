#include "nfmenuguilib/items/NfSubMenu_FwkAudio.h"

#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfmenuguilib/items/NfMenuItemSelector.h"
#include "nfmenuguilib/items/parameters/NfMenuItemSlider.h"

namespace nfgui {
namespace {

CVirtualPreset_SectionContainer* SectionOf(CVirtualPreset_SectionContainer* settings, int pageNumber) {
    return settings ? settings->FindOrAddSection(FormatString("fwkAudioPage%i", pageNumber).c_str()) : nullptr;
}

}  // namespace

CNfSubMenu_FwkAudio::CNfSubMenu_FwkAudio(CNfObjectServer& tree, CNfParameter& selection,
                                         CVirtualPreset_SectionContainer* settings, int pageNumber,
                                         const AccessTest& mayAccess)
    : CNfSubMenu(selection.GetTitle().first),
      state_(tree, selection, SectionOf(settings, pageNumber), pageNumber),
      watch_(
          [this](CNfParameter&, int kind) {
              if (IsValueChange(kind)) FollowParameter();
          },
          "CNfSubMenu_FwkAudio", false) {
    Build(mayAccess);
}

void CNfSubMenu_FwkAudio::Build(const AccessTest& mayAccess) {
    state_.Rebuild();
    if (CNfParameter* const volume = state_.GetCompanions().volume; volume && mayAccess(*volume)) {
        Add<CNfMenuItemSlider>(*volume);
        Add<CNfMenuSpacer>();
    }
    if (state_.GetListSet().items.size() > 1) {
        audioLists_ = &Add<CNfMenuItemSelector>(MakeTitle("Select Audio List|Audio List|List"));
    }
    categories_ = &Add<CNfMenuItemSelector>(MakeTitle("Select Category|Category|Cat"), 1);
    patchPoints_ = &Add<CNfMenuItemSelector>(MakeTitle("Select Patch Point|Patch Point|Patch"), 2);
    FollowParameter();
    watch_.Watch(&state_.GetParameter());
}

void CNfSubMenu_FwkAudio::FollowParameter() {
    state_.SelectFromParameter();
    if (audioLists_) audioLists_->SetList(&state_.GetListSet());
    UpdateCategories();
}

void CNfSubMenu_FwkAudio::UpdateCategories() {
    CVoDivAudioSetHelperSSS* const list = state_.GetCurrentList();
    if (!list) return;
    categories_->SetList(&list->GetCategorySet());
    UpdatePatchPoints();
}

void CNfSubMenu_FwkAudio::UpdatePatchPoints() {
    if (CVoDivAudioSetHelperSSS* const list = state_.GetCurrentList()) patchPoints_->SetList(list->GetCurrentSetSet());
}

// A source that may not be changed puts the selectors back.
void CNfSubMenu_FwkAudio::ApplyPatchPoint() {
    CNfParameter& selection = state_.GetParameter();
    if (!IsOpenToOperator(selection)) return FollowParameter();
    const CSelectorItemList* const patchPoints = patchPoints_->GetList();
    if (const CSelectorItem* const chosen = patchPoints ? patchPoints->GetSelectedItem() : nullptr) {
        selection.SetValue(&watch_, chosen->value, NF_CLIENT);
    }
    state_.StoreSelections();
}

int CNfSubMenu_FwkAudio::OnChildNotify(CNfMenuBase& sender, MenuNotice notice, int, int) {
    if (notice != MenuNotice::SelectionChanged) return 0;
    if (&sender == audioLists_) UpdateCategories();
    if (&sender == categories_) UpdatePatchPoints();
    ApplyPatchPoint();
    return 0;
}

}  // namespace nfgui
