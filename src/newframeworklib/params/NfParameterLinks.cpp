#include <algorithm>
#include <mutex>
#include <set>

#include "newframeworklib/params/NfLocks.h"
#include "newframeworklib/params/NfParameter.h"
#include "nfcommonlib/text/StringHelpers.h"

// How parameters depend on each other: links on their master, grey states on the values of others.

namespace {

// Guards who depends on whom. Nothing is called back under it.
std::mutex& RelationLock() {
    static std::mutex lock;
    return lock;
}

// A link stands in its own place and is shown or hidden there; all other flags are its master's.
constexpr CNfFlagSet kOwnFlagsOfLink = NfFlag::BreakBefore | NfFlag::BreakAfter | NfFlag::GroupBreak | NfFlag::Visible |
                                       NfFlag::ServerLink | NfFlag::FrontPanelOnly | NfFlag::NotOnFrontPanel |
                                       NfFlag::SameHostOnly | NfFlag::WebHidden | NfFlag::Internal |
                                       NfFlag::SubCategoryEnd | NfFlag::ShowSectionTitle | NfFlag::KeepFlat |
                                       NfFlag::NotInMenu | NfFlag::Protected;  // it looks at its master's

uint32_t Mix(uint32_t own, uint32_t masters, uint32_t ownBits) {
    return (own & ownBits) | (masters & ~ownBits);
}

uint64_t Digest(uint64_t digest, bool state) {
    return (digest ^ (state ? 2 : 1)) * 1099511628211ULL;
}

}  // namespace

// --- Links -----------------------------------------------------------------------------------------------------------

std::unique_ptr<CNfParameter> CNfParameter::ConstructLinked(CNfParameterCallback* owner, CNfParameter* master,
                                                            const char* suffix) {
    auto link = CNfParameter::Create(owner);
    const int number = ++master->linksMade_;
    if (suffix && *suffix) {
        link->key = master->key + "_" + suffix + "_link";
    } else {
        link->key = master->key + "_link" + (number > 1 ? std::to_string(number) : "");
    }
    link->SetLinkMaster(master);
    return link;
}

const CNfParameter* CNfParameter::GetTopMaster() const {
    const CNfParameter* p = this;
    while (p->linkMaster_) p = p->linkMaster_;
    return p;
}

CNfParameter* CNfParameter::GetTopMaster() {
    return const_cast<CNfParameter*>(static_cast<const CNfParameter*>(this)->GetTopMaster());
}

bool CNfParameter::SetLinkMaster(CNfParameter* master) {
    for (const CNfParameter* p = master; p; p = p->linkMaster_) {
        if (p == this) return false;
    }
    if (master == linkMaster_) return true;
    if (linkMaster_) {
        linkMaster_->RemoveCallback(this);
        const std::lock_guard guard(RelationLock());
        std::erase(linkMaster_->links_, this);
    }
    linkMaster_ = master;
    if (!master) return true;
    {
        const std::lock_guard guard(RelationLock());
        master->links_.push_back(this);
    }
    master->AddCallback(this);
    return true;
}

void CNfParameter::CopyFromMaster() {
    constexpr CNfFlagSet kAlways = NfFlag::xPreset | NfFlag::NoSave | NfFlag::NoLoad;
    const CNfTextGuard guard("CopyFromMaster");
    CNfParameterTraits next = *linkMaster_;
    if (hasOwnTitle_) next.title = title;
    if (priority >= 0) next.priority = priority;
    next.grayList = grayList;  // they add to the master's
    next.flags = Mix(flags, next.flags, kOwnFlagsOfLink.GetFlags()) | kAlways.GetFlags();
    next.userMask &= userMask;
    next.accessBits |= accessBits;
    next.flags2 = Mix(flags2, next.flags2, kOwnFlagsOfLink.GetFlags2()) | kAlways.GetFlags2();
    static_cast<CNfParameterTraits&>(*this) = next;
}

// The master tells its link as one of its callbacks; the link tells its own in its own name.
void CNfParameter::NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) {
    if (!linkMaster_ || parameter != linkMaster_) return;
    const bool isPassedOn =
        kind <= NfKind::TitleChanged || (kind >= NfKind::ColourChanged && kind <= NfKind::AuxBytesChanged);
    if (kind < 0 || !isPassedOn) return;
    if (kind == NfKind::ListChanged || kind == NfKind::TitleChanged) CopyFromMaster();
    if (kind == NfKind::AuxBytesChanged) {
        const CNfTextGuard guard("NfParameterCallback");
        auxBytes = linkMaster_->auxBytes;
        auxCount = linkMaster_->auxCount;
    }
    Notify(source, kind, data);
}

// The engine sends titles of watched parameters only, and watches the master in the place of its links.
void CNfParameter::OnClientCountChanged() {
    if (owner_) owner_->NfParameterCallback(nullptr, this, NfKind::ClientsChanged, nullptr);
    if (!linkMaster_) return;
    const bool counts = GetClientCount() > 0;
    if (countsAtMaster_.exchange(counts) != counts) linkMaster_->ChangeClientCount(counts ? 1 : -1);
}

void CNfParameter::DetachLinks() {
    if (linkMaster_) {
        CNfParameter* const master = linkMaster_;
        if (countsAtMaster_.exchange(false)) master->ChangeClientCount(-1);
        SetLinkMaster(nullptr);
    }
    std::vector<CNfParameter*> links;
    {
        const std::lock_guard guard(RelationLock());
        links.swap(links_);
    }
    for (CNfParameter* const link : links) {
        // It goes on as a parameter of its own.
        link->linkMaster_ = nullptr;
        link->items_ = items_;
        link->CopyValueFrom(*this);
    }

    std::vector<CNfParameter*> sources;
    {
        const std::lock_guard guard(RelationLock());
        sources.swap(graySources_);
    }
    for (CNfParameter* const source : sources) source->dependents_.Remove(this);
    dependents_.ForEach([this](CNfParameter* dependent) { dependent->ForgetGraySource(this); });
}

// --- Grey states -----------------------------------------------------------------------------------------------------

void CNfParameter::AddAutoGrayCondition(int op, CNfParameter* source, int value) {
    if (source == this) return;  // nobody could set it any more; its choices may look at it
    const CNfTextGuard guard("AddAutoGrayCondition");
    grayList.AddCondition(op, source, value);
}

// Enters this parameter with everything that its conditions look at.
void CNfParameter::CompileGrayConditions() {
    std::set<CNfParameter*> wanted;
    const auto collect = [&wanted](const CNfParameterAutoGrayList& list) {
        for (const auto& condition : list.GetConditions()) {
            if (!condition.source) continue;
            wanted.insert(condition.source);
            wanted.insert(condition.source->GetTopMaster());
        }
    };
    {
        const CNfTextGuard guard("CompileGrayConditions");
        collect(grayList);
    }
    const CNfMultistringList list = GetMultistringList();
    if (list && !linkMaster_) {
        for (const CNfParameterMultistringItem& item : *list) collect(item.grayList);
    }

    const std::lock_guard guard(RelationLock());
    for (CNfParameter* const source : graySources_) {
        if (!wanted.contains(source)) source->dependents_.Forget(this);
    }
    for (CNfParameter* const source : wanted) source->dependents_.Add(this);
    graySources_.assign(wanted.begin(), wanted.end());
}

void CNfParameter::ForgetGraySource(CNfParameter* source) {
    {
        const std::lock_guard guard(RelationLock());
        std::erase(graySources_, source);
    }
    {
        const CNfTextGuard guard("ForgetGraySource");
        grayList.ForgetSource(source);
    }
    const CNfMultistringList list = GetMultistringList();
    const auto looksAtIt = [source](const auto& item) { return item.grayList.HasSource(source); };
    if (!list || linkMaster_ || std::none_of(list->begin(), list->end(), looksAtIt)) return;
    auto items = std::make_shared<std::vector<CNfParameterMultistringItem>>(*list);
    for (CNfParameterMultistringItem& item : *items) item.grayList.ForgetSource(source);
    SetMultistringList(std::move(items));
}

bool CNfParameter::EvaluateGray() {
    bool changed = false;
    {
        const CNfTextGuard guard("EvaluateGray");
        const bool gray = grayList.IsHolding();
        changed = grayed_.exchange(gray) != gray;
    }
    const CNfMultistringList list = GetMultistringList();
    if (!list || linkMaster_) return changed;
    uint64_t states = 0;  // other parameters may share the list, so its flags do not tell what this one knew
    for (const CNfParameterMultistringItem& item : *list) {
        if (item.grayList.GetCount() == 0) continue;
        item.grayed = item.grayList.IsHolding();
        states = Digest(states, item.grayed);
    }
    return (itemGrayStates_.exchange(states) != states) || changed;
}

void CNfParameter::ReevaluateGray() {
    if (EvaluateGray()) Notify(nullptr, NfKind::GrayChanged);
}

bool CNfParameter::IsGrayed() const {
    for (const CNfParameter* p = this; p; p = p->linkMaster_) {
        if (p->grayed_ || p->forcedGray_) return true;
    }
    return false;
}

void CNfParameter::SetForcedGray(bool on) {
    if (forcedGray_.exchange(on) != on) Notify(nullptr, NfKind::GrayChanged);
}

// --- Couplers --------------------------------------------------------------------------------------------------------

void CNfParameter::AddGroupedParameter(CNfParameter* member) {
    if (member) members.push_back(member);
}

void CNfParameter::AddSecondGroupedParameter(CNfParameter* member) {
    if (member) members2.push_back(member);
}
