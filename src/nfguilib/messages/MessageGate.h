#pragma once

#include <cstdint>
#include <mutex>

#include "desktop/Desktop.h"
#include "nfguilib/messages/AsyncMessageServer.h"

namespace nfgui {

// Tasks wait in the loop's own queue. Each carries the generation of its server from when it was posted, and runs only
// if that is still the same; so nobody has to search a queue. Tasks and posters may outlive the server.
struct CAsyncMessageServer::Gate : std::enable_shared_from_this<Gate> {
    bool Post(std::function<void()> task);
    void SetLoop(platform::CEventLoop* newLoop);  // null: closed

    std::mutex mutex;
    platform::CEventLoop* loop = nullptr;
    uint64_t generation = 0;  // written on the GUI thread only, which may therefore read it without the lock
};

}  // namespace nfgui
