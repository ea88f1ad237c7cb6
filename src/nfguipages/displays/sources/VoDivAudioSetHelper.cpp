#include "nfguipages/displays/sources/VoDivAudioSetHelper.h"

#include "newframeworklib/params/NfParameter.h"
#include "nfguilib/layout/SpaceEvenly.h"
#include "nfguilib/layout/SplitRect.h"
#include "nfguipages/displays/VoDivDisplayHelp.h"
#include "nfguipages/displays/sources/VoDivAudioSetHelperState.h"

namespace nfgui {

CVoDivAudioSetHelper::CVoDivAudioSetHelper(CVoDivAudioSetHelperState& state, CVirtualWindowManager& window,
                                           const CVoDivPageSettings& settings, CVoDivDisplayHelp* help)
    : state_(state),
      help_(help),
      watch_([this](CNfParameter&, int kind) { OnParameter(kind); },
             "CVoDivAudioSetHelper - nfguilib\\VoDivAudioSetHelper") {
    for (CPageSelector* selector : {&lists_, &categories_, &sets_})
        selector->Init(window, settings, *this, CPageSelector::Rows::FillTheRoom);
    watch_.Watch(&state.GetParameter());
    state.SelectFromParameter();
}

void CVoDivAudioSetHelper::Layout(const Rect& area, bool across, int gap) {
    const bool hasLists = state_.GetListSet().items.size() > 1, hasCategories = state_.HasSeveralCategories();
    CLayout_SpaceEvenly_Across row(across ? area : Transposed(area), 1 + hasLists + hasCategories, gap);
    const auto nextCell = [&] { return across ? row.NextCell() : Transposed(row.NextCell()); };
    lists_.SetRect(hasLists ? nextCell() : Rect{});
    categories_.SetRect(hasCategories ? nextCell() : Rect{});
    sets_.SetRect(nextCell());
    ShowSets(false);
}

void CVoDivAudioSetHelper::ShowSets(bool present) {
    for (CPageSelector* selector : {&lists_, &categories_, &sets_})
        selector->SetDisabled(state_.GetParameter().IsGrayed());
    CVoDivAudioSetHelperSSS* const choice = state_.GetCurrentList();
    lists_.Show(&state_.GetListSet(), present);
    categories_.Show(choice ? &choice->GetCategorySet() : nullptr, present);
    sets_.Show(choice ? choice->GetCurrentSetSet() : nullptr, present);
}

void CVoDivAudioSetHelper::OnParameter(int kind) {
    if (IsValueChange(kind)) state_.SelectFromParameter();
    if (IsValueChange(kind) || kind == NfKind::GrayChanged) ShowSets(true);
}

bool CVoDivAudioSetHelper::OnControlNotify(CControlNotify& notify) {
    if (notify.kind == CN_HELP) return notify.handled = AnswerHelp(notify);
    if (notify.kind != CN_SELECTIONMADE) return false;
    state_.StoreSelections();
    if (!sets_.IsSenderOf(notify)) ShowSets(true);
    const CVoDivAudioSetHelperSSS* const choice = state_.GetCurrentList();
    if (const CSelectorItem* item = choice ? choice->GetSelectedSetItem() : nullptr) {
        state_.GetParameter().SetValue(&watch_, item->value, NF_CLIENT);
    }
    return false;
}

bool CVoDivAudioSetHelper::AnswerHelp(const CControlNotify& notify) const {
    COnlineHelpContent* const answer = notify.data.As<COnlineHelpContent>();
    if (!help_ || !answer || answer->answered) return false;
    const auto ask = [&](AudioSourceEntry::Step step, const CSelectorItem& item, CNfAudioSet* set = nullptr) {
        return help_->GetAudioSetHelperHelp({step, item, static_cast<int>(notify.secondValue), set}, *answer);
    };
    if (const CSelectorItem* item = lists_.GetItemOf(notify)) return ask(AudioSourceEntry::kAudioList, *item);
    if (const CSelectorItem* item = categories_.GetItemOf(notify)) return ask(AudioSourceEntry::kCategory, *item);
    const CSelectorItem* const item = sets_.GetItemOf(notify);
    return item && ask(AudioSourceEntry::kSet, *item, state_.GetCurrentList()->GetSetOf(*item));
}

}  // namespace nfgui
