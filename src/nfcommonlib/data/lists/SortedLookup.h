#pragma once

#include <algorithm>
#include <atomic>
#include <vector>

#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/SimpleMutex.h"

// Who owns the elements and tells the index about them. T is a pointer type.
template <class T>
class CBinarySearchManagerCallback {
public:
    virtual int GetCount() = 0;
    virtual T GetItem(int index) = 0;

protected:
    ~CBinarySearchManagerCallback() = default;
};

// The one lock of all indexes ("mutexBsmInit"), held while one is being built.
CSimpleCritSec& GetLookupLock();

// Finds elements of somebody else's list by name, ignoring case. The index sorts itself at the first search after a
// change; searches may come from any thread, changes only while nobody searches.
template <class T>
class CBinarySearchManager {
public:
    using NameFunction = const char* (*)(T item);

    // The owner may be the object that this is a member of; nothing is asked of it before the first search.
    CBinarySearchManager(CBinarySearchManagerCallback<T>& owner, NameFunction nameOf)
        : owner_(owner), nameOf_(nameOf) {}
    virtual ~CBinarySearchManager() = default;
    CBinarySearchManager(const CBinarySearchManager&) = delete;
    CBinarySearchManager& operator=(const CBinarySearchManager&) = delete;

    // The owner calls it whenever elements were added, removed, replaced or renamed.
    void Invalidate() { sorted_ = false; }

    // Null when there is none. Of several with the same name the first of the owner's list.
    T FindNoCase(const char* name) {
        Refresh();
        const auto found = std::lower_bound(items_.begin(), items_.end(), name, [this](T item, const char* wanted) {
            return CompareNoCase(nameOf_(item), wanted) < 0;
        });
        return found != items_.end() && EqualNoCase(nameOf_(*found), name) ? *found : nullptr;
    }

    void Refresh() {
        if (IsCurrent()) return;
        CGrabSimpleCritSec grab(&GetLookupLock(), "CBinarySearchManager::Refresh");
        if (IsCurrent()) return;
        const int count = owner_.GetCount();
        items_.clear();
        for (int i = 0; i < count; i++) items_.push_back(owner_.GetItem(i));
        std::stable_sort(items_.begin(), items_.end(),
                         [this](T a, T b) { return CompareNoCase(nameOf_(a), nameOf_(b)) < 0; });
        count_ = count;
        sorted_ = true;
    }

private:
    // A forgotten Invalidate after an insertion or removal shows in the count.
    bool IsCurrent() { return sorted_ && owner_.GetCount() == count_; }

    CBinarySearchManagerCallback<T>& owner_;
    const NameFunction nameOf_;
    std::atomic<bool> sorted_{false};
    std::atomic<int> count_{0};
    std::vector<T> items_;
};
