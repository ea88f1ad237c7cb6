#include "nfguipages/displays/sources/VoDivAudioSetHelperState.h"

#include <algorithm>

#include "newframeworklib/audio/NfAudioList.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "newframeworklib/tree/NfObjectServer.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace nfgui {
namespace {

// Sets that belong to no list count as the first one's.
int ListNumberOf(const CNfAudioSet& set) {
    return std::max(set.listNumber, 0);
}

}  // namespace

CVoDivAudioSetHelperState::CVoDivAudioSetHelperState(CNfObjectServer& client, CNfParameter& parameter,
                                                     CVirtualPreset_SectionContainer* section)
    : client_(client), parameter_(parameter), section_(section) {}

CVoDivAudioSetHelperState::~CVoDivAudioSetHelperState() = default;

void CVoDivAudioSetHelperState::Rebuild() {
    std::map<int, std::vector<CNfAudioSet*>> setsByList;
    for (int i = 0; i < parameter_.GetMultistringItemCount(); ++i) {
        const CNfMultistringItemPtr choice = parameter_.GetMultistringItem(i);
        CNfAudioSet* const set = choice ? client_.GetMasterAudioList()->GetAudioSet(choice->Value1) : nullptr;
        if (!set) return;
        setsByList[ListNumberOf(*set)].push_back(set);
    }
    ties_ = {};
    lists_.items.clear();
    lists_.ResetStates(0);
    choices_.clear();
    for (const auto& [number, sets] : setsByList) {
        const std::string name = FormatString("CatSel%i", static_cast<int>(choices_.size()));
        lists_.items.push_back({.value = number});
        CVoDivAudioSetHelperSSS& choice = choices_.emplace_back();
        for (CNfAudioSet* set : sets) choice.AddSet(*set, IgnoresAvailability());
        choice.ChooseDefaultSets();
        choice.BindByNumber(section_ ? section_->FindOrAddSection(name.c_str()) : nullptr, ties_);
    }
    RefreshTitles();
    ties_.Bind(lists_, "sssAudioList", section_);
    CountForLayout();
    SelectFromParameter();
    treeWatch_.Watch(&client_);
}

void CVoDivAudioSetHelperState::CountForLayout() {
    const auto raise = [](int& most, size_t count) {
        if (count > 1) most = std::max(most, static_cast<int>(count));
    };
    mostLists_ = mostCategories_ = mostSets_ = 0;
    raise(mostLists_, static_cast<size_t>(client_.GetAudioListCount()));
    for (CVoDivAudioSetHelperSSS& choice : choices_) {
        raise(mostCategories_, choice.GetSetSets().size());
        for (const auto& [category, sets] : choice.GetSetSets()) raise(mostSets_, sets.items.size());
    }
}

void CVoDivAudioSetHelperState::SelectFromParameter() {
    const CNfMultistringItemPtr current = parameter_.GetCurrentMultistringItem();
    const CNfAudioSet* const set = current ? client_.GetMasterAudioList()->GetAudioSet(current->Value1) : nullptr;
    if (set && lists_.SelectByValue(ListNumberOf(*set))) {
        GetCurrentList()->SelectSet(set->number);
    } else if (!choices_.empty()) {
        lists_.ResetStates(0);
        choices_.front().GetCategorySet().ResetStates(0);
        choices_.front().GetCurrentSetSet()->ResetStates(-1);
    }
    ties_.StoreAll();
}

void CVoDivAudioSetHelperState::RefreshTitles() {
    for (CSelectorItem& item : lists_.items) {
        if (const CNfAudioList* list = client_.GetAudioList(item.value)) item.text = list->GetTitle();
    }
    for (CVoDivAudioSetHelperSSS& choice : choices_) choice.RefreshSetTitles();
}

CVoDivAudioSetHelperSSS* CVoDivAudioSetHelperState::GetCurrentList() {
    return lists_.GetSelectedItem() ? &choices_.at(static_cast<size_t>(lists_.GetCurrentState()->index)) : nullptr;
}

}  // namespace nfgui
