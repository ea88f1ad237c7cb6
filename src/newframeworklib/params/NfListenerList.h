#pragma once

#include <atomic>
#include <memory>
#include <vector>

class CRWLock;

// A list of listeners. Listeners may be added and removed at any moment, also from inside a call, and no lock is held
// while one runs.
//
// Remove returns when no other thread is inside the listener any more, so it can be destroyed right after; calls that
// the removing thread itself is in do not count. Never remove while holding a lock that the listener takes.
class CNfListenerListBase {
public:
    int GetCount() const { return count_.load(std::memory_order_acquire); }

protected:
    explicit CNfListenerListBase(CRWLock& lock) : lock_(&lock) {}
    ~CNfListenerListBase();
    CNfListenerListBase(const CNfListenerListBase&) = delete;
    CNfListenerListBase& operator=(const CNfListenerListBase&) = delete;

    struct Entry {
        explicit Entry(void* l) : listener(l) {}
        void* const listener;
        std::atomic<int> inside{0};
        std::atomic<bool> removed{false};
    };
    using Entries = std::vector<std::shared_ptr<Entry>>;

    // Marks a thread as being inside one listener. False when that one has been removed meanwhile.
    class Visit {
    public:
        explicit Visit(Entry& entry);
        ~Visit();
        Visit(const Visit&) = delete;
        explicit operator bool() const { return admitted_; }

    private:
        friend class CNfListenerListBase;
        Entry& entry_;
        const Visit* const outer_;
        const bool admitted_;
    };

    bool AddEntry(void* listener);
    bool RemoveEntry(void* listener, bool wait);
    std::shared_ptr<const Entries> Snapshot() const;

private:
    static int CountOwnVisits(const Entry& entry);
    std::shared_ptr<Entry> TakeOut(void* listener);

    CRWLock* const lock_;  // guards entries_, shared by many lists
    std::shared_ptr<const Entries> entries_;
    std::atomic<int> count_{0};
};

template <class T>
class CNfListenerList : public CNfListenerListBase {
public:
    explicit CNfListenerList(CRWLock& lock) : CNfListenerListBase(lock) {}

    bool Add(T* listener) { return AddEntry(listener); }              // false when it is there already or null
    bool Remove(T* listener) { return RemoveEntry(listener, true); }  // false when it was not there
    // For listeners that live on: does not wait, one last call may still be running.
    bool Forget(T* listener) { return RemoveEntry(listener, false); }

    // Calls everyone who is in the list now, in the order of joining.
    template <class Call>
    void ForEach(Call&& call) const {
        if (GetCount() == 0) return;
        const auto entries = Snapshot();
        if (!entries) return;
        for (const auto& entry : *entries) {
            if (const Visit visit(*entry); visit) call(static_cast<T*>(entry->listener));
        }
    }
};
