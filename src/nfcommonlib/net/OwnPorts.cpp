#include "nfcommonlib/net/OwnPorts.h"

#include <algorithm>
#include <list>
#include <mutex>
#include <utility>

#include "nfcommonlib/threads/NeverDestroyed.h"

namespace {

struct Entry {
    int port;
    std::string owner;
};
struct PortList {
    std::mutex lock;
    std::list<Entry> entries;
};

PortList& GetOwnPorts() {
    static CNeverDestroyed<PortList> list;
    return list.Get();
}

}  // namespace

COwnPort::COwnPort(int port, std::string owner) {
    if (port == 0) return;  // the server is off
    PortList& list = GetOwnPorts();
    const std::lock_guard guard(list.lock);
    const auto entry = list.entries.insert(list.entries.end(), {port, std::move(owner)});
    entry_ = std::shared_ptr<const void>(&*entry, [&list, entry](const void*) {
        const std::lock_guard leaving(list.lock);
        list.entries.erase(entry);
    });
}

std::string FindPortOwner(int port) {
    PortList& list = GetOwnPorts();
    const std::lock_guard guard(list.lock);
    const auto found = std::ranges::find(list.entries, port, &Entry::port);
    return found == list.entries.end() ? "" : found->owner;
}
