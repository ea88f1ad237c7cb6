#include "nfcommonlib/net/async/AsyncDns.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <optional>
#include <utility>

#include "nfcommonlib/net/AddressTexts.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/NeverDestroyed.h"
#include "platform/threads/Clock.h"
#include "platform/threads/Event.h"
#include "platform/threads/Thread.h"

namespace {

// A failed look-up is tried again soon, since the network may come up late; addresses do change over the years.
constexpr int64_t kFailureLifeUs = 10'000'000;
constexpr int64_t kAddressLifeUs = 300'000'000;
constexpr int64_t kPatienceUs = 1'500'000;  // a second name server is asked after one second

// Where names have led, for all resolvers. A name server that is away must not keep off a stream whose own server is
// there.
class CKnownAddresses {
public:
    void Keep(const std::string& name, uint32_t address) {
        constexpr size_t kMost = 256;
        const std::lock_guard guard(mutex_);
        if (addresses_.size() >= kMost) addresses_.clear();
        addresses_[ToLowerString(name)] = address;
    }

    std::optional<uint32_t> Find(const std::string& name) {
        const std::lock_guard guard(mutex_);
        const auto found = addresses_.find(ToLowerString(name));
        return found == addresses_.end() ? std::nullopt : std::optional(found->second);
    }

private:
    std::mutex mutex_;
    std::map<std::string, uint32_t> addresses_;
};

CKnownAddresses& GetKnownAddresses() {
    static CNeverDestroyed<CKnownAddresses> instance;  // a worker may outlive the rest
    return instance.Get();
}

struct Entry {
    std::string name;
    bool isPending = true;
    std::optional<uint32_t> address;
    int64_t askedUs = platform::MonotonicUs();
    int64_t answeredUs = 0;
    int64_t usedUs = 0;

    bool IsExpired() const {
        return !isPending && platform::MonotonicUs() - answeredUs > (address ? kAddressLifeUs : kFailureLifeUs);
    }
};

}  // namespace

struct CAsyncDns::Table {
    std::mutex mutex;
    size_t maxEntries = 0;
    LookUp lookUp;
    std::vector<Entry> entries;
    bool hasWorker = false;
    bool isAbandoned = false;
    platform::CEvent* wakeEvent = nullptr;

    // The entry for the name, made new or in place of the one that was not used for longest; null when all are pending.
    Entry* Find(const std::string& name) {
        const auto found = std::find_if(entries.begin(), entries.end(),
                                        [&name](const Entry& entry) { return EqualNoCase(entry.name, name); });
        if (found != entries.end()) {
            if (found->IsExpired()) *found = {.name = name};
            return &*found;
        }
        if (entries.size() < maxEntries) return &entries.emplace_back(Entry{.name = name});
        const auto oldest = std::min_element(entries.begin(), entries.end(), [](const Entry& a, const Entry& b) {
            return a.isPending != b.isPending ? b.isPending : a.usedUs < b.usedUs;
        });
        if (oldest == entries.end() || oldest->isPending) return nullptr;
        *oldest = {.name = name};
        return &*oldest;
    }
};

CAsyncDns::CAsyncDns(int entries, LookUp lookUp) : table_(std::make_shared<Table>()) {
    table_->maxEntries = static_cast<size_t>(entries);
    table_->lookUp = std::move(lookUp);
}

CAsyncDns::~CAsyncDns() {
    const std::lock_guard guard(table_->mutex);
    table_->isAbandoned = true;
    table_->wakeEvent = nullptr;
}

void CAsyncDns::SetWakeEvent(platform::CEvent* event) {
    const std::lock_guard guard(table_->mutex);
    table_->wakeEvent = event;
}

CAsyncDns::Result CAsyncDns::Resolve(const std::string& name, uint32_t& address) {
    if (const uint32_t dotted = ParseIpAddressMask(name)) {
        address = dotted;
        return Result::Resolved;
    }
    const std::lock_guard guard(table_->mutex);
    Entry* const entry = table_->Find(name);
    if (!entry) return Result::Failed;
    entry->usedUs = platform::MonotonicUs();
    if (entry->isPending) {
        if (!table_->hasWorker) {
            platform::CThread worker;
            table_->hasWorker = worker.Start("CAsyncDns::worker", [table = table_] { Work(table); });
            if (!table_->hasWorker) return Result::Failed;
            worker.Detach();
        }
        if (entry->usedUs - entry->askedUs < kPatienceUs) return Result::Pending;
    }
    const std::optional<uint32_t> known = entry->address ? entry->address : GetKnownAddresses().Find(name);
    if (!known) return entry->isPending ? Result::Pending : Result::Failed;
    address = *known;
    return Result::Resolved;
}

void CAsyncDns::Work(const std::shared_ptr<Table>& table) {
    std::unique_lock lock(table->mutex);
    while (!table->isAbandoned) {
        const auto next = std::find_if(table->entries.begin(), table->entries.end(),
                                       [](const Entry& entry) { return entry.isPending; });
        if (next == table->entries.end()) break;
        // Pending entries keep their places.
        const auto index = next - table->entries.begin();
        const std::string name = next->name;
        lock.unlock();
        const std::vector<uint32_t> addresses = table->lookUp(name);
        lock.lock();
        Entry& entry = table->entries[static_cast<size_t>(index)];
        entry.isPending = false;
        entry.answeredUs = platform::MonotonicUs();
        if (!addresses.empty()) {
            entry.address = addresses.front();
            GetKnownAddresses().Keep(name, addresses.front());
        }
        if (table->wakeEvent) table->wakeEvent->Set();
    }
    table->hasWorker = false;
}
