#include "nfcommonlib/net/OwnPorts.h"

#include <mutex>
#include <utility>

#include "nfcommonlib/threads/NeverDestroyed.h"

namespace {

struct PortList {
    std::mutex lock;
    std::map<int, std::string> owners;
};

PortList& GetOwnPorts() {
    static CNeverDestroyed<PortList> list;
    return list.Get();
}

}  // namespace

void SetOwnPorts(std::map<int, std::string> ports) {
    ports.erase(0);
    const std::lock_guard guard(GetOwnPorts().lock);
    GetOwnPorts().owners = std::move(ports);
}

std::string FindPortOwner(int port) {
    const std::lock_guard guard(GetOwnPorts().lock);
    const auto found = GetOwnPorts().owners.find(port);
    return found == GetOwnPorts().owners.end() ? "" : found->second;
}
