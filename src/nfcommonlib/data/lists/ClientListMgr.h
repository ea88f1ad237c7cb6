#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <vector>

class CClientListSrvThread;

// Base of everything that a producer delivers to.
class CClientListClient {
public:
    virtual ~CClientListClient() = default;
};

// The clients of a producer. Real-time threads deliver to them without a lock while others add and remove them. Once
// RemoveClient has returned, no thread delivers to that client any more, so it may be destroyed at once.
//
// Add and remove wait for the passes that are running: never call them from inside a delivery.
class CClientListMgr {
public:
    CClientListMgr();
    virtual ~CClientListMgr();
    CClientListMgr(const CClientListMgr&) = delete;
    CClientListMgr& operator=(const CClientListMgr&) = delete;

    // Each delivering thread registers its reader once, before it begins its first pass. Readers must not go before
    // their manager's last change.
    void RegisterSrvThread(CClientListSrvThread* reader);
    bool AddClient(CClientListClient* client);     // false when it was there already
    bool RemoveClient(CClientListClient* client);  // false when it wasn't there

private:
    friend class CClientListSrvThread;
    struct List;
    struct Impl;
    void Publish(std::vector<CClientListClient*> clients);

    std::atomic<const List*> current_;
    std::unique_ptr<Impl> impl_;
};

// The reader of one delivering thread, which alone calls it:
//
//     reader.BeginPass();
//     for (int i = 0; i < reader.GetCount(); i++) Deliver(reader.GetClient(i));
//     reader.EndPass();
class CClientListSrvThread {
public:
    virtual ~CClientListSrvThread() = default;

    int BeginPass();                         // 2 when the clients have changed since the last pass, else 0
    int GetCount() const { return count_; }  // 0 outside a pass
    CClientListClient* GetClient(int i) const { return clients_[i]; }
    int EndPass();  // 1, or 0 when there was no pass

private:
    friend class CClientListMgr;
    std::atomic<uint32_t> passes_{0};  // odd while inside a pass
    CClientListMgr* owner_ = nullptr;
    CClientListClient* const* clients_ = nullptr;
    int count_ = 0;
    uint64_t seenVersion_ = 0;
};
