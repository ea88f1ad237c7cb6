#pragma once

#include "nfguilib/messages/AsyncMessageServer.h"

// Idle; CAsyncMessageServer::PostTask is what runs.
namespace nfgui {

// Derived classes add what they carry.
class CAsyncMessage {
public:
    virtual ~CAsyncMessage() = default;
};

// A receiver of messages. It may outlive its server, and may be deleted while messages are on their way, also by its
// own handler. A client that another thread deletes calls SetServer(nullptr) first thing in its own destructor: that
// waits for a running handler while the members that it uses still exist.
class CAsyncMessageClient {
public:
    CAsyncMessageClient();
    virtual ~CAsyncMessageClient();
    CAsyncMessageClient(const CAsyncMessageClient&) = delete;
    CAsyncMessageClient& operator=(const CAsyncMessageClient&) = delete;

    // Any thread. Null also throws away what is on its way, and waits for the handler if another thread is in it.
    void SetServer(CAsyncMessageServer* server);
    // Any thread; never waits for a handler. False without an open server.
    bool Post(std::unique_ptr<CAsyncMessage> message);

    // GUI thread. It may post, and may run a modal loop.
    virtual void OnAsyncMessage(CAsyncMessage& message) = 0;

private:
    friend class CAsyncMessageServer;
    struct Inbox;
    const std::shared_ptr<Inbox> inbox_;
};

}  // namespace nfgui
