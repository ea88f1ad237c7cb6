#include "newframeworklib/audio/NfAudioList.h"

#include <algorithm>

#include "newframeworklib/NfLog.h"
#include "newframeworklib/audio/NfAudioClient.h"
#include "newframeworklib/audio/NfRoutingLock.h"
#include "newframeworklib/audio/decoding/NfDecodedAudioSet.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "nfcommonlib/text/StringHelpers.h"

CNfAudioList::CNfAudioList(CNfModelHoldings* holdings, int number) : holdings_(holdings), number_(number) {}

CNfAudioSet* CNfAudioList::CreateAudioSet(const CNfAudioSetDescription& wanted) {
    CNfAudioSetDescription description = wanted;
    if (description.key.empty()) description.key = MakeSafeFileNameLower(description.title.first.GetIdentifier());
    if (!name.empty()) description.key = name + "_" + description.key;
    return Create(std::move(description));
}

CNfAudioSet* CNfAudioList::Create(CNfAudioSetDescription description) {
    if (!holdings_ || isFinalized_) {
        NfLog(kLogError, "Audio set \"%s\" comes too late", description.key.c_str());
        return nullptr;
    }
    description.title.first.Identifier = description.key;
    const auto* const builder = dynamic_cast<const CNfBuilder*>(holdings_);
    if (builder && description.groupTitle.IsEmpty()) description.groupTitle = builder->groupTitle.first;

    CNfAudioList& master = *holdings_->GetMasterAudioList();
    description.groupTitle.Value1 = master.GroupNumber(description.groupTitle.GetIdentifier());
    auto set = CNfDecodedAudioSet::CreateForKind(holdings_->AsServer(), description);
    if (!description.linkedTo) {
        const std::span<const int> roles = AudioSetRoles(description.type);
        const int count = description.channelCount < 0 ? static_cast<int>(roles.size()) : description.channelCount;
        for (size_t i = 0; i < static_cast<size_t>(count); ++i) {
            const int role = i < roles.size() ? roles[i] : eNfAudioChannel_Unknown;
            set->AddChannel(std::make_unique<CNfAudioChannel>(AudioChannelTitle(role)));
        }
        set->CreateDecodedChannels();
    }
    set->number = master.GetCount();
    set->listNumber = number_;
    CNfAudioSet* const created = set.get();
    master.owned_.push_back(std::move(set));
    master.AddSet(created);
    if (this != &master) AddSet(created);
    return created;
}

CNfAudioSet* CNfAudioList::CreateLinkedSet(CNfAudioSet* source) {
    CNfAudioSetDescription description;
    description.title = source->GetTitle();
    description.groupTitle = source->groupTitle;
    description.key = source->key + "_link_" + std::to_string(++source->linkCount);
    description.type = source->type;
    description.sampleRate = source->GetSampleRate();
    description.flags = source->flags;
    description.setValue = source->setValue;
    description.linkedTo = source;
    return Create(std::move(description));
}

int CNfAudioList::GroupNumber(const std::string& identifier) {
    const auto found = std::ranges::find(groups_, identifier);
    const auto number = found - groups_.begin();
    if (found == groups_.end()) groups_.push_back(identifier);
    return static_cast<int>(number);
}

void CNfAudioList::AddSet(CNfAudioSet* set) {
    sets_.push_back(set);
}

void CNfAudioList::RemoveAllSets() {
    const bool isMaster = holdings_ && holdings_->GetMasterAudioList() == this;
    if (isMaster) {
        for (int i = 0; i < holdings_->GetAudioListCount(); ++i) holdings_->GetAudioList(i)->RemoveAllSets();
    }
    sets_.clear();
    {
        const CNfRoutingGuard guard("CNfAudioList::RemoveAllSets");
        for (const auto& set : owned_) set->ForgetCallbacks();
    }
    while (!owned_.empty()) owned_.pop_back();  // linked sets before their sources
}

void CNfAudioList::Finalize() {
    isFinalized_ = true;
    for (const auto& set : owned_) set->Finalize();
}

CNfAudioSet* CNfAudioList::GetAudioSet(int index) const {
    return index >= 0 && index < GetCount() ? sets_[static_cast<size_t>(index)] : nullptr;
}

CNfAudioSet* CNfAudioList::FindAudioSet(const char* key) const {
    const auto found =
        std::ranges::find_if(sets_, [key](const CNfAudioSet* set) { return EqualNoCase(set->key, key); });
    return found != sets_.end() ? *found : nullptr;
}

bool CNfAudioList::HasKind(int kind) const {
    return std::ranges::any_of(sets_, [kind](const CNfAudioSet* set) { return set->type == kind; });
}

CStringAbbr CNfAudioList::GetTitle() const {
    const CNfRoutingGuard guard("CNfAudioList::GetTitle");
    return title_;
}

void CNfAudioList::SetTitle(const CStringAbbr& title) {
    const CNfRoutingGuard guard("CNfAudioList::SetTitle");
    title_ = title;
    for (CNfAudioSet* const set : sets_) set->TellClients(&CNfAudioCallback::OnListTitleChanged, false);
}
