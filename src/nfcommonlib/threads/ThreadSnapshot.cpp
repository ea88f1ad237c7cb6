#include "nfcommonlib/threads/ThreadSnapshot.h"

#include <algorithm>
#include <map>

#include "nfcommonlib/threads/NeverDestroyed.h"
#include "platform/system/Process.h"
#include "platform/threads/Thread.h"

namespace {

constexpr int kOrdinaryPriority = 8;
constexpr int kHighestOrdinaryPriority = 15;

struct ExternalThreadTable {
    CSimpleCritSec lock{"critsecRegExtThread"};
    std::map<uint32_t, std::string> names;
};

ExternalThreadTable& GetTable() {
    static CNeverDestroyed<ExternalThreadTable> table;
    return table.Get();
}

CListProcessThreadSnapshot& GetSnapshot() {
    static CNeverDestroyed<CListProcessThreadSnapshot> snapshot;
    return snapshot.Get();
}

}  // namespace

void RegisterExternalThreadName(uint32_t threadId, const std::string& name) {
    ExternalThreadTable& table = GetTable();
    const CGrabSimpleCritSec grab(&table.lock, "RegisterExternalThreadName");
    table.names[threadId] = name;
}

bool ListProcessThreads(uint32_t processId, std::vector<ThreadListEntry>& out) {
    out.clear();
    ExternalThreadTable& table = GetTable();
    for (const platform::ThreadInfo& thread : platform::ListProcessThreads(processId)) {
        ThreadListEntry entry;
        entry.threadId = thread.id;
        entry.ownerProcessId = processId;
        entry.basePriority = std::clamp(kOrdinaryPriority + thread.priority, 1, kHighestOrdinaryPriority);
        const CGrabSimpleCritSec grab(&table.lock, "ListProcessThreads");
        const auto name = table.names.find(thread.id);
        if (name != table.names.end()) entry.name = name->second;
        out.push_back(std::move(entry));
    }
    return !out.empty();
}

void ThreadSnapshotBegin(const char* name) {
    GetSnapshot().Begin(name);
}

void ThreadSnapshotEnd() {
    GetSnapshot().End();
}

void CListProcessThreadSnapshot::Begin(const char* name) {
    mutex_.Lock("Begin");  // not the name, which the freeze watchdog may read when it is gone
    name_ = name;
    // Without a list every thread would count as new.
    isValid_ = ListProcessThreads(platform::CurrentProcessId(), before_);
}

void CListProcessThreadSnapshot::End() {
    std::vector<ThreadListEntry> after;
    if (isValid_ && ListProcessThreads(platform::CurrentProcessId(), after)) {
        for (const ThreadListEntry& thread : after) {
            const bool isNew = std::none_of(before_.begin(), before_.end(), [&thread](const ThreadListEntry& earlier) {
                return earlier.threadId == thread.threadId;
            });
            if (isNew) RegisterExternalThreadName(thread.threadId, name_);
        }
    }
    mutex_.Unlock();
}
