#include "nfcommonlib/data/lists/ClientListMgr.h"

#include <algorithm>

#include "nfcommonlib/threads/SimpleMutex.h"
#include "platform/threads/Clock.h"

// How a removed client stays safe: every change publishes a new list and then waits until each reader has left the pass
// in which it could still see the old one. A reader first marks itself inside a pass and then loads the list, a writer
// first stores the list and then looks at the marks; with sequentially consistent order on both, either the reader sees
// the new list or the writer sees the mark.

struct CClientListMgr::List {
    uint64_t version = 0;
    std::vector<CClientListClient*> clients;
};

struct CClientListMgr::Impl {
    CSimpleMutex mutex{"CClientListMgr::mutex"};
    std::vector<CClientListSrvThread*> readers;
    std::unique_ptr<const List> list = std::make_unique<List>();
};

CClientListMgr::CClientListMgr() : impl_(std::make_unique<Impl>()) {
    current_ = impl_->list.get();
}

CClientListMgr::~CClientListMgr() = default;

void CClientListMgr::RegisterSrvThread(CClientListSrvThread* reader) {
    CGrabSimpleMutex grab(&impl_->mutex, "CClientListMgr::RegisterSrvThread");
    reader->owner_ = this;
    reader->seenVersion_ = impl_->list->version;
    impl_->readers.push_back(reader);
}

bool CClientListMgr::AddClient(CClientListClient* client) {
    CGrabSimpleMutex grab(&impl_->mutex, "CClientListMgr::AddClient");
    std::vector<CClientListClient*> clients = impl_->list->clients;
    if (std::ranges::find(clients, client) != clients.end()) return false;
    clients.push_back(client);
    Publish(std::move(clients));
    return true;
}

bool CClientListMgr::RemoveClient(CClientListClient* client) {
    CGrabSimpleMutex grab(&impl_->mutex, "CClientListMgr::RemoveClient");
    std::vector<CClientListClient*> clients = impl_->list->clients;
    if (std::erase(clients, client) == 0) return false;
    Publish(std::move(clients));
    return true;
}

void CClientListMgr::Publish(std::vector<CClientListClient*> clients) {
    auto next = std::make_unique<const List>(List{impl_->list->version + 1, std::move(clients)});
    current_.store(next.get());
    for (const CClientListSrvThread* reader : impl_->readers) {
        const uint32_t pass = reader->passes_.load();
        const bool isInside = pass & 1;
        while (isInside && reader->passes_.load() == pass) platform::SleepMs(1);
    }
    impl_->list = std::move(next);
}

int CClientListSrvThread::BeginPass() {
    passes_.fetch_add(1);
    const CClientListMgr::List* list = owner_->current_.load();
    clients_ = list->clients.data();
    count_ = static_cast<int>(list->clients.size());
    const bool changed = list->version != seenVersion_;
    seenVersion_ = list->version;
    return changed ? 2 : 0;
}

int CClientListSrvThread::EndPass() {
    if ((passes_.load(std::memory_order_relaxed) & 1) == 0) return 0;
    clients_ = nullptr;
    count_ = 0;
    passes_.fetch_add(1);
    return 1;
}
