#include "newframeworklib/params/NfListenerList.h"

#include <algorithm>
#include <chrono>
#include <thread>

#include "nfcommonlib/threads/RWLock.h"

namespace {

constexpr std::chrono::microseconds kRemovePoll{200};

thread_local const void* t_innermostVisit = nullptr;

}  // namespace

// Entering raises the count and then looks at the mark, removing sets the mark and then looks at the count: one of the
// two always sees the other.
CNfListenerListBase::Visit::Visit(Entry& entry)
    : entry_(entry), outer_(static_cast<const Visit*>(t_innermostVisit)), admitted_([&entry] {
          entry.inside.fetch_add(1);
          if (!entry.removed.load()) return true;
          entry.inside.fetch_sub(1);
          return false;
      }()) {
    if (admitted_) t_innermostVisit = this;
}

CNfListenerListBase::Visit::~Visit() {
    if (!admitted_) return;
    t_innermostVisit = outer_;
    entry_.inside.fetch_sub(1);
}

int CNfListenerListBase::CountOwnVisits(const Entry& entry) {
    int count = 0;
    for (auto* visit = static_cast<const Visit*>(t_innermostVisit); visit; visit = visit->outer_) {
        if (&visit->entry_ == &entry) ++count;
    }
    return count;
}

CNfListenerListBase::~CNfListenerListBase() = default;

bool CNfListenerListBase::AddEntry(void* listener) {
    if (!listener) return false;
    const CGrabRWLock guard(*lock_, false, "AddCallback");
    auto entries = entries_ ? std::make_shared<Entries>(*entries_) : std::make_shared<Entries>();
    const auto isListener = [listener](const auto& entry) { return entry->listener == listener; };
    if (std::any_of(entries->begin(), entries->end(), isListener)) return false;
    entries->push_back(std::make_shared<Entry>(listener));
    count_ = static_cast<int>(entries->size());
    entries_ = std::move(entries);
    return true;
}

std::shared_ptr<CNfListenerListBase::Entry> CNfListenerListBase::TakeOut(void* listener) {
    const CGrabRWLock guard(*lock_, false, "RemoveCallback");
    if (!entries_) return nullptr;
    const auto isListener = [listener](const auto& entry) { return entry->listener == listener; };
    const auto found = std::find_if(entries_->begin(), entries_->end(), isListener);
    if (found == entries_->end()) return nullptr;
    const std::shared_ptr<Entry> entry = *found;
    auto rest = std::make_shared<Entries>();
    std::copy_if(entries_->begin(), entries_->end(), std::back_inserter(*rest),
                 [&entry](const auto& other) { return other != entry; });
    count_ = static_cast<int>(rest->size());
    entries_ = rest->empty() ? nullptr : std::move(rest);
    entry->removed = true;
    return entry;
}

bool CNfListenerListBase::RemoveEntry(void* listener, bool wait) {
    const std::shared_ptr<Entry> entry = TakeOut(listener);
    if (!entry) return false;
    if (wait) {
        const int own = CountOwnVisits(*entry);
        while (entry->inside.load() > own) std::this_thread::sleep_for(kRemovePoll);
    }
    return true;
}

std::shared_ptr<const CNfListenerListBase::Entries> CNfListenerListBase::Snapshot() const {
    const CGrabRWLock guard(*lock_, true, "Notify");
    return entries_;
}
