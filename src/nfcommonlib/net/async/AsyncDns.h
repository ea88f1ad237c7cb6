#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "platform/net/Socket.h"

namespace platform {
class CEvent;
}

// Resolves host names on a thread of its own and remembers the answers for a while. For one polling thread. A name
// server that does not answer delays nobody: the resolver can be destroyed at any time, and a name leads where it last
// led this process.
class CAsyncDns {
public:
    enum class Result { Resolved, Pending, Failed };

    using LookUp = std::function<std::vector<uint32_t>(const std::string& name)>;

    explicit CAsyncDns(int entries = 64, LookUp lookUp = platform::ResolveHost);
    ~CAsyncDns();
    CAsyncDns(const CAsyncDns&) = delete;
    CAsyncDns& operator=(const CAsyncDns&) = delete;

    // Ask again while it is pending; the event is set when an answer has come. The address is in host order.
    Result Resolve(const std::string& name, uint32_t& address);
    void SetWakeEvent(platform::CEvent* event);

private:
    struct Table;
    static void Work(const std::shared_ptr<Table>& table);

    const std::shared_ptr<Table> table_;  // shared with the worker, which may be held up for long
};
