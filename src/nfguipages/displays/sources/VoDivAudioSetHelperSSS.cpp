#include "nfguipages/displays/sources/VoDivAudioSetHelperSSS.h"

#include <algorithm>
#include <climits>

#include "newframeworklib/audio/NfAudioSet.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfguipages/base/VoDivSelectorUserdata.h"

namespace nfgui {

CSelectorItem& CVoDivAudioSetHelperSSS::AddSet(CNfAudioSet& set, bool ignoreAvailability) {
    // A set of another tree, like the client's microphone, brings numbers that may be taken here.
    const std::string name = set.groupTitle.GetIdentifier();
    const auto known = std::ranges::find_if(categories_.items, [&](const CSelectorItem& category) {
        return EqualNoCase(category.text.GetIdentifier(), name);
    });
    int category = known != categories_.items.end() ? known->value : set.groupTitle.Value1;
    if (known == categories_.items.end()) {
        while (sets_.contains(category)) category = category < INT_MAX ? category + 1 : 0;
        categories_.items.push_back({.text = set.groupTitle, .value = category});
        sets_[category].title = set.groupTitle;
    }
    CSelectorItem& item = sets_[category].items.emplace_back();
    item.value = set.number;
    item.userData = static_cast<intptr_t>(entries_.size());
    entries_.push_back({&set, ignoreAvailability});
    Describe(item);
    return item;
}

void CVoDivAudioSetHelperSSS::Describe(CSelectorItem& item) const {
    const Entry& entry = entries_[static_cast<size_t>(item.userData)];
    item.text = entry.set->GetTitle().first;
    item.text.Identifier = entry.set->key;
    item.disabled = !entry.ignoresAvailability && !entry.set->IsAvailable();
    item.name = item.disabled ? entry.set->UnavailableText() : "";
}

void CVoDivAudioSetHelperSSS::RefreshSetTitles() {
    for (auto& [category, sets] : sets_) {
        for (CSelectorItem& item : sets.items) Describe(item);
    }
}

void CVoDivAudioSetHelperSSS::ChooseDefaultSets() {
    categories_.ResetStates(0);
    for (auto& [category, sets] : sets_) {
        const auto preferred = std::ranges::find_if(
            sets.items, [this](const CSelectorItem& item) { return GetSetOf(item)->flags & kNfAudioDefaultSource; });
        sets.ResetStates(preferred == sets.items.end() ? 0 : static_cast<int>(preferred - sets.items.begin()));
    }
}

std::string CVoDivAudioSetHelperSSS::NumberedKey(int category) {
    return FormatString("sssSet[%i]", category);
}

void CVoDivAudioSetHelperSSS::BindByNumber(CVirtualPreset_SectionContainer* section, CVoDivSelectorUserdataMgr& ties) {
    ties.Bind(categories_, "sssCategory", section);
    for (auto& [category, sets] : sets_) ties.Bind(sets, NumberedKey(category), section);
}

void CVoDivAudioSetHelperSSS::BindByName(CVirtualPreset_SectionContainer* section, CVoDivSelectorUserdataMgr& ties) {
    ties.Bind(categories_, "AudioCat", section);
    for (auto& [category, sets] : sets_) {
        ties.Bind(sets, sets.title.IsEmpty() ? NumberedKey(category) : "ppcat_" + sets.title.GetIdentifier(), section);
    }
}

bool CVoDivAudioSetHelperSSS::SelectSet(int setNumber) {
    for (const CSelectorItem& category : categories_.items) {
        if (sets_.at(category.value).SelectByValue(setNumber)) return categories_.SelectByValue(category.value);
    }
    return false;
}

CSelectorItemList* CVoDivAudioSetHelperSSS::GetCurrentSetSet() {
    const CSelectorItem* const category = categories_.GetSelectedItem();
    return category ? &sets_.at(category->value) : nullptr;
}

const CSelectorItem* CVoDivAudioSetHelperSSS::GetSelectedSetItem() const {
    const CSelectorItem* const category = categories_.GetSelectedItem();
    return category ? sets_.at(category->value).GetSelectedItem() : nullptr;
}

CNfAudioSet* CVoDivAudioSetHelperSSS::GetSelectedSet() const {
    const CSelectorItem* const item = GetSelectedSetItem();
    return item ? GetSetOf(*item) : nullptr;
}

CNfAudioSet* CVoDivAudioSetHelperSSS::GetSetOf(const CSelectorItem& item) const {
    return entries_.at(static_cast<size_t>(item.userData)).set;
}

}  // namespace nfgui
