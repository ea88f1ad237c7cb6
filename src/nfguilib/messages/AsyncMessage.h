#pragma once

#include <functional>
#include <memory>

// How other threads hand work to the GUI thread. Messages of one thread arrive in the order in which it posted them.
namespace nfgui {

class CAsyncMessageClient;

// Derived classes add what they carry.
class CAsyncMessage {
public:
    virtual ~CAsyncMessage() = default;
};

// The way into the GUI thread; every physical window is one. What is posted while it is closed, or is still on its way
// when it closes, is deleted unread.
class CAsyncMessageServer {
public:
    CAsyncMessageServer();
    virtual ~CAsyncMessageServer();
    CAsyncMessageServer(const CAsyncMessageServer&) = delete;
    CAsyncMessageServer& operator=(const CAsyncMessageServer&) = delete;

    // Any thread. False when it is closed.
    bool PostTask(std::function<void()> task) const;

    // Throws away what that client has posted so far, and waits for its handler if another thread is in it.
    static void AsyncMessageClientDestroying(CAsyncMessageClient& client);

protected:
    // GUI thread.
    void OpenForMessages();
    void CloseForMessages();

private:
    friend class CAsyncMessageClient;
    struct Gate;
    const std::shared_ptr<Gate> gate_;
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

    // Any thread. Null also throws away what is on its way.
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
